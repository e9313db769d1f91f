/*
 * Draws the catalogue as a one-column table of name, stock and price under a sticky head. Products
 * and groups of variants have rows of their own, memoised and without state, and take their texts
 * and their stock and price rules from shared helpers. Head and rows share the same width classes
 * and keep the same strip free at the end, which is what keeps the columns in line. That strip
 * holds the options button, the swap icon or nothing.
 */
import { memo } from 'react'
import { withEnglish } from '#src/core/language/language.ts'
import { isBundleProduct } from '#src/domain/catalogue/bundles.ts'
import { ProductPicture } from '#src/domain/catalogue/product-picture.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import type { EntriesProps, GroupProps, ProductProps } from './catalogue-look.ts'
import { EntryGrid } from './entry-grid.tsx'
import { productButton } from './product-button.ts'
import {
  canOpenGroup,
  catalogStockText,
  displayPrice,
  groupPriceText,
  groupStockText,
  isGroupOut,
  isLow,
  isUnavailable,
  pressEffect,
} from './product-face.ts'

/** Rows of name, stock and price. */
export function CatalogList({ entries, dense, ...item }: EntriesProps & { dense: boolean }) {
  const { scale } = item.look
  // At scale 1 a row is 32 + 16 = 48 px, or 32 + 8 = 40 px when dense; at 1.25 that makes 60 and
  // 50. Rounded to whole pixels.
  const rowHeight = Math.round((32 + (dense ? 8 : 16)) * scale)
  return (
    <EntryGrid
      entries={entries}
      columns={1}
      rowHeight={rowHeight}
      fontSize={12 * scale}
      className="card"
      head={
        <div className="sticky top-0 z-1 flex gap-2 bg-surface-variant ps-2.5 pe-9 font-bold text-2xs text-secondary leading-7">
          <span className="flex-1">الصنف</span>
          <span className={stockWidth}>{withEnglish('الرصيد', 'Stock')}</span>
          <span className={priceWidth}>السعر</span>
        </div>
      }
    >
      {(entry) =>
        entry.kind === 'single' ? (
          <ProductListRow key={entry.key} product={entry.product} {...item} />
        ) : (
          <VariantGroupRow key={entry.key} group={entry} {...item} />
        )
      }
    </EntryGrid>
  )
}

/**
 * Used by the head and by both kinds of row, so a change here moves the whole column at once.
 */
const stockWidth = 'w-11 shrink-0 text-center'
/** Right in both languages, so that the decimals stand under one another. */
const priceWidth = 'w-15 shrink-0 text-right'

const row = 'relative flex items-stretch border-border/70 border-b'
/**
 * Has no padding at the end, because in a product row the options button or the swap icon follows
 * there. Group rows have neither and add `pe-9` themselves.
 */
const button =
  'flex min-w-0 flex-1 items-center gap-2 ps-2.5 text-left -outline-offset-2 rtl:text-right enabled:hover:bg-accent-light/40 enabled:active:bg-accent-light disabled:text-hint'

/**
 * The main button gets its attributes and its press from `productButton`, which is handed all the
 * props; only the options button is wired up here.
 */
const ProductListRow = memo(function ProductListRow(props: ProductProps) {
  const { product, look, onOptions } = props
  // Used here only for the swap icon, which marks a product that is out but leads to alternatives.
  const effect = pressEffect(product, look.features)
  // A row that is out loses its options button, and an empty or swap-marked span of the same width
  // takes its place inside the main button. Its negative margin takes back the button's gap, so
  // the price does not shift.
  const out = isUnavailable(product)
  return (
    <div className={row}>
      <button {...productButton(props)} className={button}>
        {look.pictures && <ProductPicture product={product} className="size-[2.5em] rounded-md" />}
        <span className="-mb-[0.16em] flex max-h-[2.83em] min-w-0 flex-1 flex-col overflow-hidden pb-[0.16em] leading-[1.33]">
          {/* The end of a name often tells two products apart: the barcode gives way to it. */}
          <span className="flex shrink-0 items-start gap-1">
            <Name className={classNames(twoLines, 'font-semibold')}>{product.name}</Name>
            {isBundleProduct(product) && (
              <span role="img" aria-label="طقم" title="طقم" className="shrink-0 text-accent-ink">
                <Icon name="layers" size={13} />
              </span>
            )}
            {product.units_json.length > 0 && (
              <Icon name="inventory_2" size={13} className="shrink-0 text-accent-ink" />
            )}
          </span>
          {product.barcode && (
            <span className="num shrink-0 self-start text-[0.85em] text-hint leading-[1.56]">
              {product.barcode}
            </span>
          )}
        </span>
        <span
          className={classNames(
            stockWidth,
            'num',
            out || isLow(product) ? 'font-bold text-danger' : 'text-secondary',
          )}
        >
          {catalogStockText(product)}
        </span>
        <span className={classNames(priceWidth, 'num font-bold')}>
          {look.money.number(displayPrice(product, look.features))}
        </span>
        {out && (
          <span className="-ms-2 flex w-9 shrink-0 justify-center text-accent-ink">
            {effect === 'alternatives' && <Icon name="swap" size={16} />}
          </span>
        )}
      </button>
      {!out && (
        <button
          type="button"
          tabIndex={-1}
          title="كمية مخصصة وتثبيت"
          aria-label="خيارات وكمية مخصصة"
          onClick={() => onOptions(product)}
          className="flex w-9 shrink-0 items-center justify-center font-black text-base text-secondary hover:bg-surface-variant hover:text-primary active:bg-accent-light"
        >
          ⋮
        </button>
      )}
    </div>
  )
})

/**
 * Disabled when `canOpenGroup` says no, so a group row may be shown without being open to a press.
 * It is also kept out of the Tab order, as the options buttons are.
 */
const VariantGroupRow = memo(function VariantGroupRow(props: GroupProps) {
  const { group, look, onOpenGroup } = props
  const { variants } = group
  // Stock and price stand for all variants together. The price helper is handed the number format,
  // so it writes figures the way the product rows do, without a currency format of its own.
  return (
    <div className={row}>
      <button
        type="button"
        data-entry
        tabIndex={-1}
        disabled={!canOpenGroup(variants, look.features)}
        onClick={() => onOpenGroup(group)}
        className={classNames(button, 'pe-9')}
      >
        <span
          className={classNames(
            'flex shrink-0 items-center justify-center rounded-md bg-accent-light text-accent-ink',
            look.pictures ? 'size-[2.5em]' : 'size-[2em]',
          )}
        >
          <Icon name="layers" size={16} />
        </span>
        <span className="flex min-w-0 flex-1 flex-col items-start leading-[1.33]">
          <Name className="font-semibold">{group.name}</Name>
          <span className="text-[0.85em] text-secondary">{`${variants.length} تنويعة`}</span>
        </span>
        <span
          className={classNames(
            stockWidth,
            isGroupOut(variants) ? 'font-bold text-danger' : 'text-secondary',
          )}
        >
          {groupStockText(variants, look.business)}
        </span>
        <span className={classNames(priceWidth, 'font-bold')}>
          {groupPriceText(variants, look.features, (price) => look.money.number(price))}
        </span>
      </button>
    </div>
  )
})

/**
 * Two lines of a name at 1.33 em take 2.66 em, and the text column holds 2.83 less 0.16 em of
 * padding, so a two-line name pushes the barcode out of sight. A one-line name leaves 1.34 em,
 * enough for the barcode's 0.85 × 1.56 = 1.33 em. Changing one of these figures means checking the
 * others.
 */
const twoLines = 'line-clamp-2 whitespace-normal'
