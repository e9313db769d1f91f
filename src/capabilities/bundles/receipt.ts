import { parseBundleComponents } from '#src/domain/catalogue/bundles.ts'
import type { ReceiptFunction } from '#src/extensions/receipt-contribution.ts'

/** At most three decimals, and none that say nothing. */
const quantity = (amount: number): string => String(Number(amount.toFixed(3)))

/** What is in the box, for whoever packs it and whoever opens it. */
// untranslated: receipts are Arabic
const kitReceiptLines: ReceiptFunction = ({ items }) => {
  const lines = items.flatMap((item) => {
    const parts = parseBundleComponents(item.meta).map(
      (part) => `${part.name ?? 'صنف'} ×${quantity(part.qty * item.quantity)}`,
    )
    return parts.length > 0 ? `طقم «${item.name}» يشمل: ${parts.join('، ')}` : []
  })
  return lines.length > 0 ? [{ place: 'afterItems', lines }] : []
}

export default kitReceiptLines
