/*
 * Draws a modal lock dialog over the application while the lock store says locked and a session
 * exists, and offers the ways to open it. The outer component decides whether anything is shown;
 * the inner one mounts afresh at each lock, so a typed password or code does not outlive it. One
 * unlock object is created there and handed to the forms: it carries the busy flag, the error and
 * the challenge, and the challenge decides whether the password form or the code form stands in
 * the dialog. Leaving goes through the same object.
 */
import { useEffect, useRef, useState } from 'react'
import { hasNativeBiometricBridge } from '#src/auth/biometric-bridge.ts'
import { biometricStaffOfUser } from '#src/auth/biometric-staff.ts'
import { type LockReason, useLockStore } from '#src/auth/lock-store.ts'
import { hasOfflineVerifier } from '#src/auth/offline-password.ts'
import { useAppStore, useOnline, useTenant } from '#src/core/app-store.ts'
import { useBrand } from '#src/core/brand/brand.ts'
import { brandLogoUrl } from '#src/core/brand/theme.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { type Session, sessionDisplayName, sessionEmail } from '#src/core/session.ts'
import { Button } from '#src/ui/button.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { Lattice } from '#src/ui/lattice.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { isScreenLocked } from './locked-keys.ts'
import { useRenewalLock } from './renewal-lock.ts'
import { useUnlock } from './use-unlock.ts'

interface LockScreenProps {
  onSignOut: () => Promise<void>
}

/** Covers everything until the signed-in person proves who they are. */
export function LockScreen({ onSignOut }: LockScreenProps) {
  const { locked, reason } = useLockStore()
  // Called above the early return because hooks must run in the same order at every render; so it
  // also runs while nothing is locked.
  useRenewalLock()
  const session = useAppStore((state) => state.session)
  if (!locked || !session) return null
  // A lock without a recorded reason is worded as an idle one.
  return <LockedScreen session={session} reason={reason ?? 'idle'} onSignOut={onSignOut} />
}

function LockedScreen({
  session,
  reason,
  onSignOut,
}: LockScreenProps & { session: Session; reason: LockReason }) {
  const dialogRef = useRef<HTMLDialogElement>(null)
  const brand = useBrand()
  const tenant = useTenant()
  const unlock = useUnlock(session, onSignOut)

  // The empty dependency list opens the dialog once per mount. If the browser closes it later,
  // onClose below opens it again.
  useEffect(() => {
    // As a modal dialog of the browser it stands above every other layer, and nothing else can be reached.
    dialogRef.current?.showModal()
  }, [])

  // onClose asks the stores at the moment of the event, not the values of this render, so a close
  // that follows an unlock does not reopen the dialog. The logo falls back with || so that an
  // empty logoUrl also gives way to the picture of the brand.
  return (
    <dialog
      ref={dialogRef}
      closedby="none"
      aria-labelledby="lock-title"
      data-testid="lock-screen"
      data-reason={reason}
      // Some browsers close a dialog on the second press of "back", whatever the page says.
      onClose={() => isScreenLocked() && dialogRef.current?.showModal()}
      className="on-dark fixed inset-0 isolate z-100 m-0 flex h-dvh max-h-none w-screen max-w-none flex-col overflow-y-auto bg-sidebar-bg px-4 py-8 text-ink"
    >
      <Lattice />
      <div className="m-auto flex w-full max-w-sm flex-col items-center gap-3">
        <div className="w-full rounded-2xl bg-surface p-6 shadow-xl [--color-focus:var(--color-accent-ink)]">
          <header className="mb-5 flex flex-col items-center text-center">
            <img
              src={tenant?.logoUrl || brandLogoUrl(brand)}
              alt=""
              width={56}
              height={56}
              className="size-14 rounded-xl object-contain"
            />
            <h2 id="lock-title" className="mt-3 font-extrabold text-2xl text-primary-ink">
              {reason === 'renewal' ? 'تأكيد كلمة المرور' : 'الشاشة مقفلة'}
            </h2>
            <Reason session={session} reason={reason} />
          </header>
          {unlock.challenge ? <CodeForm unlock={unlock} /> : <UnlockForm session={session} unlock={unlock} />}
        </div>
        <button
          type="button"
          disabled={unlock.busy}
          onClick={() => void unlock.leave()}
          className="touch-target min-h-10 rounded-lg px-3 font-semibold text-sm text-white/85 hover:text-white hover:underline disabled:opacity-55"
        >
          تبديل الموظف أو تسجيل الخروج
        </button>
      </div>
    </dialog>
  )
}

function Reason({ session, reason }: { session: Session; reason: LockReason }) {
  const minutes = useDevicePrefs((prefs) => prefs.autoLockMinutes)
  const email = sessionEmail(session)
  // All three texts are built and one is picked by the reason, so a new LockReason needs an entry
  // here. The minutes are the present setting of the device, not a value recorded when the screen
  // locked.
  const why = {
    manual: 'قُفلت الشاشة يدوياً',
    renewal: 'يطلب الخادم كلمة المرور مرة أخرى، وكل شيء باقٍ كما تركته',
    idle: `قُفلت الشاشة بعد ${minutes} ${minuteWord(minutes)} من الخمول`,
  }[reason]
  return (
    <p className="mt-1 text-balance text-secondary text-sm">
      <span>{why}</span>
      {reason === 'renewal' ? <br /> : ' — '}
      <bdi>{sessionDisplayName(session)}</bdi>
      {email && (
        <>
          {' ('}
          <bdi dir="ltr">{email}</bdi>)
        </>
      )}
    </p>
  )
}

/**
 * Picks the Arabic form that goes with the number: 2 takes the dual, 3 to 10 the plural, and
 * others, such as 1, 15 or 30, the singular.
 */
function minuteWord(minutes: number): string {
  if (minutes === 2) return 'دقيقتَين'
  return minutes >= 3 && minutes <= 10 ? 'دقائق' : 'دقيقة'
}

function UnlockForm({ session, unlock }: { session: Session; unlock: ReturnType<typeof useUnlock> }) {
  const { busy, error } = unlock
  const online = useOnline()
  const slug = useTenant()?.slug
  const [password, setPassword] = useState('')
  const fieldRef = useRef<HTMLInputElement>(null)
  const userId = session.user.id
  // Kept apart from the reason in the header. While it is set, the offline notice is left out and
  // a card counts even without the native bridge.
  const renewalDue = useLockStore((state) => state.renewalDue)
  // Without a card for this user the fingerprint button is left out, whatever the device can do,
  // and the password button takes the primary look instead.
  const card = biometricStaffOfUser(userId, slug)
  // A passkey of the browser proves the person to the server alone.
  const fingerprint = hasNativeBiometricBridge() || renewalDue ? card : null

  useEffect(() => {
    // A moment later, when the dialog has settled the focus.
    const timer = setTimeout(() => fieldRef.current?.focus(), 50)
    // The form can go before the 50 ms are over, for instance when a challenge brings the code
    // form.
    return () => clearTimeout(timer)
  }, [])
  // Busy is a dependency as well, so the same error text after a second failed try still selects
  // the field. With its text selected, the next password typed replaces the old one.
  useEffect(() => {
    // A disabled field has lost the focus by now.
    if (error && !busy) fieldRef.current?.select()
  }, [error, busy])

  return (
    <form
      onSubmit={(event) => {
        // The browser would otherwise submit the form itself and load the page anew.
        event.preventDefault()
        void unlock.byPassword(password)
      }}
      className="flex flex-col gap-3"
    >
      {!online && !renewalDue && (
        <Notice kind="warning">
          {hasOfflineVerifier(userId)
            ? 'بلا اتصال — يُفكّ القفل بالبصمة المحلية لكلمة المرور على هذا الجهاز.'
            : 'بلا اتصال — لا بصمة محلية بعد؛ يلزم اتصال بالخادم لفكّ القفل.'}
        </Notice>
      )}
      <LockError error={error} />
      {fingerprint && (
        <Button
          variant="primary"
          icon="fingerprint"
          disabled={busy}
          data-testid="lock-biometric-unlock"
          onClick={() => void unlock.byFingerprint(fingerprint)}
        >
          فكّ القفل بالبصمة
        </Button>
      )}
      <TextField
        ref={fieldRef}
        type="password"
        label="كلمة المرور"
        ltr
        autoComplete="current-password"
        value={password}
        disabled={busy}
        onChange={(event) => setPassword(event.target.value)}
      />
      <Button
        type="submit"
        variant={fingerprint ? 'outline' : 'primary'}
        icon="lock_open"
        loading={busy}
        data-testid="lock-unlock"
      >
        فكّ القفل
      </Button>
    </form>
  )
}

/**
 * A null error passes through && and React draws nothing for it.
 */
const LockError = ({ error }: { error: string | null }) =>
  error && (
    <Notice kind="danger" data-testid="lock-error">
      {error}
    </Notice>
  )

/**
 * Takes the place of the password form while the unlock object holds a challenge. As it is another
 * component, the password state is dropped with the swap, and going back starts with an empty
 * password field.
 */
function CodeForm({ unlock }: { unlock: ReturnType<typeof useUnlock> }) {
  const [code, setCode] = useState('')
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault()
        void unlock.byCode(code)
      }}
      className="flex flex-col gap-3"
    >
      <LockError error={unlock.error} />
      <TextField
        autoFocus
        label="رمز التحقق"
        ltr
        inputMode="numeric"
        autoComplete="one-time-code"
        value={code}
        disabled={unlock.busy}
        onChange={(event) => setCode(event.target.value)}
      />
      <Button type="submit" variant="primary" icon="lock_open" loading={unlock.busy}>
        فكّ القفل
      </Button>
    </form>
  )
}
