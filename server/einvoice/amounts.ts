/** S is taxed; Z, E and O carry no tax for different reasons, as the authority tells them apart. */
export type TaxCategory = 'S' | 'Z' | 'E' | 'O'

export interface DocumentLine {
  name: string
  quantity: number
  /** What was paid for the line before tax, with every discount taken off and not rounded yet. */
  net: number
  /** What one cost before discounts. */
  listPrice: number
  category: TaxCategory
  rate: number
  /** Why nothing is taxed, in the store's own words. */
  reason: string
}

export interface TaxGroup {
  category: TaxCategory
  rate: number
  reason: string
  taxable: number
  tax: number
}

export interface DocumentAmounts {
  /** Of each line, in halalas like all amounts here. */
  lines: number[]
  groups: TaxGroup[]
  net: number
  tax: number
  /** What the buyer paid and the printed receipt shows, less the invoice's own sum: almost always nothing. */
  rounding: number
}

/**
 * Turns exact amounts into an invoice that adds up in halalas everywhere: lines to groups, groups to their tax, both to
 * the total. The till rounds once at the end, so what a group is taxed on may move by one halala to meet its total; a
 * total that no taxable amount leads to leaves a rounding difference, on the side where the tax is the receipt's.
 */
export function documentAmounts(
  lines: readonly DocumentLine[],
  receipt: { total: number; tax: number },
): DocumentAmounts {
  const members = Map.groupBy(lines.keys(), (index) => `${lines[index]?.category}${lines[index]?.rate}`)
  const exact = (index: number) => (lines[index]?.net ?? 0) * 100
  const groups = [...members.values()].map((indexes): TaxGroup & { indexes: number[] } => {
    const { category, rate, reason } = lines[indexes[0] ?? 0] as DocumentLine
    const taxable = Math.round(indexes.reduce((sum, index) => sum + exact(index), 0))
    return { category, rate, reason, taxable, tax: taxOf(taxable, rate), indexes }
  })
  const sum = () => groups.reduce((all, group) => all + group.taxable + group.tax, 0)
  const taxes = () => groups.reduce((all, group) => all + group.tax, 0)
  const wanted = Math.round(receipt.total * 100)

  const largest = groups.toSorted((a, b) => b.taxable - a.taxable)[0]
  if (largest) {
    const open = wanted - sum() + largest.taxable + largest.tax
    const distance = (taxable: number) => Math.abs(open - taxable - taxOf(taxable, largest.rate))
    const openTax = receipt.tax * 100 - taxes() + largest.tax
    const taxDistance = (taxable: number) => Math.abs(openTax - taxOf(taxable, largest.rate))
    const { taxable } = largest
    const near = [taxable, taxable + 1, Math.max(0, taxable - 1)]
    largest.taxable =
      near.toSorted((a, b) => distance(a) - distance(b) || taxDistance(a) - taxDistance(b))[0] ?? taxable
    largest.tax = taxOf(largest.taxable, largest.rate)
  }

  const parts = lines.map(() => 0)
  for (const { indexes, taxable } of groups) {
    spread(indexes.map(exact), taxable).forEach((part, position) => {
      parts[indexes[position] ?? 0] = part
    })
  }
  return {
    lines: parts,
    groups: groups.map(({ indexes, ...group }) => group),
    net: groups.reduce((all, group) => all + group.taxable, 0),
    tax: taxes(),
    rounding: wanted - sum(),
  }
}

export const taxOf = (taxable: number, rate: number): number => Math.round((taxable * rate) / 100)

/** Whole halalas that add up to `total`; those that lose most by rounding down are rounded up first. */
function spread(exact: readonly number[], total: number): number[] {
  const parts = exact.map(Math.floor)
  let open = total - parts.reduce((sum, part) => sum + part, 0)
  const byLoss = exact
    .map((amount, index) => ({ index, loss: amount - Math.floor(amount) }))
    .sort((a, b) => b.loss - a.loss)
  for (const { index } of byLoss) {
    if (open <= 0) break
    parts[index] = (parts[index] ?? 0) + 1
    open -= 1
  }
  // The total may have moved beyond what rounding explains: the largest line bears the difference.
  const largest = parts.indexOf(Math.max(...parts))
  if (open !== 0 && largest >= 0) parts[largest] = (parts[largest] ?? 0) + open
  return parts
}
