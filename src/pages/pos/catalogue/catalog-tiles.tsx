/*
 * Draws the catalogue as a virtualised grid of tiles, one per product or variant group. The row
 * height is worked out before anything is drawn, so the tiles have to fit the room that
 * `bandHeight` and the text reserve give them. Both kinds of tile are memoised buttons: they
 * redraw when their entry, the shared `look` or a handler becomes another object, so callers
 * should keep these stable. A product's press and right click come from `productButton`, while a
 * group's tile only opens the group.
 */
import { memo } from 'react'
import { ProductPicture } from '#src/domain/catalogue/product-picture.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import type { CatalogueLook, EntriesProps, GroupProps, ProductProps } from './catalogue-look.ts'
import { EntryGrid } from './entry-grid.tsx'
import { productButton } from './product-button.ts'
import {
  canOpenGroup,
  catalogStockText,
  displayPrice,
  groupPriceText,
  isGroupOut,
  isLow,
  isMadeNow,
  isUnavailable,
  outText,
  pictureOf,
  pressEffect,
} from './product-face.ts'

/**
 * In px and not scaled. It is part of `rowHeight`, and `EntryGrid` takes it off again when it
 * sizes the tiles.
 */
const gap = 4

/** Tiles side by side, with a picture where the business type asks for one. */
export function CatalogTiles({ entries, ...item }: EntriesProps) {
  const { scale } = item.look
  // Height kept for the text; only the first part grows with the scale. At scale 1 it is 54 + 14 =
  // 68, so a row with pictures is 64 + 68 + 4 = 136 px and its tiles are 132. Without pictures the
  // minimum of 72 wins over 68, and the row is 76.
  const words = Math.round(54 * scale) + 14
  return (
    <EntryGrid
      entries={entries}
      columns={{ atLeast: Math.round(104 * scale) }}
      rowHeight={Math.max(72, (item.look.pictures ? bandHeight(item.look) : 0) + words) + gap}
      gap={gap}
      fontSize={12 * scale}
    >
      {(entry) =>
        entry.kind === 'single' ? (
          <ProductTile key={entry.key} product={entry.product} {...item} />
        ) : (
          <VariantGroupTile key={entry.key} group={entry} {...item} />
        )
      }
    </EntryGrid>
  )
}

/**
 * The row height and both tiles take the band from here, so that they agree; a change in one place
 * alone would squeeze the text or leave a hole. Scale 1.25 gives 80 px.
 */
const bandHeight = ({ scale }: CatalogueLook) => Math.round(64 * scale)

const tile =
  'flex min-w-0 flex-col overflow-hidden rounded-lg border border-border bg-surface text-left shadow-xs rtl:text-right enabled:hover:border-accent-ink enabled:active:bg-accent-light disabled:bg-surface-variant/60 disabled:text-hint disabled:shadow-none'
/**
 * Takes the height left under the band and pushes name and price apart, so that prices line up
 * along a row.
 */
const words = 'flex w-full min-w-0 flex-1 flex-col justify-between px-2 py-1.5'
/**
 * Two lines at most: the row height is fixed, and a longer name would push the price out of the
 * tile.
 */
const title = 'line-clamp-2 whitespace-normal font-semibold leading-[1.33]'
const foot = 'flex w-full items-baseline justify-between gap-1 leading-[1.33]'

const ProductTile = memo(function ProductTile(props: ProductProps) {
  const { product, look } = props
  // Kept apart from `out`: the effect decides on the swap icon and, inside `productButton`, on
  // whether the tile can be pressed, while `out` fades the picture and turns the stock text red.
  const effect = pressEffect(product, look.features)
  const out = isUnavailable(product)
  return (
    <button {...productButton(props)} className={tile}>
      {look.pictures && (
        <span
          className={classNames('block w-full shrink-0', out && 'opacity-50')}
          style={{ height: bandHeight(look) }}
        >
          <ProductPicture product={product} className="size-full" iconSize={22} />
        </span>
      )}
      <span className={words}>
        <Name className={title}>{product.name}</Name>
        <span className={foot}>
          <span className="num font-bold">{look.money.format(displayPrice(product, look.features))}</span>
          {(out || !isMadeNow(product)) && (
            <span
              className={classNames(
                'num shrink-0 text-[0.85em]',
                out || isLow(product) ? 'font-bold text-danger' : 'text-secondary',
              )}
            >
              {catalogStockText(product)}
              {effect === 'alternatives' && <Icon name="swap" size={12} className="ms-1 text-accent-ink" />}
            </span>
          )}
        </span>
      </span>
    </button>
  )
})

const VariantGroupTile = memo(function VariantGroupTile(props: GroupProps) {
  const { group, look, onOpenGroup } = props
  const { variants } = group
  // The first variant that has a picture lends it to the whole group. When none has one, the
  // layers icon fills the band and is left out beside the name, so it shows exactly once either
  // way.
  const pictured = look.pictures && variants.find((variant) => pictureOf(variant) !== null)
  // Only colours and words the tile; whether it can be pressed is asked separately of
  // `canOpenGroup`.
  const out = isGroupOut(variants)
  return (
    <button
      type="button"
      data-entry
      tabIndex={-1}
      disabled={!canOpenGroup(variants, look.features)}
      onClick={() => onOpenGroup(group)}
      className={tile}
    >
      {look.pictures && (
        <span className="relative block w-full shrink-0" style={{ height: bandHeight(look) }}>
          {pictured ? (
            <ProductPicture product={pictured} className="size-full" />
          ) : (
            <span className="flex size-full items-center justify-center bg-accent-light/60 text-accent-ink">
              <Icon name="layers" size={22} />
            </span>
          )}
        </span>
      )}
      <span className={words}>
        <span className="flex flex-col items-start leading-[1.33]">
          <span className="flex max-w-full items-center gap-1">
            {(!look.pictures || pictured) && <Icon name="layers" size={14} className="text-accent-ink" />}
            <Name className="font-semibold">{group.name}</Name>
          </span>
          <span className={classNames('text-[0.85em]', out ? 'font-bold text-danger' : 'text-secondary')}>
            {out ? outText() : `${variants.length} تنويعة`}
          </span>
        </span>
        <span className="truncate font-bold leading-[1.33]">
          {groupPriceText(variants, look.features, (price) => look.money.format(price))}
        </span>
      </span>
    </button>
  )
})
