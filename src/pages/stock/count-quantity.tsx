import { type KeyboardEvent, type SyntheticEvent, useEffect, useRef, useState } from 'react'
import { formatQty, normalizeDigits, parseNumber } from '#src/core/numbers.ts'
import type { InventoryCountItemRow } from '#src/domain/stock/counts.ts'
import { FigureInput, QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { readCountEntry } from './counted-items.ts'
import { badQuantity, type CountEntries } from './use-count-entries.ts'

/** What the fields of a count sheet call; the same object from one drawing to the next. */
export interface CountSheetCalls extends CountEntries {
  /** The cursor stands in the field of this item, or in none. */
  writeIn: (itemId: string | null) => void
  isKnown: (code: string) => boolean
  /** Goes on to the item with this code. */
  scan: (code: string) => void
}

interface CountQuantityProps {
  item: InventoryCountItemRow
  calls: CountSheetCalls
}

const storedText = ({ actual_qty }: InventoryCountItemRow) => (actual_qty === null ? '' : String(actual_qty))

/**
 * Tells a quantity that somebody wrote from one that merely stood there, also where both are the same number and a code
 * was scanned behind it. A digit over itself changes nothing that `onChange` would tell.
 */
function useWrittenQuantity(stored: string) {
  const written = useRef(new Set<string>())
  return {
    onInput({ currentTarget, nativeEvent }: SyntheticEvent<HTMLInputElement>): void {
      const { inputType = '' } = nativeEvent as InputEvent
      if (!inputType.startsWith('delete')) written.current.add(normalizeDigits(currentTarget.value.trim()))
    },
    isCount: (quantity: string) => quantity !== '' && (quantity !== stored || written.current.has(quantity)),
    forget: () => written.current.clear(),
  }
}

/** In its row, for whoever sits at a desk with a list: Enter and the arrows go from row to row. */
export function CountQuantityField({ item, calls }: CountQuantityProps) {
  const stored = storedText(item)
  /** Null shows what is stored. */
  const [typed, setTyped] = useState<string | null>(null)
  const [refused, setRefused] = useState(false)
  const written = useWrittenQuantity(stored)

  async function save(): Promise<void> {
    if (typed === null) return
    const { quantity, code } = readCountEntry(typed, calls.isKnown)
    if (code) calls.scan(code)
    const isCount = written.isCount(quantity)
    written.forget()
    if (!isCount) {
      // A scan over a quantity that could not be saved gives nothing up.
      if (!code) calls.forget(item)
      setRefused(false)
      return setTyped(null)
    }
    const actual = parseNumber(quantity)
    const isGood = actual !== null && actual >= 0
    // As the row will have it: whoever is back in the field by then finds it unchanged, and still marked.
    const text = isGood ? String(actual) : quantity
    setTyped(text)
    const saved = await calls.enter(item, isGood ? actual : null)
    setRefused(!saved)
    if (saved) setTyped((now) => (now === text ? null : now))
  }

  // A row that is scrolled out of view takes its field along, and with it the event that leaves it.
  const leave = useRef(save)
  useEffect(() => {
    leave.current = save
  })
  useEffect(() => () => void leave.current(), [])

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    const isBack = event.key === 'ArrowUp' || (event.key === 'Enter' && event.shiftKey)
    if (!isBack && event.key !== 'ArrowDown' && event.key !== 'Enter') return
    event.preventDefault()
    const row = event.currentTarget.closest('tr')
    const next = isBack ? row?.previousElementSibling : row?.nextElementSibling
    const field = next?.querySelector('input')
    if (field) field.focus()
    else void save()
  }

  return (
    <FigureInput
      data-takes-scans
      aria-label={`الكمية الفعلية: ${item.product_name}`}
      aria-invalid={refused || undefined}
      value={typed ?? stored}
      onInput={(event) => {
        written.onInput(event)
        setTyped(event.currentTarget.value)
      }}
      onFocus={() => calls.writeIn(item.id)}
      onBlur={() => {
        calls.writeIn(null)
        void save()
      }}
      onKeyDown={onKeyDown}
      className="h-8 min-h-8 w-28 scroll-mt-12 py-0 text-right"
    />
  )
}

/** For whoever walks along the shelves: the next scan confirms this quantity and goes on to the next item. */
export function CountQuantityDialog({ item, calls, onClose }: CountQuantityProps & { onClose: () => void }) {
  const written = useWrittenQuantity(storedText(item))
  const hasEntered = useRef(false)
  const form = useForm({ quantity: storedText(item) }, ({ quantity: typed }) => {
    const { quantity, code } = readCountEntry(typed, calls.isKnown)
    const actual = parseNumber(quantity)
    const isGood = (code !== null && quantity === '') || (actual !== null && actual >= 0)
    return { quantity: !isGood && badQuantity }
  })
  const save = useAction({
    async call(typed: string) {
      const { quantity, code } = readCountEntry(typed, calls.isKnown)
      // Scanned once more: the field waits for the quantity.
      if (code && item.barcodes.includes(code)) return form.set({ quantity })
      const isCount = written.isCount(quantity)
      hasEntered.current ||= isCount
      if (isCount && !(await calls.enter(item, parseNumber(quantity) ?? 0))) return
      onClose()
      if (code) calls.scan(code)
    },
  })
  return (
    <FormDialog
      size="sm"
      title={<Name>{item.product_name}</Name>}
      form={form}
      busy={save.busy}
      onClose={() => {
        // Who only looked gives up nothing that was entered in the row.
        if (hasEntered.current) calls.forget(item)
        onClose()
      }}
      onSubmit={() => save.run(form.values.quantity)}
    >
      <p className="text-secondary text-sm">
        المتوقع: <b className="num text-ink">{formatQty(item.expected_qty)}</b>
      </p>
      <QuantityField
        data-takes-scans
        autoFocus
        enterKeyHint="done"
        label="الكمية الفعلية"
        inputClassName="h-14 font-bold text-2xl"
        onInput={written.onInput}
        {...form.field('quantity')}
      />
    </FormDialog>
  )
}
