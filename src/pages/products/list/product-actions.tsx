/*
 * Builds a function that renders the action buttons of one product, for use in table cells and
 * cards alike. Hooks run once in the outer function, while the entries are worked out per product
 * in the inner one, which may therefore be called for any number of rows.
 */
import type { ReactNode } from 'react'
import { useBusinessType } from '#src/access/use-access.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import { isTesterProduct } from '#src/domain/catalogue/bundles.ts'
import { useProductFeatures } from '#src/domain/catalogue/product-features.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { IconButton } from '#src/ui/button.tsx'
import { ActionsMenu, type MenuAction } from '#src/ui/popover-menu.tsx'
import { BarcodeLabelDialog } from '../product-tools.ts'

export type ProductAction = 'details' | 'barcode' | 'matrix' | 'tester' | 'edit' | 'delete'

/**
 * Narrows the key, so an entry with an action unknown to the callers fails to compile.
 */
type Offer = MenuAction & { key: ProductAction }

/** The buttons of a product: editing at once, the rest in a menu. */
export function useProductActions(
  onAction: (action: ProductAction, product: ProductRecord) => void,
): (product: ProductRecord) => ReactNode {
  const { variants } = useProductFeatures()
  const { id: type } = useBusinessType()
  const { phone } = useViewport()

  const offersOf = (product: ProductRecord): Offer[] => {
    const { barcode, color, size, is_service, stock_qty } = product
    // Tester samples are offered throughout a perfume store, elsewhere only for products that are
    // testers already. The entry further needs a product that is no service and has stock above 0.
    const isShown = type === 'perfume' || isTesterProduct(product)
    const offers: (Offer | false)[] = [
      { key: 'details', label: 'تفاصيل' },
      BarcodeLabelDialog !== undefined && Boolean(barcode) && { key: 'barcode', label: 'طباعة باركود' },
      variants && Boolean(color || size) && { key: 'matrix', label: 'مصفوفة المقاسات' },
      !is_service && stock_qty > 0 && isShown && { key: 'tester', label: 'عيّنة / تستر' },
      { key: 'edit', label: 'تعديل' },
      { key: 'delete', label: 'حذف', danger: true, divider: true },
    ]
    // Drops the entries whose condition failed; details, edit and delete remain for every product.
    return offers.filter((offer) => offer !== false)
  }

  return (product) => (
    <span className="inline-flex items-center">
      {!phone && <IconButton icon="edit" title="تعديل" onClick={() => onAction('edit', product)} />}
      <ActionsMenu actions={offersOf(product)} onSelect={(key) => onAction(key as ProductAction, product)} />
    </span>
  )
}
