/*
 * Shows the cart as a table that draws just a window of its lines, with two empty rows standing in
 * for the height of the lines above and below. CartTable gets the window from useLinesInView and
 * hands each line to a memoized CartLineRow. Head and rows are separate grids that line up because
 * they read the same --cart-columns variable, set once on the table. A press on a row toggles it
 * through the shared actions; the selected id comes back as a prop and opens the toolbar inside
 * that row.
 */
import { type CSSProperties, memo } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import type { PosDensity } from '#src/core/device-prefs.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQty } from '#src/core/numbers.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { lineDiscount, lineNet } from '#src/domain/cart/totals.ts'
import { classNames } from '#src/ui/class-names.ts'
import { InOrder, Name } from '#src/ui/name.tsx'
import { rowPress } from '#src/ui/row-press.ts'
import { LineSummaryText } from './line-summary-text.tsx'
import { LineToolbar } from './line-toolbar.tsx'
import type { LineActions } from './use-line-actions.ts'
import { useLinesInView } from './use-lines-in-view.ts'

export interface CartListProps {
  items: readonly CartLine[]
  selectedId: string | undefined
  /** The line that was scanned or changed last. */
  lastId: string | null
  actions: LineActions
}

interface CartTableProps extends CartListProps {
  density: PosDensity
  dense: boolean
  /** The panel has little room. */
  narrow: boolean
  /** The screen is used with fingers. */
  touch: boolean
}

/** #, name, quantity, unit, price, discount, total: widths in px. */
const columns = '26px minmax(0,1fr) 56px 52px 74px 64px 84px'
/**
 * The fixed columns take 296 px here against 356 px above. In a panel of 399 px that leaves about
 * 103 px for the name, where the wide set would leave 43. Both lists need seven widths in the
 * order of head and of the cells in CartLineRow.
 */
const narrowColumns = '22px minmax(0,1fr) 46px 42px 62px 52px 72px'

/**
 * The order is that of the columns; place 1, the name, is the one aligned to the start. The titles
 * also serve as React keys, so no two may be the same.
 */
const head = ['#', 'اسم الصنف', 'الكمية', 'الوحدة', 'السعر', 'الخصم', 'الإجمالي']

export function CartTable({
  items,
  selectedId,
  lastId,
  actions,
  density,
  dense,
  narrow,
  touch,
}: CartTableProps) {
  const money = useMoney()
  // The third argument is the least height of a row, and dense overrides the chosen density here
  // just as it does in CartLineRow. What comes back is the slice to draw, the index of its first
  // line, the key its rows count from, and the heights of the two fillers. Keys go by place in the
  // window, not by line id, so a row's element may go on to show another line.
  const { scrollerRef, lines, first, firstKey, before, after } = useLinesInView(
    items,
    lastId,
    dense ? lineHeights.compact : lineHeights[density],
  )
  // One drawn row is in the tab order. If the last changed line lies outside the window, the
  // lowest drawn row takes its place; otherwise the Tab key would find no row at all.
  const entry = lines.find(({ lineId }) => lineId === lastId) ?? lines.at(-1)
  // Strict containment keeps the rows from giving this box a size, so its height has to come from
  // the flex layout. Scroll anchoring is off because the browser would shift the position by
  // itself when the fillers change height. The scroll padding keeps a row that is scrolled into
  // view from ending up under the sticky head.
  return (
    <div
      ref={scrollerRef}
      className="min-h-0 flex-1 scroll-pt-7 overflow-y-auto overscroll-contain [contain:strict] [overflow-anchor:none]"
    >
      <table
        aria-label="السلة"
        aria-rowcount={items.length + 1}
        className="block"
        style={{ '--cart-columns': narrow ? narrowColumns : columns } as CSSProperties}
      >
        <thead className="sticky top-0 z-1 block">
          <tr className="grid grid-cols-(--cart-columns) bg-surface-variant shadow-[inset_0_-1px_0_var(--color-border)]">
            {head.map((title, place) => (
              <th
                key={title}
                scope="col"
                className={classNames(
                  'truncate py-1 font-bold text-secondary',
                  narrow ? 'px-0.5 text-2xs' : 'px-1 text-xs',
                  place === 1 ? 'text-start' : 'text-center',
                )}
              >
                {title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody className="block">
          {before > 0 && <tr aria-hidden className="block" style={{ height: before }} />}
          {lines.map((line, place) => (
            <CartLineRow
              // biome-ignore lint/suspicious/noArrayIndexKey: after a leap the rows show other lines
              key={firstKey + place}
              line={line}
              position={first + place + 1}
              selected={line.lineId === selectedId}
              last={line.lineId === lastId}
              entry={line === entry}
              money={money}
              actions={actions}
              density={density}
              dense={dense}
              narrow={narrow}
              touch={touch}
            />
          ))}
          {after > 0 && <tr aria-hidden className="block" style={{ height: after }} />}
        </tbody>
      </table>
    </div>
  )
}

interface CartLineRowProps
  extends Pick<CartTableProps, 'actions' | 'density' | 'dense' | 'narrow' | 'touch'> {
  line: CartLine
  /**
   * Counted from 1 over the whole cart, not over the window: with first = 20 the top drawn row is
   * 21.
   */
  position: number
  selected: boolean
  last: boolean
  /** The line that the Tab key reaches; the arrows go on from there. */
  entry: boolean
  money: MoneyFormatter
}

/** At least, in px, with the line below. */
const lineHeights: Record<PosDensity, number> = { compact: 33, comfortable: 39, large: 49 }
/**
 * Must change together with lineHeights, which is the same least height plus 1 px of border: at 16
 * px to the rem, 2rem is 32 + 1 = 33, 2.375rem is 38 + 1 = 39 and 3rem is 48 + 1 = 49. A long name
 * or an open toolbar can make a row taller.
 */
const rowHeights: Record<PosDensity, string> = {
  compact: 'auto-rows-[minmax(2rem,auto)] text-xs',
  comfortable: 'auto-rows-[minmax(2.375rem,auto)] text-sm',
  large: 'auto-rows-[minmax(3rem,auto)] text-lg',
}

/** Drawn again only when its own line changes. */
export const CartLineRow = memo(function CartLineRow({
  line,
  position,
  selected,
  last,
  entry,
  money,
  actions,
  density,
  dense,
  narrow,
  touch,
}: CartLineRowProps) {
  const discount = lineDiscount(line)
  // The memo compares props by identity, so a function or object made anew for each row in
  // CartTable would redraw them all. tabIndex stands after the spread so that it wins over one
  // from rowPress. The toolbar's cell spans all columns and so falls into a second grid row below
  // the figures.
  return (
    <tr
      {...rowPress(() => actions.toggle(line.lineId))}
      tabIndex={entry ? 0 : -1}
      aria-selected={selected}
      data-line={line.lineId}
      className={classNames(
        'grid cursor-pointer grid-cols-(--cart-columns) items-center border-border/70 border-b outline-offset-[-2px] [contain:content]',
        dense ? 'auto-rows-[minmax(2rem,auto)] text-sm' : rowHeights[density],
        selected ? 'bg-accent-light/60' : 'hover:bg-surface-variant/60',
        last && 'shadow-[inset_-3px_0_0_var(--color-accent)] ltr:shadow-[inset_3px_0_0_var(--color-accent)]',
      )}
    >
      <td className="num text-center text-secondary text-xs">{position}</td>
      <td className="min-w-0 px-1 py-0.5">
        <span className={classNames(narrow ? 'line-clamp-2 text-xs leading-4' : 'flex', last && 'font-bold')}>
          {narrow ? <InOrder>{line.productName}</InOrder> : <Name joined>{line.productName}</Name>}
        </span>
        <LineSummaryText line={line} className="text-2xs text-secondary" />
      </td>
      <td className="num text-center font-extrabold text-primary-ink">{formatQty(line.quantity)}</td>
      {/* What clips its text slows down every frame, and a long cart has a hundred of these cells. */}
      <td className="min-w-0 break-words px-0.5 text-center text-secondary text-xs">
        {line.unitName ?? '—'}
      </td>
      <td className="num text-center">{money.number(line.unitPrice)}</td>
      <td className={classNames('num text-center', discount > 0 ? 'font-bold text-danger' : 'text-hint')}>
        {discount > 0 ? money.number(discount) : '—'}
      </td>
      <td className="num px-1 text-center font-extrabold">{money.number(lineNet(line))}</td>
      {selected && (
        <td className="col-span-full px-1.5 pb-1.5">
          <LineToolbar line={line} actions={actions} touch={touch} compact={narrow || touch} />
        </td>
      )}
    </tr>
  )
})
