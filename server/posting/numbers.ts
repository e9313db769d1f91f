import type { Db } from '../database/connection.ts'

/**
 * The next number of a kind, never given twice. It locks the store's counter until the transaction ends: take it after
 * every other lock, as late as possible.
 */
export async function nextNumber(db: Db, kind: string, prefix = kind): Promise<string> {
  const number = await db.value<string>`
    insert into counters (kind, prefix, value) values (${kind}, ${prefix}, 1)
    on conflict (tenant_id, kind, prefix) do update set value = counters.value + 1
    returning app.document_number(prefix, value)`
  return number as string
}

/** Invoices count on across a change of their prefix; the setting `invoice_counter` can only raise the count. */
export async function nextInvoiceNumber(db: Db): Promise<string> {
  const number = await db.value<string>`
    with floor as (
      select coalesce(substring(app.setting('invoice_counter') from '^\s*(\d{1,15})\s*$')::bigint, 0) as value
    )
    insert into counters (kind, value) select 'invoice', floor.value + 1 from floor
    on conflict (tenant_id, kind, prefix) do update
      set value = greatest(counters.value, (select floor.value from floor)) + 1
    returning app.document_number(coalesce(nullif(trim(app.setting('invoice_prefix')), ''), 'INV'), value)`
  return number as string
}
