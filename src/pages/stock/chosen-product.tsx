/*
 * Shows either a picker for a product or, once one is chosen, its name with a button to drop it.
 * The choice itself is held by the caller: both components only report through `onPick` and
 * `onClear` and draw the `product` they get back.
 */
import type { ReactNode } from 'react'
import { ProductPickerField } from '#src/domain/catalogue/product-picker-field.tsx'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { Button } from '#src/ui/button.tsx'
import { Name } from '#src/ui/name.tsx'

export interface ChosenProductProps {
  product: ProductRecord
  /** What is known of it, behind its name. */
  children?: ReactNode
  /** The button that takes the choice back. */
  clearLabel: string
  onClear: () => void
}

export function ChosenProduct({ product, children, clearLabel, onClear }: ChosenProductProps) {
  return (
    <div className="flex min-h-10 min-w-0 items-center gap-3 rounded-lg border border-accent/35 bg-accent-light ps-3 pe-1">
      <div className="flex min-w-0 flex-1 flex-wrap items-baseline gap-x-3">
        <Name className="min-w-0 font-bold">{product.name}</Name>
        {children && <span className="text-secondary text-xs">{children}</span>}
      </div>
      <Button size="sm" variant="ghost" className="shrink-0" onClick={onClear}>
        {clearLabel}
      </Button>
    </div>
  )
}

/**
 * `product` is omitted and declared anew because an extending interface can't widen a property to
 * accept null.
 */
export interface ProductFilterProps extends Omit<ChosenProductProps, 'product'> {
  product: ProductRecord | null
  onPick: (product: ProductRecord) => void
  placeholder: string
}

/** In a filter bar: one product, or all of them. */
export function ProductFilter({ product, onPick, placeholder, ...chosen }: ProductFilterProps) {
  // The caller builds `children` even while the picker is shown, so whatever they read from the
  // product must cope with null.
  return (
    <div className="w-full md:w-96">
      {product ? (
        <ChosenProduct product={product} {...chosen} />
      ) : (
        <ProductPickerField label="" placeholder={placeholder} onPick={onPick} />
      )}
    </div>
  )
}
