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
      select code, case when app.is_money(code) or code in ('1103', '1106', '1107', '2101', '2102', '2104') then 'payment'
                        when code in ('1105', '2103') then 'vat' when type = 'revenue' or code = '5102' then 'sold'
                        when type in ('asset', 'expense') then 'bought' else 'other' end as use
        from accounts where code = any(${codes}::text[])`,
    db.value<number>`
      select coalesce((select rate from tax_rates where is_default limit 1),
                      substring(app.setting('tax_rate') from '^\d+(?:\.\d+)?$')::numeric, 0)`,
  ])
  const uses = new Map(accounts.map(({ code, use }) => [code, use]))
  return countedVat(entry, uses, rate ?? 0)
}

type Use = 'payment' | 'vat' | 'sold' | 'bought' | 'other'

const signed = (line: EntryLine) => (line.debit ?? 0) - (line.credit ?? 0)

/**
 * VAT counts beside what was sold or bought. Against money or a party alone it counts as tax on something that another
 * entry holds, when it is taken or paid; the other way round the authority is paid, or pays.
 */
export function countedVat(entry: Entry, uses: ReadonlyMap<string, Use>, rate: number): EntryLine[] {
  const open = entry.lines.reduce((sum, line) => sum + signed(line), 0)
  const lines = entry.lines.map((line) => ({
    line,
    use: uses.get(line.account) ?? 'other',
    amount: line.balances ? signed(line) - open : signed(line),
  }))
  const others = lines.filter(({ use, amount }) => use !== 'vat' && Math.abs(amount) > 0.000_05)
  const isPaymentAlone = others.length > 0 && others.every(({ use }) => use === 'payment')
  /** What is still left of the net beside each of the two accounts. */
  const beside = new Map(
    (['sold', 'bought'] as const).map((use) => [
      use,
      others.reduce((sum, other) => sum + (other.use === use ? other.amount : 0), 0),
    ]),
  )
  return lines.map(({ line, amount }) => {
    if (!isVat(line.account) || line.kind !== undefined || line.taxed !== undefined || amount === 0) {
      return named(line, entry.sourceType)
    }
    const use = line.account === account.vatPayable ? 'sold' : 'bought'
    const takes = line.account === account.vatPayable ? amount < 0 : amount > 0
    if (isPaymentAlone)
      return takes ? named({ ...line, taxed: null }, entry.sourceType) : { ...line, kind: null }
    if (!others.some((other) => other.use === use)) return { ...line, kind: null }
    const sign = Math.sign(amount)
    const left = Math.max(0, (beside.get(use) ?? 0) * sign)
    const base = Math.min(left, rate > 0 ? (Math.abs(amount) * 100) / rate : left)
    beside.set(use, (beside.get(use) ?? 0) - base * sign)
    return named({ ...line, taxed: base, taxRate: rate > 0 ? rate : null }, entry.sourceType, amount)
  })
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
