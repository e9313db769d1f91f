import { currencyTable } from '#src/core/money.ts'

/** What a list or report hands over to be saved or printed: texts, as the screen shows them. */
export interface ExportTable {
  title: string
  /** The period and the filters. */
  subtitle?: string
  columns: string[]
  rows: string[][]
  /** One text a column, empty where there is no total. */
  footerTotals?: string[]
  /** The places of rows that are sums or headings themselves: they are printed bold. */
  strong?: readonly number[]
  /** A page out of the store's books: on paper it bears the tax number, and its lines are no records to be counted. */
  isStatement?: boolean
  /**
   * Of a file that is changed in a spreadsheet and read again: the columns of codes, which it must take neither for figures
   * nor for days. All other cells hold what is stored, and stay as they are.
   */
  codeColumns?: readonly number[]
  /** Start of the file's name, as `trial_balance`. */
  fileBaseName?: string
}

export function toCsv({ columns, rows, footerTotals, codeColumns }: ExportTable): string {
  const field = (text: string, column: number) => {
    if (!codeColumns) return escapeCsvCell(plainAmount(text))
    return codeColumns.includes(column) && wouldChange.test(text) ? quoted(`="${text}"`) : escapeCsvCell(text)
  }
  return [columns, ...rows, ...(footerTotals ? [footerTotals] : [])]
    .map((cells) => cells.map(field).join(','))
    .join('\r\n')
}

const symbols = currencyTable.map(({ symbol }) => symbol.replace(/[.$]/g, '\\$&')).join('|')
const amount = new RegExp(`^(?:([-\u2212]) ?)?(\\d{1,3}(?:,\\d{3})+|\\d+)(\\.\\d+)?(?: (?:${symbols}))?$`)

/** `− 1,026.78 ⃁` is a text to a spreadsheet, which adds up `-1026.78`. */
const plainAmount = (text: string): string =>
  text.replace(
    amount,
    (_whole, sign: string | undefined, digits: string, decimals = '') =>
      `${sign ? '-' : ''}${digits.replaceAll(',', '')}${decimals}`,
  )

/**
 * A spreadsheet drops the first zeros of a code and the last one of `1.10`, cuts the last digits of a long one, and makes a day
 * of `4-5` and a million of `1E6`.
 */
const wouldChange = /^(?:0\d*|\d{12,}|\d+(?:[-/.:E]\d+)+)$/i

export function exportCsv(table: ExportTable): void {
  // Without the mark at its start, spreadsheets read the file in the computer's old code page.
  const file = new Blob([`\uFEFF${toCsv(table)}`], { type: 'text/csv;charset=utf-8' })
  downloadBlob(file, exportFileName(table.fileBaseName, 'csv'))
}

/** `trial_balance_20261219_1405.csv` */
export function exportFileName(base: string | undefined, ext: string, now: Date = new Date()): string {
  const name = (base || 'report').replace(/[^A-Za-z0-9_\-\u0600-\u06FF]+/g, '_')
  const two = (value: number) => String(value).padStart(2, '0')
  const date = `${now.getFullYear()}${two(now.getMonth() + 1)}${two(now.getDate())}`
  return `${name}_${date}_${two(now.getHours())}${two(now.getMinutes())}.${ext}`
}

export function downloadBlob(data: Blob, fileName: string): void {
  const url = URL.createObjectURL(data)
  const link = document.createElement('a')
  link.href = url
  link.download = fileName
  link.hidden = true
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(url), 1000)
}

/** One field of a file. A spreadsheet finds the text in its own cell, and shows it instead of running it. */
export function escapeCsvCell(text: string): string {
  return quoted(inPieces(text, (piece) => (wouldRun(piece) ? `'${piece}` : piece)))
}

/**
 * Where a spreadsheet separates by semicolons or tabs, a quote behind a comma is a letter like others, and each piece of the text
 * becomes a cell of its own.
 */
const inPieces = (text: string, change: (piece: string) => string): string =>
  text
    .split(/([;\t\r\n])/)
    .map((piece, place) => (place % 2 ? piece : change(piece)))
    .join('')

const quoted = (cell: string): string =>
  /[",;\t\r\n]|^\s|\s$/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell

/** Takes back what `toCsv` has written round a text, for files of ours that are read again. */
export function plainCsvCell(cell: string): string {
  // A file that was made by hand may have no quotes of its own round these.
  const code = /^="?(\d+(?:[-/.:E]\d+)*)"?$/i.exec(cell)?.[1]
  if (code) return code
  return inPieces(cell, (piece) =>
    piece.startsWith("'") && wouldRun(piece.slice(1)) ? piece.slice(1) : piece,
  )
}

/**
 * A name that a customer typed, as `=HYPERLINK(…)` or `+cmd|…`, is a formula to the accountant's spreadsheet.
 * Signed figures are left alone, with their currency (`-3.000 د.ك`), and so are telephone numbers and lone dashes.
 */
function wouldRun(text: string): boolean {
  return /^[\s"]*[=+\-@＝＋－＠]/.test(text) && !signedFigure.test(text)
}

const signedFigure = /^[+-]\s?(?:\d[\d., ]*(?:[%٪]|[^\s\d=+\-*/^&|!<>()'"@{}[\]:;,%]{1,5})?)?$/
