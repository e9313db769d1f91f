/** A whole number as it is, any other with two decimals. */
export const formatTransferQty = (quantity: number): string =>
  Number.isInteger(quantity) ? String(quantity) : quantity.toFixed(2)

/** Why so much can't leave the branch that has `available`, or nothing. */
export function transferRefusal(line: {
  name: string
  qty: number | null
  available: number
}): string | null {
  const { name, qty, available } = line
  if (qty === null || !Number.isFinite(qty) || qty <= 0) return `أدخل كمية صحيحة للصنف «${name}»`
  if (qty > available + 0.0001) {
    return `كمية «${name}» أكبر من رصيد الفرع المصدر (${formatTransferQty(available)})`
  }
  return null
}
