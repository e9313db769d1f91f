/*
 * Draws the password form and gathers the other ways in round it: staff cards, provider buttons, a
 * saved passkey and the enrolment of a fingerprint. The email belongs to the parent, and the
 * running action, the error and the enrolment mode belong to signIn; what is left, such as the
 * field messages, is local. Submitting checks both fields and only then calls signIn.withPassword,
 * whose outcome returns through signIn.busy and signIn.error and also steers the focus. The cards
 * in quick decide which buttons and texts appear.
 */
import {
  type ComponentType,
  type FormEvent,
  lazy,
  Suspense,
  useEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { useOnline } from '#src/core/app-store.ts'
import { isNativeShell } from '#src/core/config.ts'
import {
  collectDeviceSignals,
  describeDevice,
  englishDeviceLabel,
  subscribeNativeDeviceInfo,
} from '#src/core/device.ts'
import { useLanguage } from '#src/core/language/use-language.ts'
import { rememberedEmail, saveLastEmail, setRememberMe } from '#src/core/session.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { openDeviceBiometricSettings } from '../biometric-bridge.ts'
import type { ExternalProvider } from '../external-sign-in.ts'
import { cardsWithoutLine, isPasswordEnough } from '../offline-ways.ts'
import { CredentialField } from './credential-field.tsx'
import { LoginErrorNotice } from './login-error-notice.tsx'
import { emailSchema, forgotPasswordAddress, isolated } from './login-rules.ts'
import { GoogleMark, MicrosoftMark } from './provider-marks.tsx'
import type { StaffRosterProps } from './staff-roster.tsx'
import type { QuickSignIn } from './use-quick-sign-in.ts'
import type { SignIn } from './use-sign-in.ts'
import { useTyped } from './use-typed.ts'

// Only devices with cards need it. Should it not be there, the password form still is.
const StaffRoster = lazy<ComponentType<StaffRosterProps>>(() =>
  import('./staff-roster.tsx').then(
    (module) => ({ default: module.StaffRoster }),
    () => ({ default: () => null }),
  ),
)

interface PasswordFormProps {
  tenant: TenantInfo
  /**
   * Held by the parent: the field shows this value, so each change must go through onEmail to
   * become visible.
   */
  email: string
  onEmail: (email: string) => void
  signIn: SignIn
  quick: QuickSignIn
  /**
   * An empty list removes the provider buttons together with the divider that leads over to the
   * email fields.
   */
  providers: readonly ExternalProvider[]
  /** Where a forgotten password is renewed; null where a person has to do it. */
  portal: string | null
}

/**
 * An undefined message means that the field passed. The texts go to the two fields as they are.
 */
type FieldErrors = { email?: string; password?: string }

export function PasswordForm(props: PasswordFormProps) {
  const { tenant, email, onEmail, signIn, quick, providers, portal } = props
  const { busy, error, enrolling, remember } = signIn
  const [password, setPassword] = useTyped('password', '')
  const [shown, setShown] = useState(false)
  // Matters only without a portal, where the question about a forgotten password opens a notice
  // instead of a link.
  const [forgotten, setForgotten] = useState(false)
  const [fieldErrors, setFieldErrors] = useState<FieldErrors>({})
  const emailField = useRef<HTMLInputElement>(null)
  const passwordField = useRef<HTMLInputElement>(null)
  const native = isNativeShell()
  const online = useOnline()

  useEffect(() => {
    // With a remembered address the cursor starts in the password field, otherwise in the email
    // field. The empty dependency list keeps later renders from pulling the focus away while
    // someone types.
    const first = rememberedEmail() ? passwordField : emailField
    first.current?.focus()
  }, [])

  useEffect(() => {
    // Nothing moves while an action runs or when the error names no field. busy is a dependency,
    // so an error set during the action is still dealt with once it ends.
    if (busy || !error?.focus) return
    // Selecting the refused password lets the next keystroke replace it; every other named field
    // leads to the email.
    if (error.focus === 'password') passwordField.current?.select()
    else emailField.current?.focus()
  }, [busy, error])

  // Without an argument it follows the enrolment mode of the current render. startEnrolment passes
  // true, so that one press can sign in and enrol without waiting for a state change to be
  // rendered.
  function submit(enrol = enrolling) {
    if (busy) return
    const checked = emailSchema.safeParse(email.trim())
    const errors: FieldErrors = {
      email: checked.success ? undefined : checked.error.issues[0]?.message,
      password: password ? undefined : 'أدخل كلمة المرور',
    }
    // Sets both messages at once, and also clears old ones, since a field that passed gets
    // undefined. Focus then goes to the topmost field with a message: with both empty, that is the
    // email.
    setFieldErrors(errors)
    if (errors.email) emailField.current?.focus()
    else if (errors.password) passwordField.current?.focus()
    else void signIn.withPassword(email, password, enrol)
  }

  // Has two outcomes. With no visible cards and a complete form, the press signs in and enrols
  // straight away. Otherwise it only switches the form to enrolment mode, clears old messages and
  // puts the cursor where typing should go on.
  function startEnrolment() {
    if (busy) return
    const emailIsValid = emailSchema.safeParse(email.trim()).success
    if (quick.visible.length === 0 && emailIsValid && password) {
      submit(true)
      return
    }
    signIn.setError(null)
    setFieldErrors({})
    signIn.setEnrolling(true)
    // Those who have a card sign in with it: the form is now for somebody else.
    const forAnother = quick.visible.length > 0 && email !== '' && email === rememberedEmail()
    // With one card and the remembered address still in the field, both fields are emptied, so
    // that the next person does not enrol with the details of the last. An address that differs
    // from the remembered one was typed for this purpose and stays.
    if (forAnother) {
      onEmail('')
      setPassword('')
    }
    // forAnother has to be asked here too: email and emailIsValid are values of this render and
    // still describe the old address after onEmail('').
    const next = !forAnother && emailIsValid ? passwordField : emailField
    // By the time the timer fires, React has rendered the changes made above, so the focus lands
    // in the updated form. The ref is read only then, and a form that has gone by that time is
    // skipped.
    setTimeout(() => next.current?.focus(), 20)
  }

  // The checkbox draws signIn.remember, while the session module keeps its own setting, so both
  // must be told. Switching off also calls saveLastEmail without an address; switching on saves
  // none here.
  function changeRemember(on: boolean) {
    signIn.setRemember(on)
    setRememberMe(on)
    if (!on) saveLastEmail()
  }

  const blocked = busy !== null
  // Hidden cards count as well: with 0 visible and 2 hidden the roster must still appear, because
  // it holds the button that brings them back. Where there are no cards at all, its module is not
  // loaded.
  const hasCards = quick.visible.length + quick.hidden.length > 0
  return (
    <form
      noValidate
      aria-busy={busy === 'login'}
      className="flex flex-col gap-5"
      onSubmit={(event: FormEvent) => {
        event.preventDefault()
        // Called with empty brackets on purpose: passed on directly as the handler, submit would
        // take the event for enrol.
        submit()
      }}
    >
      {!online && !error && <OfflineAdvice quick={quick} />}
      {error && <LoginErrorNotice {...error} />}
      {hasCards && quick.available && (
        <Suspense fallback={<RosterPlace quick={quick} />}>
          <StaffRoster slug={tenant.slug} quick={quick} signIn={signIn} />
        </Suspense>
      )}
      {enrolling && quick.available && <EnrolBanner quick={quick} signIn={signIn} />}
      {providers.length > 0 && <ProviderButtons providers={providers} signIn={signIn} native={native} />}

      <div className="flex flex-col gap-4">
        <CredentialField
          ref={emailField}
          label="البريد الإلكتروني"
          icon="email"
          type="email"
          name="email"
          inputMode="email"
          autoComplete="username webauthn"
          autoCapitalize="none"
          spellCheck={false}
          placeholder="name@example.com"
          value={email}
          error={fieldErrors.email}
          onChange={(event) => onEmail(event.target.value)}
        />
        <CredentialField
          ref={passwordField}
          label="كلمة المرور"
          icon="lock"
          type={shown ? 'text' : 'password'}
          name="password"
          autoComplete="current-password"
          placeholder="••••••••"
          value={password}
          error={fieldErrors.password}
          onChange={(event) => setPassword(event.target.value)}
          action={
            <IconButton
              tabIndex={-1}
              icon={shown ? 'visibility_off' : 'visibility'}
              title={shown ? 'إخفاء كلمة المرور' : 'إظهار كلمة المرور'}
              onClick={() => setShown(!shown)}
            />
          }
        />
        <div>
          <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-1">
            <label className="flex min-h-6 cursor-pointer items-center gap-2.5 font-semibold text-sm">
              <input
                type="checkbox"
                className="size-4.5 accent-primary"
                aria-describedby="login-remember-hint"
                checked={remember}
                onChange={(event) => changeRemember(event.target.checked)}
              />
              <span>تذكّرني على هذا الجهاز</span>
            </label>
            {portal ? (
              <a
                data-testid="pos-forgot-password-link"
                href={forgotPasswordAddress(portal, email)}
                target="_blank"
                rel="noreferrer"
                className="touch-target font-semibold text-accent-ink text-sm hover:underline"
              >
                نسيت كلمة المرور؟
              </a>
            ) : (
              <button
                type="button"
                aria-expanded={forgotten}
                onClick={() => setForgotten(!forgotten)}
                className="touch-target font-semibold text-accent-ink text-sm hover:underline"
              >
                نسيت كلمة المرور؟
              </button>
            )}
          </div>
          <p id="login-remember-hint" className="ps-7 text-hint text-xs">
            {native ? '(تبقى الجلسة محفوظة بعد إغلاق التطبيق)' : '(تبقى الجلسة بعد إغلاق المتصفح)'}
          </p>
          {forgotten && (
            <Notice className="mt-2">
              يُصدر لك مالك المتجر أو مديره كلمة مرور جديدة، ويُصدرها للمالك من يدير الخادم.
            </Notice>
          )}
        </div>
      </div>

      <div className="flex flex-col gap-2.5">
        <Button
          type="submit"
          variant="primary"
          loading={busy === 'login'}
          disabled={blocked}
          icon={enrolling ? 'fingerprint' : undefined}
          className="min-h-12 text-base"
        >
          {enrolling ? 'تحقّق وسجّل بصمتي الآن' : 'تسجيل الدخول'}
        </Button>
        {quick.available && !enrolling && (
          <Button
            data-testid="login-biometric-enroll-btn"
            icon="fingerprint"
            disabled={blocked}
            onClick={startEnrolment}
            variant={quick.visible.length ? 'ghost' : 'outline'}
            className={quick.visible.length ? '' : 'min-h-11'}
          >
            {quick.visible.length ? '+ تسجيل حساب موظف آخر بالبصمة' : 'تسجيل وتفعيل الدخول بالبصمة'}
          </Button>
        )}
        {quick.webPasskeys && quick.visible.length === 0 && !enrolling && (
          <Button
            data-testid="login-existing-passkey-btn"
            variant="ghost"
            icon="key"
            loading={busy === 'passkey'}
            disabled={blocked}
            onClick={() => void signIn.withPasskey(email)}
          >
            {busy === 'passkey' ? 'بانتظار جهازك…' : 'لديك مفتاح مرور محفوظ مسبقاً؟ ادخل بالبصمة مباشرةً'}
          </Button>
        )}
      </div>
      <DeviceLine />
    </form>
  )
}

/** As high as the cards will be, so that nothing moves under the finger. */
const RosterPlace = ({ quick: { visible, hidden } }: { quick: QuickSignIn }) => (
  <div
    className="rounded-xl border border-border"
    style={{ height: Math.min(61 * visible.length, 288) + (hidden.length ? 41 : 0) + 59 }}
  />
)

/** Promises only what this device can do by itself. */
function OfflineAdvice({ quick: { available, visible } }: { quick: QuickSignIn }) {
  // The text speaks for all registered staff, so every visible card has to work without a line: 2
  // out of 3 fall through to the warning. The length check shuts out the empty list, for which 0
  // === 0 would hold.
  if (available && visible.length > 0 && cardsWithoutLine(visible).length === visible.length) {
    return (
      <Notice kind="info">
        الإنترنت مقطوع حالياً — يمكن لجميع الموظفين المسجّلين على هذا الجهاز الدخول والتبديل بالبصمة وفتح وإغلاق
        الورديات والبيع بلا توقف.
      </Notice>
    )
  }
  // Whether a password can serve without a line is left to isPasswordEnough, so that the hopeful
  // text appears only where it returns true.
  return (
    <Notice kind="warning">
      {isPasswordEnough()
        ? 'لا يوجد اتصال بالإنترنت — من دخل بكلمة مروره على هذا الجهاز من قبل يدخل بها الآن أيضاً.'
        : 'لا يوجد اتصال بالإنترنت — الدخول على هذا الجهاز يحتاج اتصالاً.'}
    </Notice>
  )
}

/**
 * Explains the enrolment mode and offers the way out of it. The settings button needs the reason
 * 'not_enrolled' and stays away while there is no deviceStatus. Cancelling only ends the mode;
 * what has been typed remains in the fields.
 */
function EnrolBanner({ quick, signIn }: { quick: QuickSignIn; signIn: SignIn }) {
  return (
    <section
      data-testid="biometric-enroll-banner"
      className="flex gap-3 rounded-xl border border-accent/40 bg-accent-light/60 p-3.5"
    >
      <Icon name="fingerprint" size={24} className="mt-0.5 text-accent-ink" />
      <div className="flex min-w-0 flex-1 flex-col items-start gap-2">
        <div>
          <h2 className="font-bold text-sm">ربط حسابك بالدخول السريع بالبصمة</h2>
          <p className="text-secondary text-xs">
            أدخل بريدك وكلمة مرورك (أو اختر Google / Microsoft) لمرة واحدة فقط — وسنفعّل بصمتك فوراً للدخول
            بلمسة واحدة دائماً.
          </p>
        </div>
        <div className="flex flex-wrap gap-2">
          {quick.deviceStatus?.reason === 'not_enrolled' && (
            <Button size="sm" icon="settings" onClick={() => void openDeviceBiometricSettings()}>
              فتح إعدادات البصمة في الجهاز أولاً
            </Button>
          )}
          <Button size="sm" disabled={signIn.busy !== null} onClick={() => signIn.setEnrolling(false)}>
            إلغاء
          </Button>
        </div>
      </div>
    </section>
  )
}

/**
 * The satisfies clause makes a provider without an entry a compile error, yet keeps the exact type
 * of each entry, so that Mark can be rendered and the texts read as strings.
 */
const providerLook = {
  google: { Mark: GoogleMark, text: 'المتابعة عبر Google', busyText: 'جاري المتابعة عبر Google…' },
  microsoft: {
    Mark: MicrosoftMark,
    text: 'المتابعة عبر Microsoft',
    busyText: 'جاري المتابعة عبر Microsoft…',
  },
} satisfies Record<ExternalProvider, object>

function ProviderButtons(props: { providers: readonly ExternalProvider[]; signIn: SignIn; native: boolean }) {
  const { providers, signIn, native } = props
  const { busy } = signIn
  // True while either provider's sign-in runs. Together with native it brings up the line with the
  // cancel button; a running password sign-in does not.
  const outside = busy === 'google' || busy === 'microsoft'
  return (
    <div className="flex flex-col gap-4">
      <div className="grid gap-2.5 sm:auto-cols-fr sm:grid-flow-col">
        {providers.map((provider) => {
          // Mark needs its capital letter, since JSX would take a lower-case name for an HTML tag.
          const { Mark, text, busyText } = providerLook[provider]
          return (
            <Button
              key={provider}
              data-testid={`pos-${provider}-login-btn`}
              disabled={busy !== null}
              loading={busy === provider}
              icon={<Mark />}
              onClick={() => void signIn.withProvider(provider)}
              className="min-h-11 px-2"
            >
              {busy === provider ? busyText : text}
            </Button>
          )
        })}
      </div>
      {native && outside && (
        <p className="text-center text-secondary text-xs">
          أكمل اختيار حسابك في النافذة المفتوحة للعودة تلقائياً{' '}
          <button
            type="button"
            onClick={signIn.cancelExternal}
            className="touch-target font-bold text-accent-ink hover:underline"
          >
            إلغاء
          </button>
        </p>
      )}
      <div className="flex items-center gap-3 text-hint text-xs">
        <span className="h-px flex-1 bg-border" />
        <span>أو بالبريد الإلكتروني</span>
        <span className="h-px flex-1 bg-border" />
      </div>
    </div>
  )
}

/**
 * Returns plain text and not the signals or the description, because React compares snapshots by
 * identity: equal strings count as unchanged, while a fresh object on each read would cause render
 * after render. Without signals the label is empty.
 */
const readDeviceLabel = () => {
  const signals = collectDeviceSignals()
  return signals ? describeDevice(signals).label : ''
}

function DeviceLine() {
  // Reads the label again whenever subscribeNativeDeviceInfo reports a change, so details that
  // arrive after the first render still reach the line.
  const label = useSyncExternalStore(subscribeNativeDeviceInfo, readDeviceLabel, readDeviceLabel)
  // The hook stands in the condition itself and not in a branch, so it runs on every render as
  // React demands.
  const shownLabel = useLanguage() === 'en' ? englishDeviceLabel(label) : label
  return (
    <p data-testid="login-device-label" className="text-pretty text-center text-2xs text-hint">
      {`سيُسجَّل هذا الجهاز كـ «${isolated(shownLabel)}» — يمكن تسميته لاحقاً من «الأمان»`}
    </p>
  )
}
