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

const sliceRows = 50

/** Milliseconds: what a frame has to spare. */
const atOnce = 5

/** The whole catalogue, a little at a time: a cheap till needs a second for it, and the cashier goes on scanning. */
export async function readWholeSnapshot(rows: readonly SnapshotRow[]): Promise<PosProduct[]> {
  const products: PosProduct[] = []
  let began = performance.now()
  for (let start = 0; start < rows.length; start += sliceRows) {
    if (performance.now() - began > atOnce) {
      await new Promise((resolve) => setTimeout(resolve))
      began = performance.now()
    }
    products.push(...readSnapshotProducts(rows.slice(start, start + sliceRows)))
  }
  return products
}

const arabic = new Intl.Collator('ar')

export const byArabicName = (a: { name: string }, b: { name: string }): number =>
  arabic.compare(a.name, b.name)
