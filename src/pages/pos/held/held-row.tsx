/*
 * Draws one parked sale in two layouts: a numbered row and a card for narrow screens. Both take
 * the same props and keep no state of their own; the caller supplies the sum and the time and
 * learns of clicks through the two callbacks. The label goes through one shared component, which
 * treats text by its origin. The row only counts the lines, while the card names the first
 * products.
 */
import { useMoney } from '#src/core/app-store.ts'
import { formatTime } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { InOrder, Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'

/**
 * What both layouts need. The position is added by the row alone, since the cards are not
 * numbered.
 */
interface HeldProps {
  label: string
  /** The label names a number and people; otherwise the system has written it. */
  isJoined?: boolean
  /**
   * Only these two fields are asked for, so cart lines can be passed as they are.
   */
  items: readonly { productName: string; quantity: number }[]
  /** Before tax. */
  sum: number
  heldAt: Date
  /**
   * Blocks both buttons, so that a sale can't be deleted while it is being recalled, nor recalled
   * twice by a double click.
   */
  busy: boolean
  /**
   * The callbacks get no argument; the caller binds them to its sale, for example by index.
   */
  onRecall: () => void
  onRemove: () => void
}

/**
 * The count is of lines and not of pieces: one line with a quantity of 3 reads as 1 item, which
 * also decides between the English singular and plural.
 */
export function HeldRow({
  label,
  isJoined = false,
  items,
  sum,
  heldAt,
  position,
  busy,
  onRecall,
  onRemove,
}: HeldProps & { position: number }) {
  const money = useMoney()
  // When there are no such words the sum stands alone, without an empty gap after it.
  const { beforeTax } = useTaxWords()
  return (
    <li className="flex items-center gap-3 py-2">
      <span className="num flex size-8 shrink-0 items-center justify-center rounded-full bg-accent-light font-bold text-primary-ink text-sm">
        {position}
      </span>
      <div className="min-w-0 flex-1">
        <Label label={label} isJoined={isJoined} />
        <p className="text-secondary text-xs">
          <span className="num">{items.length}</span>
          {withEnglish(' عنصر — ', items.length === 1 ? ' item — ' : ' items — ')}
          <span className="num">{money.format(sum)}</span>
          {beforeTax && <> {beforeTax}</>}
          {' — '}
          <span className="num">{formatTime(heldAt)}</span>
        </p>
      </div>
      <IconButton
        icon="play"
        title="استرجاع"
        tone="primary"
        disabled={busy}
        onClick={onRecall}
        className="size-11 bg-accent-light"
      />
      <IconButton
        icon="close"
        title="حذف"
        tone="danger"
        disabled={busy}
        onClick={onRemove}
        className="size-11"
      />
    </li>
  )
}

/** The same on a phone. */
export function HeldCard({
  label,
  isJoined = false,
  items,
  sum,
  heldAt,
  busy,
  onRecall,
  onRemove,
}: HeldProps) {
  const money = useMoney()
  return (
    <article className="border-border border-t py-2 text-sm">
      <div className="flex items-center gap-2">
        <div className="min-w-0">
          <Label label={label} isJoined={isJoined} />
        </div>
        <Badge tone="warning">{withEnglish('معلّق', 'Held')}</Badge>
        <span className="ms-auto font-bold">
          <span className="num">{money.format(sum)}</span>
        </span>
      </div>
      <p translate="no" className="text-secondary text-xs">
        <InOrder>{contentsOf(items)}</InOrder>
      </p>
      <div className="mt-1.5 flex items-center gap-2">
        <span className="me-auto text-secondary text-xs">{formatTime(heldAt)}</span>
        <Button size="sm" className="text-danger" disabled={busy} onClick={onRemove}>
          حذف
        </Button>
        <Button size="sm" variant="primary" icon="play" disabled={busy} onClick={onRecall}>
          استرجاع للطلب
        </Button>
      </div>
    </article>
  )
}

/**
 * A joined label holds a number and names of people, so it is kept from page translation and its
 * parts are held in their order. A label that the system wrote goes to Name, marked as written.
 */
const Label = ({ label, isJoined }: { label: string; isJoined: boolean }) =>
  isJoined ? (
    // In several lines: of a number and a long name that reads the other way, one line would cut the name's beginning.
    <span translate="no" className="block break-words font-bold">
      <InOrder>{label}</InOrder>
    </span>
  ) : (
    <Name written className="block font-bold">
      {label}
    </Name>
  )

/** The first three products, and how many more there are. */
function contentsOf(items: HeldProps['items']): string {
  // Five lines that begin with 2 of A, 1 of B and 4 of C give "A ×2، B ×1، C ×4 +2". The last
  // figure counts lines, not pieces; it is left out for three lines or fewer, and no lines give an
  // empty string.
  const named = items.slice(0, 3).map((line) => `${line.productName} ×${formatQty(line.quantity)}`)
  return named.join('، ') + (items.length > 3 ? ` +${items.length - 3}` : '')
}
