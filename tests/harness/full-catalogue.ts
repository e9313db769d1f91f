import { database, type TestStore } from './store.ts'

/** So many products of 10 each with the barcodes from 6280000000001 on: services, so that nobody has to buy them first. */
export const fillCatalogue = ({ id }: TestStore, products: number): Promise<unknown> =>
  database().platform(async (db) => {
    await db.value`select set_config('vantu.store', ${id}, true)`
    await db.query(
      `insert into store.products (tenant_id, name, barcode, sell_price, is_service)
       select $1, 'منتج رقم ' || n, (6280000000000 + n)::text, 10, true from generate_series(1, $2::int) n`,
      [id, products],
    )
  })
