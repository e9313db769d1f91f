import { useVirtualizer } from '@tanstack/react-virtual'
import { useRef } from 'react'
import type { PosLayout } from '#src/access/business-types.ts'
import { useMoney } from '#src/core/app-store.ts'
import type { PosDensity } from '#src/core/device-prefs.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'

export interface ProductCatalogProps {
  products: PosProduct[] | undefined
  loading: boolean
  error: unknown
  onRetry: () => void
  search: string
  density: PosDensity
  dense?: boolean
  mobileCards?: boolean
  layout?: PosLayout
  addProduct?: (
    product: PosProduct,
    options?: { qty?: number; priceOverride?: number | null },
  ) => Promise<string | null>
  onQuickAdd?: () => void
  onImportProducts?: () => void
}

export function ProductCatalog({ products = [], addProduct }: ProductCatalogProps) {
  const money = useMoney()
  const scrollerRef = useRef<HTMLDivElement>(null)
  const rows = useVirtualizer({
    count: products.length,
    getScrollElement: () => scrollerRef.current,
    estimateSize: () => 40,
  })
  return (
    <div ref={scrollerRef} className="card min-h-0 flex-1 overflow-y-auto">
      <div className="relative" style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ index, start }) => {
          const product = products[index]
          return (
            product && (
              <button
                key={product.id}
                type="button"
                onClick={() => void addProduct?.(product)}
                className="absolute inset-x-0 flex h-10 items-center gap-2 border-border border-b px-3 text-sm"
                style={{ transform: `translateY(${start}px)` }}
              >
                <bdi className="min-w-0 flex-1 truncate text-start">{product.name}</bdi>
                <span className="num">{money.number(product.sell_price)}</span>
              </button>
            )
          )
        })}
      </div>
    </div>
  )
}
