/*
 * Shows the lines of a sale that can still come back and lets the cashier set a quantity and
 * serials for each. The state is a map from line id to the typed text and the serials, owned by
 * the parent; each change hands up a new map. The text is kept apart from the quantity read from
 * it, so a half-typed figure is not rewritten under the cursor. Buttons, leaving the field and an
 * excessive figure at Enter go through take, which brings the entry into range.
 */
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty, parseNumber, quantityText } from '#src/core/numbers.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { ChipPicker } from '#src/ui/chip-picker.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { figureFault } from '#src/ui/figure-at-rest.ts'
import { FigureInput } from '#src/ui/figure-field.tsx'
import { Name } from '#src/ui/name.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import type { RefundPart, SaleItemWithRemaining } from '../refund-plan.ts'
import { needsSerials, type Returned, type ReturnedLines, returnedQuantity } from './give-back.ts'

interface ReturnLinesProps {
  title: string
  /**
   * The caller leaves out lines with nothing remaining, and the first one here gets the cursor.
   */
  lines: readonly SaleItemWithRemaining[]
  returned: ReturnedLines
  /** What each returned line is worth. */
  parts: readonly RefundPart[]
  onChange: (returned: ReturnedLines) => void
  disabled: boolean
  /** The cursor stands in the first quantity. */
  autoFocus: boolean
  /** Enter in a quantity. */
  onConfirm: () => void
}

export function ReturnLines({
  title,
  lines,
  returned,
  parts,
  onChange,
  disabled,
  autoFocus,
  onConfirm,
}: ReturnLinesProps) {
  // Copies the map before setting. The one passed in may be the shared empty map, and changing
  // that in place would mark lines in other sales.
  const set = (line: SaleItemWithRemaining, change: Returned) =>
    onChange(new Map(returned).set(line.id, change))
  // Fills in the full remainder of each line and clears the serials, so tracked items still have
  // to be named before confirming.
  const takeAll = () =>
    onChange(
      new Map(lines.map((line) => [line.id, { typed: quantityText(line.remaining_qty), serials: [] }])),
    )
  return (
    <fieldset disabled={disabled} className="min-w-0">
      <SectionTitle
        action={
          <span className="flex gap-1">
            {parts.length > 0 && (
              <Button size="sm" variant="ghost" onClick={() => onChange(new Map())}>
                تصفير
              </Button>
            )}
            <Button size="sm" onClick={takeAll}>
              إرجاع الكل
            </Button>
          </span>
        }
      >
        {title}
      </SectionTitle>
      <ul className="divide-y divide-border">
        {lines.map((line, place) => (
          <ReturnLine
            key={line.id}
            autoFocus={autoFocus && place === 0}
            onConfirm={onConfirm}
            line={line}
            returned={returned.get(line.id) ?? { typed: '0', serials: [] }}
            quantity={returnedQuantity(line, returned)}
            part={parts.find((part) => part.line.id === line.id)}
            onChange={(change) => set(line, change)}
          />
        ))}
      </ul>
    </fieldset>
  )
}

interface ReturnLineProps {
  line: SaleItemWithRemaining
  returned: Returned
  /**
   * What returnedQuantity reads from the entry, whereas returned.typed is the raw text in the
   * field.
   */
  quantity: number
  part: RefundPart | undefined
  onChange: (returned: Returned) => void
  autoFocus: boolean
  onConfirm: () => void
}

/**
 * One line with three ways to set its quantity: the name switches between nothing and the whole
 * remainder, the buttons step by one, and the field takes free text. Typing stores the text
 * unchecked; it is limited when the field is left, unless it can't be read, in which case it stays
 * to be corrected.
 */
function ReturnLine({ line, returned, quantity, part, onChange, autoFocus, onConfirm }: ReturnLineProps) {
  const money = useMoney()
  // The limit is what has not come back yet, not what was sold: of 5 sold with 2 already returned,
  // 3.
  const { remaining_qty: most } = line
  // Sets a quantity within 0 and the remainder and writes it back as text. With 3 remaining, a
  // wish for 4 gives 3 and one for -1 gives 0.
  const take = (wanted: number) => {
    const taken = Math.min(most, Math.max(0, wanted))
    // Surplus serials are cut from the end: going from 3 to 2 keeps the first two chosen. Raising
    // the quantity adds none, so the cashier picks the missing one.
    onChange({ typed: quantityText(taken), serials: returned.serials.slice(0, taken) })
  }
  return (
    <li className="py-2">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <button
          type="button"
          aria-pressed={quantity > 0}
          onClick={() => take(quantity > 0 ? 0 : most)}
          className="min-h-10 min-w-40 flex-1 text-start hover:text-accent-ink"
        >
          <span className="block font-bold">
            <Name className="name-lines whitespace-normal">{line.product_name}</Name>
          </span>
          <span className="text-secondary text-xs">
            {`متاح: ${formatQty(most)} من ${formatQty(line.quantity)} × ${money.format(line.unit_price)}`}
          </span>
        </button>
        <span className="flex items-center gap-1">
          <IconButton
            icon="remove"
            title="إنقاص"
            disabled={quantity <= 0}
            onClick={() => take(quantity - 1)}
            className="size-10 border border-border-strong"
          />
          <FigureInput
            aria-label="الكمية المرتجعة"
            value={returned.typed}
            onChange={(event) => onChange({ ...returned, typed: event.target.value })}
            // What can't be read is marked, and is no nought.
            onBlur={() => figureFault(returned.typed, 'quantity') || take(quantity)}
            onKeyDown={(event) => {
              // A held key repeats Enter, and the repeats must not confirm again after the first
              // press.
              if (event.key !== 'Enter' || event.repeat) return
              // With 3 remaining and 5 typed, the first Enter only changes the field to 3 and the
              // next one confirms. Text that can't be read counts as 0 here and goes on to
              // onConfirm, where the dialog checks the figures.
              event.preventDefault()
              // More than was sold: the cashier sees first what comes back of it.
              if ((parseNumber(returned.typed) ?? 0) > most) take(most)
              else onConfirm()
            }}
            autoFocus={autoFocus}
            className="w-18 text-center font-bold"
          />
          <IconButton
            icon="add"
            title={withEnglish('زيادة', 'Increase')}
            disabled={quantity >= most}
            onClick={() => take(quantity + 1)}
            className="size-10 border border-border-strong"
          />
        </span>
        <span
          className={classNames('w-24 text-end font-bold max-sm:ms-auto', part ? 'text-danger' : 'text-hint')}
        >
          <span className="num">{money.format(part ? part.net + part.tax : 0)}</span>
        </span>
      </div>
      {needsSerials(line, quantity) && (
        <div className="pt-2 pb-1">
          <ChipPicker
            label={`أي الأرقام التسلسلية عادت؟ (${returned.serials.length} من ${formatQty(quantity)})`}
            options={line.serials}
            value={returned.serials}
            onChange={(serials) => onChange({ ...returned, serials })}
          />
        </div>
      )}
    </li>
  )
}
