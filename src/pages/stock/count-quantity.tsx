import { type KeyboardEvent, type SyntheticEvent, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { formatQty, normalizeDigits, parseNumber } from '#src/core/numbers.ts'
import type { InventoryCountItemRow } from '#src/domain/stock/counts.ts'
import { FigureInput, QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { useScansOfDialog } from '#src/ui/scan-guard.ts'
import { keyRunOf } from '#src/ui/scan-watch.ts'
import { useAction } from '#src/ui/use-action.ts'
import { readCountEntry, scannedCode } from './counted-items.ts'
import { badQuantity, type CountEntries, useUnsavedCount } from './use-count-entries.ts'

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
function useWrittenQuantity(item: InventoryCountItemRow, shown: string) {
  const written = useRef(new Set<string>())
  const seen = useRef<InventoryCountItemRow | null>(null)
  return {
    onInput({ currentTarget, nativeEvent }: SyntheticEvent<HTMLInputElement>): void {
      seen.current ??= item
      const { inputType = '' } = nativeEvent as InputEvent
      if (!inputType.startsWith('delete')) written.current.add(normalizeDigits(currentTarget.value.trim()))
    },
    isCount: (quantity: string) => quantity !== '' && (quantity !== shown || written.current.has(quantity)),
    /** The item as it was when somebody began to write; what another has counted since, they don't know. */
    seen: () => seen.current ?? item,
    forget() {
      written.current.clear()
      seen.current = null
    },
  }
}

/** In its row, for whoever sits at a desk with a list: Enter and the arrows go from row to row. */
export function CountQuantityField({ item, calls }: CountQuantityProps) {
  const unsaved = useUnsavedCount(calls, item.id)
  const shown = unsaved?.text ?? storedText(item)
  /** Null while nobody writes. */
  const [typed, setTyped] = useState<string | null>(null)
  const written = useWrittenQuantity(item, shown)

  function save(): void {
    if (typed === null) return
    const { quantity, code } = readCountEntry(typed, calls.isKnown)
    if (code) calls.scan(code)
    if (written.isCount(quantity)) void calls.enter(written.seen(), quantity)
    // A scan over a quantity that could not be saved gives nothing up.
    else if (quantity === '' && !code) calls.forget(item)
    written.forget()
    setTyped(null)
  }

  // A row that is scrolled out of view takes its field along, and with it the event that leaves it.
  const leave = useRef(save)
  useEffect(() => {
    leave.current = save
  })
  useEffect(() => () => leave.current(), [])

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    const isBack = event.key === 'ArrowUp' || (event.key === 'Enter' && event.shiftKey)
    if (!isBack && event.key !== 'ArrowDown' && event.key !== 'Enter') return
    event.preventDefault()
    const field = event.currentTarget
    const row = field.closest('tr')
    const next = (isBack ? row?.previousElementSibling : row?.nextElementSibling)?.querySelector('input')
    if (next) next.focus()
    else {
      flushSync(save)
      // As in a row that is entered: the next key begins a new quantity.
      field.select()
    }
  }

  return (
    <FigureInput
      data-takes-scans
      aria-label={`الكمية الفعلية: ${item.product_name}`}
      aria-invalid={Boolean(unsaved?.failure) || unsaved?.other != null || undefined}
      value={typed ?? shown}
      onInput={(event) => {
        written.onInput(event)
        setTyped(event.currentTarget.value)
      }}
      onFocus={() => calls.writeIn(item.id)}
      onBlur={() => {
        calls.writeIn(null)
        save()
      }}
      onKeyDown={onKeyDown}
      className="h-8 min-h-8 w-28 scroll-mt-12 py-0 text-right"
    />
  )
}

/** What somebody else has counted of an item while its quantity was entered here. */
export function OtherCount({ item, calls }: CountQuantityProps) {
  const other = useUnsavedCount(calls, item.id)?.other ?? null
  if (other === null) return null
  return (
    <b className="text-danger">
      عدّه شخص آخر: <span className="num">{formatQty(other)}</span>
    </b>
  )
}

interface CountQuantityDialogProps extends CountQuantityProps {
  onClose: () => void
  /** The quantity holds; `code` was scanned behind it. */
  onDone: (code: string | null) => void
}

/** For whoever walks along the shelves: the next scan confirms this quantity and goes on to the next item. */
export function CountQuantityDialog({ item, calls, onClose, onDone }: CountQuantityDialogProps) {
  const unsaved = useUnsavedCount(calls, item.id)
  const isShared = unsaved != null && unsaved.other !== null
  const written = useWrittenQuantity(item, storedText(item))
  const hasEntered = useRef(false)
  const bodyRef = useRef<HTMLParagraphElement>(null)
  const quantityNow = isShared ? '' : (unsaved?.text ?? storedText(item))
  const form = useForm({ quantity: quantityNow }, ({ quantity: typed }) => {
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
      if (isCount && !(await calls.enter(written.seen(), quantity))) {
        if (calls.unsavedOf(item.id)?.other == null) return
        // Somebody else has counted it: the field waits for what both places hold.
        written.forget()
        return form.restart({ quantity: '' })
      }
      onDone(code)
    },
  })
  useScansOfDialog(
    bodyRef,
    (typed) => void save.run(form.values.quantity + scannedCode(typed, calls.isKnown)),
  )
  return (
    <FormDialog
      size="sm"
      title={<Name className="name-lines whitespace-normal">{item.product_name}</Name>}
      form={form}
      busy={save.busy}
      onClose={() => {
        // Who only looked gives up nothing that was entered in the row.
        if (hasEntered.current) calls.forget(item)
        onClose()
      }}
      onSubmit={() => save.run(form.values.quantity)}
    >
      <p ref={bodyRef} className="text-secondary text-sm">
        المتوقع: <b className="num text-ink">{formatQty(item.expected_qty)}</b>
      </p>
      {isShared && (
        <p>
          <OtherCount item={item} calls={calls} />، وعددتَ أنت <b className="num">{unsaved.text}</b>
        </p>
      )}
      <QuantityField
        key={String(isShared)}
        data-takes-scans
        autoFocus
        enterKeyHint="done"
        label={isShared ? 'كم في المكانين معاً؟' : 'الكمية الفعلية'}
        inputClassName="h-14 font-bold text-2xl"
        onInput={written.onInput}
        onKeyDown={(event) => {
          // The second Enter of the scan that opened the dialog.
          const { isScan, text } = keyRunOf(event.nativeEvent)
          if (isScan && text === '') event.preventDefault()
        }}
        {...form.field('quantity')}
      />
    </FormDialog>
  )
}
