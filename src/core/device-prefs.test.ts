/*
 * Checks the preferences store through its setters and through the text it leaves in storage. Each
 * test starts with an empty in-memory storage stubbed as `localStorage`. `openPage` imports the
 * module afresh, so adopting, reading and checking the saved text run again, and one page reaches
 * the next only through that storage.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { MemoryStorage } from '#tests/memory-storage.ts'

const storage = new MemoryStorage()
const key = 'vantu_pos_device_prefs'

/** A page that loads anew: the preferences are read once, when their module is. */
async function openPage() {
  // Without the reset the import would answer the cached module, whose store has already read its
  // storage.
  vi.resetModules()
  return (await import('./device-prefs.ts')).useDevicePrefs
}

beforeEach(() => {
  storage.clear()
  vi.stubGlobal('localStorage', storage)
})

it('keeps only what a device can work with', async () => {
  const prefs = (await openPage()).getState
  const portOf = (port: number) => {
    prefs().setPrinterPort(port)
    return prefs().printerPort
  }
  // The first four fall back to 9100, 65,535 is the highest port allowed, and 9100.7 is rounded
  // down.
  expect([0, -1, 70_000, Number.NaN, 65_535, 9100.7].map(portOf)).toEqual([
    9100, 9100, 9100, 9100, 65_535, 9100,
  ])
  prefs().setSerialBaudRate(1199)
  prefs().setAutoLockMinutes(2.9)
  prefs().setPrintBridgeUrl('  ')
  expect(prefs()).toMatchObject({
    serialBaudRate: 9600,
    autoLockMinutes: 2,
    printBridgeUrl: 'http://127.0.0.1:19200',
  })
  expect([prefs().toggleNavLayout(), prefs().navLayout]).toEqual(['top', 'top'])
})

it('saves the sixteen fields in the fixed form and reads them back, each by itself', async () => {
  const prefs = await openPage()
  prefs.getState().setPrinterIp(' 10.0.0.9 ')
  const saved = JSON.parse(storage.getItem(key) ?? '')
  expect(saved).toMatchObject({ version: 0, state: { printerIp: '10.0.0.9' } })
  expect(Object.keys(saved.state)).toHaveLength(16)

  // Only the transport is spoilt: the address has to survive while the transport returns to its
  // default.
  storage.setItem(key, JSON.stringify({ ...saved, state: { ...saved.state, printTransport: 'fax' } }))
  expect((await openPage()).getState()).toMatchObject({ printerIp: '10.0.0.9', printTransport: 'browser' })
})

it.each([
  ['adopts preferences of an earlier version', '{"state":{"printerIp":"10.0.0.7"},"version":0}', '10.0.0.7'],
  ['leaves a device key alone', 'a-device-key', ''],
])('%s', async (_rule, legacy, printerIp) => {
  storage.setItem('vantu_pos_device', legacy)
  expect((await openPage()).getState().printerIp).toBe(printerIp)
  expect(storage.getItem('vantu_pos_device')).toBe(legacy)
})

it('works in memory when nothing can be saved', async () => {
  storage.refuse = true
  const prefs = await openPage()
  prefs.getState().setAutoPrint(true)
  expect(prefs.getState().autoPrint).toBe(true)
  storage.refuse = false
})
