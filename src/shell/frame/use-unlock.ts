/*
 * Opens a locked screen by password, second-step code or fingerprint, or leaves it by signing out.
 * Each way runs through `attempt`, which holds `busy`, clears the old error and shows what the way
 * returns: a text is a refusal, null is none. Where `needsSignIn` holds, the proof is a whole
 * sign-in through `auth`, and a second step it asks for is kept in `challenge` for `byCode`.
 * Otherwise `checkPassword` or `biometricUnlock` decides, and the lock store is opened from here.
 */
import { useState } from 'react'
import { biometricUnlock } from '#src/auth/biometric-bridge.ts'
import { useLockStore } from '#src/auth/lock-store.ts'
import { hasOfflineVerifier, saveOfflineVerifier, verifyOfflinePassword } from '#src/auth/offline-password.ts'
import { loginErrorInfo, MfaRequiredError } from '#src/auth/sign-in-errors.ts'
import { verifyPassword } from '#src/auth/verify-password.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore, useTenant } from '#src/core/app-store.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { useRuntime } from '#src/core/runtime.tsx'
import { isConfirmed, type Session, sessionDisplayName, sessionEmail } from '#src/core/session.ts'
import type { BiometricStaffRecord, MfaChallenge } from '#src/core/session-manager.ts'

/** The ways out of a locked screen, one attempt at a time. */
export function useUnlock(session: Session, signOut: () => Promise<void>) {
  const { api, auth } = useRuntime()
  const slug = useTenant()?.slug
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [challenge, setChallenge] = useState<MfaChallenge | null>(null)
  const email = sessionEmail(session)

  const attempt = async (prove: () => Promise<string | null>, failed: string) => {
    if (busy) return
    setBusy(true)
    setError(null)
    try {
      setError(await prove())
    } catch (failure) {
      // `auth.endIfDismissed` sees the failure first, and a text is shown only where it returns
      // false. An empty message, or a thrown value that is no Error, gives way to `failed`.
      if (!auth.endIfDismissed(failure)) setError((failure instanceof Error && failure.message) || failed)
    }
    setBusy(false)
  }

  /** Where the server has not confirmed this person, it is time to when it can be asked. */
  const needsSignIn = () =>
    !isConfirmed(session) && (useAppStore.getState().online || useLockStore.getState().renewalDue)

  /** A sign-in opens the lock by itself. */
  const signInAgain = async (work: () => Promise<Session>): Promise<string | null> => {
    try {
      await work()
      return null
    } catch (failure) {
      if (failure instanceof MfaRequiredError) {
        // Being asked for a code is no refusal: null keeps the error empty, and the kept challenge
        // is what `byCode` answers.
        setChallenge(failure.challenge)
        return null
      }
      const { kind, message } = loginErrorInfo(failure)
      // Without a challenge `byCode` does nothing, so the person starts again from the password.
      if (kind === 'mfa_expired') setChallenge(null)
      return kind === 'credentials' ? refusals.wrong : message
    }
  }

  return {
    busy,
    error,
    byPassword: (password: string) =>
      attempt(async () => {
        if (!password) return 'أدخل كلمة المرور'
        // Online with an unconfirmed session this signs in anew; offline, with no renewal due, the
        // same session goes on to `checkPassword`.
        if (needsSignIn()) return signInAgain(() => auth.signIn(email, password))
        const verdict = await checkPassword(api, session, password, slug)
        if (verdict === 'right') useLockStore.getState().unlock()
        return refusals[verdict]
      }, 'تعذّر التحقق من كلمة المرور'),
    /** The second step, where the account has one. */
    challenge,
    byCode: (code: string) =>
      attempt(
        async () => (challenge ? signInAgain(() => auth.verifyMfa(challenge, code, email)) : null),
        'تعذّر التحقق من الرمز',
      ),
    byFingerprint: (card: BiometricStaffRecord) =>
      attempt(async () => {
        if (needsSignIn()) return signInAgain(() => auth.signInWithBiometricStaff(card))
        if (await biometricUnlock(sessionDisplayName(session))) useLockStore.getState().unlock()
        return null
      }, 'تعذّر التحقق من البصمة'),
    // The lock stays until nobody is signed in any more, so that the till is never seen.
    leave: () =>
      attempt(async () => {
        await signOut()
        return null
      }, 'تعذّر تسجيل الخروج'),
  }
}

type Verdict = 'right' | 'wrong' | 'undecided' | 'unknown_here'

const refusals: Record<Verdict, string | null> = {
  right: null,
  wrong: 'كلمة المرور غير صحيحة',
  undecided: 'تعذّر التحقق بلا اتصال على هذا الجهاز — حاول حين يعود الاتصال',
  unknown_here: 'لا اتصال بالخادم ولا بصمة محلية بعد على هذا الجهاز — يلزم اتصال لفكّ القفل (أو سجّل الخروج)',
}

/** Asks the service, and this device where the service gives no answer. */
async function checkPassword(
  api: ApiClient,
  session: Session,
  password: string,
  slug: string | undefined,
): Promise<Verdict> {
  const userId = session.user.id
  if (useAppStore.getState().online) {
    try {
      if (!(await verifyPassword(api, sessionEmail(session), password, slug))) return 'wrong'
      // Kept for a later unlock without a connection, and only where the screen locks by itself.
      // Nobody waits for it, so the unlock is not held up.
      if (useDevicePrefs.getState().autoLockMinutes > 0) void saveOfflineVerifier(userId, password)
      return 'right'
    } catch (failure) {
      // Only a network failure goes on to the check on this device. Anything else reaches
      // `attempt`, and a "wrong" from the service is final.
      if (!(failure instanceof ApiError && failure.isNetwork)) throw failure
    }
  }
  const isRight = await verifyOfflinePassword(userId, password)
  // Null is neither yes nor no: with a verifier on the device it becomes "undecided", without one
  // "unknown_here".
  if (isRight === null) return hasOfflineVerifier(userId) ? 'undecided' : 'unknown_here'
  return isRight ? 'right' : 'wrong'
}
