import { readFileSync } from 'node:fs'
import { z } from 'zod'
import { businessTypeById, businessTypes } from '#src/access/business-types.ts'
import { featureLabels } from '#src/access/features.ts'
import { ensureContrastOnWhite, normalizeHexColor } from '#src/core/brand/colors.ts'
import { tillPathSegment } from '#src/core/till-path.ts'
import { recordActivity } from '../activity.ts'
import { isManager } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { FileAnswer } from '../file-answer.ts'
import { isReportedByClients } from '../identity/activity-keys.ts'
import { nextNumber } from '../posting/books/numbers.ts'
import { procedure } from '../procedure.ts'
import { forbidden, notFound } from '../refusal.ts'

const storeAddress = z.object({ p_slug: z.string().nullish(), p_host: z.string().nullish() })

/** The store of a slug or of a host of its own. */
const findStore = (db: Db, { p_slug, p_host }: z.output<typeof storeAddress>) =>
  db.row<{ id: string; slug: string; name: string; status: string; brand_id: string | null }>`
    select id, slug, name, status, brand_id from stores
     where slug = ${p_slug?.toLowerCase() ?? null} or host = ${p_host?.toLowerCase() ?? null}
     order by slug = ${p_slug?.toLowerCase() ?? null} desc nulls last limit 1`

export const tenant_lookup = procedure({
  may: 'anyone',
  args: storeAddress,
  run: async (db, args) => {
    const found = await findStore(db, args)
    if (!found) return null
    return db.row`
      select s.id, s.slug, s.name, s.business_type, s.country, s.currency,
             coalesce((select nullif(value, '') from settings where tenant_id = s.id and key = 'store_logo'), s.logo_url) as logo_url
        from stores s where s.id = ${found.id}`
  },
})

interface BrandRow {
  id: string
  record: {
    name?: string
    short_name?: string
    colors?: { primary?: string; bg?: string }
    icon_192_url?: string
    icon_512_url?: string
  }
}

/** The reseller under whose name a store or a host appears; none means the platform's own look. */
async function findBrand(db: Db, args: z.output<typeof storeAddress>) {
  const store = await findStore(db, args)
  const brand = await db.row<BrandRow>`
    select id, record from platform.brands
     where id = ${store?.brand_id ?? null} or (${!store} and host = ${args.p_host?.toLowerCase() ?? null})`
  return { store, brand }
}

export const brand_lookup = procedure({
  may: 'anyone',
  args: storeAddress,
  run: async (db, args) => {
    const { store, brand } = await findBrand(db, args)
    if (!brand) return null
    const tenant = store && { slug: store.slug, name: store.name, status: store.status }
    return { ...brand.record, reseller_id: brand.id, ...(tenant ? { tenant } : {}) }
  },
})

export const brand_asset = procedure({
  may: 'anyone',
  args: z.object({ brand: z.guid(), name: z.string() }),
  run: async (db, { brand, name }) => {
    const asset = await db.row<{ content_type: string; bytes: Buffer }>`
      select content_type, bytes from platform.brand_assets where brand_id = ${brand} and name = ${name}`
    if (!asset) throw notFound()
    return new FileAnswer(asset.content_type, asset.bytes)
  },
})

const platformManifest = JSON.parse(
  readFileSync(new URL('../../public/manifest.webmanifest', import.meta.url), 'utf8'),
) as Record<string, unknown>

/** What a browser installs under this host: the application, in the look of the store's brand. */
export const pos_manifest = procedure({
  may: 'anyone',
  args: z.object({ p_host: z.string() }),
  run: async (db, { p_host }) => {
    const host = p_host.toLowerCase()
    const byHost = await findBrand(db, { p_host: host })
    const isKnown = byHost.store || byHost.brand
    const { brand, store } = isKnown ? byHost : await findBrand(db, { p_slug: host.split('.')[0] })
    // An installed application opens at the store's till, which the device also serves without a network.
    const start_url = store ? `/${tillPathSegment(store.slug)}/pos` : platformManifest.start_url
    if (!brand) return { ...platformManifest, start_url }
    const { name = 'الكاشير', short_name, colors, icon_192_url, icon_512_url } = brand.record
    const icons = [
      { src: icon_192_url, sizes: '192x192' },
      { src: icon_512_url, sizes: '512x512' },
    ].filter(({ src }) => src)
    return {
      ...platformManifest,
      start_url,
      name,
      short_name: (short_name || name).slice(0, 12).trim(),
      background_color: normalizeHexColor(colors?.bg, String(platformManifest.background_color)),
      theme_color: ensureContrastOnWhite(colors?.primary ?? '', String(platformManifest.theme_color)),
      icons: icons.length > 0 ? icons : platformManifest.icons,
    }
  },
})

/** What the store may do: the defaults of its business type, and what its owner set against them. */
async function businessProfile(db: Db) {
  const store = await db.row<{ business_type: string; overrides: Record<string, boolean> }>`
    select business_type, overrides from stores where id = app.store_id()`
  if (!store) return null
  const type = businessTypeById(store.business_type) ?? businessTypes[0]
  if (!type) return null
  return {
    business_type: store.business_type,
    name_ar: type.nameAr,
    description_ar: type.description,
    grp: type.group,
    icon: type.icon,
    base_kind: type.baseKind,
    features: { ...type.defaultFeatures, ...store.overrides },
    overrides: store.overrides,
    starter_categories: [],
  }
}

export const tenant_business_profile = procedure({
  may: 'staff',
  args: z.object({}),
  run: (db) => businessProfile(db),
})

export const console_set_features = procedure({
  may: 'staff',
  args: z.object({ p: z.record(z.string().regex(/^[a-z_]{1,40}$/), z.boolean().nullable()) }),
  run: async (db, { p }, caller) => {
    if (!isManager(caller)) throw forbidden()
    // Null goes back to what the business type has.
    await db.rows`
      update stores set overrides = jsonb_strip_nulls(overrides || ${JSON.stringify(p)}::jsonb)
       where id = app.store_id()`
    const names: Readonly<Record<string, string>> = featureLabels
    const changes = Object.entries(p).map(
      ([flag, isOn]) =>
        `${names[flag] ?? flag}: ${isOn === null ? 'افتراضي النشاط' : isOn ? 'مفعّل' : 'معطّل'}`,
    )
    await recordActivity(db, {
      action: 'settings.features',
      entityType: 'store',
      details: changes.join('، '),
    })
    return businessProfile(db)
  },
})

export const record_activity = procedure({
  may: 'staff',
  args: z.object({
    p_action: z.string().min(1).max(100),
    p_entity: z.string().nullish(),
    p_entity_id: z.string().nullish(),
    p_details: z.unknown(),
  }),
  run: async (db, { p_action, p_entity, p_entity_id, p_details }) => {
    if (!isReportedByClients(p_action)) return
    const details = typeof p_details === 'string' ? p_details : p_details ? JSON.stringify(p_details) : ''
    await recordActivity(db, {
      action: p_action,
      entityType: p_entity?.slice(0, 100),
      entityId: p_entity_id?.slice(0, 100),
      details: details.slice(0, 2000) || null,
    })
  },
})

/** Orders, preorders, repairs, quotations and delivery notes are numbered before they are written. */
export const next_document_number = procedure({
  may: 'staff',
  args: z.object({ p_kind: z.enum(['ORD', 'PRE', 'RPR', 'QT', 'DN']) }),
  run: (db, { p_kind }) => nextNumber(db, p_kind),
})

declare module './contract.ts' {
  interface Areas {
    store: typeof import('./store.ts')
  }
}
