import { z } from 'zod'
import type { ApiClient } from './api-client.ts'
import { ApiError } from './api-error.ts'
import { currentBrand } from './brand/brand.ts'
import type { PlatformConfig } from './config.ts'
import { deviceRecord } from './device-record.ts'

/** The store as the platform knows it. */
export type TenantInfo = {
  id: string
  slug: string
  name: string
  businessType: string
  /** Two letters, upper case. */
  country: string
  /** A currency code, upper case. */
  currency: string
  logoUrl: string | null
}

const optionalText = z.string().nullish()

const tenantRowSchema = z.object({
  id: optionalText,
  tenant_id: optionalText,
  slug: z.string(),
  name: optionalText,
  business_type: optionalText,
  country: optionalText,
  currency: optionalText,
  logo_url: optionalText,
})

const firstOf = (answer: unknown): unknown => (Array.isArray(answer) ? answer[0] : answer)

/** The store of a `tenant_lookup` answer, a row or a list of one; null when there is none. */
export function parseTenantInfo(answer: unknown): TenantInfo | null {
  const parsed = tenantRowSchema.safeParse(firstOf(answer))
  if (!parsed.success) return null
  const row = parsed.data
  return {
    id: row.id ?? row.tenant_id ?? '',
    slug: row.slug,
    name: row.name?.trim() || currentBrand().name,
    businessType: row.business_type?.trim() || 'general',
    country: row.country?.trim().toUpperCase() || 'SA',
    currency: row.currency?.trim().toUpperCase() || 'SAR',
    logoUrl: row.logo_url ?? null,
  }
}

const tenantCache = deviceRecord(
  'vantu_pos_tenant_info',
  z.object({
    key: z.string(),
    tenant: z.object({
      id: z.string(),
      slug: z.string(),
      name: z.string(),
      businessType: z.string(),
      country: z.string(),
      currency: z.string(),
      logoUrl: z.string().nullable(),
    }),
  }),
  null,
)

/** The store found last for this address, so that a till starts without a network. */
export function readTenantCache(key: string): TenantInfo | null {
  const entry = tenantCache.read()
  return entry?.key === key ? entry.tenant : null
}

export function saveTenantCache(key: string, tenant: TenantInfo): void {
  tenantCache.write({ key, tenant })
}

/** The store of this page's address; null when there is none. Without an answer, the one found last. */
export async function lookupTenant(cfg: PlatformConfig, api: ApiClient): Promise<TenantInfo | null> {
  const { tenantSlug, host } = cfg
  if (!tenantSlug && !host) return null
  const key = tenantSlug ? `slug:${tenantSlug}` : `host:${host}`
  try {
    const answer = await api.rpc('tenant_lookup', tenantSlug ? { p_slug: tenantSlug } : { p_host: host })
    const tenant = parseTenantInfo(answer)
    if (tenant) saveTenantCache(key, tenant)
    return tenant
  } catch (failure) {
    const noAnswer = failure instanceof ApiError && failure.isNetwork
    // The platform answered, but not with a store for this host: an address without a store.
    if (!tenantSlug && !noAnswer) return null
    const refused = failure instanceof ApiError && failure.status !== null && failure.status < 500
    const known = refused ? null : readTenantCache(key)
    if (known) return known
    throw failure
  }
}

/** What kind of business the store is, and what is switched on for it. */
export type BusinessProfile = {
  businessType: string
  nameAr: string
  descriptionAr?: string | undefined
  grp?: string | undefined
  icon?: string | undefined
  baseKind: string
  /** Only true means on. */
  features: Record<string, boolean>
  /** The same map as the server sent it; lists and labels live there too. */
  featureValues: Record<string, unknown>
  overrides: Record<string, unknown>
  starterCategories: string[]
}

const optionalMap = z.record(z.string(), z.unknown()).nullish()

const businessProfileSchema = z.object({
  business_type: optionalText,
  name_ar: optionalText,
  description_ar: optionalText,
  grp: optionalText,
  icon: optionalText,
  base_kind: optionalText,
  features: optionalMap,
  overrides: optionalMap,
  starter_categories: z.array(z.string()).nullish(),
})

/** The profile of a `tenant_business_profile` answer, a row or a list of one; anything else fails. */
export function parseBusinessProfile(answer: unknown): BusinessProfile {
  const row = businessProfileSchema.parse(firstOf(answer))
  const features = row.features ?? {}
  return {
    businessType: row.business_type ?? 'general',
    nameAr: row.name_ar ?? 'عام',
    descriptionAr: row.description_ar ?? undefined,
    grp: row.grp ?? undefined,
    icon: row.icon ?? undefined,
    baseKind: row.base_kind ?? 'retail',
    features: Object.fromEntries(
      Object.entries(features).filter((entry): entry is [string, boolean] => typeof entry[1] === 'boolean'),
    ),
    featureValues: features,
    overrides: row.overrides ?? {},
    starterCategories: row.starter_categories ?? [],
  }
}
