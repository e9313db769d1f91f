/*
 * Lets a signed-out person choose a store and then sign in to it. LoginPage shows the store panel
 * until a store is known, or while another is being chosen, and otherwise the sign-in panel. That
 * panel works out where the account pages live, starts the sign-in hook and shows either the
 * password form or the second step, depending on whether a challenge is open.
 */
import { useEffect, useState } from 'react'
import { brandedTitle, useBrand } from '#src/core/brand/brand.ts'
import { brandLogoUrl } from '#src/core/brand/theme.ts'
import { getCloudOrigin, isNativeShell } from '#src/core/config.ts'
import { LanguageSwitch } from '#src/core/language/language-switch.ts'
import { useRuntime } from '#src/core/runtime.tsx'
import { rememberedEmail } from '#src/core/session.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import type { ExternalProvider } from '../external-sign-in.ts'
import { IosInstallHint } from './ios-install-hint.tsx'
import { portalOrigin } from './login-rules.ts'
import { MfaStep } from './mfa-step.tsx'
import { PasswordForm } from './password-form.tsx'
import { SidePanel } from './side-panel.tsx'
import { StorePanel } from './store-panel.tsx'
import { SupportFooter } from './support-footer.tsx'
import { useSignInOptions } from './use-quick-sign-in.ts'
import { useSignIn } from './use-sign-in.ts'
import { useTyped } from './use-typed.ts'

export interface LoginPageProps {
  /**
   * Null while no store is known; the store panel then takes the place of the sign-in.
   */
  tenant: TenantInfo | null
  /**
   * Handed to the store panel alone, so it does not appear beside the password form.
   */
  tenantError: string | null
  /** Looks the store up again. */
  onRetryTenant: () => Promise<unknown>
  /** Loads the store for whoever has just signed in. */
  onLoggedIn: () => Promise<void>
}

/** The only screen of a signed-out device. */
export function LoginPage({ tenant, tenantError, onRetryTenant, onLoggedIn }: LoginPageProps) {
  const brand = useBrand()
  // Matters only while there is a store. With one, the store panel receives its slug and a cancel
  // that leads back to the sign-in; without one, there is nothing to go back to and no cancel is
  // passed.
  const [changingStore, setChangingStore] = useState(false)
  const storeName = tenant?.name ?? ''

  // Runs again when the brand or the store changes, so the title follows a store that is found
  // after the first render.
  useEffect(() => {
    document.title = brandedTitle(brand, storeName)
  }, [brand, storeName])

  return (
    <div className="grid min-h-dvh bg-surface lg:grid-cols-2 xl:grid-cols-[minmax(0,5fr)_minmax(0,6fr)]">
      <main className="flex flex-col gap-6 px-5 py-5 sm:px-8 sm:py-6">
        <BrandHeader
          tenant={tenant}
          onChangeStore={
            tenant && isNativeShell() && !changingStore ? () => setChangingStore(true) : undefined
          }
        />
        {/* Gives way to a long form, and keeps a short one in its place when a message appears. */}
        <div className="max-h-12 flex-1" />
        <div className="mx-auto mb-auto flex w-full max-w-sm flex-col gap-6">
          <div>
            <h1 className="font-extrabold text-2xl text-primary">تسجيل الدخول للنظام</h1>
            <p className="mt-1 text-secondary">
              {tenant
                ? 'أدخل بيانات حسابك للمتابعة إلى شاشة الكاشير والمحاسبة.'
                : brand.tagline || 'منصة الكاشير والمحاسبة وإدارة المخزون السحابية'}
            </p>
          </div>
          <IosInstallHint />
          {tenant && !changingStore ? (
            <SignInPanel key={tenant.slug} tenant={tenant} onLoggedIn={onLoggedIn} />
          ) : (
            <StorePanel
              tenantError={tenantError}
              onRetry={onRetryTenant}
              changing={tenant ? { slug: tenant.slug, onCancel: () => setChangingStore(false) } : undefined}
            />
          )}
        </div>
        <SupportFooter />
      </main>
      <SidePanel storeName={storeName} brandName={brand.name} />
    </div>
  )
}

/**
 * The store's own logo and name come before the brand's, and an empty one falls back as well. A
 * reseller is named in a second line once the store is known. The button for another store appears
 * only when a handler is passed, which LoginPage does in a native shell with a store and no change
 * under way.
 */
function BrandHeader({ tenant, onChangeStore }: { tenant: TenantInfo | null; onChangeStore?: () => void }) {
  const brand = useBrand()
  return (
    <header data-testid="login-brand" data-brand-kind={brand.kind} className="flex items-center gap-3">
      <img
        src={tenant?.logoUrl || brandLogoUrl(brand)}
        alt=""
        width={44}
        height={44}
        className="size-11 shrink-0 rounded-xl object-contain"
      />
      <div className="min-w-0 flex-1">
        <p className="truncate font-extrabold text-lg text-primary">{tenant?.name || brand.name}</p>
        {tenant && brand.kind === 'reseller' && (
          <p className="truncate text-secondary text-xs">{`بواسطة ${brand.name}`}</p>
        )}
        {onChangeStore && (
          <button
            type="button"
            data-testid="switch-standalone-store-btn"
            onClick={onChangeStore}
            className="touch-target font-semibold text-accent-ink text-xs hover:underline"
          >
            تغيير المتجر
          </button>
        )}
      </div>
      <LanguageSwitch />
    </header>
  )
}

/**
 * Takes a store that is certain to exist, so its hooks need no null case. LoginPage gives it the
 * slug as key: another store mounts a new panel, and component state from the previous one does
 * not carry over.
 */
function SignInPanel({ tenant, onLoggedIn }: { tenant: TenantInfo; onLoggedIn: () => Promise<void> }) {
  const { api, cfg } = useRuntime()
  const { kind } = useBrand()
  // Held above both the form and the second step, so the address is still there when one replaces
  // the other.
  const [email, setEmail] = useTyped('email', rememberedEmail)
  // Null for a reseller's brand, which removes the provider buttons below and the portal address
  // given to the form. Otherwise a native shell passes its cloud as the origin, and a browser
  // passes null so that the origin is derived from the page's address.
  const portal =
    kind === 'reseller'
      ? null
      : portalOrigin({
          nativeOrigin: isNativeShell() ? getCloudOrigin() : null,
          page: globalThis.location,
          siteDomain: cfg.siteDomain,
          sitePort: cfg.sitePort,
          cloudOrigin: getCloudOrigin(),
        })
  const signIn = useSignIn(tenant, portal ?? '', onLoggedIn)
  const { quick, providers } = useSignInOptions(api, tenant.slug)
  // A provider is offered when there is a portal origin, the page is not on a custom host, and the
  // options for this store enable it. With only microsoft enabled, the list is just microsoft;
  // with both, google comes first.
  const offered = (['google', 'microsoft'] satisfies ExternalProvider[]).filter(
    (provider) => portal && !cfg.customHost && providers[provider],
  )

  // An open challenge replaces the whole form, so whatever the form holds in its own state is gone
  // when the person returns to it.
  if (signIn.challenge) {
    return (
      <MfaStep challenge={signIn.challenge} email={email} signIn={signIn} webPasskeys={quick.webPasskeys} />
    )
  }
  return (
    <PasswordForm
      tenant={tenant}
      email={email}
      onEmail={setEmail}
      signIn={signIn}
      quick={quick}
      providers={offered}
      portal={kind === 'reseller' ? null : cfg.portalUrl}
    />
  )
}
