/*
 * Shows one product in a modal as rows of label and value, without changing anything. The rows are
 * first built in full; a feature that is off or a detail that is missing leaves a falsy value in
 * its row. The rendering then drops those rows, so the two steps depend on empty details staying
 * falsy.
 */
import type { ReactNode } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { useProductFeatures } from '#src/domain/catalogue/product-features.ts'
import { useProductFormOptions } from '#src/domain/catalogue/product-form-options.ts'
import { ProductPicture } from '#src/domain/catalogue/product-picture.tsx'
import { type ProductRecord, unitProfit } from '#src/domain/catalogue/records.ts'
import { Button } from '#src/ui/button.tsx'
import { InfoRow } from '#src/ui/card.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'

export function ProductDetailsDialog({ product, onClose }: { product: ProductRecord; onClose: () => void }) {
  const money = useMoney()
  const { wholesale, variants, expiry } = useProductFeatures()
  const { variantColors } = useProductFormOptions()
  const { unit, color, size, expiry_date, price_tiers: tiers, units_json: packs } = product
  // Returns an empty or null text as it is. Wrapped in Name it would be an element, which is
  // truthy, and the row would show with nothing in it.
  const name = (text: string | null) => text && <Name>{text}</Name>

  // The label is also the React key, so no two rows may share one. A wholesale price of null or 0
  // fails the test above 0 and hides its row. Joining an empty list gives an empty text, which
  // hides the rows for tiers and packs in the same way; a pack with factor 12 reads as its name,
  // "= 12" and the base unit.
  const rows: [label: string, value: ReactNode, ltr?: 'ltr'][] = [
    ['الباركود', product.barcode, 'ltr'],
    ['القسم', name(product.category_name)],
    ['سعر التكلفة', money.number(product.cost_price), 'ltr'],
    ['سعر البيع', money.number(product.sell_price), 'ltr'],
    [
      'سعر الجملة',
      wholesale && Number(product.wholesale_price) > 0 && money.number(product.wholesale_price),
      'ltr',
    ],
    ['الربح', money.number(unitProfit(product)), 'ltr'],
    ['المخزون', formatQtyCompact(product.stock_qty), 'ltr'],
    [withEnglish('الحد الأدنى', 'Low-stock level'), formatQtyCompact(product.min_stock), 'ltr'],
    ['الوحدة', unit],
    ['اللون', variants && variantColors && name(color)],
    [variantColors ? 'المقاس' : 'الحجم', variants && name(size)],
    ['تاريخ الانتهاء', expiry && expiry_date && formatDate(expiry_date), 'ltr'],
    ['شرائح التسعير', tiers.map(({ qty, price }) => `من ${qty}: ${money.format(price)}`).join(' · ')],
    ['الوحدات', packs.map((pack) => `${pack.name} = ${pack.factor} ${unit}`).join(' · ')],
    ['الوصف', product.description && <span translate="no">{product.description}</span>],
  ]
  return (
    <Modal
      open
      onClose={onClose}
      title={<Name>{product.name}</Name>}
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
      {(product.image_url || product.image_path) && (
        <ProductPicture product={product} className="float-end size-24 rounded-xl" />
      )}
      {rows.map(
        ([label, value, ltr]) =>
          value && <InfoRow key={label} label={label} value={value} ltr={ltr !== undefined} />,
      )}
    </Modal>
  )
}
