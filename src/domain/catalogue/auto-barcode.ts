import type { ApiClient } from '#src/core/api-client.ts'

type Settings = Readonly<Record<string, string | undefined>>

const wholeNumber = (text: string | undefined, fallback: number) => {
  const number = Number.parseInt(text?.trim() ?? '', 10)
  return Number.isNaN(number) ? fallback : number
}

/** The next free code of the store's own numbering; its counter is saved before the code is handed out. */
export async function nextAutoBarcode(
  api: ApiClient,
  settings: Settings,
  inUse: ReadonlySet<string>,
  prefix = settings.barcode_prefix ?? '',
): Promise<{ code: string; counter: number }> {
  const width = wholeNumber(settings.barcode_digits, 6) || 6
  let counter = wholeNumber(settings.barcode_counter, 0)
  let code: string
  do {
    counter += 1
    code = prefix + String(counter).padStart(width, '0')
  } while (inUse.has(code))
  await api.insert('settings', { key: 'barcode_counter', value: String(counter) }, { upsert: true })
  return { code, counter }
}
