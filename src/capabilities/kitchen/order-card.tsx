/*
 * Draws one order as a card: a header with its age, the dishes by course, and buttons that move
 * them on. The age in minutes is turned into a tone, which sets the frame, the header band and the
 * icon. The card keeps no state and sends nothing itself: a dish's own button and the footer's
 * buttons all end in `onMark`, and the caller does the work. The age moves on only when the caller
 * passes a later `now`.
 */
import { formatQty } from '#src/core/numbers.ts'
import { readModifierChoices } from '#src/domain/catalogue/modifiers.ts'
import { byCourse, type DineOrderItem, orderTypes, shownTable } from '#src/domain/orders/records.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { InOrder, Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import type { QueuedOrder } from './kitchen-queue.ts'
import {
  type KitchenThresholds,
  type KitchenTone,
  kitchenAgeText,
  kitchenTone,
  minutesSince,
  queueAge,
} from './thresholds.ts'

interface KitchenOrderCardProps {
  order: QueuedOrder
  /**
   * Clock reading in milliseconds. It is handed in rather than read here, so that all cards of one
   * render are aged by the same instant.
   */
  now: number
  thresholds: KitchenThresholds
  /** Has come since the cook last touched the screen. */
  isNew: boolean
  /**
   * Disables the buttons that mark dishes; printing stays possible.
   */
  busy: boolean
  /**
   * Takes a list in either case: one dish from its own row, or all dishes of one status from the
   * footer.
   */
  onMark: (items: readonly DineOrderItem[], status: 'preparing' | 'ready') => void
  onPrint: () => void
}

// Each band differs in words, icon and weight, not by colour alone: it is read from three metres away.
const bands: Record<KitchenTone | 'new', string> = {
  new: 'bg-primary text-white',
  normal: 'bg-surface-variant text-ink',
  warn: 'bg-warning-light text-warning-ink',
  late: 'bg-danger text-white',
}
/**
 * Has no entry for 'new': an order that has just come keeps the frame of its age and stands out by
 * its header alone.
 */
const frames: Record<KitchenTone, string> = {
  normal: 'border-border',
  warn: 'border-warning border-dashed',
  late: 'border-danger',
}

/** One order as the kitchen has it to do. Its buttons act on the dishes that it shows. */
export function KitchenOrderCard(props: KitchenOrderCardProps) {
  const { order, now, thresholds, isNew, busy, onMark, onPrint } = props
  // Counted once, and used for both the tone and the age text, so the two cannot disagree.
  const minutes = minutesSince(queueAge(order), now)
  // Age outranks newness. The 'new' band is used only while the tone is 'normal'; an order that is
  // both new and late gets the red band, but still carries the word for new.
  const tone = kitchenTone(minutes, thresholds)
  // Split by status so that each footer button sends only the dishes that its step applies to.
  // With two dishes pending and one being prepared, the start button sends two and the ready
  // button one. The start button disappears when nothing waits, while the ready button stays and
  // is merely disabled when nothing cooks.
  const waiting = order.order_items.filter((item) => item.status === 'pending')
  const cooking = order.order_items.filter((item) => item.status === 'preparing')
  // Pairs of a course and its dishes. Headings appear only if there is more than one pair, since a
  // single course needs no telling apart.
  const courses = byCourse(order.order_items)
  // Either sign is enough: an order may be tied to a sale before its status is 'closed'.
  const isPaid = order.status === 'closed' || order.sale_id !== null
  return (
    <article
      className={classNames('flex flex-col overflow-hidden rounded-xl border-4 bg-surface', frames[tone])}
      data-tone={tone}
    >
      <header
        className={classNames(
          'flex items-center gap-2 px-3 py-2',
          bands[isNew && tone === 'normal' ? 'new' : tone],
        )}
      >
        {tone !== 'normal' && (
          <Icon name={tone === 'late' ? 'alarm' : 'clock'} size={28} className="shrink-0" />
        )}
        <span className="flex min-w-0 flex-1 flex-col leading-tight">
          <span className="flex min-w-0 items-baseline gap-2">
            {order.dining_tables ? (
              <Name className="font-black text-2xl 2xl:text-3xl">{shownTable(order.dining_tables.name)}</Name>
            ) : (
              <span className="font-black text-2xl 2xl:text-3xl">{orderTypes.label(order.order_type)}</span>
            )}
            <span className="num truncate font-bold text-sm opacity-90">{order.order_number}</span>
          </span>
          <span className="font-bold text-base">
            {tone === 'late' && <span>متأخّر ·</span>} <span>{kitchenAgeText(minutes)}</span>
          </span>
        </span>
        {isNew && <span className="rounded-md bg-surface px-2 py-0.5 font-black text-primary">جديد</span>}
        {isPaid && <Badge tone="success">مدفوع</Badge>}
        <IconButton
          icon="print"
          title="تذكرة المطبخ"
          aria-label="طباعة تذكرة المطبخ"
          onClick={onPrint}
          className="size-10 text-current! hover:bg-black/10"
        />
      </header>
      <div className="flex flex-1 flex-col gap-1 p-2">
        {courses.map(([course, items]) => (
          <section key={course}>
            {courses.length > 1 && (
              <h3 className="px-1 font-bold text-secondary text-sm">{`المرحلة ${course}`}</h3>
            )}
            <ul className="divide-y divide-border">
              {items.map((item) => (
                <Dish key={item.id} item={item} busy={busy} onMark={(status) => onMark([item], status)} />
              ))}
            </ul>
          </section>
        ))}
        {order.notes && (
          <p className="whitespace-pre-line rounded-lg bg-warning-light px-3 py-1.5 font-bold text-base text-warning-ink">
            <InOrder>{order.notes}</InOrder>
          </p>
        )}
      </div>
      <footer className="flex gap-2 border-border border-t p-2 *:min-h-12 *:flex-1">
        {waiting.length > 0 && (
          <Button icon="play" disabled={busy} onClick={() => onMark(waiting, 'preparing')}>
            بدء التحضير
          </Button>
        )}
        <Button
          variant="primary"
          icon="check"
          disabled={busy || cooking.length === 0}
          onClick={() => onMark(cooking, 'ready')}
        >
          جاهز
        </Button>
      </footer>
    </article>
  )
}

interface DishProps {
  item: DineOrderItem
  busy: boolean
  /**
   * Gets the status alone; the card adds the dish to which it applies.
   */
  onMark: (status: 'preparing' | 'ready') => void
}

/**
 * One dish with a single button for its next step: 'ready' if it is being prepared, otherwise
 * 'preparing'. The same test sets a dish in preparation in heavier type.
 */
function Dish({ item, busy, onMark }: DishProps) {
  const isCooking = item.status === 'preparing'
  // A choice that raises the price is marked with a plus: a `price_delta` of 5 turns 'جبن' into
  // '+جبن', while zero or less leaves the bare name. The amount itself is not shown.
  const options = readModifierChoices(item.meta).map(
    ({ name, price_delta: delta }) => `${delta > 0 ? '+' : ''}${name}`,
  )
  return (
    <li className="flex items-center gap-2 px-1 py-1.5">
      <b className="num min-w-10 font-black text-2xl 2xl:text-3xl">×{formatQty(item.quantity)}</b>
      {/* Whole, however long: nobody in the kitchen can point at what is cut. */}
      <span className="flex min-w-0 flex-1 flex-col whitespace-pre-line break-words">
        <span
          className={classNames(
            'text-xl leading-tight 2xl:text-2xl',
            isCooking ? 'font-extrabold' : 'text-secondary',
          )}
        >
          <InOrder>{item.product_name}</InOrder>
        </span>
        {options.length > 0 && (
          <span className="font-semibold text-base">
            <InOrder>{options.join('، ')}</InOrder>
          </span>
        )}
        {item.notes && (
          <span className="font-bold text-base text-danger">
            <InOrder>{item.notes}</InOrder>
          </span>
        )}
      </span>
      <Button disabled={busy} onClick={() => onMark(isCooking ? 'ready' : 'preparing')} className="min-h-11">
        {isCooking ? 'جاهز' : 'بدء'}
      </Button>
    </li>
  )
}
