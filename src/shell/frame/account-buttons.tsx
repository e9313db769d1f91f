/*
 * Renders the toolbar's account group from the current session and the device's preferences. The
 * link with the person's name needs a session and the lock button needs an automatic lock time,
 * while the security and sign-out buttons are drawn in either case. Locking goes straight to the
 * lock store, whereas leaving runs through the shell's own sign-out hook.
 */
import { Link } from 'react-router'
import { roleLabel } from '#src/access/roles.ts'
import { useLockStore } from '#src/auth/lock-store.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { sessionDisplayName, sessionRole } from '#src/core/session.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { quietToolClass, ToolbarIconButton, toolbarItemClass } from '#src/ui/toolbar-button.tsx'
import { useShellSignOut } from './use-sign-out.ts'

/** Who is signed in, and the ways to lock and to leave. */
export function AccountButtons({ withName = false }: { withName?: boolean }) {
  const session = useAppStore((state) => state.session)
  // With autoLockMinutes at 0 the button for locking by hand disappears too; at 5, for example, it
  // is shown.
  const mayLock = useDevicePrefs((prefs) => prefs.autoLockMinutes > 0)
  const shellSignOut = useShellSignOut()
  // This is null without a session, so it is read only inside the branch that has checked the
  // session.
  const name = session && sessionDisplayName(session)
  return (
    <>
      {session && (
        <Link
          to="/security"
          data-testid="toolbar-user"
          title={`${name} (${roleLabel(sessionRole(session))})`}
          aria-label={`حساب المستخدم: ${name}`}
          className={classNames(toolbarItemClass, quietToolClass)}
        >
          <Icon name="person" size={20} />
          {withName && <bdi className="max-w-32 truncate">{name}</bdi>}
        </Link>
      )}
      <ToolbarIconButton icon="admin_panel_settings_outlined" title="الأمان وحسابي" to="/security" />
      {mayLock && (
        <ToolbarIconButton
          icon="lock_outline"
          title="قفل الشاشة (Ctrl+Shift+L)"
          data-testid="toolbar-lock"
          onClick={() => useLockStore.getState().lock('manual')}
        />
      )}
      <ToolbarIconButton
        icon="logout"
        title="تسجيل الخروج"
        data-testid="toolbar-sign-out"
        onClick={() => void shellSignOut()}
      />
    </>
  )
}
