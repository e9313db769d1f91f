/*
 * Shows the authenticator factors of the signed-in account and lets the user add or remove one.
 * The panel keeps one dialog state, so at most one of the three dialogs is open at a time. Adding
 * starts with a request for an enrolment: its answer opens the dialog with the QR code, while a
 * failure that calls for a password opens the proof dialog, after which the same request runs
 * again. The enrolment and removal dialogs each run their own action and hand it the same
 * `refresh` keys, so the list can be read again once a change went through.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { needsPassword, PasswordProofDialog } from '#src/auth/password-proof.tsx'
import {
  groupSecret,
  type MfaFactor,
  mfaDelete,
  mfaFactors,
  otpDigits,
  type TotpEnrollment,
  totpEnroll,
  totpName,
  totpVerify,
} from '#src/auth/second-factor.ts'
import { useRuntime } from '#src/core/runtime.tsx'
import { activityQueries } from '#src/domain/activity/activity-log.ts'
import { Button } from '#src/ui/button.tsx'
import { TextField, type TextFieldProps } from '#src/ui/fields.tsx'
import { FormDialog } from '#src/ui/form-dialog.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { QrCode } from '#src/ui/qr-code.tsx'
import { isQueryPending, QueryLoadState } from '#src/ui/query-state.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { KeyRow } from './key-row.tsx'

/**
 * Shared by the query and by `refresh`; if the two differed, a change would no longer reach the
 * list.
 */
const factorsKey = 'own-factors'
/**
 * React Query matches keys by prefix unless told otherwise, so `['own-factors']` also covers the
 * panel's key with the user id behind it. The activity queries are included because adding or
 * removing a factor is expected to show there as well.
 */
const refresh = [[factorsKey], ...activityQueries]

/**
 * Each kind carries what its dialog needs, so the enrolment dialog cannot be opened without a
 * secret, nor the removal dialog without a factor. `null` means that no dialog is open.
 */
type OpenDialog =
  | { kind: 'proof' }
  | { kind: 'enrol'; enrollment: TotpEnrollment }
  | { kind: 'remove'; factor: MfaFactor }
  | null

/**
 * Uses `||` and not `??` so that a blank name falls back too: a name of two spaces trims to an
 * empty string and gives `totpName`, just as a missing one does.
 */
const nameOf = ({ name }: MfaFactor) => name?.trim() || totpName

/** The authenticator apps whose codes the account asks for after the password. */
export function TotpPanel() {
  const { api, auth } = useRuntime()
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)
  // The user id is part of the key so that a change of account does not show the factors of the
  // previous one. With `gcTime: 0` the result is dropped from the cache once no component uses it,
  // so coming back to the panel loads the factors afresh.
  const query = useQuery({
    queryKey: [factorsKey, auth.session?.user.id],
    queryFn: () => mfaFactors(api, auth.accessToken ?? ''),
    gcTime: 0,
  })
  // Runs before any dialog is open, from the button and once more after the password was proven.
  // The dialog appears when the enrolment has arrived, and until then the button shows that it is
  // loading.
  const enrol = useAction({
    call: () => totpEnroll(api, auth.accessToken ?? ''),
    onDone: (enrollment) => setDialog({ kind: 'enrol', enrollment }),
    // The proof dialog is opened just for a failure that `needsPassword` recognises; after another
    // failure the dialog state stays as it was.
    onError: (failure) => needsPassword(failure) && setDialog({ kind: 'proof' }),
  })

  // Has to stay below the hooks: returning before them would change the number of hooks between
  // two renders, which React does not allow.
  if (isQueryPending(query)) return <QueryLoadState q={query} />
  // Unverified factors are left out, so an account with a single unconfirmed one still reads as
  // not protected and gets the primary button. A failed load without data gives an empty list as
  // well, which is why the text saying that the protection is off also asks for `query.data`.
  const factors = query.data?.factors.filter(({ verified }) => verified) ?? []
  return (
    <>
      <p className="text-secondary text-sm">
        طبقة حماية إضافية فوق كلمة المرور: رمز متغيّر من تطبيق مصادقة (Google Authenticator، Microsoft
        Authenticator، Authy…) يُطلب عند كل دخول بكلمة المرور. الدخول بمفتاح المرور من هذا الجهاز لا يحتاج
        الرمز.
      </p>
      {query.data === undefined && (
        <Notice kind="warning">{query.error?.message || 'تعذّر قراءة حالة التحقق الثنائي'}</Notice>
      )}
      {query.data && factors.length === 0 && (
        <p className="text-hint text-sm">
          التحقق الثنائي غير مفعّل — كلمة المرور وحدها تكفي للدخول إلى حسابك.
        </p>
      )}
      {factors.length > 0 && (
        <ul className="divide-y divide-border">
          {factors.map((factor) => (
            <KeyRow
              key={factor.id}
              icon="shield"
              name={nameOf(factor)}
              since="فُعِّل"
              at={factor.created_at}
              usedAt={factor.last_used_at}
              removeLabel={`إلغاء ${nameOf(factor)}`}
              onRemove={() => setDialog({ kind: 'remove', factor })}
            />
          ))}
        </ul>
      )}
      <div className="flex flex-wrap gap-2">
        <Button
          variant={factors.length > 0 ? 'outline' : 'primary'}
          icon="shield"
          loading={enrol.busy}
          onClick={() => void enrol.run()}
        >
          {factors.length > 0 ? 'إضافة تطبيق آخر' : 'تفعيل التحقق الثنائي'}
        </Button>
        <RefreshButton query={query} />
      </div>
      {dialog?.kind === 'proof' && (
        <PasswordProofDialog
          onClose={close}
          onProven={() => {
            // Closes first, because the repeated request sets the dialog itself when it ends;
            // closing afterwards could wipe out the enrolment dialog it has just opened.
            close()
            void enrol.run()
          }}
        />
      )}
      {dialog?.kind === 'enrol' && <EnrolDialog enrollment={dialog.enrollment} onClose={close} />}
      {dialog?.kind === 'remove' && (
        <RemoveDialog factor={dialog.factor} asksCode={query.data?.totp === true} onClose={close} />
      )}
    </>
  )
}

/**
 * The caller's props are spread first, so the numeric keyboard, the one-time-code autofill and the
 * left-to-right direction set here win over whatever is passed in.
 */
const CodeField = (props: TextFieldProps) => (
  <TextField
    {...props}
    ltr
    inputMode="numeric"
    autoComplete="one-time-code"
    placeholder="000000"
    autoFocus
    inputClassName="num text-lg tracking-widest"
  />
)

/**
 * The enrolment was already created when this opens; confirming proves that the app produces
 * matching codes. Closing the dialog without confirming makes no request from here.
 */
function EnrolDialog({ enrollment, onClose }: { enrollment: TotpEnrollment; onClose: () => void }) {
  const { api, auth } = useRuntime()
  // The secret is shown for typing by hand as `secret_grouped`; where that is missing or empty,
  // `groupSecret` does the grouping here.
  const { id, digits, secret, secret_grouped, otpauth_uri, issuer, account } = enrollment
  const [code, setCode] = useState('')
  const confirm = useAction({
    async call() {
      // Stops an incomplete code before it costs a request: with `digits` at 6, a code of five
      // digits throws. As `call` is async, the throw becomes a rejected promise, so it takes the
      // same way out as a refused `totpVerify`.
      if (otpDigits(code).length !== digits) throw new Error(`أدخل الرمز المكوّن من ${digits} أرقام`)
      await totpVerify(api, auth.accessToken ?? '', id, code)
    },
    success: 'فُعِّل التحقق الثنائي — سيُطلب رمز التطبيق عند كل دخول بكلمة المرور',
    refresh,
    onDone: onClose,
  })
  return (
    <FormDialog
      title="تفعيل التحقق الثنائي"
      size="sm"
      submitLabel="تأكيد"
      busy={confirm.busy}
      onSubmit={() => confirm.run()}
      onClose={onClose}
    >
      <ol className="list-decimal space-y-1 ps-5 text-sm">
        <li>افتح تطبيق المصادقة على جوالك واختر «إضافة حساب».</li>
        <li>امسح الرمز أو أدخل السرّ يدوياً.</li>
        <li>أدخل الرمز المكوّن من {digits} أرقام الظاهر في التطبيق.</li>
      </ol>
      <div className="self-center rounded-lg bg-white p-1">
        <QrCode data={otpauth_uri} label="رمز QR للتحقق الثنائي" size={180} level="M" />
      </div>
      <div className="rounded-lg bg-surface-variant px-3 py-2 text-center">
        <p className="text-hint text-xs">السرّ (للإدخال اليدوي)</p>
        <p dir="ltr" className="select-all font-bold font-mono text-sm">
          {secret_grouped || groupSecret(secret)}
        </p>
        <p dir="ltr" translate="no" className="break-all text-secondary text-xs">
          {issuer} · {account}
        </p>
      </div>
      <CodeField label="رمز التطبيق" value={code} onChange={(event) => setCode(event.target.value)} />
    </FormDialog>
  )
}

interface RemoveDialogProps {
  factor: MfaFactor
  /**
   * Set from the `totp` flag that came with the factor list, and not from the factor itself;
   * anything but `true` there means that no code is asked for.
   */
  asksCode: boolean
  onClose: () => void
}

function RemoveDialog({ factor, asksCode, onClose }: RemoveDialogProps) {
  const { api, auth } = useRuntime()
  const [code, setCode] = useState('')
  const remove = useAction({
    // Passes `undefined` when no field was shown, so that the untouched state of the field is not
    // sent as if it were a code.
    call: () => mfaDelete(api, auth.accessToken ?? '', factor.id, asksCode ? code : undefined),
    success: 'أُلغي عامل التحقق',
    failure: 'تعذّر إلغاء العامل',
    refresh,
    onDone: onClose,
  })
  return (
    <FormDialog
      title="إلغاء التحقق الثنائي"
      size="sm"
      submitLabel="إلغاء العامل"
      danger
      busy={remove.busy}
      onSubmit={() => remove.run()}
      onClose={onClose}
    >
      <p className="text-sm">سيعود الدخول إلى كلمة المرور وحدها.</p>
      {asksCode && (
        <CodeField
          label="رمز حالي من التطبيق لتأكيد الحذف"
          value={code}
          onChange={(event) => setCode(event.target.value)}
        />
      )}
    </FormDialog>
  )
}
