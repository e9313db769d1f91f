/*
 * Draws the column of the till that offers what can be sold: quick keys, category chips and the
 * catalogue, or in their place the panel of the extensions. The chosen tab and category stand in
 * the till store and the typed term in the search store, so nothing here keeps a state of its own.
 * Products reads them, asks for the products that match and hands the answer down. addProduct and
 * addById come from the parent: the first serves the quick keys and the catalogue, the second the
 * extensions.
 */
import { useNavigate } from 'react-router'
import type { PosLayout } from '#src/access/business-types.ts'
import { useRouteAccess } from '#src/access/use-access.ts'
import { useSetting } from '#src/core/app-store.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import { quickKeysEnabled, quickKeysEnabledKey } from '#src/domain/catalogue/quick-keys.ts'
import { usePosCategories, usePosProducts } from '#src/domain/catalogue/use-catalogue.ts'
import type { AddProduct as AddById } from '#src/extensions/slots.ts'
import { Tabs } from '#src/ui/segmented.tsx'
import { ProductCatalog } from '../catalogue/product-catalog.tsx'
import { QuickKeysBar } from '../quick-keys/quick-keys-bar.tsx'
import { CartSummaryCard } from '../scan/cart-summary-card.tsx'
import { CategoryChips } from '../scan/category-chips.tsx'
import { useSearch } from '../scan/search-store.ts'
import type { AddProduct } from './add-product.ts'
import { SidePanel } from './side-panel.tsx'
import { tillStore, useTill } from './till-store.ts'
import { usePosLook } from './use-pos-look.ts'

interface SideColumnProps {
  addProduct: AddProduct
  addById: AddById
  sidePanelLabel: string | null
  canDefine: boolean
}

/** What can be sold, or what extensions show in its place. Neither a key nor a scan draws it again. */
export function SideColumn({ addProduct, addById, sidePanelLabel, canDefine }: SideColumnProps) {
  const { phone, narrow, short } = useViewport()
  const { layout } = usePosLook()
  // The stored tab is only a wish: without a label, or on a phone, the products are drawn even
  // while it says 'extensions'.
  const sideTab = useTill((till) => till.sideTab)
  // A layout that says nothing of quick keys counts as one without them.
  const hasQuickKeys = quickKeysEnabled(layout.quickKeys === true, useSetting(quickKeysEnabledKey))
  return (
    <>
      {!narrow && sidePanelLabel !== null && (
        <Tabs
          label="الأصناف"
          value={sideTab}
          onChange={(tab) => tillStore.setState({ sideTab: tab })}
          tabs={[
            { value: 'products', label: 'الأصناف' },
            { value: 'extensions', label: sidePanelLabel },
          ]}
          className="shrink-0"
        />
      )}
      {!phone && sidePanelLabel !== null && sideTab === 'extensions' ? (
        <SidePanel addById={addById} />
      ) : (
        <>
          <Products {...{ addProduct, layout, hasQuickKeys, canDefine }} />
          {!narrow && !short && <CartSummaryCard />}
        </>
      )}
    </>
  )
}

interface ProductsProps {
  addProduct: AddProduct
  layout: PosLayout
  hasQuickKeys: boolean
  canDefine: boolean
}

/**
 * Subscribes to the search term itself, so a typed key draws this part again and leaves SideColumn
 * alone.
 */
function Products({ addProduct, layout, hasQuickKeys, canDefine }: ProductsProps) {
  const navigate = useNavigate()
  // Without access the catalogue gets undefined in place of a handler, as it does for onQuickAdd
  // without canDefine.
  const canImport = useRouteAccess()('/products/import').allowed
  const { phone, narrow, short } = useViewport()
  const { density } = usePosLook()
  const term = useSearch((search) => search.term)
  const chosenId = useTill((till) => till.categoryId)
  // Until the categories have come, the chosen id stands as it is. After that it has to be among
  // them: with a and b in the list, 'b' is kept and 'c' becomes null, and an empty list makes any
  // choice null.
  const { data: categories } = usePosCategories()
  // It may have been deleted since.
  const categoryId = categories?.every(({ id }) => id !== chosenId) ? null : chosenId
  // Asks with the checked id, not with the stored one. isPlaceholderData tells the catalogue that
  // the list still answers an earlier question.
  const { data: products, isLoading, isPlaceholderData, error, refetch } = usePosProducts(term, categoryId)
  // True for a window that is low but wide; one that is both low and narrow is not dense.
  const dense = short && !narrow
  return (
    <>
      {hasQuickKeys && <QuickKeysBar layout={layout} density={density} touch={narrow} onAdd={addProduct} />}
      <CategoryChips
        categories={categories}
        selectedId={categoryId}
        onSelect={(id) => tillStore.setState({ categoryId: id })}
        dense={dense}
        touch={narrow}
      />
      <ProductCatalog
        products={products}
        loading={isLoading}
        error={error}
        onRetry={() => void refetch()}
        search={term}
        isOfBefore={isPlaceholderData}
        density={density}
        dense={dense}
        mobileCards={phone}
        layout={layout}
        addProduct={addProduct}
        onQuickAdd={
          canDefine ? () => tillStore.setState({ quickProduct: { barcode: '', name: '' } }) : undefined
        }
        onImportProducts={canImport ? () => void navigate('/products/import') : undefined}
      />
    </>
  )
}
