import type { SnapshotRow } from '#src/core/sync-status.ts'

type Entry = { id: string; row: SnapshotRow; name: string; scientificName: string; barcode: string }

/** Rows read between two breaths of the page, so that the till goes on drawing while an index is built. */
const sliceRows = 2_000

/** The products of the catalogue copy in memory: a scan is answered without a look at the disk. */
export class ProductIndex {
  private readonly entries: Entry[]
  private readonly byId = new Map<string, SnapshotRow>()
  private readonly byBarcode = new Map<string, SnapshotRow>()
  private readonly byUnitBarcode = new Map<string, SnapshotRow>()

  private constructor(entries: Entry[]) {
    this.entries = entries
  }

  static async of(rows: readonly SnapshotRow[]): Promise<ProductIndex> {
    const entries: Entry[] = []
    for (const [place, row] of rows.entries()) {
      if (place > 0 && place % sliceRows === 0) await breath()
      entries.push({
        id: text(row.id),
        row,
        name: text(row.name).toLowerCase(),
        scientificName: text(row.scientific_name).toLowerCase(),
        barcode: text(row.barcode).toLowerCase(),
      })
    }
    entries.sort((a, b) => (a.id < b.id ? -1 : a.id > b.id ? 1 : 0))

    const index = new ProductIndex(entries)
    for (const [place, { id, row }] of entries.entries()) {
      if (place > 0 && place % sliceRows === 0) await breath()
      index.byId.set(id, row)
      // Of two products with one barcode the first counts, as in the list.
      addFirst(index.byBarcode, text(row.barcode), row)
      if (row.is_active === true) {
        for (const barcode of unitBarcodes(row.units_json)) addFirst(index.byUnitBarcode, barcode, row)
      }
    }
    return index
  }

  get rows(): SnapshotRow[] {
    return this.entries.map((entry) => entry.row)
  }

  withId(id: string): SnapshotRow | null {
    return this.byId.get(id) ?? null
  }

  withBarcode(barcode: string): SnapshotRow | null {
    return this.byBarcode.get(barcode) ?? null
  }

  /** The active product that has a pack with this barcode. */
  withUnitBarcode(barcode: string): SnapshotRow | null {
    return this.byUnitBarcode.get(barcode) ?? null
  }

  /** By a part of the name or of the scientific name, or by the whole barcode, whatever the case of the letters. */
  search(query: string, limit: number): SnapshotRow[] {
    const wanted = query.trim().toLowerCase()
    const found: SnapshotRow[] = []
    for (const { row, name, scientificName, barcode } of this.entries) {
      if (found.length >= limit) break
      if (wanted === '' || name.includes(wanted) || barcode === wanted || scientificName.includes(wanted)) {
        found.push(row)
      }
    }
    return found
  }
}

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

function addFirst(map: Map<string, SnapshotRow>, key: string, row: SnapshotRow): void {
  if (key !== '' && !map.has(key)) map.set(key, row)
}

const text = (value: unknown) => (value === null || value === undefined ? '' : String(value))

const breath = () => new Promise((resolve) => setTimeout(resolve))
