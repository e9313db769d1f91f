/*
 * Draws the catalogue as large cards in one or two columns, one card for each entry. A single
 * product gets a card whose press depends on its stock and the shop's features, with a second
 * button for options while it can be sold; a group of variants gets a card that opens the group.
 * The cards are memoised, and only the small badge with the quantity in the cart listens to the
 * cart store. Names, prices and stock words come from shared helpers, so the cards themselves hold
 * no state.
 */
import { memo } from 'react'
import { formatQty } from '#src/core/numbers.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import { useCart } from '#src/domain/cart/cart-store.ts'
import { isBundleProduct } from '#src/domain/catalogue/bundles.ts'
import { ColorSwatch } from '#src/domain/catalogue/color-swatch.tsx'
import { ProductPicture } from '#src/domain/catalogue/product-picture.tsx'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, type BadgeProps } from '#src/ui/notice.tsx'
import type { CatalogueLook, EntriesProps, GroupProps, ProductProps } from './catalogue-look.ts'
import { EntryGrid } from './entry-grid.tsx'
import {
  catalogStockText,
  displayPrice,
  isLow,
  isMadeNow,
  isUnavailable,
  pressEffect,
} from './product-face.ts'

/**
 * In px. It is counted into the row height and also passed to the grid by itself, so both have to
 * use this one value.
 */
const gap = 8

/** Large cards for the thumb. */
export function CatalogCards({ entries, ...item }: EntriesProps) {
  // Two columns from 640 px of width. The scale applies to the card and not to the gap: 80 + 8 =
  // 88 px a row at scale 1, and 100 + 8 = 108 px at 1.25.
  const { w } = useViewport()
  return (
    <EntryGrid
      entries={entries}
      columns={w >= 640 ? 2 : 1}
      rowHeight={Math.round(80 * item.look.scale) + gap}
      gap={gap}
      fontSize={14 * item.look.scale}
    >
      {(entry) =>
        entry.kind === 'single' ? (
          <ProductCard key={entry.key} product={entry.product} {...item} />
        ) : (
          <VariantGroupCard key={entry.key} group={entry} {...item} />
        )
      }
    </EntryGrid>
  )
}

const frame = 'card relative flex min-w-0 overflow-hidden'
/**
 * `enabled:` keeps a disabled card from lighting up under the thumb, and `min-w-0` lets a long
 * name shrink instead of pushing the price out.
 */
const press =
  'flex min-w-0 flex-1 items-center gap-2.5 p-2 text-left -outline-offset-2 rtl:text-right enabled:active:bg-accent-light'
/** In place of the options button, so that the prices of all cards stand under one another. */
const besideNothing = 'pe-12'
const title = 'line-clamp-2 whitespace-normal font-bold leading-[1.3]'

/**
 * Skips a redraw while its props stay the same objects, so `look` and the handlers have to be
 * stable for the memo to help.
 */
const ProductCard = memo(function ProductCard(props: ProductProps) {
  const { product, look, onPress, onOptions } = props
  // Null disables the card. A product that is out can still be pressed when the effect is
  // `alternatives`, and the swap icon tells the cashier so.
  const effect = pressEffect(product, look.features)
  // Being out changes the whole card: it is dimmed, the plus sign gives way to a text, and the
  // options button goes.
  const out = isUnavailable(product)
  return (
    <div className={classNames(frame, out && 'bg-surface-variant/60')}>
      <button
        type="button"
        data-entry
        disabled={effect === null}
        onClick={() => onPress(product)}
        className={classNames(press, out && besideNothing)}
      >
        <span className={classNames('relative shrink-0', out && 'opacity-50')}>
          <ProductPicture product={product} className="size-[4em] rounded-lg" iconSize={22} />
          <InCart productId={product.id} />
        </span>
        <span className="flex min-w-0 flex-1 flex-col gap-0.5 self-stretch">
          <Name className={classNames(title, 'shrink-0')}>{product.name}</Name>
          <span className="mt-auto flex items-center gap-1.5">
            <StockChip product={product} />
            {product.barcode && (
              <span className="num min-w-0 truncate text-2xs text-hint">{product.barcode}</span>
            )}
          </span>
        </span>
        <span className="flex shrink-0 flex-col items-end justify-between self-stretch">
          <span className="num font-bold">{look.money.format(displayPrice(product, look.features))}</span>
          {out ? (
            <span className="flex items-center gap-1 text-hint text-xs">
              {effect === 'alternatives' && <Icon name="swap" size={16} className="text-accent-ink" />}
              <span>غير متوفر</span>
            </span>
          ) : (
            <AddSign />
          )}
        </span>
      </button>
      {!out && (
        <button
          type="button"
          title="الخيارات"
          aria-label="الخيارات"
          onClick={() => onOptions(product)}
          className="flex w-10 shrink-0 items-center justify-center border-border border-s text-secondary active:bg-accent-light"
        >
          <Icon name="more_vert" size={18} />
        </button>
      )}
    </div>
  )
})

const VariantGroupCard = memo(function VariantGroupCard(props: GroupProps) {
  const { group, look, onOpenGroup } = props
  const { variants } = group
  // Shown as a share of all variants: with 5 variants of which 2 are out, the card says 3/5.
  const left = variants.filter((variant) => !isUnavailable(variant)).length
  // The empty array makes `flatMap` drop variants without a colour, and the set drops repeats:
  // Red, Red, none, Blue give Red and Blue. No more than six swatches are drawn.
  const colors = [...new Set(variants.flatMap((variant) => variant.color || []))].slice(0, 6)
  return (
    <div className={frame}>
      <button
        type="button"
        data-entry
        onClick={() => onOpenGroup(group)}
        className={classNames(press, besideNothing)}
      >
        <span className="flex size-[4em] shrink-0 items-center justify-center rounded-lg bg-accent-light text-accent-ink">
          <Icon name="layers" size={24} />
        </span>
        <span className="flex min-w-0 flex-1 flex-col gap-0.5 self-stretch">
          <Name className={title}>{group.name}</Name>
          <span className="mt-auto flex items-center gap-1.5 text-secondary text-xs">
            <span>{`${left}/${variants.length} خيارات`}</span>
            {colors.map((color) => (
              <ColorSwatch key={color} color={color} />
            ))}
          </span>
        </span>
        <span className="flex shrink-0 flex-col items-end justify-between self-stretch">
          <span className="num font-bold">{look.money.format(lowestPrice(variants, look))}</span>
          <AddSign />
        </span>
      </button>
    </div>
  )
})

/**
 * Needs at least one variant, as `Math.min` of nothing is Infinity. `groupVariantEntries` keeps to
 * this, since it makes groups of two or more. Variants that are out count as well.
 */
const lowestPrice = (variants: readonly PosProduct[], { features }: CatalogueLook) =>
  Math.min(...variants.map((variant) => displayPrice(variant, features)))

const AddSign = () => (
  <span className="flex size-8 items-center justify-center rounded-full bg-primary text-on-primary">
    <Icon name="add" size={18} />
  </span>
)

/** Drawn by itself: a change of the cart leaves the card alone. */
function InCart({ productId }: { productId: string }) {
  // One product may stand on several lines, for example with different notes, so their quantities
  // are summed: 2 and 1 show as ×3. The selector answers a plain number, so changes to other
  // products do not redraw the badge.
  const quantity = useCart(({ items }) =>
    items.reduce((sum, line) => sum + (line.productId === productId ? line.quantity : 0), 0),
  )
  // Nothing in the cart means no badge at all, rather than ×0.
  if (quantity === 0) return null
  return (
    <span className="num absolute -end-1 -top-1 min-w-6 rounded-full bg-accent-ink px-1.5 text-center font-bold text-white text-xs">
      ×{formatQty(quantity)}
    </span>
  )
}

function StockChip({ product }: { product: PosProduct }) {
  const [tone, text] = stockChip(product)
  return <Badge tone={tone}>{text}</Badge>
}

/**
 * The order of the checks decides, as several may hold at once. Being out comes first, so a bundle
 * that cannot be sold is marked as out and not as a bundle.
 */
function stockChip(product: PosProduct): [BadgeProps['tone'], string] {
  if (isUnavailable(product)) return ['danger', 'نفدت الكمية']
  // Bundles, services and dishes made to order get a word in place of a number; only what is left
  // after them shows a stock figure.
  if (isBundleProduct(product)) return ['primary', 'طقم']
  if (product.is_service) return ['neutral', 'خدمة']
  if (isMadeNow(product)) return ['neutral', 'يُحضَّر']
  // Low stock changes the colour only; the figure is written the same way.
  return [isLow(product) ? 'warning' : 'neutral', `الرصيد: ${catalogStockText(product)}`]
}
