import { formatQtyCompact } from '#src/core/numbers.ts'
import { Name } from '#src/ui/name.tsx'
import type { BoughtProduct } from './order-lines.ts'

export interface BoughtProductNameProps {
  product: BoughtProduct
  /** What lies where the goods are taken from; otherwise all that the store has. */
  available?: number
}

export const BoughtProductName = ({ product, available = product.stock_qty }: BoughtProductNameProps) => (
  <span className="-mt-1.5 flex min-w-0 flex-col items-start">
    <Name className="max-w-full font-bold">{product.name}</Name>
    <span className="font-normal text-2xs text-secondary">
      متاح: <span className="num">{formatQtyCompact(available)}</span> {product.unit}
    </span>
  </span>
)
