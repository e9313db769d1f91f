import { cleanCode } from '#src/domain/catalogue/pos-catalogue.ts'
import type { KnownProduct } from '#src/domain/catalogue/products.ts'

/** What is left of a code where a spreadsheet took it for a number. */
const bareCode = (text: string): string => cleanCode(text).replace(/^0+(?=\d+$)/, '')

interface NamedRow {
  name: string
  barcode: string | null
}

/** Without a product the row is a new one, unless there is an error. */
export interface FoundProduct {
  product?: KnownProduct
  warning?: string
  error?: string
}

/** Says of each row which product of the store it means. */
export function findProducts(
  rows: readonly NamedRow[],
  products: readonly KnownProduct[],
): readonly FoundProduct[] {
  const coded = Map.groupBy(products, ({ barcode }) => bareCode(barcode ?? ''))
  const nameless = Map.groupBy(coded.get('') ?? [], nameOf)
  const times = Map.groupBy(rows, ({ barcode }) => barcode)

  /** A spreadsheet drops the zeros in front of a code: then the name says whose it was. */
  function byBarcode({ name, barcode }: NamedRow): FoundProduct | undefined {
    if (!barcode) return undefined
    const alike = coded.get(bareCode(barcode)) ?? []
    const own = alike.find((product) => product.barcode === barcode)
    const isTwice = (times.get(barcode)?.length ?? 0) > 1
    if (own && isTwice && alike.some((other) => isLonger(other, barcode))) return { error: unclearCode }
    if (own && nameOf(own) === name) return { product: own }

    const [named, second] = alike.filter((product) => nameOf(product) === name)
    if (second) return { error: unclearCode }
    const product = named && !(own && times.has(named.barcode)) ? named : own
    return product && { product }
  }

  const found = rows.map(byBarcode)
  // Who exports the catalogue to fill in barcodes brings products back under their names alone. A row that still has none
  // has the better claim.
  for (const withCode of [false, true]) {
    for (const [place, { name, barcode }] of rows.entries()) {
      if (found[place] || Boolean(barcode) !== withCode) continue
      const [product, second] = nameless.get(name) ?? []
      if (second) found[place] = { error: 'في المتجر أكثر من منتج بهذا الاسم بلا باركود' }
      else if (product) {
        nameless.delete(name)
        found[place] = { product, ...(barcode && { warning: 'باركود جديد للمنتج الموجود بهذا الاسم' }) }
      }
    }
  }
  return rows.map(({ barcode }, place) => {
    const [alike] = (barcode && coded.get(bareCode(barcode))) || []
    const warning = alike && `الباركود يشبه باركود «${alike.name}» (${alike.barcode})`
    return found[place] ?? { warning }
  })
}

const unclearCode = 'في المتجر أكثر من باركود كهذا بأصفار في أوله — اكتبه كاملاً'

const nameOf = ({ name }: KnownProduct): string => name.trim()

const isLonger = ({ barcode }: KnownProduct, code: string): boolean => (barcode ?? '').length > code.length
