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
 * Turns exact amounts into an invoice that adds up in halalas everywhere and says the tax that the receipt says. The till
 * rounds that tax once, over all rates: here each rate has its part of it, which the authority lets differ by one halala
 * from what the taxable amount comes to. What no such parts lead to is left as a rounding difference.
 */
export function documentAmounts(
  lines: readonly DocumentLine[],
  receipt: { total: number; tax: number },
): DocumentAmounts {
  const members = Map.groupBy(lines.keys(), (index) => `${lines[index]?.category}${lines[index]?.rate}`)
  const exact = (index: number) => (lines[index]?.net ?? 0) * 100
  const indexes = [...members.values()]
  const total = Math.round(receipt.total * 100)
  const receiptTax = Math.round(receipt.tax * 100)

  const goods = indexes.map((group) => group.reduce((sum, index) => sum + exact(index), 0))
  const worth = goods.reduce((sum, part) => sum + part, 0)
  const paid = total - receiptTax
  const taxables = spread(goods, Math.abs(paid - worth) <= mostByRounding ? paid : Math.round(worth))
  const rates = indexes.map((group) => lines[group[0] ?? 0]?.rate ?? 0)
  const due = taxables.map((taxable, position) => (taxable * (rates[position] ?? 0)) / 100)
  const taxed = [...rates.keys()].filter((position) => (rates[position] ?? 0) > 0)
  const taxes = rates.map(() => 0)
  spread(
    taxed.map((position) => due[position] ?? 0),
    receiptTax,
  ).forEach((tax, place) => {
    const position = taxed[place] ?? 0
    const exactTax = due[position] ?? 0
    taxes[position] = Math.abs(tax - exactTax) <= 1 ? tax : Math.round(exactTax)
  })

  const parts = lines.map(() => 0)
  for (const [position, group] of indexes.entries()) {
    spread(group.map(exact), taxables[position] ?? 0).forEach((part, place) => {
      parts[group[place] ?? 0] = part
    })
  }
  const net = taxables.reduce((sum, taxable) => sum + taxable, 0)
  const tax = taxes.reduce((sum, part) => sum + part, 0)
  return {
    lines: parts,
    groups: indexes.map((group, position) => {
      const { category, rate, reason } = lines[group[0] ?? 0] as DocumentLine
      return { category, rate, reason, taxable: taxables[position] ?? 0, tax: taxes[position] ?? 0 }
    }),
    net,
    tax,
    rounding: total - net - tax,
  }
}

/** How far apart rounding alone can bring goods and receipt, in halalas. */
const mostByRounding = 2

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
