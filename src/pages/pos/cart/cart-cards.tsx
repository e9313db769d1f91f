/*
 * Draws the cart as a scrolling list of cards, each with its price, badges, quantity stepper and
 * buttons. The list renders just the lines that useLinesInView returns and pads the space around
 * them. Cards hold no state: every press goes to the shared actions with the line's id or the
 * line, and the change comes back as new props.
 */
import { memo } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQty } from '#src/core/numbers.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { lineDiscount, lineNet } from '#src/domain/cart/totals.ts'
import { IconButton } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { Stepper } from '#src/ui/stepper.tsx'
import type { CartListProps } from './cart-table.tsx'
import { LineSummaryText } from './line-summary-text.tsx'
import { LineToolbar } from './line-toolbar.tsx'
import type { LineActions } from './use-line-actions.ts'
import { useLinesInView } from './use-lines-in-view.ts'

/** The cart on a phone. */
export function CartCards({ items, selectedId, lastId, actions }: CartListProps) {
  // Read once here and passed down, so the cards need not subscribe to the store one by one.
  const money = useMoney()
  // The paddings before and after take the place of lines that are not rendered, which keeps the
  // scroll height steady. The ref must sit on the scrolling element, not on the list inside it.
  const { scrollerRef, lines, before, after } = useLinesInView(items, lastId, 72)
  return (
    <div ref={scrollerRef} className="min-h-0 flex-1 overflow-y-auto overscroll-contain">
      <ul aria-label="السلة" style={{ paddingTop: before, paddingBottom: after }}>
        {lines.map((line) => (
          <CartLineCard
            key={line.lineId}
            line={line}
            selected={line.lineId === selectedId}
            last={line.lineId === lastId}
            money={money}
            actions={actions}
          />
        ))}
      </ul>
    </div>
  )
}

/**
 * Selection arrives as a boolean and not as the selected id. When the selection moves from one
 * line to another, this prop changes for those two cards and for no others.
 */
interface CartLineCardProps {
  line: CartLine
  selected: boolean
  last: boolean
  money: MoneyFormatter
  actions: LineActions
}

/**
 * The memo compares props by identity, so a card is skipped while its line, money and actions are
 * the same objects. An actions object rebuilt on each render would undo that.
 */
export const CartLineCard = memo(function CartLineCard(props: CartLineCardProps) {
  const { line, selected, last, money, actions } = props
  const { lineId, unitName, freeQty } = line
  // Worked out once, because it decides whether the badge appears and is also the amount in it.
  const discount = lineDiscount(line)
  // The stepper's new value is read for its direction alone: from 2 to 3 sends a step of 1, and a
  // lower value sends -1. Typing an exact quantity goes through the question that a press on the
  // value opens. On the last line the start padding shrinks from 10 to 7 pixels at Tailwind's
  // default scale, which makes room for the 3 pixel border and keeps the text aligned with the
  // other cards.
  return (
    <li
      data-line={lineId}
      className={classNames(
        'border-border border-b px-2.5 py-1',
        selected && 'bg-accent-light/50',
        last && 'border-s-3 border-s-accent ps-1.75',
      )}
    >
      <div className="flex items-baseline gap-1.5">
        <Name joined className="name-lines min-w-0 font-bold text-sm">
          {line.productName}
        </Name>
        {unitName && <Badge className="shrink-0">{unitName}</Badge>}
        <span className="ms-auto ps-2 font-extrabold text-base text-primary-ink">
          <span className="num">{money.format(lineNet(line))}</span>
        </span>
      </div>
      <div className="flex flex-wrap items-center gap-1 empty:hidden">
        {discount > 0 && <Badge tone="danger">خصم: -{money.format(discount)}</Badge>}
        {freeQty > 0 && <Badge tone="success">مجاني: {formatQty(freeQty)}</Badge>}
        <LineSummaryText line={line} className="min-w-0 text-2xs text-secondary" />
      </div>
      <div className="flex items-center gap-1">
        <span className="flex-1 text-secondary text-xs">
          <span className="num">
            {money.number(line.unitPrice)} × {formatQty(line.quantity)}
          </span>
        </span>
        <Stepper
          label="الكمية"
          value={line.quantity}
          onChange={(quantity) => actions.step(lineId, quantity > line.quantity ? 1 : -1)}
          onPressValue={() => actions.ask('qty', line)}
        />
        <IconButton
          icon="edit"
          title="السعر / الخصم / الخيارات"
          aria-label="تعديل السطر"
          aria-expanded={selected}
          tone="primary"
          onClick={() => actions.toggle(lineId)}
          className="size-10"
        />
        <IconButton
          icon="delete"
          title="حذف البند"
          aria-label="حذف"
          tone="danger"
          onClick={() => actions.remove(lineId)}
          className="size-10"
        />
      </div>
      {selected && (
        <div className="py-1.5">
          <LineToolbar line={line} actions={actions} touch card compact />
        </div>
      )}
    </li>
  )
})
