/*
 * Lists notifications in a small dialog and lets the person mark them as read, one by one or all
 * together. The panel subscribes to the notifications store, so a row's click changes the store
 * and the new state comes back down as props. Each row looks up its icon and colours by the
 * notification's type and words its age with relativeTimeText.
 */
import type { IconName } from '#src/core/icon-names.ts'
import { useNow } from '#src/core/use-now.ts'
import { type AppNotification, notificationsStore } from '#src/domain/notifications/notifications.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { type Tone, toneMark, toneTint } from '#src/ui/tones.ts'
import { relativeTimeText } from './relative-time.ts'

/**
 * The Record type demands an entry for every notification type, so adding a type without an icon
 * and tone fails to compile instead of breaking the destructuring in NotificationRow.
 */
export const notificationTypeIcons: Record<AppNotification['type'], { icon: IconName; tone: Tone }> = {
  warning: { icon: 'warning_amber', tone: 'warning' },
  error: { icon: 'error_outline', tone: 'danger' },
  success: { icon: 'check_circle', tone: 'success' },
  info: { icon: 'info_outline', tone: 'primary' },
}

/**
 * Limits the rows drawn, not the notifications kept: with 45 in the store the first 30 appear, in
 * the store's order. The empty message and the button for reading all go by the full list.
 */
const mostShown = 30

export function NotificationsPanel({ onClose }: { onClose: () => void }) {
  const { items, markAllRead } = notificationsStore()
  return (
    <Modal
      open
      onClose={onClose}
      size="sm"
      data-testid="notifications-panel"
      title={
        <span className="flex items-center gap-2">
          <Icon name="bell" size={18} />
          <span className="flex-1">الإشعارات</span>
          {items.length > 0 && (
            <Button variant="ghost" size="sm" onClick={markAllRead}>
              قراءة الكل
            </Button>
          )}
        </span>
      }
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
      <div className="-mx-5 -my-4 h-[400px] overflow-y-auto">
        {items.length === 0 ? (
          <div className="flex h-full flex-col items-center justify-center gap-3 text-secondary">
            <Icon name="bell" size={32} className="text-border-strong" />
            <p>لا توجد إشعارات</p>
          </div>
        ) : (
          <ul>
            {items.slice(0, mostShown).map((item) => (
              <NotificationRow key={item.id} item={item} />
            ))}
          </ul>
        )}
      </div>
    </Modal>
  )
}

/**
 * The whole row is a button, and pressing it marks the notification as read. For one already read
 * the handler stops at !isRead and leaves the store alone; the button stays focusable but looks
 * inactive.
 */
function NotificationRow({ item }: { item: AppNotification }) {
  const { id, title, body, type, isRead, createdAt } = item
  // One minute matches the finest step that relativeTimeText tells apart, so a shorter interval
  // would not change the text.
  const now = useNow(60_000)
  const { icon, tone } = notificationTypeIcons[type]
  return (
    <li className="border-border border-b last:border-b-0">
      <button
        type="button"
        onClick={() => !isRead && notificationsStore.getState().markRead(id)}
        className={classNames(
          'flex w-full items-start gap-3 px-5 py-3 text-start outline-offset-[-2px]',
          isRead ? 'cursor-default' : 'bg-accent-light/35 hover:bg-accent-light/60',
        )}
      >
        <span
          className={classNames(
            'mt-0.5 inline-flex size-8 shrink-0 items-center justify-center rounded-full',
            toneTint[tone],
            toneMark[tone],
          )}
        >
          <Icon name={icon} size={16} />
        </span>
        <span className="min-w-0 flex-1">
          <span className="flex items-baseline gap-2">
            <span
              className={classNames(
                'min-w-0 flex-1 text-sm',
                isRead ? 'text-ink' : 'font-bold text-primary-ink',
              )}
            >
              {title}
            </span>
            <span className="shrink-0 text-2xs text-hint">{relativeTimeText(createdAt, now)}</span>
          </span>
          {/* What is to be done stands at its end, and a phone shows no tooltip. */}
          <span title={body} className="line-clamp-3 text-secondary text-xs">
            {body}
          </span>
        </span>
      </button>
    </li>
  )
}
