/*
 * Checks how a store is read from the server's answer, and when the copy remembered on the device
 * may stand in for it. The API is a stub that either answers or throws, and one in-memory storage
 * plays `localStorage`. A lookup that succeeds fills that storage, so the failing lookups after it
 * in the same test depend on it.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { MemoryStorage } from '#tests/memory-storage.ts'
import type { ApiClient } from './api-client.ts'
import { ApiError } from './api-error.ts'
import type { PlatformConfig } from './config.ts'
import { lookupTenant, parseBusinessProfile, parseTenantInfo } from './tenant.ts'

const storage = new MemoryStorage()
// The storage object is shared by all tests; without clearing it, a store remembered in one would
// answer for the next.
beforeEach(() => {
  storage.clear()
  vi.stubGlobal('localStorage', storage)
})

const bySlug = { tenantSlug: 'noor', host: 'noor.example.com' } as PlatformConfig
const byHost = { tenantSlug: null, host: 'shop.sa' } as PlatformConfig
const row = { tenant_id: 't1', slug: 'noor', name: 'نور', country: ' sa ', currency: ' ' }

const answering = (reply: unknown) => ({ rpc: async () => reply }) as unknown as ApiClient
const failing = (status: number | null) =>
  ({
    rpc: async () => {
      throw new ApiError('no', status)
    },
  }) as unknown as ApiClient

it('tidies the record and fills its gaps', () => {
  expect(parseTenantInfo([row])).toMatchObject({
    id: 't1',
    country: 'SA',
    currency: 'SAR',
    businessType: 'general',
  })
  expect(parseTenantInfo({ name: 'without a slug' })).toBeNull()
})

describe('looking the store up', () => {
  it('falls back on the last answer for the same address only', async () => {
    const found = await lookupTenant(bySlug, answering(row))
    expect(await lookupTenant(bySlug, failing(null))).toEqual(found)
    // From 500 upwards a status counts as no refusal, so the remembered store is still used.
    expect(await lookupTenant(bySlug, failing(503))).toEqual(found)
    await expect(lookupTenant({ ...bySlug, tenantSlug: 'other' }, failing(null))).rejects.toThrow('no')
    // The remembered entry is kept under `slug:noor`; this lookup asks for `host:shop.sa`, finds
    // no match and passes the failure on.
    await expect(lookupTenant(byHost, failing(null))).rejects.toThrow('no')
  })

  it('believes a refusal, whatever it remembers', async () => {
    await lookupTenant(bySlug, answering(row))
    await expect(lookupTenant(bySlug, failing(403))).rejects.toThrow('no')
    // An empty list is an answer: there is no such store, and the memory is not asked.
    expect(await lookupTenant(bySlug, answering([]))).toBeNull()
    expect(await lookupTenant(byHost, failing(404))).toBeNull()
  })
})

it('takes only yes and no for features, and keeps the rest beside them', () => {
  const profile = parseBusinessProfile([{ features: { kitchen: true, tables: 12 } }])
  expect(profile).toMatchObject({ features: { kitchen: true }, featureValues: { kitchen: true, tables: 12 } })
  expect(Object.keys(profile.features)).toEqual(['kitchen'])
  expect(() => parseBusinessProfile([])).toThrow()
})
