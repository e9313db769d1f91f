/*
 * Draws the products that a search has found as cards, tiles or a list, and holds the one dialog
 * that a press may open over them. The products pass through a deferred value into `shownOf`,
 * which groups them into entries and looks for pictures, and from there into the memoised
 * `Entries`. A press goes to `usePress`, which sells the product or sets the dialog state kept
 * here. The search store's `entering` asks for the focus to move into the entries, which is done
 * only once the list on screen is that of the search it names.
 */
import { memo, useCallback, useDeferredValue, useLayoutEffect, useRef, useState } from 'react'
import type { PosLayout } from '#src/access/business-types.ts'
import type { PosDensity } from '#src/core/device-prefs.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { Button } from '#src/ui/button.tsx'
import { EmptyState, ErrorState, LoadingBlock } from '#src/ui/states.tsx'
import { searchStore, useSearch } from '../scan/search-store.ts'
import { CatalogCards } from './catalog-cards.tsx'
import { type CatalogEntry, groupVariantEntries, type VariantGroup } from './catalog-entries.ts'
import { CatalogList } from './catalog-list.tsx'
import { CatalogTiles } from './catalog-tiles.tsx'
import { CatalogueDialogs } from './catalogue-dialogs.tsx'
import { type AddProduct, type EntriesProps, useCatalogueLook } from './catalogue-look.ts'
import { pictureOf } from './product-face.ts'
import { type CatalogueDialog, usePress } from './use-press.ts'

export interface ProductCatalogProps {
  /** Absent while they are read. */
  products: PosProduct[] | undefined
  loading: boolean
  /**
   * Shown only while there are no products and nothing is loading: a list that is already there
   * stays in spite of it.
   */
  error: unknown
  onRetry: () => void
  search: string
  /** The products are still those of the search before. */
  isOfBefore?: boolean
  density: PosDensity
  /** For short screens. */
  dense?: boolean
  /** For phones. */
  mobileCards?: boolean
  layout?: PosLayout
  addProduct: AddProduct
  /**
   * Without it an empty catalogue offers no buttons, not even the one for the import.
   */
  onQuickAdd?: () => void
  onImportProducts?: () => void
}

/** The products that the till has found, to be sold by a press. Nothing here is drawn again when the cart changes. */
export function ProductCatalog(props: ProductCatalogProps) {
  const { loading, error, onRetry, density, layout, addProduct } = props
  const [dialog, setDialog] = useState<CatalogueDialog | null>(null)
  // Keys that are typed while a list is drawn come first.
  const products = useDeferredValue(props.products)
  const { entries, isPictured } = shownOf(products ?? noProducts)
  // The first list is that of all products: a shop without pictures shows more names in place of empty frames.
  const [hasPictures, setHasPictures] = useState(false)
  // Set while drawing, so React starts over before it draws the entries. It never goes back to
  // false: a later search that finds only products without pictures keeps the same look.
  if (isPictured && !hasPictures) setHasPictures(true)

  const isGrid = layout?.catalog === 'grid'
  const look = useCatalogueLook(density, hasPictures && (!isGrid || layout.imageTiles === true))
  const { press, pickVariant } = usePress(look, addProduct, setDialog)
  // Kept the same between renders, as is `openGroup`, since a new function would make the memoised
  // `Entries` draw again.
  const askQuantity = useCallback((product: PosProduct) => setDialog({ kind: 'quantity', product }), [])
  const openGroup = useCallback((group: VariantGroup) => setDialog({ kind: 'variants', group }), [])

  const entriesRef = useRef<HTMLDivElement>(null)
  // False while the deferred list is behind the newest one, and while the newest one still answers
  // the search before.
  const isDrawn = Boolean(products) && products === props.products && !props.isOfBefore
  const isEntered = useSearch(({ entering }) => entering === props.search) && isDrawn
  useLayoutEffect(() => {
    if (!isEntered) return
    // Taken back at once, so that one request moves the focus once. This turns `isEntered` false
    // and runs the effect again, which is why it has no cleanup: that would stop the frames still
    // being waited for.
    searchStore.setState({ entering: null })
    const { text } = searchStore.getState()
    const from = document.activeElement
    // A list that has just come draws its entries once it has been measured.
    const enter = (frames: number) => {
      const first = entriesRef.current?.querySelector<HTMLElement>('[data-entry]:not(:disabled)')
      // Gives up when the focus has moved or the search text has changed since the start, so that
      // nobody loses the field they are in.
      if (document.activeElement !== from || searchStore.getState().text !== text) return
      if (first) first.focus()
      else if (frames > 0) requestAnimationFrame(() => enter(frames - 1))
    }
    // That makes 31 tries, one per frame: about half a second at 60 frames a second.
    enter(30)
  }, [isEntered])

  if (!products) return error && !loading ? <ErrorState error={error} onRetry={onRetry} /> : <LoadingBlock />
  return (
    <div ref={entriesRef} className="contents">
      {entries.length === 0 ? (
        <NoProducts {...props} />
      ) : (
        <Entries
          entries={entries}
          look={look}
          onPress={press}
          onOptions={askQuantity}
          onOpenGroup={openGroup}
          form={props.mobileCards ? 'cards' : isGrid ? 'tiles' : 'list'}
          dense={props.dense === true}
        />
      )}
      {dialog && (
        <CatalogueDialogs
          dialog={dialog}
          look={look}
          layout={layout}
          addProduct={addProduct}
          onPickVariant={pickVariant}
          onClose={() => setDialog(null)}
        />
      )}
    </div>
  )
}

type Shown = { entries: CatalogEntry[]; isPictured: boolean }

const noProducts: readonly PosProduct[] = []
/**
 * Keyed by the array itself, so a list must not be changed in place once it has been shown. An
 * entry goes when its list is no longer used.
 */
const shown = new WeakMap<readonly PosProduct[], Shown>()

/** Worked out once for each list: all 20,000 products come back after every search, and somebody types meanwhile. */
function shownOf(products: readonly PosProduct[]): Shown {
  const known = shown.get(products)
  if (known) return known
  const made = {
    entries: groupVariantEntries(products),
    isPictured: products.some((product) => pictureOf(product) !== null),
  }
  shown.set(products, made)
  return made
}

type Form = { form: 'list' | 'tiles' | 'cards'; dense: boolean }

/**
 * Opening or closing a dialog draws the catalogue again, but not the entries as long as these
 * props stay the same.
 */
const Entries = memo(function Entries({ form, dense, ...rest }: EntriesProps & Form) {
  if (form === 'cards') return <CatalogCards {...rest} />
  if (form === 'tiles') return <CatalogTiles {...rest} />
  return <CatalogList {...rest} dense={dense} />
})

function NoProducts({ search, onQuickAdd, onImportProducts }: ProductCatalogProps) {
  // An empty list without a search means that the store has no products yet. After a search that
  // found nothing, only the title is shown.
  const isNewStore = search === '' && onQuickAdd
  return (
    <EmptyState
      icon="inventory_2"
      title="لا توجد منتجات"
      action={
        isNewStore && (
          <div className="flex flex-wrap justify-center gap-2">
            <Button variant="primary" icon="add" onClick={onQuickAdd}>
              إضافة أول صنف الآن
            </Button>
            {onImportProducts && (
              <Button icon="upload" onClick={onImportProducts}>
                استيراد Excel
              </Button>
            )}
          </div>
        )
      }
    />
  )
}
