/*
 * Reads the cheques of a store and takes them through their life. Lists and sums are selected from
 * the table, while each step, from receiving to cancelling, calls a database function that answers
 * with the cheque. Input is trimmed and checked beforehand, so a blank number, an amount not above
 * zero or a bank account that the step needs but lacks is thrown as a validation error before a
 * request is made. Rows and answers go through one schema, apart from the bare amounts of the sum.
 */
import { z } from 'zod'
import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { tableCrud } from '#src/core/table-crud.ts'
import type { ChequeDirection, ChequeStatus } from '#src/domain/accounting/cheque-rules.ts'
import { type ListPage, windowOf } from '#src/domain/stock/list-page.ts'

/**
 * A status or direction outside these lists fails the parsing, so a new one has to be added here
 * before rows carry it.
 */
const cheque = z.object({
  id: z.string(),
  cheque_number: z.string(),
  direction: z.enum(['in', 'out']),
  party_type: optionalText,
  party_id: optionalText,
  party_name: optionalText,
  bank_name: optionalText,
  amount: z.number(),
  /** When it falls due. */
  cheque_date: z.string(),
  /** When it was received or issued. */
  received_date: z.string(),
  /** Where a received one is to go, or has gone; where an issued one is drawn on. */
  bank_account_code: optionalText,
  status: z.enum(['pending', 'deposited', 'cleared', 'bounced', 'cancelled']),
  status_date: optionalText,
  received_entry_id: optionalText,
  deposit_entry_id: optionalText,
  clear_entry_id: optionalText,
  bounce_entry_id: optionalText,
  cost_center_id: optionalText,
  notes: optionalText,
  created_at: z.string(),
  updated_at: optionalText,
})
export type Cheque = z.output<typeof cheque>

export interface ChequeFilter {
  direction: ChequeDirection
  /**
   * Null asks for every status.
   */
  status: ChequeStatus | null
  search: string
}

/**
 * One shape serves both directions; `receive` and `issue` decide under which column `partyId` is
 * sent.
 */
export interface ChequeInput {
  chequeNumber: string
  amount: number
  /** The customer of a received cheque, the supplier of an issued one. */
  partyId: string
  /**
   * Required for an issued cheque. A received one may leave it null, since the deposit names the
   * account.
   */
  bankAccountCode: string | null
  bankName: string | null
  chequeDate: string
  /** When it was received or issued. */
  receivedDate: string
  notes: string | null
}

/**
 * Pairs the name of each database function with the schema for its answer.
 */
const reply = {
  receive: rpcObject('cheque_receive', cheque),
  issue: rpcObject('cheque_issue', cheque),
  deposit: rpcObject('cheque_deposit', cheque),
  clear: rpcObject('cheque_clear', cheque),
  bounce: rpcObject('cheque_bounce', cheque),
  cancel: rpcObject('cheque_cancel', cheque),
}

const cheques = tableCrud('cheques', cheque)
const { table } = cheques
/**
 * Text of nothing but spaces becomes null too.
 */
const textOrNull = (text: string | null | undefined) => text?.trim() || null
const invalid = (message: string) => new ApiError(message, 400, 'validation')

/**
 * Both `list` and `sum` build their filters here, which keeps the sum in step with the rows
 * listed. A null status spreads nothing and leaves that column unfiltered.
 */
const filtersOf = ({ direction, status, search }: ChequeFilter): Filters => ({
  direction: `eq.${direction}`,
  ...(status && { status: `eq.${status}` }),
  ...searchFilter(search, ['cheque_number', 'party_name', 'bank_name']),
})

export const chequesService = {
  table,

  /** Those that fall due last come first. */
  async list(
    api: ApiClient,
    filter: ChequeFilter,
    page: ListPage,
  ): Promise<{ rows: Cheque[]; total: number | null }> {
    // Cheques due on the same day are ordered by creation and then by id. Without a unique last
    // key, a cheque could show up on two pages or on none.
    const { rows, total } = await api.page(table, {
      filters: filtersOf(filter),
      order: 'cheque_date.desc,created_at.desc,id.desc',
      ...windowOf(page),
    })
    return { rows: validateRows(cheque, rows), total }
  },

  /** What all cheques that match come to, not those of one page. */
  async sum(api: ApiClient, filter: ChequeFilter): Promise<number> {
    const rows = await api.select(table, { select: 'amount', filters: filtersOf(filter) })
    const amounts = validateRows(z.object({ amount: numberOrZero }), rows)
    // Rounding takes off the residue of binary fractions: 0.1 + 0.2 adds up to 0.30000000000000004
    // and comes out as 0.3.
    return round4(amounts.reduce((sum, { amount }) => sum + amount, 0))
  },

  /** To which something is still to happen, in both directions. */
  async live(api: ApiClient): Promise<Cheque[]> {
    return validateRows(cheque, await api.select(table, { filters: { status: 'in.(pending,deposited)' } }))
  },

  /** `id` is the dialog's own: sent again, it answers the cheque that the first press has recorded. */
  async receive(api: ApiClient, input: ChequeInput, id?: string): Promise<Cheque> {
    return reply.receive(api, { p_cheque: { ...written(input, id), customer_id: input.partyId } })
  },

  async issue(api: ApiClient, input: ChequeInput, id?: string): Promise<Cheque> {
    const p_cheque = { ...written(input, id), supplier_id: input.partyId }
    const { bank_account_code: bank } = p_cheque
    // `written` has already turned an account of spaces into null, so this refuses it as well. It
    // has also checked number and amount, whose faults are therefore reported first.
    if (!bank) throw invalid('حساب البنك المسحوب عليه مطلوب للشيك الصادر')
    // The check narrows only the local `bank`, not the property, so the account is put back in as
    // a plain string.
    return reply.issue(api, { p_cheque: { ...p_cheque, bank_account_code: bank } })
  },

  /** Today without a date. */
  async deposit(
    api: ApiClient,
    chequeId: string,
    bankAccountCode: string,
    date?: string | null,
    idempotencyKey?: string,
  ): Promise<Cheque> {
    const code = bankAccountCode.trim()
    if (!code) throw invalid('حساب البنك مطلوب لإيداع الشيك')
    // Without a date the argument is left out, not sent as null, so that the database function's
    // own default applies.
    const args = { p_cheque_id: chequeId, p_bank_account_code: code, ...(date && { p_date: date }) }
    return reply.deposit(api, args, { idempotencyKey })
  },

  // This step and the two below work on a cheque that exists already, so no new id can mark a
  // repeat; a key goes along with the request instead.
  clear: (api: ApiClient, chequeId: string, idempotencyKey?: string): Promise<Cheque> =>
    reply.clear(api, { p_cheque_id: chequeId }, { idempotencyKey }),

  bounce: (api: ApiClient, chequeId: string, notes?: string, idempotencyKey?: string): Promise<Cheque> =>
    reply.bounce(api, undone(chequeId, notes), { idempotencyKey }),

  cancel: (api: ApiClient, chequeId: string, notes?: string, idempotencyKey?: string): Promise<Cheque> =>
    reply.cancel(api, undone(chequeId, notes), { idempotencyKey }),

  get: cheques.get,

  // Only the notes are handed over as changed, and blank ones are stored as null. Amount, dates
  // and status have no such direct way in this service.
  saveNotes: (api: ApiClient, opened: Cheque, notes: string): Promise<Cheque> =>
    cheques.save(api, opened, { notes: textOrNull(notes) }),
}

/**
 * Builds what both directions have in common. The party is not part of it: the caller adds it
 * under `customer_id` or `supplier_id`.
 */
function written(input: ChequeInput, id: string | undefined) {
  const number = input.chequeNumber.trim()
  if (!number) throw invalid('رقم الشيك مطلوب')
  // Negated so that NaN is refused too: `NaN <= 0` is false and would let it through.
  if (!(input.amount > 0)) throw invalid('مبلغ الشيك يجب أن يكون موجباً')
  return {
    ...(id && { id }),
    cheque_number: number,
    amount: input.amount,
    bank_name: textOrNull(input.bankName),
    cheque_date: input.chequeDate,
    received_date: input.receivedDate,
    bank_account_code: textOrNull(input.bankAccountCode),
    notes: textOrNull(input.notes),
    created_at: presentTime().toISOString(),
  }
}

/**
 * Shared by bounce and cancel. Blank notes are left out of the arguments; others go as typed.
 */
const undone = (chequeId: string, notes: string | undefined) => ({
  p_cheque_id: chequeId,
  ...(notes?.trim() && { p_notes: notes }),
})
