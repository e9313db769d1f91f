import { z } from 'zod'
import { create } from 'zustand'
import { deviceRecord } from '#src/core/device-record.ts'
import { newId } from '#src/core/new-id.ts'

const notification = z.object({
  id: z.string(),
  title: z.string(),
  body: z.string(),
  type: z.enum(['info', 'success', 'warning', 'error']).catch('info'),
  isRead: z.boolean().catch(false),
  /** What raised it: `low_stock`, `credit_limit`, `cloud_notif` or another caller's word. */
  sourceType: z.string().optional(),
  /** The product, customer or row it is about. */
  sourceId: z.string().optional(),
  /** ISO. */
  createdAt: z.string(),
})
export type AppNotification = z.output<typeof notification>
export type NotificationInput = Pick<AppNotification, 'title' | 'body' | 'sourceType' | 'sourceId'> &
  Partial<Pick<AppNotification, 'type' | 'createdAt'>>

export const maxNotifications = 200
export const notificationMaxAgeMs = 7 * 24 * 3_600_000
export const notificationDedupWindowMs = 3_600_000

type NotificationsState = {
  /** Newest first. */
  items: AppNotification[]
  /** Whom the list was shown to last. */
  readerId: string | null
  notify(input: NotificationInput): void
  markRead(id: string): void
  markAllRead(): void
  /** Forgets what the server told somebody else on this device: not every cashier may know it. */
  showTo(userId: string): void
  forget(isGone: (item: AppNotification) => boolean): void
  /** Forgets what is older than a week. */
  cleanup(): void
  clear(): void
}

// Each browser tab has a list of its own, which a reload keeps.
const saved = deviceRecord('vantu_pos_notifications', z.array(notification), [], 'session')
const savedReader = deviceRecord('vantu_pos_notifications_reader', z.string(), null, 'session')

export const notificationsStore = create<NotificationsState>()((set, get) => ({
  items: saved.read(),
  readerId: savedReader.read(),
  notify: (input) => set({ items: withNotification(get().items, input, Date.now()) }),
  markRead: (id) =>
    set({ items: get().items.map((item) => (item.id === id ? { ...item, isRead: true } : item)) }),
  markAllRead: () => set({ items: get().items.map((item) => ({ ...item, isRead: true })) }),
  showTo: (userId) => {
    if (get().readerId === userId) return
    savedReader.write(userId)
    set({ readerId: userId, items: get().items.filter((item) => item.sourceType !== 'cloud_notif') })
  },
  forget: (isGone) => {
    const { items } = get()
    const kept = items.filter((item) => !isGone(item))
    if (kept.length < items.length) set({ items: kept })
  },
  cleanup: () => {
    const oldest = Date.now() - notificationMaxAgeMs
    const { items } = get()
    const kept = items.filter((item) => Date.parse(item.createdAt) > oldest).slice(0, maxNotifications)
    if (kept.length < items.length) set({ items: kept })
  },
  clear: () => set({ items: [] }),
}))

notificationsStore.subscribe(({ items }, before) => {
  if (items !== before.items) saved.write(items)
})

/** The same list for a repeat: a row of the cloud comes once, anything else at most once an hour. */
export function withNotification(
  items: AppNotification[],
  input: NotificationInput,
  now: number,
): AppNotification[] {
  const { sourceType, sourceId } = input
  const isRepeat =
    sourceType &&
    sourceId &&
    items.some(
      (item) =>
        item.sourceType === sourceType &&
        item.sourceId === sourceId &&
        (sourceType === 'cloud_notif' || now - Date.parse(item.createdAt) < notificationDedupWindowMs),
    )
  if (isRepeat) return sourceType === 'cloud_notif' ? withNewWords(items, input) : items
  const added = {
    type: 'info' as const,
    ...input,
    id: newId(),
    isRead: false,
    createdAt: input.createdAt ?? new Date(now).toISOString(),
  }
  // What the cloud brings may be older than what this device has noticed itself.
  const isOlder = (item: AppNotification) => Date.parse(item.createdAt) <= Date.parse(added.createdAt)
  const place = items.findIndex(isOlder)
  return items.toSpliced(place < 0 ? items.length : place, 0, added).slice(0, maxNotifications)
}

/** Some of the cloud's rows grow during their day. */
function withNewWords(items: AppNotification[], { sourceId, body }: NotificationInput): AppNotification[] {
  const place = items.findIndex((item) => item.sourceType === 'cloud_notif' && item.sourceId === sourceId)
  const item = items[place]
  return item && item.body !== body ? items.with(place, { ...item, body }) : items
}

export const useUnreadNotificationCount = (): number =>
  notificationsStore((state) => state.items.filter((item) => !item.isRead).length)

/** How other parts of the application raise a notification. */
export const notificationService = {
  notify: (input: NotificationInput): void => notificationsStore.getState().notify(input),

  lowStock(productId: string, name: string, qty: number, min: number): void {
    notificationService.notify({
      title: 'مخزون منخفض',
      body: `${name}: الكمية ${qty} (الحد الأدنى ${min})`,
      type: 'warning',
      sourceType: 'low_stock',
      sourceId: productId,
    })
  },

  highDebt(customerId: string, name: string, balance: number, limit: number): void {
    notificationService.notify({
      title: 'تحذير سقف ديون',
      body: `${name}: الرصيد ${balance.toFixed(2)} من أصل ${limit.toFixed(2)}`,
      type: 'warning',
      sourceType: 'credit_limit',
      sourceId: customerId,
    })
  },
}
