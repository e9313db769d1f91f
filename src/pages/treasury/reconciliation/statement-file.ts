import { parseImportNumber, writesDecimalCommas } from '#src/core/import-numbers.ts'
import { roundMoney } from '#src/core/rounding.ts'
import { directionMarks } from '#src/core/telephone.ts'
import { parseCsvText } from '#src/ui/read-csv.ts'
import { readDateCell, writesMonthFirst } from '#src/ui/read-date.ts'

export interface ParsedStatementLine {
  /** `YYYY-MM-DD` */
  date: string
  description: string | null
  reference: string | null
  /** Above zero the money came in. */
  amount: number
}

export interface ParsedStatement {
  lines: ParsedStatementLine[]
  skipped: number
  /** One for each row that was skipped, or one for the whole text. */
  errors: string[]
}

/** Places of the columns. Banks write one signed amount, or what went out and what came in. */
export interface StatementColumns {
  date: number
  desc: number | null
  ref: number | null
  amount: number | null
  debit: number | null
  credit: number | null
  /** Says of each amount whether it went out (DR) or came in (CR). */
  sign: number | null
}

/** What a bank exports, or a person has copied from its page. `period` is that of the statement that takes it. */
export function parseBankStatementCsv(
  text: string,
  decimals = 2,
  period?: { from: string; to: string },
): ParsedStatement {
  const source = text.replace(directionMarks, '')
  if (!source.trim()) return { lines: [], skipped: 0, errors: ['الملف فارغ'] }
  const { rows, before } = tableIn(source)
  const head = rows[0]
  if (!head) return { lines: [], skipped: 0, errors: ['لا توجد أسطر في الملف'] }
  const hasHead = isStatementHeaderRow(head)
  const data = hasHead ? rows.slice(1) : rows
  const columns = columnsOf(head, hasHead, data)
  const monthFirst = writesMonthFirst(data.map((row) => row[columns.date] ?? ''))
  const hasCommas = writesDecimalCommas(data.flatMap((row) => amountCells(row, columns)))

  const lines: ParsedStatementLine[] = []
  const errors: string[] = []
  for (const [index, row] of data.entries()) {
    const number = before + index + (hasHead ? 2 : 1)
    const cell = row[columns.date] ?? ''
    const date = normalizeStatementDate(cell, monthFirst)
    const amount = amountOf(row, columns, hasCommas)
    if (date && period && isFarFrom(period, date)) {
      errors.push(`سطر ${number}: تاريخ بعيد عن فترة الكشف (${cell})`)
    } else if (!date) errors.push(`سطر ${number}: تاريخ غير صالح (${cell})`)
    else if (amount === 'both') errors.push(`سطر ${number}: فيه سحب وإيداع معاً`)
    else if (amount === null) errors.push(`سطر ${number}: مبلغ غير صالح`)
    else {
      lines.push({
        date,
        description: textIn(row, columns.desc),
        reference: textIn(row, columns.ref),
        amount: roundMoney(amount, decimals),
      })
    }
  }
  return { lines, skipped: errors.length, errors }
}

/** So far down may the name of the bank, the account and the period stand above the table. */
const longestTitle = 60

/**
 * The table itself, and how many rows stand above it. It begins with the names of its columns, or with the first movement.
 * It is read from there, since the title may have no separators, or others.
 */
function tableIn(source: string): { rows: string[][]; before: number } {
  const texts = source.split(/\r\n?|\n/).filter((line) => /[^\s,;"]/.test(line))
  const tops = texts.slice(0, longestTitle).map((line) => cellsOf(line)[0] ?? [])
  const first = tops.findIndex((row) => namesAmounts(row) || isMovement(row))
  const above = first < 0 ? tops : tops.slice(0, first)
  // A head that names a day but no amount: its rows can't be read, and must not be guessed at.
  const head = namesAmounts(tops[first] ?? [])
    ? -1
    : above.findLastIndex((row) => namesDay(row) && row.filter(Boolean).length > 1)
  const before = Math.max(0, head < 0 ? first : head)
  return { rows: cellsOf(texts.slice(before).join('\n')), before }
}

const cellsOf = (text: string) => parseCsvText(text).map((row) => row.map((cell) => cell.trim()))

const namesDay = (row: readonly string[]) => isStatementHeaderRow(row) && row.some((cell) => isDay(cell))

function namesAmounts(row: readonly string[]): boolean {
  if (!namesDay(row)) return false
  const { amount, debit, credit } = detectStatementColumns(row)
  return amount !== null || debit !== null || credit !== null
}

function isMovement(row: readonly string[]): boolean {
  const amount = amountOf(row, columnsOf(row, false, [row]), false)
  return holdsDate(row[0] ?? '') && amount !== null
}

/** The names of columns, not a movement: words, and no date. */
export const isStatementHeaderRow = (cells: readonly string[]): boolean =>
  cells.some((cell) => /[A-Za-z\u0600-\u06ff]/.test(cell)) && !cells.some(holdsDate)

const has =
  (...words: string[]) =>
  (cell: string) =>
    words.some((word) => cell.toLowerCase().includes(word))

// untranslated: what banks call their columns
const isDay = has('date', 'تاريخ')
// untranslated: what banks call their columns
const isHijri = has('hijri', 'هجري')
// untranslated: what banks call their columns
const isBalance = has('balance', 'رصيد')
// untranslated: what banks call their columns
const isDescription = has('desc', 'بيان', 'وصف', 'تفاصيل', 'narration', 'narrative', 'detail', 'particular')
// untranslated: what banks call their columns
const isReference = has('ref', 'مرجع', 'رقم العملية', 'رقم الحركة')
// untranslated: what banks call their columns
const isDebit = has('debit', 'withdraw', 'مدين', 'سحب', 'منصرف')
// untranslated: what banks call their columns
const isCredit = has('credit', 'deposit', 'دائن', 'إيداع', 'ايداع', 'وارد')
// untranslated: what banks call their columns
const isAmount = has('amount', 'مبلغ', 'قيمة', 'value')
const isShort = (mark: string) => (cell: string) => new RegExp(`(^|[^a-z])${mark}([^a-z]|$)`, 'i').test(cell)
const [isDr, isCr] = [isShort('dr'), isShort('cr')]

/** The columns by their names; without a name for it, the date stands first. */
export function detectStatementColumns(head: readonly string[]): StatementColumns {
  const find = (...tests: ((cell: string) => boolean)[]) => {
    const place = head.findIndex((cell) => tests.every((test) => test(cell)))
    return place < 0 ? null : place
  }
  // "Value Date" holds days, and "Credit Balance" what was left.
  const isMoney = (cell: string) => !isDay(cell) && !isBalance(cell)
  const out = (cell: string) => isDebit(cell) || isDr(cell)
  const into = (cell: string) => isCredit(cell) || isCr(cell)
  const debit = find(isMoney, out, (cell) => !into(cell))
  const credit = find(isMoney, into, (cell) => !out(cell))
  const isSplit = debit !== null || credit !== null
  return {
    date: find(isDay, (cell) => !isHijri(cell)) ?? 0,
    desc: find(isDescription),
    ref: find(isReference, (cell) => !isDay(cell)),
    amount: isSplit ? null : find(isMoney, isAmount),
    debit,
    credit,
    sign: null,
  }
}

/** How the columns stand where nothing names them. */
export function defaultStatementColumns(count: number): StatementColumns {
  const none = { desc: null, ref: null, amount: null, debit: null, credit: null, sign: null }
  if (count >= 5) return { ...none, date: 0, desc: 1, ref: 2, debit: 3, credit: 4 }
  if (count === 4) return { ...none, date: 0, desc: 1, ref: 2, amount: 3 }
  if (count === 3) return { ...none, date: 0, desc: 1, amount: 2 }
  return { ...none, date: 0, amount: 1 }
}

function columnsOf(
  head: readonly string[],
  hasHead: boolean,
  data: readonly (readonly string[])[],
): StatementColumns {
  const sign = head.findIndex((_cell, place) => holdsSigns(data, place))
  if (hasHead) {
    const columns = detectStatementColumns(head)
    return columns.amount === null || sign < 0 ? columns : { ...columns, sign }
  }
  if (sign < 0) return defaultStatementColumns(head.length)
  // The others stand as if it were not there.
  const rest = defaultStatementColumns(Math.min(4, head.length - 1))
  const shifted = (place: number | null) => (place !== null && place >= sign ? place + 1 : place)
  return {
    ...rest,
    desc: shifted(rest.desc),
    ref: shifted(rest.ref),
    amount: shifted(rest.amount),
    sign,
  }
}

// untranslated: how banks mark what went out
const outward = /^(dr?|debit|withdrawal|مدين|سحب)\.?$/i
// untranslated: how banks mark what came in
const inward = /^(cr?|credit|deposit|دائن|إيداع|ايداع)\.?$/i

function holdsSigns(rows: readonly (readonly string[])[], place: number): boolean {
  const written = rows.flatMap((row) => row[place] || [])
  const isSign = (cell: string) => outward.test(cell) || inward.test(cell)
  // The row of totals below the table has none, or a word of its own.
  return written.length > 0 && written.filter(isSign).length >= written.length * 0.9
}

/** Without the marks of what went out. */
const amountCells = (row: readonly string[], { amount, debit, credit }: StatementColumns): string[] =>
  [amount, debit, credit].flatMap((place) => (place !== null && row[place]?.replace(/[()-]/g, '')) || [])

function amountOf(
  row: readonly string[],
  { amount, debit, credit, sign }: StatementColumns,
  hasCommas: boolean,
): number | 'both' | null {
  const read = (place: number | null) =>
    place === null ? null : parseStatementAmount(row[place] ?? '', hasCommas)
  if (debit === null && credit === null) {
    const written = read(amount)
    const mark = sign === null ? '' : (row[sign] ?? '')
    if (written === null || !mark) return written
    return outward.test(mark) ? -Math.abs(written) : Math.abs(written)
  }
  const [out, into] = [Math.abs(read(debit) ?? 0), Math.abs(read(credit) ?? 0)]
  if (out && into) return 'both'
  return into - out || null
}

const textIn = (row: readonly string[], place: number | null): string | null =>
  (place !== null && row[place]) || null

/** The day at the start of a text; the month may stand first. */
export const normalizeStatementDate = readDateCell

const holdsDate = (cell: string): boolean =>
  normalizeStatementDate(cell) !== null || normalizeStatementDate(cell, true) !== null

/** A row of the months beside the period is another statement's; one of another year was not written or read rightly. */
function isFarFrom({ from, to }: { from: string; to: string }, date: string): boolean {
  const year = (day: string) => Number(day.slice(0, 4))
  return year(date) < year(from) - 1 || year(date) > year(to) + 1
}

/** `(1,250.75)` and `1250.75-` are money that went out, as `-1250.75` is. */
export function parseStatementAmount(text: string, hasDecimalCommas = false): number | null {
  const plain = text.replace(/\s/g, '').replace('\u2212', '-')
  const inBrackets = /^\((.*)\)$/.exec(plain)?.[1]
  const written = inBrackets ?? plain
  const isOut = inBrackets !== undefined || written.endsWith('-')
  const value = parseImportNumber(written.replace(/-$/, ''), hasDecimalCommas)
  return value !== null && isOut ? -Math.abs(value) : value
}
