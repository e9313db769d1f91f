/*
 * Turns the server's answer to a brand look-up into the brand that the application shows, and
 * keeps it in a store, on the page and on the device. applyCachedBrand and lookupBrand both set
 * the raw row first and then call refreshBrand, which parses it with the current platform
 * settings, fills the store and paints the document. The raw row is kept rather than the parsed
 * brand, so settings that arrive later can still fill its gaps. The functions at the end only
 * derive titles, receipt lines, contacts and addresses from a finished brand.
 */
import { z } from 'zod'
import { create } from 'zustand'
import type { ApiClient } from '../api-client.ts'
import { ApiError } from '../api-error.ts'
import { defaultSiteDomain } from '../build-settings.ts'
import type { PlatformConfig } from '../config.ts'
import { deviceRecord } from '../device-record.ts'
import { normalizeHexColor, onPrimaryColor } from './colors.ts'
import { applyBrandToDocument, type BrandLook, platformColors } from './theme.ts'

/** Under whose name the application is sold: the platform's own, or a reseller's. */
export interface Brand extends BrandLook {
  /**
   * parseBrand fills it only together with the kind 'reseller'.
   */
  resellerId: string | null
  tagline: string
  companyName: string
  /**
   * An empty string means that the detail is not known; none of them is null.
   */
  support: { phone: string; email: string; whatsapp: string; url: string; hours: string }
  legal: { termsUrl: string; privacyUrl: string; footer: string }
  showPoweredBy: boolean
  poweredByText: string
  /** Printed at the foot of receipts. */
  receipt: { signature: string; supportLine: string }
  /** Origin of the reseller's account portal. */
  portalUrl: string | null
  /**
   * May be 'reseller' while the kind is 'platform': a row without a reseller id still carries it.
   */
  billingManagedBy: 'platform' | 'reseller'
}

export type PlatformSettings = Readonly<Record<string, string>>

const poweredByPlatform = 'مدعوم بمنصة كورفان'

/**
 * Gives a complete brand even without settings, so there is something to show before anything has
 * been loaded.
 */
export function platformBrand(settings: PlatformSettings = {}): Brand {
  // Trimmed, so a setting of mere spaces counts as missing and the fallbacks behind || take over.
  const setting = (key: string) => settings[key]?.trim() ?? ''
  const siteDomain = setting('site_domain')
  return {
    kind: 'platform',
    resellerId: null,
    code: null,
    name: 'كورفان POS',
    shortName: 'كورفان',
    tagline: '',
    companyName: setting('company_name') || 'شركة كورفان',
    colors: platformColors,
    logoUrl: '/icons/icon-192.png',
    icon192Url: '/icons/icon-192.png',
    faviconUrl: '/favicon.png',
    support: {
      phone: setting('support_phone'),
      email: setting('support_email'),
      whatsapp: setting('support_whatsapp'),
      url: siteDomain === 'localhost' ? '' : siteDomain,
      hours: setting('support_hours'),
    },
    legal: { termsUrl: '', privacyUrl: '', footer: '' },
    showPoweredBy: false,
    poweredByText: poweredByPlatform,
    receipt: { signature: 'نظام كورفان — Korvan™', supportLine: defaultSiteDomain },
    portalUrl: null,
    billingManagedBy: 'platform',
  }
}

/**
 * Null and a missing key are both accepted; a number is not.
 */
const text = z.string().nullish()

/**
 * One value of a wrong type fails the whole row. Wrong contents, such as a colour that is none or
 * an unknown billing_managed_by, pass here and get their fallback in parseBrand.
 */
const brandRowSchema = z.object({
  reseller_id: text,
  code: text,
  name: text,
  short_name: text,
  tagline: text,
  colors: z.object({ primary: text, accent: text, bg: text, on_primary: text }).nullish(),
  logo_url: text,
  icon_192_url: text,
  icon_512_url: text,
  favicon_url: text,
  support: z.object({ phone: text, email: text, whatsapp: text, url: text, hours: text }).nullish(),
  legal: z.object({ terms_url: text, privacy_url: text, footer: text }).nullish(),
  show_powered_by: z.boolean().nullish(),
  powered_by_text: text,
  receipt: z.object({ signature: text, support_line: text }).nullish(),
  portal_url: text,
  site_url: text,
  billing_managed_by: text,
  version: z.union([z.string(), z.number()]).nullish(),
  tenant: z.object({ slug: text, name: text, status: text }).nullish(),
})

/**
 * Makes null, undefined and blanks the same empty string, on which the chains of || in parseBrand
 * rely.
 */
const trimmed = (value: string | null | undefined) => value?.trim() ?? ''
/**
 * An empty list gives undefined, which the schemas refuse like any answer without a row.
 */
const firstOf = (answer: unknown): unknown => (Array.isArray(answer) ? answer[0] : answer)

/** The brand of a `brand_lookup` answer; an answer of another form leaves the platform's brand. */
export function parseBrand(answer: unknown, settings: PlatformSettings = {}): Brand {
  const base = platformBrand(settings)
  const parsed = brandRowSchema.safeParse(firstOf(answer))
  if (!parsed.success) return base
  const row = parsed.data
  // Anything but exactly 'reseller' after trimming counts as the platform.
  const billingManagedBy = trimmed(row.billing_managed_by) === 'reseller' ? 'reseller' : 'platform'
  const support = {
    phone: trimmed(row.support?.phone),
    email: trimmed(row.support?.email),
    whatsapp: trimmed(row.support?.whatsapp),
    url: trimmed(row.support?.url),
    hours: trimmed(row.support?.hours),
  }

  const resellerId = trimmed(row.reseller_id)
  // Without a reseller the row's name, colours and pictures are ignored. Only the billing and
  // those support details that it really gives are laid over the platform's.
  if (!resellerId) {
    return {
      ...base,
      billingManagedBy,
      support: {
        phone: support.phone || base.support.phone,
        email: support.email || base.support.email,
        whatsapp: support.whatsapp || base.support.whatsapp,
        url: support.url || base.support.url,
        hours: support.hours || base.support.hours,
      },
    }
  }

  const code = trimmed(row.code)
  // The name is never empty, so the short name and the letter icon have something to start from.
  const name = trimmed(row.name) || code || 'الكاشير'
  // Worked out before the others because they fall back on it: '#FFE600' alone gives the accent
  // '#ffe600' and, being too light for white text, the text colour '#1a1a2e'.
  const primary = normalizeHexColor(row.colors?.primary, platformColors.primary)
  const icon192Url = safeBrandUrl(row.icon_192_url)
  return {
    kind: 'reseller',
    resellerId,
    code: code || null,
    name,
    shortName: (trimmed(row.short_name) || name).slice(0, 12),
    tagline: trimmed(row.tagline),
    companyName: name,
    colors: {
      primary,
      accent: normalizeHexColor(row.colors?.accent, primary),
      bg: normalizeHexColor(row.colors?.bg, platformColors.bg),
      onPrimary: normalizeHexColor(row.colors?.on_primary, onPrimaryColor(primary)),
    },
    logoUrl: safeBrandUrl(row.logo_url) || null,
    icon192Url,
    faviconUrl: safeBrandUrl(row.favicon_url) || icon192Url,
    support,
    legal: {
      termsUrl: safeBrandUrl(row.legal?.terms_url),
      privacyUrl: safeBrandUrl(row.legal?.privacy_url),
      footer: trimmed(row.legal?.footer),
    },
    showPoweredBy: row.show_powered_by === true,
    poweredByText: trimmed(row.powered_by_text) || poweredByPlatform,
    receipt: { signature: trimmed(row.receipt?.signature), supportLine: trimmed(row.receipt?.support_line) },
    portalUrl: urlOrigin(trimmed(row.portal_url) || row.site_url),
    billingManagedBy,
  }
}

/** A path on this origin or a web address; anything else, script addresses above all, becomes empty. */
function safeBrandUrl(value: string | null | undefined): string {
  const address = trimmed(value)
  // Browsers read "/\" at the start of an address as "//": another host.
  return /^(\/(?![/\\])|https?:\/\/[^\s/])/i.test(address) ? address : ''
}

function urlOrigin(value: string | null | undefined): string | null {
  const address = safeBrandUrl(value)
  return URL.canParse(address) ? new URL(address).origin : null
}

/**
 * 'server' means that the server has answered, even if it knew no brand; 'cache' is the row saved
 * on the device; 'default' is the platform's brand for want of both.
 */
type BrandSource = 'default' | 'cache' | 'server'

interface BrandState {
  brand: Brand
  source: BrandSource
  /**
   * Kept beside the brand because each refresh parses the raw row with them again.
   */
  platformSettings: PlatformSettings
  setBrand: (brand: Brand, source: BrandSource) => void
  setPlatformSettings: (settings: PlatformSettings) => void
}

export const useBrandStore = create<BrandState>()((set) => ({
  brand: platformBrand(),
  source: 'default',
  platformSettings: {},
  // Both change in one step, so no subscriber sees a new brand with the old source.
  setBrand: (brand, source) => set({ brand, source }),
  // Leaves the brand as it is; setBrandPlatformSettings adds the refresh that makes the settings
  // visible.
  setPlatformSettings: (platformSettings) => set({ platformSettings }),
}))

/**
 * Each refresh makes a new object, so the users of this hook render again even when the look is
 * the same.
 */
export const useBrand = (): Brand => useBrandStore((state) => state.brand)

/** The brand outside screens. */
export const currentBrand = (): Brand => useBrandStore.getState().brand

/** The row that the current brand was made of; the platform settings may still change what it gives. */
let brandRawRow: unknown = null

/**
 * Reads the raw row of the module, which must be set before the call. A null row fails the parsing
 * and so gives the platform's brand.
 */
export function refreshBrand(source: BrandSource): Brand {
  const { platformSettings, setBrand } = useBrandStore.getState()
  const brand = parseBrand(brandRawRow, platformSettings)
  setBrand(brand, source)
  applyBrandToDocument(brand)
  return brand
}

/**
 * The settings must be in the store first, since refreshBrand reads them there. The source stays,
 * as the row is still the same one.
 */
export function setBrandPlatformSettings(settings: PlatformSettings): Brand {
  useBrandStore.getState().setPlatformSettings(settings)
  return refreshBrand(useBrandStore.getState().source)
}

/**
 * One record, not one for each store: the key inside says whose look it holds, and readers must
 * compare it.
 */
const brandCache = deviceRecord(
  'vantu_pos_brand',
  z.object({ key: z.string(), raw: z.record(z.string(), z.unknown()), savedAt: z.string() }),
  null,
)

/**
 * The slug goes before the host, the same choice that lookupBrand makes for its question. The
 * prefixes keep a slug and a host of the same spelling apart.
 */
export function brandCacheKey({ tenantSlug, host }: Pick<PlatformConfig, 'tenantSlug' | 'host'>): string {
  return tenantSlug ? `slug:${tenantSlug}` : `host:${host}`
}

export function readBrandCache(key: string): Record<string, unknown> | null {
  const entry = brandCache.read()
  return entry?.key === key ? entry.raw : null
}

export function saveBrandCache(key: string, raw: Record<string, unknown>): void {
  brandCache.write({ key, raw, savedAt: new Date().toISOString() })
}

/** Removes the entry when it is the one of this key. */
export function clearBrandCache(key: string): void {
  // The entry of another store is left alone.
  if (brandCache.read()?.key === key) brandCache.remove()
}

/** Shows the look of the last visit at once, also offline; null when this address has none. */
export function applyCachedBrand(cfg: PlatformConfig): Brand | null {
  const cached = readBrandCache(brandCacheKey(cfg))
  // Leaves before the raw row is touched, so the brand on show stays as it was.
  if (!cached) return null
  brandRawRow = cached
  return refreshBrand('cache')
}

/** Asks the server for the store's brand and applies it. Never fails: there is always a brand to show. */
export async function lookupBrand(cfg: PlatformConfig, api: ApiClient): Promise<Brand> {
  const key = brandCacheKey(cfg)
  try {
    const answer = await api.rpc(
      'brand_lookup',
      cfg.tenantSlug ? { p_slug: cfg.tenantSlug } : { p_host: cfg.host },
    )
    // Asks only for an object and keeps it as it came; parseBrand decides later what can be used.
    // Null or an empty list means that the server knows no brand, and the saved look goes.
    const row = z.record(z.string(), z.unknown()).safeParse(firstOf(answer))
    brandRawRow = row.success ? row.data : null
    if (row.success) saveBrandCache(key, row.data)
    else clearBrandCache(key)
    return refreshBrand('server')
  } catch (failure) {
    // A null status means that no answer came, which says nothing about the brand, so the saved
    // look may stay. A refusal such as 403, or a failure of another kind, removes it.
    const noAnswer = failure instanceof ApiError && failure.status === null
    if (!noAnswer) clearBrandCache(key)
    brandRawRow = noAnswer ? readBrandCache(key) : null
    // Without a saved row for this key the raw row is null, and the platform's brand is shown.
    return refreshBrand(brandRawRow ? 'cache' : 'default')
  }
}

/** The title of the browser's tab. */
export function brandedTitle(brand: Brand, title: string): string {
  // A blank title leaves the brand's name alone, without the dash.
  return title.trim() ? `${title.trim()} — ${brand.name}` : brand.name
}

export function receiptBrandLines(brand: Brand): {
  signature: string
  supportLine: string
  poweredBy: string
} {
  // An empty poweredBy already takes showPoweredBy into account, so whoever prints needs no look
  // at the flag.
  return { ...brand.receipt, poweredBy: brand.showPoweredBy ? brand.poweredByText : '' }
}

export type SupportContact = Brand['support'] & { website: string; companyName: string }

export function supportContact(brand: Brand): SupportContact {
  return { ...brand.support, website: brand.support.url, companyName: brand.companyName }
}

/**
 * Builds a new object on each render, so it should not serve as a dependency that has to stay the
 * same.
 */
export const useSupportContact = (): SupportContact => supportContact(useBrand())

/** Where the owner manages the store's account with the platform or its reseller. */
export function accountPortalUrl(
  brand: Brand,
  { portalUrl }: Pick<PlatformConfig, 'portalUrl'>,
  storeSlug?: string | null,
): string | null {
  // A reseller without a portal yields null rather than the platform's portal.
  const portal = brand.kind === 'reseller' ? brand.portalUrl : portalUrl
  return portal && `${portal}/account${storeSlug ? `?store=${encodeURIComponent(storeSlug)}` : ''}`
}
