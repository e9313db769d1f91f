import { parseImportNumber } from '#src/core/import-numbers.ts'
import { directionMarks } from '#src/core/telephone.ts'
import { cleanCode } from '#src/domain/catalogue/pos-catalogue.ts'
import type { KnownProduct } from '#src/domain/catalogue/products.ts'
import { variantBaseName, variantName } from '#src/domain/catalogue/variants.ts'
import { textsAsSaved } from './lost-letters.ts'

/** What is left of a code where a spreadsheet took it for a number. */
const bareCode = (text: string): string => cleanCode(text).replace(/^0+(?=\d+$)/, '')

interface NamedRow {
  name: string
  barcode: string | null
  color: string | null
  size: string | null
}

/** Without a product the row is a new one, unless there is an error. */
export interface FoundProduct {
  product?: KnownProduct
  warning?: string
  error?: string
}

/** Says of each row which product of the store it means. `isLossy` is a file that could not hold all letters. */
export function findProducts(
  rows: readonly NamedRow[],
  products: readonly KnownProduct[],
  isLossy = false,
): readonly FoundProduct[] {
  const asWritten = (names: readonly string[]) => (isLossy ? names.flatMap(textsAsSaved) : names)
  const namesOf = new Map(products.map((product) => [product, asWritten(namesOfProduct(product))]))
  const isNamed = (product: KnownProduct, row: NamedRow) =>
    namesOfRow(row).some((name) => namesOf.get(product)?.includes(name))

  const coded = Map.groupBy(products, ({ barcode }) => bareCode(barcode ?? ''))
  const times = Map.groupBy(rows, ({ barcode }) => barcode)

  /** A spreadsheet drops the zeros in front of a code: then the name says whose it was. */
  function byBarcode(row: NamedRow): FoundProduct | undefined {
    const { barcode } = row
    if (!barcode) return undefined
    const alike = coded.get(bareCode(barcode)) ?? []
    const own = alike.find((product) => product.barcode === barcode)
    const isTwice = (times.get(barcode)?.length ?? 0) > 1
    if (own && isTwice && alike.some((other) => isLonger(other, barcode))) return { error: unclearCode }
    if (own && isNamed(own, row)) return { product: own }

    const [named, second] = alike.filter((product) => isNamed(product, row))
    if (second) return { error: unclearCode }
    const product = named && !(own && times.has(named.barcode)) ? named : own
    return product && { product }
  }

  const names = [...namesOf].flatMap(([product, each]) =>
    [...new Set(each)].map((name) => ({ name, product })),
  )
  const named = Map.groupBy(names, ({ name }) => name)
  /** By the name with colour and size first: an older product may have the bare one. */
  const namesakes = (row: NamedRow, isMeant: (product: KnownProduct) => boolean): KnownProduct[] => {
    const [whole = [], bare = []] = namesOfRow(row).map((name) =>
      (named.get(name) ?? []).flatMap(({ product }) => (isMeant(product) ? product : [])),
    )
    return whole.length > 0 ? whole : bare.filter((product) => isSameVariant(product, row))
  }

  const found = rows.map(byBarcode)
  const taken = new Set(found.map((each) => each?.product))
  // Who exports the catalogue to fill in barcodes brings products back under their names alone. A row that still has none
  // has the better claim.
  for (const withCode of [false, true]) {
    for (const [place, row] of rows.entries()) {
      if (found[place] || Boolean(row.barcode) !== withCode) continue
      const [product, second] = namesakes(row, (each) => !each.barcode && !taken.has(each))
      if (second) found[place] = { error: 'في المتجر أكثر من منتج بهذا الاسم بلا باركود' }
      else if (product) {
        taken.add(product)
        found[place] = { product, ...(withCode && { warning: 'باركود جديد للمنتج الموجود بهذا الاسم' }) }
      }
    }
  }
  return rows.map((row, place) => {
    const known = found[place]
    if (known) return known
    const [namesake] = namesakes(row, ({ barcode }) => Boolean(barcode))
    const sameName = namesake && `في المتجر منتج بهذا الاسم، باركوده ${namesake.barcode}`
    // Nothing would tell the two apart. With a code of its own it may be another maker's.
    if (!row.barcode) return { error: sameName }
    const [alike] = coded.get(bareCode(row.barcode)) ?? []
    return { warning: alike ? `الباركود يشبه باركود «${alike.name}» (${alike.barcode})` : sameName }
  })
}

const unclearCode = 'في المتجر أكثر من باركود كهذا بأصفار في أوله — اكتبه كاملاً'

const isLonger = ({ barcode }: KnownProduct, code: string): boolean => (barcode ?? '').length > code.length

/** 7.50 has become 7.5, and 012 has become 12. */
export function isSameSize(one: string | null | undefined, other: string | null | undefined): boolean {
  const figure = parseImportNumber(one ?? '')
  return one === other || (figure !== null && figure === parseImportNumber(other ?? ''))
}

const bareSize = (size: string | null) => String(parseImportNumber(size ?? '') ?? size ?? '')

type Variant = Pick<NamedRow, 'name' | 'color' | 'size'>

/** What it is called with its colour and size, however its name tells them, and as it stands. */
const namesOfRow = ({ name, color, size }: Variant) =>
  [variantName(name, color, bareSize(size)), name].map(seenName)

const namesOfProduct = (product: KnownProduct) =>
  [variantName(variantBaseName(product), product.color, bareSize(product.size)), product.name].map(seenName)

/** Two names that look alike are one: programs write marks of the direction into them, and blanks that nobody sees. */
export const seenName = (name: string): string => name.replace(directionMarks, '').replace(/\s+/g, ' ').trim()

/** Lists call all sizes of an article alike. A name that has its own size says enough, whatever the size is now. */
function isSameVariant(product: KnownProduct, { color, size }: Variant): boolean {
  if (variantBaseName(product) !== product.name.trim()) return true
  const isColor = !color || !product.color || color === product.color
  return isColor && (!size || !product.size || isSameSize(size, product.size))
}
