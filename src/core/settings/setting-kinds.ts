import { normalizeDigits, parseNumber } from '../numbers.ts'

/** Settings as they are stored: texts by key. */
export type StoredSettings = Readonly<Record<string, string | null | undefined>>

/** What the platform keeps of the store beside its settings. */
export interface StoreRecord {
  name?: string | null
  country?: string | null
  currency?: string | null
}

/** One setting: what the form shows, what is stored, and what the program goes by. */
export interface Setting<Value, Typed> {
  /** Over its field, and in the activity log. */
  label: string
  /** The text of a setting that was never saved. */
  usual: (stored: StoredSettings, store: StoreRecord) => string
  /** Saved without a text it counts as never saved. */
  neverEmpty?: boolean
  /** What the program goes by; a text that makes no sense counts as the usual one. */
  value: (text: string, usual: string) => Value
  typed: (text: string) => Typed
  text: (typed: Typed) => string
  /** How people call the texts that mean something else to them. */
  options?: Readonly<Record<string, string>>
  /** What is wrong with what was typed. */
  fault?: (typed: Typed) => string | null
}

// biome-ignore lint/suspicious/noExplicitAny: a table holds settings of every kind.
export type AnySetting = Setting<any, any>
export type ValueOf<Row> = Row extends AnySetting ? ReturnType<Row['value']> : never
export type TypedOf<Row> = Row extends AnySetting ? ReturnType<Row['typed']> : never

type Usual = string | AnySetting['usual']
const asUsual = (usual: Usual) => (typeof usual === 'string' ? () => usual : usual)
const asTyped = (text: string) => text

/** The saved text, or the usual one. */
export function settingText(
  row: AnySetting,
  saved: string | null | undefined,
  stored: StoredSettings,
  store: StoreRecord = {},
): string {
  const isSaved = row.neverEmpty ? saved?.trim() : saved !== null && saved !== undefined
  return isSaved ? String(saved) : row.usual(stored, store)
}

export const words = (label: string, usual: Usual = ''): Setting<string, string> => ({
  label,
  usual: asUsual(usual),
  value: (text) => text.trim(),
  typed: asTyped,
  text: (typed) => typed.trim(),
})

/** Words that take the usual ones where none are saved. */
export const namedWords = (label: string, usual: Usual): Setting<string, string> => ({
  ...words(label, usual),
  neverEmpty: true,
})

/** `name` is what a message calls it. Numbers are held as they are typed and become numbers when they are written. */
export function figure(
  label: string,
  name: string,
  usual: Usual,
  text: (typed: string) => string = (typed) => String(parseNumber(typed) ?? ''),
): Setting<number, string> {
  return {
    label,
    usual: asUsual(usual),
    value: (saved, otherwise) => Math.max(0, numberOrDefault(saved, Number(otherwise))),
    typed: asTyped,
    text,
    fault: (typed) => (typed.trim() === '' || numberOrDefault(typed, -1) >= 0 ? null : `${name} غير صحيح`),
  }
}

export const wholeFigure = (label: string, name: string, usual: number): Setting<number, string> => ({
  ...figure(label, name, String(usual), (typed) => String(intOrDefault(typed, usual))),
  value: (text) => Math.max(0, intOrDefault(text, usual)),
})

export const anyFigure = (label: string, name: string, usual: number, older?: string) =>
  figure(
    label,
    name,
    (stored) => (older && stored[older]) || String(usual),
    (typed) => String(numberOrDefault(typed, usual)),
  )

export const flag = (label: string, usual: '0' | '1' = '0'): Setting<boolean, boolean> => ({
  label,
  usual: () => usual,
  value: (text) => text === '1',
  typed: (text) => text === '1',
  text: (typed) => (typed ? '1' : '0'),
  options: { 1: 'مفعّل', 0: 'معطّل' },
})

export function choice<Option extends string>(
  label: string,
  options: Readonly<Record<Option, string>>,
  usual: NoInfer<Option>,
): Setting<Option, string> & { options: Readonly<Record<Option, string>> } {
  const known = (text: string) => (Object.hasOwn(options, text) ? (text as Option) : usual)
  return { label, usual: () => usual, value: known, typed: known, text: asTyped, options }
}

/** A list of records of texts, kept as JSON. */
export function list<Column extends string>(
  label: string,
  columns: readonly Column[],
  {
    reads = () => true,
    writes = () => true,
    stores = (row) => row,
  }: Partial<Record<'reads' | 'writes', (row: Record<Column, string>) => boolean>> & {
    /** How a row that was typed is kept. */
    stores?: (row: Record<Column, string>) => Record<Column, string>
  } = {},
): Setting<Record<Column, string>[], Record<Column, string>[]> {
  const rowsOf = (text: string) =>
    parseSettingsJsonList(text, (entry) => {
      const cells = columns.map((column) => [column, String(entry[column] ?? '')])
      return Object.fromEntries(cells) as Record<Column, string>
    }).filter(reads)
  return {
    label,
    usual: () => '',
    value: (text) => rowsOf(text).filter(writes),
    typed: rowsOf,
    text: (typed) => JSON.stringify(typed.filter(writes).map(stores)),
  }
}

/** The records of a JSON list; anything else is an empty list. */
export function parseSettingsJsonList<Row>(
  text: string | null | undefined,
  map: (entry: Readonly<Record<string, unknown>>) => Row,
): Row[] {
  let entries: unknown
  try {
    entries = JSON.parse(text || '[]')
  } catch {
    return []
  }
  if (!Array.isArray(entries)) return []
  return entries.filter((entry) => typeof entry === 'object' && entry !== null).map(map)
}

/** The whole number at the start of the text: 12 of `12.7` and of `12 kg`. */
export function intOrDefault(text: string, fallback: number): number {
  const whole = Number.parseInt(normalizeDigits(text).trim(), 10)
  return Number.isNaN(whole) ? fallback : whole
}

export const numberOrDefault = (text: string, fallback: number): number => parseNumber(text) ?? fallback
