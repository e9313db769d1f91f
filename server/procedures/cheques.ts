/*
 * Turns requests about cheques into calls of the posting module, which does the work on the books.
 * Receiving and issuing share one path: the customer or supplier becomes partyId, named renames
 * the other fields, and recordCheque gets the direction. The later steps need only the id of a
 * recorded cheque, with a bank account for a deposit and notes for an undoing.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { amountAboveZero, text } from '../arguments.ts'
import { clearCheque, depositCheque, recordCheque, undoCheque } from '../posting/money/cheques.ts'
import { procedure } from '../procedure.ts'

const written = {
  /** Made with the dialog, so that a second press records no second cheque. */
  id: z.guid().nullish(),
  cheque_number: z.string().trim().min(1),
  amount: amountAboveZero,
  bank_name: text,
  cheque_date: z.iso.date(),
  received_date: z.iso.date().nullish(),
  notes: text,
  created_at: z.iso.datetime({ offset: true }).nullish(),
}

/**
 * The customer is taken out before named runs, because recordCheque knows both kinds of party as
 * partyId and tells them apart by direction.
 */
export const cheque_receive = procedure({
  may: 'cheques',
  args: z.object({ p_cheque: z.object({ ...written, customer_id: z.guid(), bank_account_code: text }) }),
  run: (db, { p_cheque: { customer_id: partyId, ...cheque } }) =>
    recordCheque(db, { direction: 'in', partyId, ...named(cheque) }),
})

/**
 * The account is required here, while a cheque received may leave it out and have it named at its
 * deposit.
 */
export const cheque_issue = procedure({
  may: 'cheques',
  args: z.object({
    p_cheque: z.object({ ...written, supplier_id: z.guid(), bank_account_code: z.string().trim().min(1) }),
  }),
  run: (db, { p_cheque: { supplier_id: partyId, ...cheque } }) =>
    recordCheque(db, { direction: 'out', partyId, ...named(cheque) }),
})

type Written = z.output<z.ZodObject<typeof written>> & { bank_account_code: string | null }

/**
 * Without an id from the caller a fresh one is made, so such a request sent twice counts as two
 * cheques. The callers above may use this constant because their run functions are called only
 * after the module has loaded.
 */
const named = (cheque: Written) => ({
  id: cheque.id ?? randomUUID(),
  number: cheque.cheque_number,
  amount: cheque.amount,
  chequeDate: cheque.cheque_date,
  receivedDate: cheque.received_date ?? null,
  bankAccount: cheque.bank_account_code,
  bankName: cheque.bank_name,
  notes: cheque.notes,
})

export const cheque_deposit = procedure({
  may: 'cheques',
  args: z.object({
    p_cheque_id: z.guid(),
    p_bank_account_code: z.string().trim().min(1),
    p_date: z.iso.date().nullish(),
  }),
  run: (db, { p_cheque_id: id, p_bank_account_code: bank, p_date: date }) =>
    depositCheque(db, id, bank, date ?? null),
})

export const cheque_clear = procedure({
  may: 'cheques',
  args: z.object({ p_cheque_id: z.guid() }),
  run: (db, { p_cheque_id: id }) => clearCheque(db, id),
})

/**
 * Shared by the two ways to undo a cheque, which differ only in the word passed to undoCheque.
 */
const undone = z.object({ p_cheque_id: z.guid(), p_notes: text })

/** The bank did not pay a customer's cheque. */
export const cheque_bounce = procedure({
  may: 'cheques',
  args: undone,
  run: (db, { p_cheque_id: id, p_notes: notes }) => undoCheque(db, id, 'bounce', notes),
})

/** One of the store's own comes back before anybody has cashed it. */
export const cheque_cancel = procedure({
  may: 'cheques',
  args: undone,
  run: (db, { p_cheque_id: id, p_notes: notes }) => undoCheque(db, id, 'cancel', notes),
})

declare module './contract.ts' {
  interface Areas {
    cheques: typeof import('./cheques.ts')
  }
}
