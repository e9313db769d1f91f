import { isScannedCode, parseNumber } from '#src/core/numbers.ts'
import { partyTypeOf } from './accounts.ts'
import type { ManualEntryLine } from './journal.ts'

/** A line of an entry that is being written: amounts are the texts that were typed. */
export interface EntryLineForm {
  /** Of the account. */
  code: string
  /** The customer or supplier whose debt the line is about. */
  partyId: string
  debit: string
  credit: string
  costCenterId: string
  /** Not written here; a template's line keeps its own. */
  notes?: string | null
}

export const blankEntryLine: EntryLineForm = {
  code: '',
  partyId: '',
  debit: '',
  credit: '',
  costCenterId: '',
}

type Round = (amount: number) => number

/** What is typed into an empty cell is nothing; what can't be read counts as nothing until it is mended. */
const amountOf = (text: string, round: Round): number => round(parseNumber(text) ?? 0)

export interface EntryBalance {
  debit: number
  credit: number
  /** Above zero the debits are more. */
  difference: number
  balanced: boolean
}

/** Each amount is rounded to the currency's decimals before it is added, so that balanced means equal. */
export function entryBalance(
  lines: readonly Pick<EntryLineForm, 'debit' | 'credit'>[],
  round: Round,
): EntryBalance {
  const debit = round(lines.reduce((sum, line) => sum + amountOf(line.debit, round), 0))
  const credit = round(lines.reduce((sum, line) => sum + amountOf(line.credit, round), 0))
  const difference = round(debit - credit)
  return { debit, credit, difference, balanced: debit > 0 && difference === 0 }
}

/** Why an amount can't be taken; nothing while the cell is empty. */
export function amountFault(text: string): string | null {
  if (text.trim() === '') return null
  const amount = isScannedCode(text) ? null : parseNumber(text)
  if (amount === null) return 'أدخل رقماً صحيحاً'
  return amount < 0 ? 'المبلغ لا يكون سالباً' : null
}

const hasAmount = (line: EntryLineForm) => [line.debit, line.credit].some((text) => text.trim() !== '')

/** An amount belongs to an account; a line without either is left out. */
export const accountFault = (line: EntryLineForm): string | null =>
  !line.code && hasAmount(line) ? 'اختر الحساب' : null

/** Why these lines make no entry, for the person who wrote them; nothing when they do. */
export function entryFault(lines: readonly EntryLineForm[], round: Round): string | null {
  if (lines.some((line) => amountFault(line.debit) || amountFault(line.credit) || accountFault(line))) {
    return 'صحّح الحقول المعلّمة أولاً'
  }
  const { balanced } = entryBalance(lines, round)
  if (!balanced) return 'القيد غير متوازن — المدين يجب أن يساوي الدائن'
  return entryLines(lines, round).length < 2 ? 'القيد يحتاج سطرين على الأقل بحساب ومبلغ' : null
}

/** The lines that carry an amount, as they are posted. */
export function entryLines(lines: readonly EntryLineForm[], round: Round): ManualEntryLine[] {
  return lines.flatMap((line) => {
    const debit = amountOf(line.debit, round)
    const credit = amountOf(line.credit, round)
    if (!line.code || (debit === 0 && credit === 0)) return []
    const partyType = line.partyId ? partyTypeOf(line.code) : null
    return {
      account_code: line.code,
      debit,
      credit,
      party_type: partyType,
      party_id: partyType && line.partyId,
      cost_center_id: line.costCenterId || null,
      ...(line.notes && { notes: line.notes }),
    }
  })
}
