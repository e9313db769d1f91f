/*
 * Lists the signed-in person's passkeys and lets them add or remove one. A single query gathers
 * whether the platform offers passkeys, what the device can do and the keys themselves; the panel
 * is drawn from that answer. Adding and removing don't wait for a new read: they patch the cached
 * list through one helper. Errors and successes of these steps go into one shared message, which
 * each new attempt clears first.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import {
  biometricStatus,
  hasNativeBiometricBridge,
  openDeviceBiometricSettings,
} from '#src/auth/biometric-bridge.ts'
import {
  deletePasskey,
  isPasskeySupported,
  listPasskeys,
  type Passkey,
  passkeysEnabled,
  platformAuthenticatorAvailable,
  registerPasskey,
} from '#src/auth/passkeys.ts'
import { usePasswordProof } from '#src/auth/password-proof.tsx'
import { ApiError } from '#src/core/api-error.ts'
import { useRuntime } from '#src/core/runtime.tsx'
import { activityQueries } from '#src/domain/activity/activity-log.ts'
import { Button } from '#src/ui/button.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { QueryLoadState } from '#src/ui/query-state.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { KeyRow } from './key-row.tsx'

/** What a person signs in with in place of the password: their own keys, made and taken away. */
export function PasskeysPanel() {
  const { api, auth } = useRuntime()
  const queries = useQueryClient()
  // Renewed every half hour: a page that stays open must not send the one that it was drawn with.
  const jwt = () => auth.accessToken ?? ''
  // The two belong together: askPassword is handed to the registration, and proofDialog has to be
  // in the rendered tree for the question to be seen.
  const { askPassword, proofDialog } = usePasswordProof()
  // One object for both kinds of message, replaced as a whole, so a new error removes an old
  // success and the other way round.
  const [said, setSaid] = useState<{ error?: string; notice?: string }>({})
  const isSupported = isPasskeySupported()
  // The user's id is part of the key, so one account's cached keys aren't shown to the next person
  // who signs in on the same device.
  const key = ['own-passkeys', auth.session?.user.id]
  const query = useQuery({
    queryKey: key,
    // The keys are asked for only if the platform offers them. A failure to list them is caught
    // and becomes an empty list with a message, so the panel still opens and a key can be added; a
    // failure of the first call fails the query as a whole.
    queryFn: async () => {
      const isOffered = await passkeysEnabled(api)
      // Without the native bridge the device counts as enrolled and biometricStatus isn't called.
      // With it, only the reason not_enrolled counts against the device; another reason doesn't
      // bring up the warning.
      return {
        isOffered,
        hasSensor: await platformAuthenticatorAvailable(),
        isEnrolled: !hasNativeBiometricBridge() || (await biometricStatus()).reason !== 'not_enrolled',
        passkeys: isOffered ? await listPasskeys(api, jwt()).catch(tell('تعذّر تحميل المفاتيح')) : [],
      }
    },
    enabled: isSupported,
    // Another device or person may have changed them since.
    gcTime: 0,
  })
  const { data } = query
  // Builds a failure handler around a fallback text. An ApiError is shown with its own message,
  // anything else with the fallback. The empty list it returns is there for the catch in the
  // query, which needs a value to go on with.
  function tell(otherwise: string) {
    return (failure: unknown): Passkey[] => {
      setSaid({ error: failure instanceof ApiError ? failure.message : otherwise })
      return []
    }
  }
  // Changes nothing while no answer is cached, since undefined is passed through. Otherwise it
  // replaces the keys alone and keeps the other facts of the answer.
  function keep(change: (passkeys: Passkey[]) => Passkey[]): void {
    // A list that is on its way was read before.
    void queries.cancelQueries({ queryKey: key })
    queries.setQueryData<typeof data>(key, (now) => now && { ...now, passkeys: change(now.passkeys) })
  }

  const add = useAction({
    async call() {
      setSaid({})
      return registerPasskey(api, jwt(), null, { askPassword })
    },
    // The new key goes to the top of the list.
    onDone(passkey) {
      keep((passkeys) => [passkey, ...passkeys])
      setSaid({ notice: `أُضيف «${passkey.name}» — تستطيع الدخول به من شاشة الدخول بلا كلمة مرور` })
    },
    onError: tell('تعذّر إضافة المفتاح'),
    refresh: activityQueries,
  })
  const remove = useAction({
    async call(passkey: Passkey) {
      setSaid({})
      await deletePasskey(api, jwt(), passkey.id)
    },
    confirm: ({ name }) => ({
      title: 'حذف مفتاح المرور',
      body: `حذف «${name}»؟ لن تستطيع الدخول به بعد الآن.`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    // Matched by id, as the names of two keys may be the same.
    onDone: (_nothing, { id }) => keep((passkeys) => passkeys.filter((passkey) => passkey.id !== id)),
    onError: tell('تعذّر حذف المفتاح'),
    refresh: activityQueries,
  })
  // Either action blocks the buttons of both and the refresh, so the list isn't changed from two
  // sides at once.
  const busy = add.busy || remove.busy

  if (!isSupported) return <p className="text-secondary text-sm">هذا المتصفح لا يدعم مفاتيح المرور.</p>
  // Reached while the first read is running or after it failed. These early returns have to stay
  // below the hooks, which must run on each render.
  if (!data) return <QueryLoadState q={query} />
  if (!data.isOffered) {
    return <p className="text-secondary text-sm">الدخول بمفاتيح المرور غير مفعّل على المنصة حالياً.</p>
  }
  // At most one of the two hints shows: the missing sensor is mentioned only when the device isn't
  // already asking to be set up.
  return (
    <>
      <p className="text-secondary text-sm">
        ادخل إلى الكاشير بالبصمة أو الوجه أو رمز الجهاز بلا كلمة مرور — ويمكن لأكثر من موظف على نفس الجهاز
        تسجيل بصمته للدخول السريع إلى حسابه مباشرةً.
      </p>
      {!data.isEnrolled && (
        <Notice kind="warning" className="flex flex-wrap items-center justify-between gap-3">
          لم تُفعَّل بصمة الإصبع أو Windows Hello في إعدادات الجهاز بعد.
          <Button size="sm" onClick={() => void openDeviceBiometricSettings()}>
            فتح إعدادات البصمة في الجهاز
          </Button>
        </Notice>
      )}
      {data.isEnrolled && !data.hasSensor && (
        <p className="text-hint text-xs">
          لا يوجد مستشعر بصمة/وجه على هذا الجهاز — يمكنك استعمال مفتاح أمان USB/NFC أو جوالك عبر QR.
        </p>
      )}
      <div className="flex flex-wrap gap-2">
        <Button
          variant="primary"
          icon="fingerprint"
          loading={add.busy}
          disabled={busy}
          onClick={() => void add.run()}
        >
          {add.busy ? 'بانتظار جهازك…' : 'إضافة مفتاح من هذا الجهاز'}
        </Button>
        <RefreshButton query={query} disabled={busy} />
      </div>
      {said.error && <Notice kind="danger">{said.error}</Notice>}
      {said.notice && <Notice kind="success">{said.notice}</Notice>}
      {data.passkeys.length === 0 && (
        <p className="text-hint text-sm">لا مفاتيح بعد. أضف مفتاحاً من جوالك أو حاسوبك — يحتاج ثوانٍ.</p>
      )}
      {data.passkeys.length > 0 && (
        <ul className="divide-y divide-border">
          {data.passkeys.map((passkey) => (
            <KeyRow
              key={passkey.id}
              icon="fingerprint"
              name={passkey.name}
              since="أُضيف"
              at={passkey.createdAt}
              usedAt={passkey.lastUsedAt}
              removeLabel={`حذف ${passkey.name}`}
              disabled={busy}
              onRemove={() => void remove.run(passkey)}
            >
              {passkey.backedUp && ' · مُزامَن سحابياً'}
            </KeyRow>
          ))}
        </ul>
      )}
      {proofDialog}
    </>
  )
}
