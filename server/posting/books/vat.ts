import { roundMoney } from '#src/core/rounding.ts'
import type { Db } from '../../database/connection.ts'
import { account } from '../accounts.ts'
import type { Entry, EntryLine } from './ledger.ts'

/**
 * The documents that a VAT return tells apart; a line without one is no part of it. `income` and `correction` are entries that
 * no till has made.
 */
export type VatKind = 'sale' | 'refund' | 'void' | 'income' | 'correction' | 'purchase' | 'return'

export interface Taxed {
  /** Percent. */
  rate: number
  net: number
}

const isVat = (code: string) => code === account.vatPayable || code === account.vatInput

/**
 * The VAT lines of a document whose goods have their rates: one line a rate, with what it was taken on. Tax and net are
 * whole coins and come out whole; what rounding leaves is with the largest part.
 */
export function vatLines(
  side: 'credit' | 'debit',
  goods: readonly Taxed[],
  { net, tax, decimals }: { net: number; tax: number; decimals: number },
): EntryLine[] {
  const nets = spread(
    goods.map((part) => part.net),
    net,
    decimals,
  )
  const rates = new Map<number, number>()
  goods.forEach(({ rate }, index) => {
    if (rate > 0) rates.set(rate, (rates.get(rate) ?? 0) + (nets[index] ?? 0))
  })
  const taxed = [...rates].map(([rate, base]) => ({ rate, base: roundMoney(base, decimals) }))
  const taxes = spread(
    taxed.map(({ rate, base }) => rate * base),
    tax,
    decimals,
  )
  // No line says at which rate it was taken.
  if (taxed.length === 0) return [{ account: account.vatPayable, [side]: tax }]
  return taxed.map(({ rate, base }, index) => ({
    account: account.vatPayable,
    [side]: taxes[index],
    taxRate: rate,
    taxed: base,
  }))
}

/**
 * The rate at which an invoice's fee was taxed: of its taxes only the sum is on record, and `tax` is what its goods leave of it. The
 * store may have another rate by now, so `rates` are those that the invoice knows and the present one.
 */
export function feeRate(
  { net, tax }: { net: number; tax: number },
  rates: readonly number[],
  decimals: number,
): number {
  const gap = (rate: number) => Math.abs(tax - (net * rate) / 100)
  const [nearest = 0] = [0, ...rates].sort((a, b) => gap(a) - gap(b))
  // More than rounding explains: it was taxed at a rate that nothing else has.
  return gap(nearest) < 1.1 * 10 ** -decimals ? nearest : Math.round((100 * tax) / net)
}

function spread(weights: readonly number[], total: number, decimals: number): number[] {
  const sum = weights.reduce((all, weight) => all + weight, 0)
  const parts = weights.map((weight) => (sum > 0 ? roundMoney((total * weight) / sum, decimals) : 0))
  const largest = parts.indexOf(Math.max(...parts))
  const open = total - parts.reduce((all, part) => all + part, 0)
  if (largest >= 0) parts[largest] = roundMoney((parts[largest] ?? 0) + open, decimals)
  return parts
}

/**
 * Says of every VAT line which documents it counts among, and what it was taken on where the document knows no rate: then
 * the store's own rate tells, and never more than stands beside it.
 */
export async function withVat(db: Db, entry: Entry): Promise<readonly EntryLine[]> {
  if (!entry.lines.some((line) => isVat(line.account))) return entry.lines
  if (['opening', 'closing', 'reopen'].includes(entry.sourceType)) return entry.lines
  const isOpen = (line: EntryLine) =>
    isVat(line.account) && line.kind === undefined && line.taxed === undefined
  if (!entry.lines.some(isOpen)) return entry.lines.map((line) => named(line, entry.sourceType))
  const codes = entry.lines.map((line) => line.account)
  const [accounts, rate] = await Promise.all([
    db.rows<{ code: string; use: Use }>`
      select code, case when account_subtype in ('cash', 'bank') or code in ('1103', '1106', '1107', '2101', '2102', '2104') then 'payment'
                        when code in ('1105', '2103') then 'vat' when type = 'revenue' or code = '5102' then 'sold' else type end as use
        from accounts where code = any(${codes}::text[])`,
    db.value<number>`
      select coalesce((select rate from tax_rates where is_default limit 1),
                      substring(app.setting('tax_rate') from '^\d+(?:\.\d+)?$')::numeric, 0)`,
  ])
  const uses = new Map(accounts.map(({ code, use }) => [code, use]))
  return countedVat(entry, uses, rate ?? 0)
}

export type Use = 'payment' | 'vat' | 'sold' | 'asset' | 'expense' | 'liability' | 'equity'

const signed = (line: EntryLine) => (line.debit ?? 0) - (line.credit ?? 0)

/** An amount above zero stands on the debit side. */
type Stated = { line: EntryLine; use: Use; amount: number }

/** They know what their goods are worth, and may correct the tax of an earlier delivery either way. */
const purchaseSources: readonly string[] = ['purchase', 'supplier_return']

/**
 * Says which VAT of an entry counts, and what it was taken on. Tax that becomes due, or that the store has paid, does wherever it
 * comes from. On the other side of its account it is taken back or settled with the authority: what else stands there tells.
 */
export function countedVat(entry: Entry, uses: ReadonlyMap<string, Use>, rate: number): EntryLine[] {
  const open = sum(entry.lines.map(signed))
  const lines = entry.lines.map(
    (line): Stated => ({
      line,
      use: uses.get(line.account) ?? 'liability',
      amount: line.balances ? signed(line) - open : signed(line),
    }),
  )
  const others = lines.filter(({ use, amount }) => use !== 'vat' && Math.abs(amount) > 0.000_05)
  const isPurchase = purchaseSources.includes(entry.sourceType)
  const goods = sum(others.flatMap(({ use, amount }) => (use === 'payment' ? [] : amount)))
  /** What is left on each side for a tax to have been taken on. */
  const left = new Map(
    [1, -1].map((side) => [
      side,
      isPurchase ? Math.max(0, side * goods) : sum(others.map(({ amount }) => Math.max(0, side * amount))),
    ]),
  )
  return lines.map((tax) => {
    const { line, amount } = tax
    if (!isVat(line.account) || line.kind !== undefined || line.taxed !== undefined || amount === 0) {
      return named(line, entry.sourceType)
    }
    const counts = isPurchase ? isTaken(tax) || goods !== 0 : countsAmong(tax, lines, others, rate)
    if (!counts) return { ...line, kind: null }
    const side = Math.sign(amount)
    const beside = left.get(side) ?? 0
    // Its goods are in another entry.
    if (beside === 0) return named({ ...line, taxed: null }, entry.sourceType, amount)
    const base = Math.min(beside, rate > 0 ? (Math.abs(amount) * 100) / rate : beside)
    left.set(side, beside - base)
    return named({ ...line, taxed: base, taxRate: rate > 0 ? rate : null }, entry.sourceType, amount)
  })
}

const sum = (amounts: readonly number[]) => amounts.reduce((total, amount) => total + amount, 0)

/** Whether it becomes due to the authority, or is paid in advance on what the store has bought. */
const isTaken = ({ line, amount }: Stated) => (line.account === account.vatPayable ? amount < 0 : amount > 0)

function countsAmong(
  tax: Stated,
  lines: readonly Stated[],
  others: readonly Stated[],
  rate: number,
): boolean {
  const isOutput = tax.line.account === account.vatPayable
  const subjects: Use[] = isOutput ? ['sold'] : ['asset', 'expense']
  if (isTaken(tax)) {
    // An opening balance, or the owner's own money, brings tax along that was declared before.
    return !others.some(({ use }) => use === 'equity') || others.some(({ use }) => subjects.includes(use))
  }
  const back = lines.filter((other) => isVat(other.line.account) && other.amount !== 0 && !isTaken(other))
  const ofOne = back.filter(({ line }) => line.account === tax.line.account)
  if (ofOne.length < back.length) return false
  if (others.some((other) => isAdvanceOf(tax, other, rate))) return true
  // A debt that is written off to a loss or an allowance, or lowered by a supplier's discount, takes its tax along.
  const debt = isOutput ? account.receivables : account.payables
  const hasShrunk = others.some(({ line, amount }) => line.account === debt && amount < 0 === isOutput)
  if (hasShrunk)
    subjects.push(...(isOutput ? (['expense', 'asset', 'liability'] as const) : (['sold'] as const)))
  const taken = sum(ofOne.map(({ amount }) => Math.abs(amount)))
  // What the authority still owes is the tax itself under another name.
  const isClaim = ({ line, use, amount }: Stated) =>
    use === 'asset' && line.account < account.fixedAssets && Math.abs(amount - taken) < 0.000_05
  const worth = sum(
    others.map((other) =>
      subjects.includes(other.use) && (isOutput || !isClaim(other)) ? Math.abs(other.amount) : 0,
    ),
  )
  // Less than the tax is a fee, a fine or a rounding.
  return worth > taken - 0.000_05
}

/**
 * Whether the tax goes back with an advance, or a rebate in cash. Beside such accounts the tax itself may be paid too, so only its
 * being the store's rate of them says so.
 */
function isAdvanceOf({ line, amount: tax }: Stated, other: Stated, rate: number): boolean {
  const mayBe =
    line.account === account.vatPayable
      ? other.line.account === account.customerDeposits || other.use === 'liability'
      : other.line.account === account.payables || other.use === 'sold'
  return mayBe && rate > 0 && Math.abs((other.amount * rate) / 100 - tax) < 0.010_05
}

/** The kind of document that a VAT line belongs to, by its account, its side and what posts it. */
function named(line: EntryLine, sourceType: string, amount = signed(line)): EntryLine {
  if (!isVat(line.account) || line.kind !== undefined) return line
  return { ...line, kind: kindOf(line.account, amount, sourceType) }
}

export function kindOf(code: string, amount: number, sourceType: string): VatKind {
  if (code === account.vatInput) return amount > 0 || sourceType === 'purchase' ? 'purchase' : 'return'
  if (sourceType === 'sale' || sourceType === 'refund' || sourceType === 'void') return sourceType
  return amount < 0 ? 'income' : 'correction'
}
