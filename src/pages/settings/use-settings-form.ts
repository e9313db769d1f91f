import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { isDeviceLocalSetting, storeSettings } from '#src/domain/settings/store-settings.ts'
import { applyDevicePrintSettings } from './printer-settings.ts'
import type { SettingsFields } from './settings-fields.tsx'
import {
  changedSettings,
  followSettings,
  type SettingKey,
  type SettingsErrors,
  type SettingsForm,
  settingsFormFromStore,
  settingsFormToStore,
  validateSettingsForm,
} from './settings-form.ts'

/**
 * The settings as they are typed, over those of the store. What others save meanwhile shows in every field that nobody
 * has typed in, and a save writes none but the settings that were changed here.
 */
export function useSettingsForm() {
  const api = useApi()
  const settings = useSettingsInForce()
  const [state, setState] = useState(() => {
    const read = settingsFormFromStore(settings)
    return { settings, read, form: read, seen: {} as Partial<Record<SettingKey, string>> }
  })
  const [errors, setErrors] = useState<SettingsErrors>({})
  if (state.settings !== settings) {
    const read = settingsFormFromStore(settings)
    setState({ settings, read, form: followSettings(state.form, state.read, read), seen: seenTexts(state) })
  }
  const { form } = state

  const set: SettingsFields['set'] = (field, value) => {
    setState((now) => ({ ...now, form: { ...now.form, [field]: value } }))
    setErrors((now) => ({ ...now, [field]: undefined }))
    if (isDeviceLocalSetting(field)) applyDevicePrintSettings({ ...form, [field]: value })
  }

  /** Answers whether the form may be saved, and marks what stands in the way. */
  function check(): boolean {
    const found = validateSettingsForm(form, state.read)
    setErrors(found)
    return Object.keys(found).length === 0
  }

  async function save(): Promise<void> {
    await storeSettings.save(api, changedSettings(form, state.read), seenTexts(state), (newest) =>
      settingsFormToStore(settingsFormFromStore(newest)),
    )
    // What was typed while it was being saved stays; all else is read again, since the server may have raised a counter.
    setState((now) => ({ ...now, settings: unread, read: form, seen: {} }))
  }

  // How this device prints holds at once.
  const changed = Object.keys(changedSettings(form, state.read)).some((key) => !isDeviceLocalSetting(key))
  return { form, set, errors, changed, check, save }
}

const unread = {}

interface State {
  read: SettingsForm
  form: SettingsForm
  /** Of what is being typed, the text that stood there when that began. */
  seen: Partial<Record<SettingKey, string>>
}

function seenTexts({ read, form, seen }: State): Partial<Record<SettingKey, string>> {
  const before = settingsFormToStore(read)
  const typed = Object.keys(changedSettings(form, read)) as SettingKey[]
  return Object.fromEntries(typed.map((key) => [key, seen[key] ?? before[key]]))
}

/** The store's settings, with the number that the last invoice really got. */
function useSettingsInForce() {
  const api = useApi()
  const stored = useAppStore((state) => state.settings)
  const { data: last = 0 } = useQuery({
    queryKey: ['counters', 'invoice'],
    queryFn: async () => {
      const [row] = await api.select('counters', { select: 'value', filters: { kind: 'eq.invoice' } })
      return Number((row as { value?: unknown } | undefined)?.value ?? 0)
    },
  })
  return useMemo(
    () =>
      last > Number(stored.invoice_counter ?? 0) ? { ...stored, invoice_counter: String(last) } : stored,
    [stored, last],
  )
}
