/*
 * Runs one sync against a fake account that holds another till's preferences: a device with its
 * own keeps and sends them, an empty one takes the account's and sends nothing.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'

const ofTillOne = { printTransport: 'escpos', printerIp: '10.0.0.1', autoPrint: true, autoLockMinutes: 0 }

beforeEach(() => {
  // The sync remembers in its module that it is watching, so each case imports it afresh; fake
  // timers hold its interval still.
  vi.resetModules()
  vi.useFakeTimers()
  vi.stubGlobal('localStorage', new MemoryStorage())
})

it.each([
  ['a till that prints by hand keeps its printer', { printTransport: 'usb', openCashDrawer: true }],
  ['a computer that only locks itself keeps its lock', { autoLockMinutes: 5 }],
  ['a new device takes what its person had elsewhere', null],
])('%s', async (_rule, own) => {
  if (own) localStorage.setItem('vantu_pos_device_prefs', JSON.stringify({ state: own, version: 0 }))
  const auth = vi.fn(async (..._asked: unknown[]) => ({ user_metadata: { pos_device_prefs: ofTillOne } }))
  const { useDevicePrefs } = await import('#src/core/device-prefs.ts')
  const { syncDevicePrefs } = await import('./device-prefs-sync.ts')
  await syncDevicePrefs({ auth } as unknown as ApiClient)
  expect(useDevicePrefs.getState()).toMatchObject(own ?? ofTillOne)
  const sent = ['/user', { data: { pos_device_prefs: own } }, { method: 'PUT' }]
  // The first call fetched the account, so only what was sent afterwards is compared.
  expect(auth.mock.calls.slice(1)).toEqual(own ? [sent] : [])
})
