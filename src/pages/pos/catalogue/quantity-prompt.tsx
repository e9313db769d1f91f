/*
 * Asks how many of a product to sell, with its price, stock and other facts above the number and a
 * button to pin it as a quick key. A confirmed number goes one of two ways: through `addProduct`
 * when more has to be asked or looked up, or straight into the cart store otherwise. The facts use
 * the same price and low-stock rules as the catalogue, so both show the same.
 */
import type { PosLayout } from '#src/access/business-types.ts'
import { useMoney, useSetting } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty } from '#src/core/numbers.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { isBundleProduct } from '#src/domain/catalogue/bundles.ts'
import { expiryRefusal } from '#src/domain/catalogue/expiry.ts'
import { missingGroup } from '#src/domain/catalogue/modifier-choices.ts'
import { maxQuickKeys, quickKeysEnabled, quickKeysEnabledKey } from '#src/domain/catalogue/quick-keys.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { useDishModifiers } from '#src/domain/catalogue/use-dish-modifiers.ts'
import { useQuickKeys } from '#src/domain/catalogue/use-quick-keys.ts'
import { type PosFeatures, usePosFeatures } from '#src/domain/settings/pos-settings.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { NumberPromptDialog } from '#src/ui/number-prompt.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { TillButton } from '#src/ui/till-button.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import type { AddProduct } from './catalogue-look.ts'
import { displayPrice, isLow } from './product-face.ts'

export interface QuantityPromptProps {
  product: PosProduct
  layout: PosLayout | undefined
  addProduct: AddProduct
  onClose: () => void
}

/** Shows what there is to know of the product, and sells so many of it. */
export function QuantityPrompt({ product, layout, addProduct, onClose }: QuantityPromptProps) {
  const features = usePosFeatures()
  const dishes = useDishModifiers()
  // Read from two places: the layout of the business and a setting of the store. Without a layout
  // the first counts as false.
  const hasQuickKeys = quickKeysEnabled(layout?.quickKeys === true, useSetting(quickKeysEnabledKey))

  // Returns the words of a refusal, or null when there is none.
  function add(qty: number): string | null {
    // What a bundle's parts allow has to be asked for, and how a dish is wanted; the till itself says what it refuses.
    if (isBundleProduct(product) || missingGroup({ productId: product.id, meta: {} }, dishes)) {
      // Not waited for: null goes back at once, and whatever `addProduct` still has to ask or
      // refuse comes after that.
      void addProduct(product, { qty })
      return null
    }
    // This way goes past the press in the catalogue and its expiry check, so the check is made
    // here. An expired product never reaches `addItem`.
    const expired = features.expiry ? expiryRefusal(product) : null
    return expired ?? cartStore.getState().addItem(product, { qty, useWholesale: features.wholesale })
  }

  return (
    <NumberPromptDialog
      open
      onClose={onClose}
      title={<Name>{product.name}</Name>}
      label="الكمية"
      initial="1"
      confirmLabel="إضافة"
      onConfirm={add}
      above={<ProductFacts product={product} features={features} />}
      extra={hasQuickKeys && <PinButton product={product} />}
    />
  )
}

/**
 * A bundle or a service shows its kind in place of a stock, which would say nothing about whether
 * it can be sold. Colour needs both variant features, size only the first, and the word for size
 * depends on whether the store works with colours.
 */
function ProductFacts({ product, features }: { product: PosProduct; features: PosFeatures }) {
  const money = useMoney()
  const { barcode, color, size, description } = product
  const isBundle = isBundleProduct(product)
  // The wholesale price when that feature is on, in step with the label of the row below.
  const price = money.format(displayPrice(product, features))
  return (
    <div className="rounded-lg bg-surface-variant px-3 py-1.5">
      <SummaryRow label={features.wholesale ? 'سعر الجملة' : 'السعر'} value={price} bold />
      {isBundle || product.is_service ? (
        <SummaryRow label="النوع" value={isBundle ? 'طقم' : 'خدمة'} />
      ) : (
        <SummaryRow
          label={withEnglish('المخزون', 'Stock')}
          value={
            <span className="inline-block rtl:[direction:rtl]">
              {formatQty(product.stock_qty)} <span>{product.unit}</span>
            </span>
          }
          tone={isLow(product) ? 'danger' : undefined}
        />
      )}
      {barcode && <SummaryRow label="باركود" value={barcode} />}
      {features.variants && features.variantColors && color && (
        <SummaryRow label="اللون" value={<Name written>{color}</Name>} />
      )}
      {features.variants && size && (
        <SummaryRow label={features.variantColors ? 'المقاس' : 'الحجم'} value={<Name>{size}</Name>} />
      )}
      {description && (
        <p translate="no" className="line-clamp-2 py-0.5 text-secondary text-xs">
          {description}
        </p>
      )}
    </div>
  )
}

/**
 * Pins the product to the quick keys or takes it off. The action and its message are both made
 * from the same `pinned`, so they agree on which of the two was done.
 */
function PinButton({ product }: { product: PosProduct }) {
  const { keys, canEdit, isPinned, pin, unpin } = useQuickKeys()
  const pinned = isPinned(product.id)
  const change = useAction({
    call: () => (pinned ? unpin(product.id) : pin(product.id)),
    success: pinned
      ? `أُزيل «${product.name}» من المفاتيح السريعة`
      : `ثُبِّت «${product.name}» في المفاتيح السريعة`,
  })
  // Only after the hooks, which React needs to run in the same order on every render.
  if (!canEdit) return null
  const name = pinned ? 'إزالة من المفاتيح السريعة' : 'تثبيت في المفاتيح السريعة'
  return (
    <TillButton
      title={name}
      aria-label={name}
      disabled={change.busy}
      onClick={() => {
        // The limit holds for pinning alone: with all places taken, a pinned product can still be
        // removed.
        if (!pinned && keys.length >= maxQuickKeys) toast.warning(`الحد الأقصى ${maxQuickKeys} مفتاحاً`)
        else void change.run()
      }}
    >
      <Icon name="star" size={24} className={pinned ? 'fill-current text-warning' : undefined} />
    </TillButton>
  )
}
