import { recordActivity } from '../activity.ts'
import { type Caller, isManager } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { nextNumber } from '../posting/books/numbers.ts'
import { assertTemplateLines } from '../posting/books/recurring.ts'
import type { DocumentKind } from '../posting/document-kinds.ts'
import { enterCounts } from '../posting/goods/counts.ts'
import {
  assertNoStockedService,
  bookDeletedStock,
  openStock,
  revalueStock,
} from '../posting/goods/stock-value.ts'
import { grantPrices, grantSpecialPrices } from '../posting/prices/source-documents.ts'
import { hideSoldCarts } from '../posting/sale/parked-carts.ts'
import { forbidden, Refusal } from '../refusal.ts'
import { publishDefaultRate } from './default-tax-rate.ts'
import { keepPhotos } from './pictures.ts'
import { acceptSettings } from './setting-rows.ts'

export type Row = Record<string, unknown>

export interface Written {
  key: string
  /** False for a row that an upsert found there already. */
  isNew: boolean
}

export type After = (written: Written[]) => Promise<void>

/**
 * Runs before rows are written, in the same transaction, and may change them: `rows` holds what was sent, or the one
 * patch of an update. What it returns runs after the writing; the answer then shows the rows as they are by that time.
 * New rows have their identifier already.
 */
export type TableHook = (
  db: Db,
  rows: Row[],
  caller: Caller,
) => After | undefined | Promise<After | undefined>

/** For documents whose prices the till will believe. Only what `priced` names can change them. */
function asksForPrices(kind: DocumentKind, priced: readonly string[] = []) {
  const ask = (db: Db, caller: Caller) => (written: Written[]) =>
    grantPrices(
      db,
      caller,
      kind,
      written.map(({ key }) => key),
    )
  const insert: TableHook = (db, _rows, caller) => ask(db, caller)
  const update: TableHook = (db, rows, caller) =>
    rows.some((row) => priced.some((column) => column in row)) ? ask(db, caller) : undefined
  return { insert, update }
}

const asksForSpecialPrices: TableHook = (db, _rows, caller) => (written) =>
  grantSpecialPrices(
    db,
    caller,
    written.map(({ key }) => key),
  )

/** What a customer has paid in advance for a document lies on their account: it can't become somebody else's document. */
const staysWithDeposits: TableHook = (db, [row]) => {
  if (!row || !('customer_id' in row)) return undefined
  return async (written) => {
    const left = await db.value`
      select 1 from repair_orders d join customer_payments p on p.document_id = d.id
       where d.id = any(${written.map(({ key }) => key)}::uuid[]) and p.customer_id is distinct from d.customer_id limit 1`
    if (left) throw new Refusal('العربون مسجَّل على حساب العميل الأول — لا يمكن تغيير العميل', { status: 409 })
  }
}

/** Bonuses and deductions, of which only those hear who see what people are paid. */
const recordPayChange: TableHook = async (db, rows) => {
  for (const row of rows) {
    row.amount = await db.value<number>`select app.money(${row.amount}::numeric)`
    if (!(Number(row.amount) > 0)) throw new Refusal('أدخل مبلغاً صحيحاً', { code: 'amount' })
  }
  return async () => {
    for (const { user_id, type, amount, period } of rows) {
      const name = await db.value<string>`select display_name from staff where user_id = ${user_id}`
      await recordActivity(db, {
        action: type === 'bonus' ? 'bonus_added' : 'deduction_added',
        entityType: 'pay',
        entityId: String(user_id),
        details: period ? `${name}: ${amount} (${period})` : `${name}: ${amount}`,
      })
    }
  }
}

/** An insurer may take over a part of any sale: only managers say who is one. */
function assertInsurers(rows: readonly Row[], caller: Caller): void {
  if (rows.some((row) => row.customer_type === 'insurer') && !isManager(caller)) {
    throw forbidden('لا يجعل العميل شركة تأمين إلا المدير')
  }
}

const productPictures = ['image_path', 'image_url']

/** An account stands under one that was there before it: sums of a chart that turns in a circle would never end. */
const acceptAccounts: TableHook = async (db, rows) => {
  const parents = rows.flatMap(({ parent_code: parent }) => parent ?? [])
  const known = await db.rows<{
    code: string
  }>`select code from accounts where code = any(${parents}::text[])`
  const codes = new Set<unknown>(known.map(({ code }) => code))
  for (const { code, parent_code: parent } of rows) {
    if (parent != null && !codes.has(parent)) {
      throw new Refusal('الحساب الأب غير موجود', { status: 409, code: '23503' })
    }
    codes.add(code)
  }
  return undefined
}

const acceptTemplates: TableHook = (db, rows) => {
  for (const row of rows) if ('lines_json' in row) assertTemplateLines(row.lines_json)
  return async (written) => {
    // Every day that was missed is posted: a mistyped year would fill the books with centuries of entries.
    const isMistyped = await db.value<boolean>`
      select exists (select from recurring_entries
                      where id = any(${written.map(({ key }) => key)}::uuid[]) and next_run_date < app.today() - 3650)`
    if (isMistyped) throw new Refusal('تاريخ البداية قديم جداً — راجع السنة', { code: 'wrong_dates' })
  }
}

/** Runs after rows were deleted, in the same transaction; `rows` is what they were. */
export type DeletionHook = (db: Db, rows: Row[]) => Promise<void>

interface TableHooks {
  /** Which columns of its rows take pictures, so that requests that write it may be larger than others. */
  isPicture?: (row: Readonly<Row>, column: string) => boolean
  insert?: TableHook
  update?: TableHook
  delete?: DeletionHook
}

export const tableHooks: Readonly<Record<string, TableHooks>> = {
  products: {
    isPicture: (_row, column) => productPictures.includes(column),
    insert: async (db, rows, caller) => {
      await keepPhotos(db, caller, rows, productPictures)
      return openingOf(db, rows)
    },
    update: async (db, [patch], caller) => {
      await keepPhotos(db, caller, patch ? [patch] : [], productPictures)
      if (!patch || !('cost_price' in patch || 'is_service' in patch)) return undefined
      return async (written) => {
        const changed = written.map(({ key }) => key)
        await assertNoStockedService(db, changed)
        await revalueStock(db, changed)
      }
    },
    delete: (db, rows) => bookDeletedStock(db, rows as unknown as Parameters<typeof bookDeletedStock>[1]),
  },
  settings: {
    isPicture: (row, column) => row.key === 'store_logo' && column === 'value',
    insert: async (db, rows, caller) => {
      await acceptSettings(db, rows, caller)
      return undefined
    },
    // Settings are written by upsert; a patch would not say which one it changes.
    update: () => {
      throw forbidden()
    },
  },
  accounts: { insert: acceptAccounts },
  recurring_entries: { insert: acceptTemplates, update: acceptTemplates },
  tax_rates: { insert: publishDefaultRate, update: publishDefaultRate },
  customers: {
    insert: (_db, rows, caller) => {
      assertInsurers(rows, caller)
      // A sale that arrived first has left a stand-in under the same identifier: now the customer is complete.
      for (const row of rows) row.is_placeholder = false
      return undefined
    },
    update: (_db, rows, caller) => {
      assertInsurers(rows, caller)
      return undefined
    },
  },
  customer_prices: { insert: asksForSpecialPrices, update: asksForSpecialPrices },
  quotations: asksForPrices('quotation', ['items_json', 'valid_until']),
  repair_orders: { update: staysWithDeposits },
  repair_order_items: asksForPrices('repair'),
  // Parked carts: no other sale is written through its table.
  sales: {
    async insert(db, rows, caller) {
      await hideSoldCarts(db, rows)
      return asksForPrices('held').insert(db, rows, caller)
    },
  },
  employee_ledger: { insert: recordPayChange },
  prescriptions: {
    insert: async (db, rows) => {
      for (const row of rows) row.rx_number = await nextNumber(db, 'RX')
      return undefined
    },
  },
  inventory_count_items: {
    update: (db, [row]) => {
      const at = row?.counted_at
      return (written) =>
        enterCounts(
          db,
          written.map(({ key }) => key),
          typeof at === 'string' ? at : null,
        )
    },
  },
}

/** The quantity that a new product starts with comes in as a movement, like all others. */
function openingOf(db: Db, rows: Row[]): After {
  const opening = new Map(rows.map((row) => [row.id, row.is_service ? 0 : Number(row.stock_qty ?? 0)]))
  for (const row of rows) delete row.stock_qty
  return async (written) => {
    const movements = written
      .filter(({ isNew }) => isNew)
      .map(({ key }) => ({ productId: key, quantity: opening.get(key) ?? 0 }))
    await openStock(db, 'رصيد افتتاحي', movements)
    const known = written.filter(({ isNew }) => !isNew).map(({ key }) => key)
    if (known.length === 0) return
    await assertNoStockedService(db, known)
    await revalueStock(db, known)
  }
}
