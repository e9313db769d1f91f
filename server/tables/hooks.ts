import { mayWriteSetting } from '../access.ts'
import type { Caller } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { enterCounts } from '../posting/counts.ts'
import { nextNumber } from '../posting/numbers.ts'
import { moveStock } from '../posting/stock.ts'
import { forbidden } from '../refusal.ts'
import { keepPictures } from './pictures.ts'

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

const productPictures = ['image_path', 'image_url']

export const tableHooks: Readonly<Record<string, { insert?: TableHook; update?: TableHook }>> = {
  products: {
    insert: async (db, rows, caller) => {
      await keepPictures(db, caller, rows, productPictures)
      return openStock(db, rows)
    },
    update: async (db, rows, caller) => {
      await keepPictures(db, caller, rows, productPictures)
      return undefined
    },
  },
  settings: {
    insert: async (db, rows, caller) => {
      if (rows.some((row) => !mayWriteSetting(caller, String(row.key)))) throw forbidden()
      const logos = rows.filter((row) => row.key === 'store_logo')
      await keepPictures(db, caller, logos, ['value'])
      return undefined
    },
    // Settings are written by upsert; a patch would not say which one it changes.
    update: () => {
      throw forbidden()
    },
  },
  customers: {
    insert: (_db, rows) => {
      // A sale that arrived first has left a stand-in under the same identifier: now the customer is complete.
      for (const row of rows) row.is_placeholder = false
      return undefined
    },
  },
  prescriptions: {
    insert: async (db, rows) => {
      for (const row of rows) row.rx_number = await nextNumber(db, 'RX')
      return undefined
    },
  },
  inventory_count_items: {
    update: (db) => (written) =>
      enterCounts(
        db,
        written.map(({ key }) => key),
      ),
  },
}

/** The quantity that a new product starts with comes in as a movement, like all others. */
function openStock(db: Db, rows: Row[]): After | undefined {
  const opening = new Map(rows.map((row) => [row.id, Number(row.stock_qty ?? 0)]))
  for (const row of rows) delete row.stock_qty
  if ([...opening.values()].every((quantity) => quantity === 0)) return undefined
  return async (written) => {
    const movements = written
      .filter(({ isNew }) => isNew)
      .map(({ key }) => ({ productId: key, quantity: opening.get(key) ?? 0 }))
    await moveStock(db, { type: 'opening', sourceLabel: 'رصيد افتتاحي' }, movements)
  }
}
