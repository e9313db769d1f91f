/*
 * Runs the store procedures through an API client against a real database, checking what callers
 * get back rather than how it is worked out. Each test makes a store of its own, so a setting,
 * brand or number series of one can't disturb another. What has no procedure, such as a brand, is
 * written straight into the database on the platform's connection and then read back through the
 * public lookups.
 */
import { expect, it } from 'vitest'
import { ApiClient } from '#src/core/api-client.ts'
import { configOf, database, newStore } from '#tests/harness/store.ts'

/**
 * Both lookups, the asset and the manifest are declared for anyone, so they have to work for this
 * client, whose second argument yields null.
 */
const anybody = async () => new ApiClient(await configOf(null), () => null)

it('tells everybody which store has an address, with the logo that the owner set', async () => {
  const store = await newStore({ type: 'grocery' })
  const logo = 'data:image/png;base64,iVBORw0KGgo='
  await store.owner.insert('settings', { key: 'store_logo', value: logo }, { upsert: true })
  const api = await anybody()
  const found = await api.rpc('tenant_lookup', { p_slug: store.slug })
  expect(found).toMatchObject({
    id: store.id,
    slug: store.slug,
    business_type: 'grocery',
    country: 'SA',
    currency: 'SAR',
  })
  // The data URL that was stored comes back as a path under /media/, so the picture itself isn't
  // carried in the answer.
  expect(found).toHaveProperty('logo_url', expect.stringMatching(/^\/media\//))
  expect(await api.rpc('tenant_lookup', { p_slug: 'no-such-store' })).toBeNull()
})

it('shows a reseller’s store in the look of the reseller', async () => {
  const store = await newStore()
  const api = await anybody()
  // The store is found but has no brand yet, and the search by host applies only when no store is
  // found, so the answer is null.
  expect(await api.rpc('brand_lookup', { p_slug: store.slug })).toBeNull()
  const brand = await database().platform(async (db) => {
    const id = (await db.value<string>`
      insert into platform.brands (record) values ('{"name": "شمس للأنظمة التجارية", "colors": {"primary": "#f5b301"}}') returning id`) as string
    await db.rows`insert into platform.brand_assets values (${id}, 'logo', 'image/png', ${Buffer.from('picture')})`
    await db.rows`update stores set brand_id = ${id} where id = ${store.id}`
    return id
  })
  expect(await api.rpc('brand_lookup', { p_slug: store.slug })).toMatchObject({
    reseller_id: brand,
    name: 'شمس للأنظمة التجارية',
    tenant: { slug: store.slug, status: 'active' },
  })
  const asset = await fetch(`${api.cfg.restUrl}/rpc/brand_asset?brand=${brand}&name=logo`)
  expect([asset.headers.get('content-type'), await asset.text()]).toEqual(['image/png', 'picture'])
  const manifest = await api.rpc('pos_manifest', { p_host: `${store.slug}.localhost` })
  // A short name is cut to 12 characters and then trimmed: here the cut falls just behind the
  // second word, and trimming drops the space, which leaves 11.
  expect(manifest).toMatchObject({
    name: 'شمس للأنظمة التجارية',
    short_name: 'شمس للأنظمة',
    start_url: `/${store.slug}pos/pos`,
  })
})

it('sets features against those of the business type, and back', async () => {
  const store = await newStore({ type: 'grocery' })
  const manager = await store.as('manager')
  const changed = await manager.rpc('console_set_features', { p: { barcode: false, dine_in: true } })
  // The answer merges the overrides over the defaults of the business type; `expiry` was never set
  // and comes from the grocery defaults.
  expect(changed).toMatchObject({ features: { barcode: false, dine_in: true, expiry: true } })
  const back = await manager.rpc('console_set_features', { p: { barcode: null } })
  // Null removes the override instead of storing it, so `barcode` falls back to its default while
  // `dine_in` stays overridden.
  expect(back).toMatchObject({ features: { barcode: true, dine_in: true }, overrides: { dine_in: true } })
  expect(await store.owner.rpc('tenant_business_profile')).toEqual(back)
  const cashier = await store.as('cashier')
  // Any staff may reach the procedure, which then checks for a manager itself, before it writes.
  // Even an empty change is refused.
  await expect(cashier.rpc('console_set_features', { p: {} })).rejects.toMatchObject({ status: 403 })
})

it('gives each document number once, also to many at the same moment', async () => {
  const { owner } = await newStore()
  const numbers = await Promise.all(
    Array.from({ length: 12 }, () => owner.rpc('next_document_number', { p_kind: 'QT' })),
  )
  // Padding to six digits makes the text sort match the numeric order, so this also proves that a
  // new store starts at 1 and leaves no gap up to 12.
  expect(numbers.sort()).toEqual(
    Array.from({ length: 12 }, (_, index) => `QT-${String(index + 1).padStart(6, '0')}`),
  )
})

it('packs long answers for the way through a network', async () => {
  const { owner } = await newStore()
  const rows = Array.from({ length: 400 }, (_, index) => ({ name: `قسم ${index}` }))
  await owner.insert('categories', rows)
  const read = (from: string) =>
    fetch(`${owner.cfg.restUrl}/categories?order=name.asc`, {
      headers: { ...owner.headers(), 'x-forwarded-for': from },
    })
  const [far, near] = await Promise.all([read('203.0.113.9'), read('127.0.0.1')])
  // Only the forwarded address differs between the two requests: the loopback one gets its answer
  // unpacked. `fetch` unpacks gzip by itself, so the bodies can be compared as JSON below.
  expect([far.headers.get('content-encoding'), near.headers.get('content-encoding')]).toEqual(['gzip', null])
  expect(await far.json()).toEqual(await near.json())
})
