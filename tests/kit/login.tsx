/*
 * Renders LoginPage in a browser page with a faked sign-in backend, so that one named state of the
 * screen can be opened by URL. The state query parameter picks an entry of states, and the module
 * then runs top to bottom: fake service, patched fetch, device and stored data, runtime, brand and
 * app store, and last the React tree. That order matters, because the page reads what the earlier
 * steps have put in place when it first renders. Once the app store holds a session, Page swaps
 * the login form for the signed-in email.
 */
import { createRoot } from 'react-dom/client'
import '#src/styles.css'
import { writeBiometricStaff } from '#src/auth/biometric-staff.ts'
import { LoginPage } from '#src/auth/login/login-page.tsx'
import { createSessionManager } from '#src/auth/session-manager.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { parseBrand, useBrandStore } from '#src/core/brand/brand.ts'
import { applyBrandToDocument } from '#src/core/brand/theme.ts'
import type { PlatformConfig } from '#src/core/config.ts'
import { LanguageRoot } from '#src/core/language/language-root.ts'
import { createRuntime, RuntimeContext } from '#src/core/runtime.tsx'
import { saveLastEmail, setRememberMe } from '#src/core/session.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { ConfirmDialogHost } from '#src/ui/confirm.tsx'
import { ToastHost } from '#src/ui/toast.tsx'
import { insideAndroidShell } from '../native-shell.ts'
import { signInService, tokenAnswer } from '../sign-in-stand-in.ts'

/**
 * The login screen by itself, over a stand-in for the sign-in service. `?state=` shows one of the states below; the
 * password is `vantu`, the code 123456.
 */
type State = {
  /**
   * Null means no store at all; leaving the field out gives the full default store.
   */
  tenant?: Partial<TenantInfo> | null
  tenantError?: string
  config?: Partial<PlatformConfig>
  /** Names of staff with a card; those in parentheses are hidden. */
  cards?: string[]
  options?: object
  settings?: Record<string, string>
  brand?: object
  offline?: boolean
  native?: boolean
  email?: string
  prepare?: (auth: ReturnType<typeof createSessionManager>) => void
}

const everything = { passkeys: true, google: true, microsoft: true }
const support = { phone: '920000000', email: 'help@korvan.example', whatsapp: '+966 50 000 0000' }
const staff = ['سارة العتيبي', 'أحمد عبد الرحمن السالم', 'Maria Santos']

const states: Record<string, State> = {
  plain: { options: {}, brand: { support } },
  offered: { options: everything, email: 'sara@noor.test', brand: { support } },
  cards: { cards: staff, options: everything, email: 'sara@noor.test', brand: { support } },
  one: { cards: staff.slice(0, 1), options: { passkeys: true } },
  hidden: { cards: staff.map((name) => `(${name})`), options: { passkeys: true } },
  offline: { offline: true },
  'offline-cards': { offline: true, cards: staff, native: true, email: 'sara@noor.test' },
  unbound: { tenant: null, config: { tenantSlug: null } },
  unknown: { tenant: null, tenantError: 'لم يُعثر على المتجر «noor»' },
  domain: { tenant: null, tenantError: 'تعذّر الوصول إلى المنصّة السحابية', config: { customHost: true } },
  native: { tenant: null, native: true, config: { tenantSlug: null } },
  bound: { native: true, options: everything },
  code: {
    options: everything,
    // Starts the screen at the second step without a password having been sent. The token m1 is
    // the one the password answer below also hands out.
    prepare: (auth) => {
      const methods = ['totp', 'passkey']
      auth.pendingMfa = { mfaToken: 'm1', methods, maskedEmail: 's***a@noor.test', expiresIn: 300 }
    },
  },
  refused: {
    email: 'sara@noor.test',
    // Plants a failure that reads as if a sign-in had just been refused.
    prepare: (auth) => {
      auth.pendingError = {
        kind: 'credentials',
        message: 'البريد الإلكتروني أو كلمة المرور غير صحيحة',
        hint: 'تأكد من لغة لوحة المفاتيح وحالة الأحرف',
        focus: 'password',
      }
    },
  },
  maintenance: { settings: { maintenance_notice: 'صيانة مجدولة الليلة من 2:00 إلى 2:30 صباحاً.' } },
  reseller: {
    options: everything,
    brand: {
      reseller_id: 'r1',
      name: 'نخلة للأنظمة',
      colors: { primary: '#5b2a86', accent: '#d6336c' },
      support,
      legal: { terms_url: 'https://nakhla.example/terms', privacy_url: 'https://nakhla.example/privacy' },
      show_powered_by: true,
    },
  },
}

/**
 * A missing parameter shows plain, whereas an unknown name falls through to an empty state with
 * the defaults below.
 */
const name = new URLSearchParams(location.search).get('state') ?? 'plain'
const state = states[name] ?? {}
const store: TenantInfo = {
  id: 's1',
  slug: 'noor',
  name: 'أسواق النور',
  businessType: 'grocery',
  country: 'SA',
  currency: 'SAR',
  logoUrl: null,
}
/**
 * Null has to be tested first: spreading null adds nothing, so without the test a state with
 * tenant null would get the whole default store.
 */
const tenant = state.tenant === null ? null : { ...store, ...state.tenant }

const service = signInService({
  '/settings': state.offline ? 'unreachable' : { body: { vantu: state.options } },
  '/token?grant_type=password': ({ body }) => {
    if (state.offline) return 'unreachable'
    if (body.password !== 'vantu') return { status: 400, body: { error_code: 'invalid_credentials' } }
    const id = String(body.email).split('@')[0] ?? ''
    return id === 'code'
      ? { body: { mfa_required: true, mfa_token: 'm1', email: 'c***e@noor.test' } }
      : { body: tokenAnswer({ id, name: id, storeId: id === 'stranger' ? 's2' : 's1' }) }
  },
  '/mfa/verify': ({ body }) =>
    body.code === '123456'
      ? { body: tokenAnswer({ id: 'code' }) }
      : { status: 400, body: { error_code: 'mfa_code_invalid' } },
})
const realFetch = globalThis.fetch
globalThis.fetch = async (input, init) => {
  if (!String(input).includes('/auth/v1/')) return realFetch(input, init)
  // The 400 ms pause keeps the waiting state of the form on screen long enough to be seen.
  await new Promise((resolve) => setTimeout(resolve, 400))
  return service.fetch(input as string, init)
}

if (state.native) {
  insideAndroidShell({
    biometricEnroll: async () => ({}),
    biometricStatus: async () => ({ available: true, enrolled: false }),
  })
}
localStorage.removeItem('vantu_pos_passkeys_enabled')
setRememberMe(true)
saveLastEmail(state.email)
const at = new Date().toISOString()
// A name such as (Maria Santos) is stored as Maria Santos with hiddenOnLogin set. The first card
// is a manager and the later ones cashiers; a state without cards writes an empty list.
writeBiometricStaff(
  (state.cards ?? []).map((card, index) => ({
    credentialId: `bio_${index}`,
    userId: `u${index}`,
    hiddenOnLogin: card.startsWith('('),
    displayName: card.replace(/[()]/g, ''),
    email: `staff${index}@noor.test`,
    role: index ? 'cashier' : 'manager',
    tenantSlug: 'noor',
    mode: state.native ? 'native_biometric' : 'webauthn',
    enrolledAt: at,
    lastUsedAt: at,
  })),
)

const cfg: PlatformConfig = {
  apiUrl: '',
  anonKey: 'anonymous',
  siteDomain: 'korvan.example',
  sitePort: null,
  portalUrl: null,
  restUrl: '/rest/v1',
  authUrl: '/auth/v1',
  tenantSlug: 'noor',
  host: location.host,
  customHost: false,
  ...state.config,
}
const runtime = createRuntime(cfg, createSessionManager)
// Runs after the runtime exists, since it needs its session manager, and before the first render,
// so that LoginPage mounts with the pending step or error already there.
state.prepare?.(runtime.auth)

const { setBrand } = useBrandStore.getState()
const brand = parseBrand(state.brand ?? {})
setBrand(brand, 'server')
applyBrandToDocument(brand)
// Being offline is told twice, here to the app store and above to the service, so that the screen
// and its requests agree.
useAppStore.setState({ tenant, settings: state.settings ?? {}, online: !state.offline })

/** In place of the application: says who has come in. */
function Page() {
  // Selecting the session alone lets a sign-in re-render this component, which is why onLoggedIn
  // has nothing to do.
  const session = useAppStore((current) => current.session)
  if (session) return <p data-testid="signed-in">{session.user.email}</p>
  return (
    <LoginPage
      tenant={tenant}
      tenantError={state.tenantError ?? null}
      onRetryTenant={async () => null}
      onLoggedIn={async () => undefined}
    />
  )
}

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <RuntimeContext.Provider value={runtime}>
      <LanguageRoot>
        <Page />
        <ConfirmDialogHost />
        <ToastHost />
      </LanguageRoot>
    </RuntimeContext.Provider>,
  )
}
