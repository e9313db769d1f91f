import { forgetFormerPerson } from '#src/auth/device-person.ts'
import { readSignInLink, takePendingEnrolment } from '#src/auth/sign-in-links.ts'
import { answerWithin } from '#src/core/answer-within.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { brandCacheKey, currentBrand, lookupBrand, setBrandPlatformSettings } from '#src/core/brand/brand.ts'
import type { PlatformConfig } from '#src/core/config.ts'
import type { Runtime } from '#src/core/runtime.tsx'
import { readStoredSession, type Session } from '#src/core/session.ts'
import { lookupTenant, readTenantCache, type TenantInfo } from '#src/core/tenant.ts'
import { useBootState } from './boot-state.ts'
import { followOtherWindows } from './other-windows.ts'
import { shareShiftWithOtherWindows } from './shared-shift.ts'
import { loadPublicPlatformSettings, type Settings } from './store-data.ts'

/**
 * Finds the store of the address and whoever is signed in. A device that knows both opens with its own copies, and
 * what the network says replaces them; any other waits for the network.
 */
export async function boot(runtime: Runtime): Promise<void> {
  const { api, auth, cfg } = runtime
  try {
    await forgetFormerPerson(() => void auth.followDevice())
    const resumed = resumeFromDevice(runtime)
    followOtherWindows(runtime, () => enterStore(runtime))
    shareShiftWithOtherWindows()
    // Both apply themselves whenever they come; nobody waits longer for them than an eye takes to notice.
    const looks = Promise.all([lookupBrand(cfg, api), applyPlatformSettings(api)])
    const inTime = answerWithin<unknown>(brandPatience, looks, null)
    const [tenant] = await Promise.all([findStore(runtime, inTime), inTime])

    const session = await (resumed ?? auth.restore())
    // It is of use in the store that it belongs to, where another window may be selling.
    if (session && tenant && !auth.belongsTo(session, tenant)) auth.set(null, false)
    else if (session && !resumed) {
      await enterStore(runtime)
      if (tenant && takePendingEnrolment()) void linkAfterReturn(runtime, session, tenant)
    }
  } catch (failure) {
    console.warn('The start did not come to its end', failure)
  } finally {
    useBootState.setState({ phase: 'ready' })
  }
}

/** Milliseconds. */
const brandPatience = 400

async function applyPlatformSettings(api: ApiClient): Promise<void> {
  const platformSettings = await loadPublicPlatformSettings(api).catch((): Settings => ({}))
  const { settings, setSettings } = useAppStore.getState()
  setSettings({ ...platformSettings, ...settings })
  setBrandPlatformSettings(platformSettings)
}

/** Null when this device has to ask the network first. */
function resumeFromDevice(runtime: Runtime): Promise<Session | null> | null {
  const { auth, cfg } = runtime
  const session = readStoredSession()
  const tenant = readTenantCache(brandCacheKey(cfg))
  const isForeign = session && tenant && !auth.belongsTo(session, tenant)
  if (!tenant || isForeign || readSignInLink(location.hash)) return null
  useAppStore.getState().setTenant(tenant)
  const restored = auth.restore()
  void (session ? enterStore(runtime) : Promise.resolve()).then(() =>
    useBootState.setState({ phase: 'ready' }),
  )
  return restored
}

async function enterStore(runtime: Runtime): Promise<void> {
  try {
    const routes = import('../routes/authenticated-routes.tsx')
    routes.catch(() => undefined) // The gate loads them again, and shows what is wrong.
    const { openStore } = await import('./open-store.ts')
    await openStore(runtime, 2000)
  } catch (failure) {
    console.warn('The store could not be loaded', failure)
    // The shell opens with what is known.
    useAppStore.getState().setBootstrapped(true)
  }
}

async function linkAfterReturn({ api }: Runtime, session: Session, { slug }: TenantInfo): Promise<void> {
  try {
    const { linkFingerprint } = await import('#src/auth/link-fingerprint.ts')
    await linkFingerprint(api, session, slug)
  } catch (failure) {
    console.warn('The fingerprint could not be linked', failure)
  }
}

/** Looks up the store of this address; what stands in the way is left for the login screen. */
export async function findStore(
  { cfg, api }: Runtime,
  brandKnown: Promise<unknown> = Promise.resolve(),
): Promise<TenantInfo | null> {
  useBootState.setState({ tenantError: null })
  try {
    const tenant = await lookupTenant(cfg, api)
    if (tenant) {
      const { settings, setTenant, setCurrency } = useAppStore.getState()
      setTenant(tenant)
      // On a device that opened with its own copies the store's setting is there already, and goes first.
      if (settings.currency) setCurrency(settings.currency)
    } else {
      await brandKnown
      useBootState.setState({ tenantError: noStoreText(cfg) })
    }
    return tenant
  } catch (failure) {
    const tenantError = failure instanceof ApiError ? failure.message : 'تعذّر الوصول إلى المنصّة السحابية'
    useBootState.setState({ tenantError })
    return null
  }
}

function noStoreText({ tenantSlug, siteDomain }: PlatformConfig): string {
  if (tenantSlug) return `لم يُعثر على المتجر «${tenantSlug}»`
  return currentBrand().kind === 'platform'
    ? `هذا العنوان لا يخصّ متجراً — استخدم رابط متجرك (مثل demo.${siteDomain})`
    : 'هذا العنوان لا يخصّ متجراً — استخدم رابط متجرك'
}
