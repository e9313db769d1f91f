/*
 * Shows the bell with its count of unread notifications and opens the panel on a click. The
 * panel's code is imported dynamically through useOnDemand, and nothing is drawn for it until that
 * hook supplies a component.
 */
import { useEffect } from 'react'
import { notificationsStore, useUnreadNotificationCount } from '#src/domain/notifications/notifications.ts'
import { ToolbarIconButton } from '#src/ui/toolbar-button.tsx'
import { useOnDemand } from './use-on-demand.ts'

const loadPanel = async () => (await import('./notifications-panel.tsx')).NotificationsPanel

export function NotificationsBell({ className }: { className?: string }) {
  const unread = useUnreadNotificationCount()
  const panel = useOnDemand(loadPanel)
  // The empty dependency list ties the cleanup to the mounting of the bell, not to each new
  // notification.
  useEffect(() => notificationsStore.getState().cleanup(), [])
  return (
    <>
      <ToolbarIconButton
        icon="bell"
        title="الإشعارات"
        aria-label={unread > 0 ? `الإشعارات — ${unread} غير مقروء` : 'الإشعارات'}
        data-testid="notifications-bell"
        onClick={panel.open}
        className={className}
      >
        {unread > 0 && (
          <span className="num absolute -end-0.5 top-0 min-w-4 rounded-full bg-danger px-1 text-center font-bold text-3xs text-white ring-2 ring-(--bar,var(--color-frame))">
            {unread > 99 ? '99+' : unread}
          </span>
        )}
      </ToolbarIconButton>
      {panel.Panel && <panel.Panel onClose={panel.close} />}
    </>
  )
}
