/*
 * Runs `storeSettings` against a mocked server and the real app store, which the tests share;
 * `beforeEach` therefore puts back the connection state and the settings. Covered are the split
 * between device and store, the order of server and page, and conflicting form saves.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { storeSettings } from './store-settings.ts'

/**
 * With no rows in the answer, the page takes over exactly the values that were sent.
 */
const insert = vi.fn(async () => [])
const api = { insert } as unknown as ApiClient

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  insert.mockClear()
  useAppStore.setState({ online: false, settings: { receipt_footer: 'شكراً' } })
})

it('offline, the device’s own settings are written and the store’s are refused', async () => {
  // `auto_print` is device-local by name and `last_backup` by its `last_` prefix; both are written
  // before the connection is checked for `receipt_footer`.
  const both = { auto_print: '1', last_backup: 'now', receipt_footer: 'x' }
  await expect(storeSettings.setMany(api, both)).rejects.toMatchObject({ code: 'offline', status: null })
  expect(
    ['auto_print', 'last_backup', 'receipt_footer', 'never'].map((key) => storeSettings.get(key)),
  ).toEqual(['1', 'now', 'شكراً', null])
  expect(insert).not.toHaveBeenCalled()
})

it('the page learns a setting once the server has it', async () => {
  useAppStore.setState({ online: true })
  await storeSettings.set(api, 'receipt_footer', 'أهلاً')
  expect(insert).toHaveBeenCalledWith('settings', [{ key: 'receipt_footer', value: 'أهلاً' }], {
    upsert: true,
  })
  expect(storeSettings.get('receipt_footer')).toBe('أهلاً')
  // The rejection comes before the page's settings are touched, so the earlier text stays.
  insert.mockRejectedValueOnce(new Error('refused'))
  await expect(storeSettings.set(api, 'receipt_footer', 'x')).rejects.toThrow('refused')
  expect(storeSettings.get('receipt_footer')).toBe('أهلاً')
})

it('a form takes back nothing that somebody else has saved since it was opened', async () => {
  const texts = (settings: Readonly<Record<string, string | null | undefined>>) => ({
    terms: settings.terms ?? '',
    days: settings.days ?? '15',
  })
  const seen = texts({})
  const saved = [{ key: 'terms', value: 'الدفع مقدماً' }]
  const busy = { insert, select: async () => saved } as unknown as ApiClient
  useAppStore.setState({ online: true, settings: {} })

  // Nobody had ever saved these two, and so the form sends both of them.
  await storeSettings.save(busy, { terms: '', days: '9' }, seen, texts)
  // `terms` is stored by now and still equals what the form was opened on, so it is dropped;
  // `days` has no stored row and goes out.
  expect(insert).toHaveBeenCalledWith('settings', [{ key: 'days', value: '9' }], { upsert: true })

  insert.mockClear()
  // This time `terms` was typed: it differs from the '' in `seen`, and the server's text does too.
  await expect(storeSettings.save(busy, { terms: 'نقداً' }, seen, texts)).rejects.toThrow('عدّل شخص آخر')
  expect(insert).not.toHaveBeenCalled()
  // Opened again, the form shows what it was refused for.
  expect(storeSettings.get('terms')).toBe('الدفع مقدماً')
})
