import type { SnapshotRow } from '#src/core/sync-status.ts'
import { type PosProduct, posProduct } from './records.ts'

/** The catalogue copy keeps its rows in memory as they came: each is read once, not at every scan and search. */
const read = new WeakMap<SnapshotRow, PosProduct | null>()

export function readSnapshotProduct(row: SnapshotRow | null): PosProduct | null {
  if (!row) return null
  let product = read.get(row)
  if (product === undefined) {
    product = posProduct.safeParse(row).data ?? null
    read.set(row, product)
  }
  return product
}

export const readSnapshotProducts = (rows: readonly SnapshotRow[]): PosProduct[] =>
  rows.flatMap((row) => readSnapshotProduct(row) ?? [])

const sliceRows = 1_000

/** The whole catalogue, a slice at a time: a tablet needs half a second for it, and the cashier goes on scanning. */
export async function readWholeSnapshot(rows: readonly SnapshotRow[]): Promise<PosProduct[]> {
  const products: PosProduct[] = []
  for (let start = 0; start < rows.length; start += sliceRows) {
    if (start > 0) await new Promise((resolve) => setTimeout(resolve))
    products.push(...readSnapshotProducts(rows.slice(start, start + sliceRows)))
  }
  return products
}

const arabic = new Intl.Collator('ar')

export const byArabicName = (a: { name: string }, b: { name: string }): number =>
  arabic.compare(a.name, b.name)
