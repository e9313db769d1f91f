import { useEffect } from 'react'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore, useOnline } from '#src/core/app-store.ts'
import { validateRows } from '#src/core/rows.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useIsOffline } from '#src/core/sync-status.ts'
import { type AppNotification, notificationsStore } from '#src/domain/notifications/notifications.ts'

const firstAfterMs = 1500
const everyMs = 35_000
const mostRows = 15

const cloudRow = z.object({
  id: z.string(),
  severity: z.string().nullish(),
  title: z.string().nullish(),
  body: z.string().nullish(),
  created_at: z.string().nullish(),
})

const typeOfSeverity: Record<string, AppNotification['type']> = {
  danger: 'error',
  warning: 'warning',
  success: 'success',
}

/** Brings what the platform and the e-invoicing service leave for the store into this window's list. */
export function useCloudNotificationsPoll(): void {
  const api = useApi()
  const userId = useAppStore((state) => state.session?.user.id)
  const hasToken = useAppStore((state) => Boolean(state.session?.accessToken))
  const online = useOnline()
  const offline = useIsOffline()
  const active = hasToken && online && !offline
  useEffect(() => {
    if (userId) notificationsStore.getState().showTo(userId)
    if (!active) return
    let stopped = false
    const poll = () =>
      readCloudNotifications(api.behind).then(
        (rows) => {
          if (!stopped) addCloudNotifications(rows)
        },
        () => undefined, // The next run tries again.
      )
    let repeat: ReturnType<typeof setInterval> | undefined
    const first = setTimeout(() => {
      void poll()
      repeat = setInterval(() => void poll(), everyMs)
    }, firstAfterMs)
    return () => {
      stopped = true
      clearTimeout(first)
      clearInterval(repeat)
    }
  }, [api, active, userId])
}

async function readCloudNotifications(api: ApiClient) {
  const rows = await api.select('merchant_notifications', {
    select: 'id,kind,source,severity,title,body,created_at',
    filters: { is_read: 'eq.false', source: 'in.(admin,zatca,system)' },
    order: 'created_at.desc',
    limit: mostRows,
  })
  return validateRows(cloudRow, rows)
}

/**
 * The newest row comes first, in the cloud's answer as in the list. What the cloud has taken back, as the word of invoices
 * that wait no longer, goes here too.
 */
function addCloudNotifications(rows: z.output<typeof cloudRow>[]): void {
  const { notify, forget } = notificationsStore.getState()
  // A full answer says nothing of what is older than its rows.
  const since = rows.length < mostRows ? 0 : Date.parse(rows.at(-1)?.created_at ?? '')
  forget(
    ({ sourceType, sourceId, createdAt }) =>
      sourceType === 'cloud_notif' &&
      Date.parse(createdAt) > since &&
      !rows.some((row) => row.id === sourceId),
  )
  for (const { id, severity, title, body, created_at } of rows.toReversed()) {
    notify({
      title: title ?? '',
      body: body ?? '',
      type: typeOfSeverity[severity ?? ''] ?? 'info',
      sourceType: 'cloud_notif',
      sourceId: id,
      createdAt: created_at ?? undefined,
    })
  }
}
