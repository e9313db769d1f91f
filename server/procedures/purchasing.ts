/*
 * Takes in purchase orders, goods received, supplier payments and supplier returns, and reads a
 * supplier's statement. The four that write check their arguments, rename them and hand them to
 * the posting modules; the statement is read straight from the journal.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { round4 } from '#src/core/rounding.ts'
import { amount, amountAboveZero, text } from '../arguments.ts'
import { momentOf } from '../caller.ts'
import { createOrder, receiveOrder } from '../posting/buying/purchasing.ts'
import { returnToSupplier } from '../posting/buying/supplier-returns.ts'
import { paySupplier } from '../posting/money/pay-supplier.ts'
import { procedure } from '../procedure.ts'

/**
 * A time without an offset or Z is refused, since it would not name one instant. It may be left
 * out, and momentOf then gets only the caller to go by.
 */
const moment = z.iso.datetime({ offset: true }).nullish()

/**
 * Ordered and free quantities pass through round4 before createOrder sees them, but the unit price
 * is handed on as given. The default of free_qty is filled in before its rounding. An order needs
 * at least one line.
 */
export const create_purchase_order = procedure({
  may: 'purchase_orders',
  args: z.object({
    p_order: z.object({
      supplier_id: z.guid().nullish(),
      notes: text,
      tax_amount: amount.default(0),
      tax_inclusive: z.boolean().default(false),
      created_at: moment,
    }),
    p_items: z
      .array(
        z.object({
          product_id: z.guid(),
          product_name: z.string(),
          quantity: amount.transform(round4),
          unit_price: amount,
          free_qty: amount.default(0).transform(round4),
          batch_number: text,
        }),
      )
      .min(1),
  }),
  run: (db, { p_order: order, p_items: items }, caller) =>
    createOrder(db, {
      supplierId: order.supplier_id ?? null,
      notes: order.notes,
      tax: { amount: order.tax_amount, inclusive: order.tax_inclusive },
      at: momentOf(caller, order.created_at),
      items,
    }),
})

/**
 * Serials are trimmed first, so one made of spaces alone refuses the whole call. The tax has no
 * default here, unlike in a new order: receiveOrder can tell a tax left out from a tax of zero.
 */
export const receive_purchase_order = procedure({
  may: 'purchase_orders',
  args: z.object({
    p_order_id: z.guid(),
    p_items: z
      .array(
        z.object({
          item_id: z.guid(),
          qty: amount.transform(round4),
          received_qty: amount.nullish(),
          batch_number: text,
          expiry_date: z.iso.date().nullish(),
          serials: z.array(z.string().trim().min(1)).nullish(),
        }),
      )
      .min(1),
    p_tax: z.object({ amount, inclusive: z.boolean() }).nullish(),
    p_branch_id: z.guid().nullish(),
  }),
  // The lines go on under their argument names, so renaming a field in the schema also changes
  // what receiveOrder is given. Neither the caller nor a moment is passed.
  run: (db, args) =>
    receiveOrder(db, {
      orderId: args.p_order_id,
      lines: args.p_items,
      tax: args.p_tax,
      branchId: args.p_branch_id,
    }),
})

export const post_supplier_payment = procedure({
  may: ['suppliers', 'payments'],
  args: z.object({
    p_payment: z.object({
      id: z.guid().nullish(),
      supplier_id: z.guid(),
      amount: amountAboveZero,
      payment_method: z.enum(['cash', 'bank_transfer', 'check', 'card', 'transfer', 'bank']).default('cash'),
      is_advance: z.boolean().default(false),
      notes: text,
      shift_id: z.guid().nullish(),
      created_at: moment,
      /** The day it was paid on, where it is recorded later. */
      payment_date: z.iso.date().nullish(),
    }),
  }),
  // Without an id from the client a new one is made on each call, so a repeated call then carries
  // a different id. The moment of recording and the day of payment travel separately; the day is
  // null when it was not given.
  run: (db, { p_payment: payment }, caller) =>
    paySupplier(db, {
      id: payment.id ?? randomUUID(),
      supplierId: payment.supplier_id,
      userId: caller.userId,
      amount: payment.amount,
      method: payment.payment_method,
      isAdvance: payment.is_advance,
      notes: payment.notes,
      shift_id: payment.shift_id,
      at: momentOf(caller, payment.created_at),
      date: payment.payment_date ?? null,
    }),
})

/**
 * Quantities must be above zero here. The tax is a bare amount, without the inclusive flag that
 * orders have.
 */
export const post_supplier_return = procedure({
  may: 'supplier_returns',
  args: z.object({
    p_return: z.object({
      supplier_id: z.guid(),
      notes: text,
      tax_amount: amount.default(0),
      created_at: moment,
    }),
    p_items: z
      .array(
        z.object({
          product_id: z.guid(),
          product_name: z.string(),
          quantity: amountAboveZero.transform(round4),
          unit_price: amount,
        }),
      )
      .min(1),
  }),
  run: (db, { p_return: header, p_items: items }, caller) =>
    returnToSupplier(db, {
      supplierId: header.supplier_id,
      notes: header.notes,
      tax: header.tax_amount,
      at: momentOf(caller, header.created_at),
      items,
    }),
})

/** Purchases stand on the debit side, as suppliers write them: the sides add up to what the store owes. */
export const supplier_statement = procedure({
  may: ['suppliers', 'partner_statement'],
  args: z.object({ p_supplier_id: z.guid() }),
  // The sides of account 2101 are swapped: a purchase credited with 500 and a payment debited with
  // 200 come out as debit 500 and credit 200, so 300 is owed. The whole history is read, and the
  // sequence settles the order within a day.
  run: (db, { p_supplier_id }) => db.rows`
    select l.posting_date as entry_date, e.description, l.credit as debit, l.debit as credit, e.entry_number as reference
      from journal_entry_lines l join journal_entries e on e.id = l.entry_id
     where l.account_code = '2101' and l.party_id = ${p_supplier_id}
     order by l.posting_date, l.sequence`,
})

declare module './contract.ts' {
  interface Areas {
    purchasing: typeof import('./purchasing.ts')
  }
}
