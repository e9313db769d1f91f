/*
 * Decides which columns the product table has and how each cell is drawn. Three things choose
 * them: the store's product features, its business type and the width of the window. Columns that
 * don't apply are left as false and filtered out at the end, so the written order is the shown
 * order. The badges are exported because the phone card shows them too.
 */
import { useBusinessType } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import { isBundleProduct, isTesterProduct } from '#src/domain/catalogue/bundles.ts'
import { useProductFeatures } from '#src/domain/catalogue/product-features.ts'
import { useProductFormOptions } from '#src/domain/catalogue/product-form-options.ts'
import { ProductPicture } from '#src/domain/catalogue/product-picture.tsx'
import { isLowStock, type ProductRecord, unitProfit } from '#src/domain/catalogue/records.ts'
import { attrText } from '#src/domain/catalogue/variants.ts'
import { classNames } from '#src/ui/class-names.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, Pill } from '#src/ui/notice.tsx'

/**
 * Business types whose products show season and brand together in one column.
 */
const seasonTypes = ['clothing', 'fashion_abayas']
/**
 * Business types that show the brand alone. No type is in both lists, so a table never has two
 * brand columns.
 */
const brandTypes = ['perfume', 'cosmetics_care', 'jewelry_gifts', 'spare_parts', 'electronics', 'general']

/** What the list shows of a product, by what this store's products have. */
export function useProductColumns(): DataTableColumn<ProductRecord>[] {
  const money = useMoney()
  const { wholesale, variants, expiry } = useProductFeatures()
  const { variantColors } = useProductFormOptions()
  const { id: type } = useBusinessType()
  // A till shows what is asked for at the counter; the rest is one press away.
  const roomy = useViewport().w >= 1200
  const amount = (value: number | null) => <span className="num">{money.number(value)}</span>
  // Joins the parts that are filled and falls back to a dash when none is. With 'Red' and 'M' it
  // gives 'Red / M', with null and 'M' just 'M', without a stray separator.
  const names = (parts: (string | null | false)[], between = ' / ') => {
    const filled = parts.filter(Boolean).join(between)
    return filled ? <Name>{filled}</Name> : '-'
  }

  // Name, barcode, selling price and stock are unconditional; the other columns hang on a feature,
  // a business type or the width.
  const columns: (DataTableColumn<ProductRecord> | false)[] = [
    { key: 'name', header: 'الاسم', minWidth: '12rem', cell: (product) => <NameCell product={product} /> },
    {
      key: 'barcode',
      header: 'الباركود',
      ltr: true,
      // An empty string gets the dash as well as null, which ?? would let through.
      cell: ({ barcode }) => barcode || '-',
    },
    roomy && {
      key: 'category',
      header: 'القسم',
      cell: ({ category_name }) => names([category_name]),
    },
    roomy && {
      key: 'cost',
      header: 'التكلفة',
      align: 'figure',
      cell: ({ cost_price }) => <span className="text-secondary">{amount(cost_price)}</span>,
    },
    {
      key: 'sell',
      header: withEnglish('البيع', 'Price'),
      align: 'figure',
      cell: ({ sell_price }) => <b>{amount(sell_price)}</b>,
    },
    wholesale && {
      key: 'wholesale',
      header: 'الجملة',
      align: 'figure',
      // Only null means that no wholesale price is set; a price of 0 is shown as a number.
      cell: ({ wholesale_price }) => (wholesale_price === null ? '-' : amount(wholesale_price)),
    },
    roomy && {
      key: 'profit',
      header: 'الربح',
      align: 'figure',
      // A profit of exactly 0 counts as not earning and is red like a loss.
      cell: (product) => (
        <b className={unitProfit(product) > 0 ? 'text-primary-ink' : 'text-danger'}>
          {amount(unitProfit(product))}
        </b>
      ),
    },
    {
      key: 'stock',
      header: withEnglish('المخزون', 'Stock'),
      align: 'figure',
      cell: (product) => <Stock product={product} />,
    },
    roomy && { key: 'unit', header: 'الوحدة', cell: (product) => <Unit product={product} /> },
    variants && {
      key: 'variant',
      header: variantColors ? 'لون/مقاس' : 'الحجم',
      // Without variant colours the colour is left out of the cell even if the record has one, in
      // step with the header, which then speaks of size only.
      cell: ({ color, size }) => names([variantColors && color, size]),
    },
    variants &&
      seasonTypes.includes(type) && {
        key: 'season',
        header: 'الموسم / الماركة',
        // Both values are read from the product's attributes; if only one is filled, it stands
        // without the dot.
        cell: ({ attrs }) => names([attrText(attrs, 'season'), attrText(attrs, 'brand')], ' · '),
      },
    variants &&
      brandTypes.includes(type) && {
        key: 'brand',
        header: 'الماركة',
        cell: ({ attrs }) => names([attrText(attrs, 'brand')]),
      },
    expiry && {
      key: 'expiry',
      header: 'الانتهاء',
      ltr: true,
      cell: ({ expiry_date }) => (expiry_date ? formatDate(expiry_date) : '-'),
    },
  ]
  // The comparison with false also narrows the type, so the result needs no cast.
  return columns.filter((column) => column !== false)
}

/**
 * The picture is rendered only if the record has an image address or path, so rows without one
 * start directly with the name. Inactive products stay listed, with a paler name beside their
 * badge.
 */
function NameCell({ product }: { product: ProductRecord }) {
  return (
    <span className="flex items-center gap-2.5">
      {(product.image_url || product.image_path) && (
        <ProductPicture product={product} className="size-7 rounded-md" iconSize={14} />
      )}
      <span className="flex min-w-0 items-center gap-1.5">
        <Name className={classNames('font-semibold', !product.is_active && 'text-hint')}>{product.name}</Name>
        <ProductBadges product={product} />
      </span>
    </span>
  )
}

/**
 * The badges are independent of each other, so one product may carry several, such as an inactive
 * bundle tracked by batch.
 */
export const ProductBadges = ({ product }: { product: ProductRecord }) => (
  <>
    {!product.is_active && <Badge tone="danger">موقوف</Badge>}
    {product.track_batch && <Badge tone="warning">دفعات</Badge>}
    {product.track_serial && <Badge>سيريال</Badge>}
    {isBundleProduct(product) && <Badge tone="primary">طقم</Badge>}
    {isTesterProduct(product) && <Badge>تستر</Badge>}
  </>
)

/**
 * Low stock is marked by an icon as well as by colour, so the warning does not rest on red alone.
 */
function Stock({ product }: { product: ProductRecord }) {
  const low = isLowStock(product)
  return (
    <span className={classNames('inline-flex items-center gap-1', low && 'font-bold text-danger')}>
      {low && <Icon name="warning" size={14} />}
      <span className="num">{formatQty(product.stock_qty)}</span>
    </span>
  )
}

/**
 * Shows the base unit, and for a product with packs a count of them, whose sizes are listed in the
 * tooltip.
 */
function Unit({ product: { unit, units_json: packs } }: { product: ProductRecord }) {
  if (packs.length === 0) return <span>{unit}</span>
  // Factors are given in the base unit, one pack per line: a pack named Box with factor 12 and the
  // unit pc reads 'Box = 12 pc'.
  const packsText = packs.map(({ name, factor }) => `${name} = ${factor} ${unit}`).join('\n')
  return (
    <span className="whitespace-nowrap" title={packsText}>
      {unit}
      <Pill>{`+${packs.length} وحدة`}</Pill>
    </span>
  )
}
