import { normalizeDigits } from '#src/core/numbers.ts'
import { searched, searchTerm } from '#src/core/search-filter.ts'
import type { SnapshotRow } from '#src/core/sync-status.ts'

type Entry = { id: string; row: SnapshotRow; name: string; scientificName: string; barcode: string }

/** Rows read between two breaths of the page, so that the till goes on drawing while an index is built. */
const sliceRows = 500

const arabic = new Intl.Collator('ar')

const inNameOrder = (a: Entry, b: Entry) => arabic.compare(a.name, b.name) || (a.id < b.id ? -1 : 1)

/** The products of the catalogue copy in memory: a scan is answered without a look at the disk. */
export class ProductIndex {
  private entries: Entry[] = []
  private readonly byId = new Map<string, Entry>()
  private readonly byBarcode = new Map<string, Entry>()
  private readonly byUnitBarcode = new Map<string, Entry>()

  static async of(rows: readonly SnapshotRow[]): Promise<ProductIndex> {
    const entries: Entry[] = []
    for (const [place, row] of rows.entries()) {
      if (place > 0 && place % sliceRows === 0) await breath()
      entries.push(entryOf(row))
    }
    entries.sort(inNameOrder)
    const index = new ProductIndex()
    index.entries = entries
    for (const [place, entry] of entries.entries()) {
      if (place > 0 && place % sliceRows === 0) await breath()
      index.enter(entry)
    }
    return index
  }

  get rows(): SnapshotRow[] {
    return this.entries.map((entry) => entry.row)
  }

  /** Takes in rows that have changed since, or are new. */
  put(rows: readonly SnapshotRow[]): void {
    let isSorted = true
    const taken = rows.map((row) => {
      const next = entryOf(row)
      const known = this.byId.get(next.id)
      isSorted &&= known?.name === next.name
      if (!known) {
        this.entries.push(next)
        return next
      }
      this.leave(known)
      return Object.assign(known, next)
    })
    // A barcode may have gone from one of them to another.
    for (const entry of taken) this.enter(entry)
    if (!isSorted) this.entries.sort(inNameOrder)
  }

  withId(id: string): SnapshotRow | null {
    return this.byId.get(id)?.row ?? null
  }

  /** The row as it is here already, where it hasn't changed since. */
  sameAs({ id, updated_at }: SnapshotRow): SnapshotRow | null {
    const known = this.withId(text(id))
    return updated_at && known?.updated_at === updated_at ? known : null
  }

  /** Of the active products, as below. */
  withBarcode(barcode: string): SnapshotRow | null {
    return this.byBarcode.get(barcode)?.row ?? null
  }

  /** The product that has a pack with this barcode. */
  withUnitBarcode(barcode: string): SnapshotRow | null {
    return this.byUnitBarcode.get(barcode)?.row ?? null
  }

  /** By a part of the name or of the scientific name, however it is spelled, or by the whole barcode. */
  search(query: string, limit: number): SnapshotRow[] {
    const isFound = searched(query)
    const code = normalizeDigits(searchTerm(query)).toLowerCase()
    const found: SnapshotRow[] = []
    for (const { row, name, scientificName, barcode } of this.entries) {
      if (found.length >= limit) break
      if (isFound(name, scientificName) || barcode === code) found.push(row)
    }
    return found
  }

  private enter(entry: Entry): void {
    this.byId.set(entry.id, entry)
    // What is no longer sold may have left its barcode to another product.
    if (entry.row.is_active !== true) return
    // Of two products with one barcode the first counts, as in the list.
    addFirst(this.byBarcode, text(entry.row.barcode), entry)
    for (const barcode of unitBarcodes(entry.row.units_json)) addFirst(this.byUnitBarcode, barcode, entry)
  }

  private leave(entry: Entry): void {
    const remove = (map: Map<string, Entry>, barcode: string) => {
      if (map.get(barcode) === entry) map.delete(barcode)
    }
    remove(this.byBarcode, text(entry.row.barcode))
    for (const barcode of unitBarcodes(entry.row.units_json)) remove(this.byUnitBarcode, barcode)
  }
}

const entryOf = (row: SnapshotRow): Entry => ({
  id: text(row.id),
  row,
  name: text(row.name),
  scientificName: text(row.scientific_name),
  barcode: text(row.barcode).toLowerCase(),
})

/** The server keeps the packs of a product as a list, or as the JSON text of one. */
function unitBarcodes(units: unknown): string[] {
  let list = units
  if (typeof units === 'string') {
    if (!units.includes('barcode')) return []
    try {
      list = JSON.parse(units)
    } catch {
      return []
    }
  }
  return Array.isArray(list) ? list.map((unit) => text(unit?.barcode)) : []
}

function addFirst(map: Map<string, Entry>, key: string, entry: Entry): void {
  if (key !== '' && !map.has(key)) map.set(key, entry)
}

const text = (value: unknown) => (value === null || value === undefined ? '' : String(value))

const breath = () => new Promise((resolve) => setTimeout(resolve))
