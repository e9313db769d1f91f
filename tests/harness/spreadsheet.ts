import { arabicDigits as inArabic } from '#src/core/numbers.ts'
import type { ProductFeatures } from '#src/domain/catalogue/product-features.ts'
import { parseCsvText } from '#src/ui/read-csv.ts'

interface Settings {
  separator: string
  monthFirst: boolean
  encoding: 'utf-8' | 'utf-16le' | 'windows-1256'
  /** Numbers and days stand in Arabic digits. */
  arabicDigits?: true
}

/** Computers on which people change the files that a store has exported. */
const computers = {
  American: { separator: ',', monthFirst: true, encoding: 'utf-8' },
  'American, as Unicode text': { separator: '\t', monthFirst: true, encoding: 'utf-16le' },
  Arabic: { separator: ';', monthFirst: false, encoding: 'windows-1256' },
  'Arabic, with its own digits': {
    separator: ';',
    monthFirst: false,
    encoding: 'utf-8',
    arabicDigits: true,
  },
} satisfies Record<string, Settings>

export type Computer = keyof typeof computers
export const allComputers = Object.keys(computers) as Computer[]

/** Of a store whose file of products has every column. */
export const everyColumn = {
  barcode: true,
  wholesale: true,
  variants: true,
  variantColors: true,
  expiry: true,
  scientificName: true,
  warranty: true,
} as ProductFeatures & { variantColors: boolean }

/** What a spreadsheet saves after it has opened this text and nobody has changed a cell. */
export function savedAgain(text: string, computer: Computer): Blob {
  const settings: Settings = computers[computer]
  const { separator, encoding } = settings
  const [head = [], ...records] = parseCsvText(text)
  const isAmount = head.map((cell) => /سعر|الكمية/.test(cell))
  const shown = records.map((cells) =>
    cells.map((cell, column) => shownCell(cell, isAmount[column] ?? false, settings)),
  )
  const field = (cell: string) =>
    cell.includes(separator) || /["\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell
  return encoded(
    [head, ...shown].map((cells) => `${cells.map(field).join(separator)}\r\n`).join(''),
    encoding,
  )
}

/** It takes for a number or a day whatever looks like one, and saves what it shows. Amounts are shown in groups. */
function shownCell(cell: string, isAmount: boolean, { monthFirst, arabicDigits }: Settings): string {
  const inDigits = (text: string) => (arabicDigits ? inArabic(text) : text)
  const formula = /^="(.*)"$/.exec(cell)?.[1]
  if (formula !== undefined) return formula

  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(cell) ?? []
  if (year && !monthFirst) return inDigits(`${day}\u200F/${month}\u200F/${year}`)
  if (year) return `${Number(month)}/${Number(day)}/${year}`

  const parts = /^(\d{1,2})[-/](\d{1,2})$/.exec(cell)?.slice(1).map(Number)
  const [inYear = 0, inMonth = 0] = (monthFirst ? parts : parts?.reverse()) ?? []
  if (inYear >= 1 && inYear <= 12 && inMonth >= 1 && inMonth <= 28) {
    const name = new Intl.DateTimeFormat(monthFirst ? 'en' : 'ar-EG', { month: 'short' })
    return `${inDigits(String(inMonth))}-${name.format(new Date(2027, inYear - 1))}`
  }

  if (!/^-?\d+(\.\d+)?$/.test(cell)) return cell
  const value = Number(cell)
  if (!isAmount && value >= 1e11) {
    return inDigits(Number(value.toPrecision(6)).toExponential().toUpperCase())
  }
  const locale = arabicDigits ? 'ar-EG' : 'en-US'
  return value.toLocaleString(locale, { useGrouping: isAmount, maximumFractionDigits: 9 })
}

function encoded(text: string, encoding: Settings['encoding']): Blob {
  if (encoding === 'utf-8') return new Blob([`\uFEFF${text}`])
  if (encoding === 'utf-16le') {
    return new Blob([Uint16Array.from(`\uFEFF${text}`, (character) => character.charCodeAt(0))])
  }
  const page = new TextDecoder(encoding).decode(Uint8Array.from({ length: 256 }, (_, code) => code))
  // What the code page lacks becomes a question mark.
  const codeOf = (character: string) => (page.includes(character) ? page.indexOf(character) : 63)
  return new Blob([Uint8Array.from(text, codeOf)])
}
