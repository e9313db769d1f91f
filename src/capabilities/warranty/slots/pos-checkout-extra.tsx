/*
 * Works out which goods in the cart carry a warranty, offers them to the checkout as the sale's
 * warranty value and shows the cashier the same facts. The cart supplies product ids, the
 * catalogue supplies the months, and one deduplicated list feeds both the stored value and the
 * note. Services are left out from the start.
 */
import { formatQtyCompact } from '#src/core/numbers.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { usePosProductsByIds } from '#src/domain/catalogue/use-catalogue.ts'
import type { WarrantyLine } from '#src/domain/warranty/warranty-terms.ts'
import type { SlotCartLine, SlotProps } from '#src/extensions/slots.ts'
import { useCheckoutValues } from '#src/extensions/use-checkout-values.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { warrantyDuration } from '../warranties.ts'

/** What in the cart is under warranty, and for how long: the cashier sees it, and the receipt says it. */
export default function WarrantyCheckoutNote({ ctx }: SlotProps<'pos.checkoutExtra'>) {
  const goods = ctx.cart.filter((line) => !line.isService)
  const { data, isLoading } = usePosProductsByIds([...new Set(goods.map((line) => line.productId))])
  const lines = cartWarrantyLines(goods, data ?? [])
  useCheckoutValues(
    ctx,
    () => {
      // Goods whose products have not arrived are unknown, not unwarranted. The empty object
      // leaves the warranty key out, while null below states that nothing in the cart is covered.
      if (goods.length > 0 && !data) return {}
      return { warranty: lines.length > 0 ? lines : null }
    },
    { loading: isLoading },
  )
  const monthsOf = new Map(lines.map((line) => [line.product_id, line.months]))
  // The note follows cart lines, not products: a phone standing on two lines is shown twice with
  // its own quantities, though it is one entry in the stored list.
  const covered = goods.filter(({ productId }) => monthsOf.has(productId))
  if (covered.length === 0) return null
  return (
    <div className="flex gap-2 rounded-xl border border-success/30 bg-success-light px-4 py-2 text-sm">
      <Icon name="verified_user" size={18} className="mt-px shrink-0 text-success" />
      <ul className="flex min-w-0 flex-wrap gap-x-4 gap-y-1">
        <li className="font-bold">ضمان:</li>
        {covered.map(({ productId, productName, quantity }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a product may stand on several lines, which have no other key here
          <li key={`${productId} ${place}`} className="flex min-w-0 gap-1.5">
            <Name className="min-w-0">{productName}</Name>
            <span className="num shrink-0 text-secondary">×{formatQtyCompact(quantity)}</span>
            <span className="shrink-0">{warrantyDuration(monthsOf.get(productId) ?? 0)}</span>
          </li>
        ))}
      </ul>
    </div>
  )
}

/** Each product once, in the order of the cart. */
function cartWarrantyLines(goods: readonly SlotCartLine[], products: readonly PosProduct[]): WarrantyLine[] {
  const known = new Map(products.map((product) => [product.id, product]))
  return [...new Set(goods.map((line) => line.productId))].flatMap((product_id) => {
    const product = known.get(product_id)
    // A product the catalogue did not return is skipped like one with zero months, so each entry
    // has a duration above zero.
    if (!product || product.warranty_months <= 0) return []
    return [{ product_id, product_name: product.name, months: product.warranty_months }]
  })
}
