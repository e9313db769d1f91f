/*
 * Checks how a refresh merges the server's settings and features into the app store, the interface
 * mode and the boot cache. A fake client answers from a table in memory, filtered by time stamp as
 * the server would. The tests run in order and lean on each other: rows pushed by one are still
 * there for the next, as are the app's stores, while local storage is new for each.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { uiModeStore } from '#src/access/ui-mode.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { Session } from '#src/core/session.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { readBootCache, writeBootCache } from './boot-cache.ts'
import { refreshStore } from './follow-store.ts'
import { loadChangedSettings } from './store-data.ts'

const table = [
  { key: 'ui_mode', value: 'full', updated_at: '1' },
  { key: 'tax_rate', value: '15', updated_at: '2' },
]
const select = vi.fn(async (_table: string, options: { filters?: { updated_at: string } }) => {
  // The filter 'gt.2' becomes '2', which lets the row stamped '3' through but not '2' itself.
  // Stamps are compared as text, so they must stay one digit long: '10' would sort before '2'.
  const since = options.filters?.updated_at.slice('gt.'.length) ?? ''
  return table.filter((row) => row.updated_at > since)
})
let features: Record<string, boolean> = { barcode: true }
const api = { select, rpc: async () => ({ features }) } as unknown as ApiClient

beforeEach(() => vi.stubGlobal('localStorage', new MemoryStorage()))

const sessionOf = (id: string) =>
  ({ user: { id }, claims: { app_metadata: { tenant_id: 's1' } } }) as unknown as Session

it('brings what others changed, and redraws nothing when nobody did', async () => {
  useAppStore.setState({
    session: sessionOf('sara'),
    online: true,
    settings: { ui_mode: 'full', tax_rate: '15' },
  })
  uiModeStore.getState().setUiMode('simple')
  await refreshStore(api, loadChangedSettings)
  // The store's mode is no news: the one that was chosen here stays.
  expect(uiModeStore.getState().uiMode).toBe('simple')

  const before = useAppStore.getState()
  await refreshStore(api, loadChangedSettings)
  // Compared by identity: even writing equal values would have made a new state object.
  expect(useAppStore.getState()).toBe(before)

  table.push({ key: 'tax_rate', value: '5', updated_at: '3' })
  features = { barcode: false }
  await refreshStore(api, loadChangedSettings)
  expect(select.mock.lastCall?.[1].filters).toEqual({ updated_at: 'gt.2' })
  expect(useAppStore.getState()).toMatchObject({ settings: { tax_rate: '5' }, profile: { features } })
  expect(readBootCache()).toMatchObject({ settings: { tax_rate: '5' }, profile: { features } })
})

it('whoever has signed in without a line, with older settings, gets what was changed since', async () => {
  const signIn = (id: string) => useAppStore.setState({ session: sessionOf(id), online: true, settings: {} })
  signIn('sara')
  await refreshStore(api, loadChangedSettings)
  signIn('omar')
  // Omar's '10' is older than the row stamped '3', which Sara's refresh has already read. Asking
  // on from her stamp would miss that row and leave him at '10'.
  useAppStore.setState({ settings: { tax_rate: '10' } })
  await refreshStore(api, loadChangedSettings)
  expect(useAppStore.getState().settings).toMatchObject({ tax_rate: '5' })
})

it('keeps for the next start what was saved in this window', async () => {
  // No row of the table has the phone number, so it survives only if the cache is merged key by
  // key.
  writeBootCache({ settings: { tax_rate: '5', store_phone: '1' } })
  table.push({ key: 'tax_rate', value: '7', updated_at: '4' })
  useAppStore.getState().patchSetting('tax_rate', '7')
  await refreshStore(api, loadChangedSettings)
  expect(readBootCache()?.settings).toMatchObject({ tax_rate: '7', store_phone: '1' })
})

it('what was changed in this window while the server was being asked stays', async () => {
  useAppStore.setState({
    session: sessionOf('sara'),
    online: true,
    settings: { ui_mode: 'full', tax_rate: '5' },
  })
  uiModeStore.getState().setUiMode('full')
  // The loader changes this window between the two snapshots that the refresh compares. The tax
  // rate went from '5' to '15' meanwhile, so the answer '5' is dropped; the phone number was
  // untouched, so '2' is taken.
  await refreshStore(api, async () => {
    uiModeStore.getState().setUiMode('simple')
    useAppStore.getState().patchSetting('tax_rate', '15')
    return { ui_mode: 'full', tax_rate: '5', store_phone: '2' }
  })
  expect(uiModeStore.getState().uiMode).toBe('simple')
  expect(useAppStore.getState().settings).toMatchObject({ tax_rate: '15', store_phone: '2' })
})
