import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { type Activity, isOnRecord } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { addToDays, type Counted, type PromotionCount } from './trade-days.ts'

/**
 * The next number of a kind, never given twice. It locks that kind's counter until the transaction ends: take it after
 * every other lock, as late as possible. Invoices and journal entries get theirs by themselves.
 */
export async function nextNumber(db: Db, kind: string, prefix = kind): Promise<string> {
  const number = await db.value<string>`
    insert into counters (kind, prefix, value) values (${kind}, ${prefix}, 1)
    on conflict (tenant_id, kind, prefix) do update set value = counters.value + 1
    returning app.document_number(prefix, value)`
  return number as string
}

/**
 * A number that the end of the transaction gives. Everybody in the shop waits for the same counter, so it is taken last
 * and held for one packet. An answer holds the number as it is, and shows it when it leaves.
 */
export class LateNumber {
  private text: string | undefined

  give(text: string | undefined): void {
    this.text = text
  }

  toJSON(): string {
    if (this.text === undefined) throw new Error('This number is given when the transaction ends.')
    return this.text
  }

  toString(): string {
    return this.toJSON()
  }
}

/** Entries that close or open a period stand outside the statements of that period and pass its lock. */
export const closingSources: readonly string[] = ['closing', 'reopen']

/** Stands for the invoice's number in texts that are written before it is known: entries and the activity log. */
export const invoiceMark = '{invoice}'

interface Invoice {
  saleId: string
  /** What the activity log says of the sale. */
  activities: readonly Activity[]
  number: LateNumber
}

interface Unnumbered {
  invoices: Invoice[]
  entries: { id: string; number: LateNumber }[]
  counted: Counted
}

const waiting = new WeakMap<Db, Unnumbered>()

function unnumbered(db: Db): Unnumbered {
  const known = waiting.get(db)
  if (known) return known
  const counted: Counted = {
    sales: [],
    refunds: [],
    exchanged: [],
    entries: [],
    promotions: [],
    warranties: [],
  }
  const added: Unnumbered = { invoices: [], entries: [], counted }
  waiting.set(db, added)
  db.atEnd(() => {
    waiting.delete(db)
    // In this order everywhere: day totals, invoice counter, journal counter. From the counters on everybody waits.
    const days = addToDays(db, counted)
    const invoices = added.invoices.map((invoice) => numberInvoice(db, invoice))
    const isSilent = invoices.length === 0 && !isOnRecord(db)
    const entries = added.entries.length > 0 && numberEntries(db, added.entries, isSilent)
    return Promise.all([days, ...invoices, entries])
  })
  return added
}

/** The invoice number of a sale that is written already. */
export function invoiceNumber(db: Db, saleId: string, activities: readonly Activity[]): LateNumber {
  const number = new LateNumber()
  unnumbered(db).invoices.push({ saleId, activities, number })
  return number
}

/** The number of an entry that is written already. It counts in its day from the end of the transaction on. */
export function entryNumber(db: Db, id: string, isClosing: boolean): LateNumber {
  const number = new LateNumber()
  const { entries, counted } = unnumbered(db)
  entries.push({ id, number })
  counted.entries.push({ id, isClosing })
  return number
}

/** A sale begins to count, or stops with its void: on the day that stands on it by the end of the transaction. */
export function countSale(db: Db, id: string, sign: 1 | -1): void {
  unnumbered(db).counted.sales.push({ id, sign })
}

export function countRefund(db: Db, id: string): void {
  unnumbered(db).counted.refunds.push(id)
}

/** The refund turns out to be one half of an exchange. */
export function countExchange(db: Db, refundId: string): void {
  unnumbered(db).counted.exchanged.push(refundId)
}

export function countPromotions(db: Db, promotions: readonly PromotionCount[]): void {
  if (promotions.length > 0) unnumbered(db).counted.promotions.push(...promotions)
}

/** Sold lines whose warranty ends on these days; `sign` -1 where the goods come back. */
export function countWarranties(db: Db, ends: readonly string[], sign: 1 | -1): void {
  if (ends.length > 0)
    unnumbered(db).counted.warranties.push(...ends.map((until) => ({ until, lines: sign })))
}

/** Invoices count on across a change of their prefix; the setting `invoice_counter` can only raise the count. */
async function numberInvoice(db: Db, { saleId, activities, number }: Invoice): Promise<void> {
  const given = await db.value<string>`
    with floor as (
      select coalesce(substring(app.setting('invoice_counter') from '^\s*(\d{1,15})\s*$')::bigint, 0) as value
    ), given as (
      insert into counters (kind, value) select 'invoice', floor.value + 1 from floor
      on conflict (tenant_id, kind, prefix) do update
        set value = greatest(counters.value, (select floor.value from floor)) + 1
      returning app.document_number(coalesce(nullif(trim(app.setting('invoice_prefix')), ''), ${storeSetting('invoice_prefix', {})}), value) as number
    ), numbered as (
      update sales set invoice_number = (select number from given) where id = ${saleId}
    ), logged as (
      insert into activity_log (action, entity_type, entity_id, details)
      select a.action, 'sale', ${saleId}, replace(a.details, ${invoiceMark}, given.number)
        from given cross join jsonb_to_recordset(${JSON.stringify(activities)}::jsonb) as a (action text, details text)
    )
    select number from given`
  number.give(given)
}

/** No posting escapes the activity log: where the transaction says nothing of itself, its entries stand there. */
async function numberEntries(db: Db, entries: Unnumbered['entries'], isSilent: boolean): Promise<void> {
  const ids = entries.map(({ id }) => id)
  const given = await db.rows<{ id: string; entry_number: string }>`
    with given as (
      insert into counters (kind, prefix, value) values ('journal', 'JE', ${ids.length})
      on conflict (tenant_id, kind, prefix) do update set value = counters.value + excluded.value
      returning value
    ), numbered as (
      update journal_entries e
         set entry_number = app.document_number('JE', given.value - ${ids.length} + array_position(${ids}::uuid[], e.id)),
             description = replace(e.description, ${invoiceMark}, coalesce(
               (select invoice_number from sales s where s.tenant_id = app.store_id() and s.id = e.source_id), ${invoiceMark}))
        from given where e.tenant_id = app.store_id() and e.id = any(${ids}::uuid[])
      returning e.id, e.entry_number, e.description, e.is_manual
    ), logged as (
      insert into activity_log (action, entity_type, entity_id, details)
      select case when is_manual then 'journal_manual' else 'journal_posted' end, 'journal_entry', id,
             entry_number || ' — ' || description
        from numbered where ${isSilent}::boolean
    )
    select id, entry_number from numbered`
  const numbers = new Map(given.map((entry) => [entry.id, entry.entry_number]))
  for (const { id, number } of entries) number.give(numbers.get(id))
}
