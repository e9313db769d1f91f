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

const arabic = new Intl.Collator('ar')

export const byArabicName = (a: { name: string }, b: { name: string }): number =>
  arabic.compare(a.name, b.name)
