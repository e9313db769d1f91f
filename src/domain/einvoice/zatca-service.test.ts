import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { ZatcaConfig } from './unit.ts'
import { zatcaService } from './zatca-service.ts'

const counts = { total: 0, cleared: 0, reported: 0, warning: 0, pending: 0, rejected: 0 }
const signed = { status: 'reported', already_signed: false, qr: 'AQ==' }

function newApi(onboarded: boolean, sign: () => Promise<unknown> = async () => signed) {
  const rpc = vi.fn(async () => ({ onboarded, counts, device: null }))
  const auth = vi.fn(sign)
  return { api: { rpc, auth } as unknown as ApiClient, rpc, auth }
}

beforeEach(() => {
  vi.useFakeTimers()
  useAppStore.setState({ settings: { country: 'SA' } })
})
afterEach(() => {
  vi.useRealTimers()
})

it('asks at most once a minute whether the store is registered, and again after a change', async () => {
  const { api, rpc, auth } = newApi(false)
  await zatcaService.signSafe(api, 'sale', 'a')
  expect(await zatcaService.signSafe(api, 'sale', 'b')).toBeNull()
  expect(rpc).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(60_000)
  await zatcaService.signSafe(api, 'sale', 'c')
  expect(rpc).toHaveBeenCalledTimes(2)

  const other = newApi(true)
  await zatcaService.saveConfig(other.api, {} as ZatcaConfig)
  await zatcaService.signSafe(api, 'sale', 'd')
  expect(rpc).toHaveBeenCalledTimes(3)
  expect(auth).not.toHaveBeenCalled()
})

it('keeps no receipt waiting longer than two seconds, and never fails', async () => {
  const slow = newApi(true, () => Promise.race([]))
  const waiting = zatcaService.signSafe(slow.api, 'sale', 'a')
  await vi.advanceTimersByTimeAsync(2000)
  expect(await waiting).toBeNull()
  expect(slow.auth).toHaveBeenCalled()

  const broken = newApi(true, () => Promise.reject(new Error('away')))
  expect(await zatcaService.signSafe(broken.api, 'refund', 'a')).toBeNull()
})

it('signs for a Saudi store only', async () => {
  const { api, rpc } = newApi(true)
  expect(await zatcaService.signSafe(api, 'sale', 'a')).toEqual(signed)
  useAppStore.setState({ settings: { country: 'AE' } })
  expect(await zatcaService.signSafe(api, 'sale', 'a')).toBeNull()
  expect(rpc).toHaveBeenCalledTimes(1)
})
