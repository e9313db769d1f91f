/*
 * Lays out one product as a compact row: picture, name with details, price with stock, and then
 * the actions. The actions arrive ready-made from the caller, so the card holds no state and knows
 * nothing of what they do.
 */
import type { ReactNode } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty } from '#src/core/numbers.ts'
import { ProductPicture } from '#src/domain/catalogue/product-picture.tsx'
import { isLowStock, type ProductRecord } from '#src/domain/catalogue/records.ts'
import { Name } from '#src/ui/name.tsx'
import { ProductBadges } from './product-columns.tsx'

/** A product of the list on a phone. */
export function ProductCard({ product, actions }: { product: ProductRecord; actions: ReactNode }) {
  const money = useMoney()
  // Barcode and category are left out when empty, rather than replaced by a dash as in the table.
  // Stock turns bold and red by the same low-stock test that the table uses, so both layouts flag
  // the same products.
  const { name, barcode, category_name, stock_qty, unit, sell_price } = product
  return (
    <div className="flex items-center gap-3">
      <ProductPicture product={product} className="size-11 rounded-lg" />
      <div className="min-w-0 flex-1">
        <Name className="name-lines font-semibold">{name}</Name>
        <div className="flex flex-wrap items-center gap-x-2.5 text-secondary text-xs">
          {barcode && <span className="num">{barcode}</span>}
          {category_name && <Name>{category_name}</Name>}
          <ProductBadges product={product} />
        </div>
      </div>
      <div className="text-end">
        <span className="num block font-bold">{money.format(sell_price)}</span>
        <span className={isLowStock(product) ? 'font-bold text-danger text-xs' : 'text-secondary text-xs'}>
          {withEnglish('الرصيد:', 'Stock:')} <span className="num">{formatQty(stock_qty)}</span> {unit}
        </span>
      </div>
      {actions}
    </div>
  )
}
