import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatQty, formatQtyCompact } from '#src/core/numbers.ts'
import { searched } from '#src/core/search-filter.ts'
import { Combobox } from './combobox.tsx'
import { Modal } from './modal.tsx'
import { Name } from './name.tsx'
import { SearchBox } from './search-input.tsx'
import { EmptyState, LoadingBlock } from './states.tsx'
import { toast } from './toast.tsx'

/** What the pickers read of a product; callers get their own records back. */
export interface PickerProduct {
  id: string
  name: string
  barcode?: string | null
  is_service: boolean
  /** Made when none is on the shelf. */
  has_recipe?: boolean
  /** There as long as its parts are. */
  is_bundle?: boolean
  stock_qty: number
  unit: string
  sell_price: number
}

export interface ProductSearchSource<Product extends PickerProduct, Unit = unknown> {
  search: (term: string, limit: number) => Promise<readonly Product[]>
  byBarcode: (code: string) => Promise<Product | null | undefined>
  /** Finds a larger pack by the barcode of its own. */
  byUnitBarcode: (code: string) => Promise<{ product: Product; unit: Unit } | null | undefined>
}

export interface ProductSearchPickerProps<Product extends PickerProduct, Unit> {
  source: ProductSearchSource<Product, Unit>
  /** The unit comes with a pack's barcode only. */
  onPick: (product: Product, unit?: Unit) => void
  label?: string
  placeholder?: string
  autoFocus?: boolean
  /** Whatever is scanned in the dialog round the field is added, wherever the cursor stands. */
  takesDialogScans?: boolean
  /** Products that can't be chosen here. */
  excludeIds?: readonly string[]
  excludeServices?: boolean
}

/** Adds products by name or by scanning, one after the other. */
export function ProductSearchPicker<Product extends PickerProduct, Unit = unknown>({
  source,
  onPick,
  label = 'أضف صنفاً — اكتب الاسم أو امسح الباركود',
  placeholder = 'مسح باركود الكرتون يضيف كرتوناً كاملاً',
  excludeIds = [],
  excludeServices = false,
  ...rest
}: ProductSearchPickerProps<Product, Unit>) {
  type Hit = { product: Product; unit?: Unit }
  const money = useMoney()
  const isThere = ({ id }: Product) => excludeIds.includes(id)
  const isGoods = ({ is_service }: Product) => !(excludeServices && is_service)
  return (
    <Combobox<Hit>
      {...rest}
      label={label}
      placeholder={placeholder}
      icon="barcode"
      maxHeight={256}
      emptyText={null}
      search={async (text) => {
        const products = await source.search(text, 12)
        return products
          .filter((product) => isGoods(product) && !isThere(product))
          .map((product) => ({ product }))
      }}
      byCode={async (code) => {
        const product = await source.byBarcode(code)
        const hit = product ? { product } : await source.byUnitBarcode(code)
        return hit && isGoods(hit.product) ? hit : null
      }}
      onNothing={() => toast.warning('لا يوجد صنف بهذا الاسم أو الباركود')}
      onPick={({ product, unit }) =>
        // The list leaves it out; a scanned code still finds it.
        isThere(product) ? toast.warning(`«${product.name}» مضاف مسبقاً`) : onPick(product, unit)
      }
      itemKey={({ product }) => product.id}
      itemText={({ product }) => product.name}
    >
      {({ product }) => (
        <>
          <span className="flex min-w-0 flex-col sm:flex-row sm:items-center sm:gap-3">
            <Name className="name-lines">{product.name}</Name>
            {product.barcode && (
              <span className="num w-fit font-mono text-2xs text-secondary">{product.barcode}</span>
            )}
          </span>
          <span className="ms-auto shrink-0 text-secondary text-xs">
            {product.is_service ? (
              'يُحضَّر'
            ) : (
              <span className="num">
                {formatQtyCompact(product.stock_qty)} {product.unit}
              </span>
            )}
            {' · '}
            <span className="num font-semibold text-ink">{money.format(product.sell_price)}</span>
          </span>
        </>
      )}
    </Combobox>
  )
}

export interface ProductPickDialogProps<Product extends PickerProduct> {
  open: boolean
  products: readonly Product[]
  loading?: boolean
  onClose: () => void
  /** Closing is left to the caller. */
  onPick: (product: Product) => void
}

/** Drawing more than this helps nobody to find a product. */
const shownAtOnce = 200

/** Picks a product from a list that the screen already has. The filter stays for the next opening. */
export function ProductPickDialog<Product extends PickerProduct>({
  open,
  products,
  loading = false,
  onClose,
  onPick,
}: ProductPickDialogProps<Product>) {
  const [filter, setFilter] = useState('')
  const shown = matching(products, filter)
  return (
    <Modal open={open} onClose={onClose} title="اختيار صنف">
      <SearchBox
        value={filter}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
          event.preventDefault()
          if (filter.trim() && shown.length === 1 && shown[0]) onPick(shown[0])
        }}
        onChange={(event) => setFilter(event.target.value)}
        onClear={filter ? () => setFilter('') : undefined}
        placeholder="ابحث بالاسم أو الباركود"
        aria-label="بحث عن صنف"
      />
      <div className="-mx-2 mt-3 max-h-[50dvh] overflow-y-auto">
        {loading ? <LoadingBlock /> : <PickList products={shown} onPick={onPick} />}
      </div>
    </Modal>
  )
}

function PickList<Product extends PickerProduct>({
  products,
  onPick,
}: Pick<ProductPickDialogProps<Product>, 'products' | 'onPick'>) {
  const money = useMoney()
  if (products.length === 0) return <EmptyState title="لا أصناف مطابقة" />
  return products.map((product) => (
    <button
      key={product.id}
      type="button"
      onClick={() => onPick(product)}
      className="flex min-h-12 w-full items-center gap-3 rounded-lg px-2 py-1.5 text-start text-sm -outline-offset-2 hover:bg-surface-variant"
    >
      <span className="min-w-0 flex-1">
        <Name className="name-lines block font-bold">{product.name}</Name>
        {product.barcode && (
          <span className="num block w-fit text-2xs text-secondary">{product.barcode}</span>
        )}
      </span>
      <StockTag product={product} />
      <span className="num font-bold">{money.format(product.sell_price)}</span>
    </button>
  ))
}

/** As the till's tiles have it: only what nobody can make any more is out. */
function StockTag({ product }: { product: PickerProduct }) {
  const isOut = product.stock_qty <= 0
  if (product.is_bundle) return <span className="text-secondary text-xs">طقم</span>
  if (product.is_service || (product.has_recipe && isOut))
    return <span className="text-secondary text-xs">يُحضَّر</span>
  if (isOut) return <span className="font-semibold text-danger text-xs">نفد (0)</span>
  return <span className="text-secondary text-xs">المخزون {formatQty(product.stock_qty)}</span>
}

function matching<Product extends PickerProduct>(
  products: readonly Product[],
  filter: string,
): readonly Product[] {
  const isFound = searched(filter)
  return products.filter(({ name, barcode }) => isFound(name, barcode)).slice(0, shownAtOnce)
}
