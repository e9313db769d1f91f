import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'
import { changedMeanwhile, isContested } from '#src/core/changed-fields.ts'
import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'

/** Settings of this one device. They never reach the server, and can be changed without a connection. */
export const deviceLocalSettingKeys: ReadonlySet<string> = new Set([
  'device_fingerprint',
  'login_lockout_state',
  'pos_density',
  'printer_ip',
  'printer_port',
  'printer_mode',
  'printer_url',
  'printer_name',
  'barcode_printer_url',
  'barcode_printer_name',
  'auto_print',
  'print_transport',
  'paper_width_mm',
  'serial_baud_rate',
  'open_cash_drawer',
  'print_bridge_url',
  'org_key',
  'initial_sync_done',
  'update_skipped_version',
  'ai_usage_exceeded_date',
  'announcement',
  'users_dirty',
  'settings_dirty',
])

const deviceLocalPrefixes = ['last_', 'sync_server_', 'maintenance_', 'wa_debt_last_']

export const isDeviceLocalSetting = (key: string): boolean =>
  deviceLocalSettingKeys.has(key) || deviceLocalPrefixes.some((prefix) => key.startsWith(prefix))

/** Where this device keeps a setting of its own. */
export const deviceSettingKey = (key: string): string => `vantu_device_setting:${key}`

function writeLocal(key: string, value: string): void {
  if (!writeStoredText(deviceSettingKey(key), value)) throw new Error('تعذّر حفظ الإعداد على هذا الجهاز')
}

function assertOnline(): void {
  if (useAppStore.getState().online) return
  throw new ApiError(
    'لا يوجد اتصال بالإنترنت — حفظ إعدادات المتجر غير متاح في وضع عدم الاتصال (البيع وحده يستمر وتُرحَّل فواتيره عند العودة)',
    null,
    'offline',
  )
}

/** Rows of a settings table by their keys. */
export function settingsOf(rows: readonly unknown[]): Record<string, string> {
  const known = rows as readonly { key?: unknown; value?: unknown }[]
  return Object.fromEntries(
    known.filter(({ key }) => key).map(({ key, value }) => [String(key), String(value ?? '')]),
  )
}

/** The one way to read and write settings, whether they belong to the store or to this device. */
export const storeSettings = {
  /** Null for a setting that was never saved. */
  get(key: string): string | null {
    if (isDeviceLocalSetting(key)) return readStoredText(deviceSettingKey(key))
    return useAppStore.getState().settings[key] ?? null
  },

  async set(api: ApiClient, key: string, value: string): Promise<void> {
    await this.setMany(api, { [key]: value })
  },

  async setMany(api: ApiClient, values: Readonly<Record<string, string>>): Promise<void> {
    const ofStore: [string, string][] = []
    for (const [key, value] of Object.entries(values)) {
      if (isDeviceLocalSetting(key)) writeLocal(key, value)
      else ofStore.push([key, value])
    }
    if (ofStore.length === 0) return
    assertOnline()
    const answer = await api.insert(
      'settings',
      ofStore.map(([key, value]) => ({ key, value })),
      { upsert: true },
    )
    // The server keeps a picture under an address of its own, and no counter below the last number given.
    const { settings, setSettings } = useAppStore.getState()
    setSettings({ ...settings, ...Object.fromEntries(ofStore), ...settingsOf(answer) })
  },

  /**
   * The same for what was typed into a form. `textsOf` gives the form's texts for any settings, and `seen` are those that it was
   * opened on: where somebody else has changed one of them since, nothing is written. Numbers given out go on by themselves.
   */
  async save(
    api: ApiClient,
    changes: Readonly<Record<string, string>>,
    seen: Readonly<Record<string, string>>,
    textsOf: (settings: StoredSettings) => Readonly<Record<string, string>>,
  ): Promise<void> {
    const isShared = (key: string) => !isDeviceLocalSetting(key) && !key.endsWith('_counter')
    const keys = Object.keys(changes).filter(isShared)
    if (keys.length === 0) return this.setMany(api, changes)
    assertOnline()
    const filters = { key: `in.(${keys.join(',')})` }
    const newest = settingsOf(await api.select('settings', { select: 'key,value', filters }))
    const { settings, setSettings } = useAppStore.getState()
    const present = textsOf({ ...settings, ...newest })
    // What a form merely shows is written as long as nobody has ever saved it.
    const isTyped = (key: string) => !isShared(key) || !(key in newest) || changes[key] !== seen[key]
    const typed = Object.fromEntries(Object.entries(changes).filter(([key]) => isTyped(key)))
    const contested = Object.fromEntries(Object.entries(typed).filter(([key]) => isShared(key)))
    if (isContested(contested, seen, present)) {
      // Whoever opens the form again must find there what it was refused for.
      setSettings({ ...settings, ...newest })
      throw new ApiError(changedMeanwhile, 409, 'changed')
    }
    await this.setMany(api, typed)
  },

  /** Reads the store's settings again, over those that the page knows. */
  async reload(api: ApiClient): Promise<Record<string, string>> {
    const read = settingsOf(await api.select('settings', { select: 'key,value' }))
    const { settings, setSettings } = useAppStore.getState()
    setSettings({ ...settings, ...read })
    return read
  },
}
