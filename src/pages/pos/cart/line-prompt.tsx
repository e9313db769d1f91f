/*
 * Opens the dialog that belongs to a toolbar button and writes its answer to the line. LinePrompt
 * picks the component by kind; numbers go through NumberPromptDialog, batches through the picker,
 * and serials and notes through the TextPrompt defined here. Most answers go straight to the cart
 * store, while a discount goes through onTakeOff. The dialogs keep the line's id and call placeOf
 * at the moment of confirming, because the cart may have changed since they opened.
 */
import { useId, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatQty } from '#src/core/numbers.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { Button } from '#src/ui/button.tsx'
import { TextAreaField } from '#src/ui/fields.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { NumberPromptDialog } from '#src/ui/number-prompt.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { TillButton } from '#src/ui/till-button.tsx'
import { toast } from '#src/ui/toast.tsx'
import { wholeStock } from '../catalogue/product-face.ts'
import { BatchPickerDialog } from '../pickers/batch-picker.tsx'
import { type LineActions, type PromptKind, placeOf } from './use-line-actions.ts'

export interface LinePromptProps {
  kind: PromptKind
  line: CartLine
  onTakeOff: LineActions['takeOff']
  onClose: () => void
}

/** Asks for what the toolbar's button changes. */
export function LinePrompt({ kind, ...rest }: LinePromptProps) {
  // The capital letter matters: JSX would take a lower-case name for an HTML tag.
  const Prompt = prompts[kind]
  return <Prompt {...rest} />
}

type LineProps = Omit<LinePromptProps, 'kind'>

/**
 * The Record type makes a new PromptKind fail to compile until it has a dialog here. The
 * components are named before they are written, which works because function declarations are
 * hoisted; as const arrows they would throw when the module loads.
 */
const prompts: Record<PromptKind, (props: LineProps) => React.ReactNode> = {
  qty: QuantityPrompt,
  price: PricePrompt,
  discount: DiscountPrompt,
  free: FreeQuantityPrompt,
  serials: SerialsDialog,
  batches: BatchesDialog,
  note: NoteDialog,
}

/**
 * Empty for a stock of zero or less, so that no helper text claims an amount.
 */
const available = ({ stockQty }: CartLine) => (stockQty > 0 ? `المتاح: ${wholeStock(stockQty)}` : '')

function QuantityPrompt({ line, onClose }: LineProps) {
  return (
    <NumberPromptDialog
      open
      onClose={onClose}
      title={`كمية: ${line.productName}`}
      label="الكمية"
      initial={formatQty(line.quantity)}
      helper={available(line)}
      onConfirm={(quantity) => cartStore.getState().updateQty(placeOf(line.lineId), quantity)}
    />
  )
}

function PricePrompt({ line, onClose }: LineProps) {
  // With two decimals a price of 3.3333 stands in the field as 3.33. Confirming 3.33 equals
  // Number(initial), so the line keeps 3.3333; typing 3.34 stores 3.34.
  const initial = useAmountText(line.unitPrice)
  return (
    <NumberPromptDialog
      open
      onClose={onClose}
      title={`سعر: ${line.productName}`}
      label="سعر الوحدة"
      kind="amount"
      initial={initial}
      onConfirm={(price) => {
        // The field shows fewer decimals than the price may have: confirmed as it stood, it changes nothing.
        if (price !== Number(initial)) cartStore.getState().updatePrice(placeOf(line.lineId), price)
      }}
    />
  )
}

function DiscountPrompt({ line, onTakeOff, onClose }: LineProps) {
  const money = useMoney()
  const initial = useAmountText(line.discount)
  // The paid quantity alone counts; free pieces add nothing to what can be taken off.
  const total = line.unitPrice * line.quantity
  // Keeps the discount between 0 and the line's total: at 10 × 3 = 30, an entry of 45 becomes 30
  // and one of -5 becomes 0. The result of onTakeOff isn't awaited.
  const take = (amount: number) => void onTakeOff(line.lineId, Math.min(Math.max(0, amount), total))
  return (
    <NumberPromptDialog
      open
      onClose={onClose}
      title={`خصم: ${line.productName}`}
      label="مبلغ الخصم"
      kind="amount"
      placeholder="0 = بدون خصم"
      allowZero
      confirmLabel="تطبيق"
      initial={line.discount > 0 ? initial : ''}
      above={<SummaryRow label="إجمالي العنصر:" value={money.format(total)} />}
      extra={
        line.discount > 0 && (
          <TillButton
            variant="danger"
            onClick={() => {
              // Goes the same way as a confirmed discount of 0. This button stands outside the
              // dialog's own confirm, so it has to close the dialog itself.
              take(0)
              onClose()
            }}
          >
            إزالة
          </TillButton>
        )
      }
      onConfirm={take}
    />
  )
}

/** The till's decimals, but no fewer than two. */
function useAmountText(amount: number): string {
  // toFixed gets at least 2: an amount of 5 reads 5.00 with 0 or 2 decimals and 5.000 with 3.
  const { decimals } = useMoney()
  return amount.toFixed(Math.max(2, decimals))
}

function FreeQuantityPrompt({ line, onClose }: LineProps) {
  // The second note is empty when nothing is in stock; the filter below drops it, so no dash is
  // left hanging.
  const notes = ['تُخصم من المخزون ولا تُحتسب في الإجمالي', available(line)]
  return (
    <NumberPromptDialog
      open
      onClose={onClose}
      title={`كمية مجانية: ${line.productName}`}
      label="الكمية المجانية (بونص)"
      allowZero
      initial={line.freeQty > 0 ? formatQty(line.freeQty) : ''}
      helper={notes.filter(Boolean).join(' — ')}
      onConfirm={(quantity) => cartStore.getState().updateFreeQty(placeOf(line.lineId), quantity)}
    />
  )
}

function BatchesDialog({ line, onClose }: LineProps) {
  // Batches are picked for all pieces that leave the stock, free ones included: 3 sold and 1 free
  // ask for 4.
  return (
    <BatchPickerDialog
      open
      onClose={onClose}
      productId={line.productId}
      productName={line.productName}
      qty={line.quantity + line.freeQty}
      onPicked={(picks) => cartStore.getState().updateBatchPicks(placeOf(line.lineId), picks)}
    />
  )
}

function SerialsDialog({ line, onClose }: LineProps) {
  function save(text: string): string | null {
    // One number per line of text; blank lines and spaces around a number are dropped. An empty
    // text gives an empty list, which clears the numbers.
    const serials = text
      .split('\n')
      .map((serial) => serial.trim())
      .filter(Boolean)
    // More numbers than pieces are refused, and the returned text keeps the dialog open. Fewer are
    // accepted.
    if (serials.length > line.quantity) {
      return `عدد الأرقام (${serials.length}) أكبر من الكمية (${formatQty(line.quantity)})`
    }
    // A scanned piece is also named by its id, which must not outlive its number.
    const areScanned = line.serialIds.length === line.serials.length
    // Ids and numbers belong together by place. With numbers A, B and ids 1, 2, saving B and C
    // keeps id 2 alone. If the two lists differ in length the places prove nothing, and no id is
    // kept.
    const ids = line.serialIds.filter((_, place) => areScanned && serials.includes(line.serials[place] ?? ''))
    cartStore.getState().updateSerialSelection(placeOf(line.lineId), serials, ids)
    return null
  }
  return (
    <TextPrompt
      title={`أرقام تسلسلية: ${line.productName}`}
      label="رقم تسلسلي في كل سطر (IMEI/SN)"
      initial={line.serials.join('\n')}
      rows={5}
      dir="ltr"
      helper={`الكمية: ${formatQty(line.quantity)} — امسح أو اكتب رقم كل جهاز`}
      onSave={save}
      onClose={onClose}
    />
  )
}

function NoteDialog({ line, onClose }: LineProps) {
  // A refusal by the store is shown as a toast. Null is returned in either case, so the dialog
  // closes.
  function save(note: string): null {
    const refusal = cartStore.getState().patchLine(line.lineId, { note })
    if (refusal) toast.error(refusal)
    return null
  }
  return (
    <TextPrompt
      title={`ملاحظة الصنف: ${line.productName}`}
      label="ملاحظة التحضير أو الفاتورة (مثل: بدون بصل، سكر قليل، تغليف خاص)"
      initial={line.note ?? ''}
      rows={3}
      clearLabel="مسح الملاحظة"
      onSave={save}
      onClose={onClose}
    />
  )
}

interface TextPromptProps {
  title: string
  label: string
  initial: string
  rows: number
  dir?: 'ltr'
  helper?: string
  /** Of a button that saves an empty text. */
  clearLabel?: string
  /** Answers why the text can't be taken. */
  onSave: (text: string) => string | null
  onClose: () => void
}

function TextPrompt(props: TextPromptProps) {
  const { title, label, initial, rows, dir, helper, clearLabel, onSave, onClose } = props
  // The submit button sits in the modal's footer, outside the form, and reaches it through this
  // id.
  const id = useId()
  // The initial text is read once, at mounting; a change to the line while the dialog is open
  // doesn't overwrite what is being typed.
  const [text, setText] = useState(initial)
  const [error, setError] = useState<string | null>(null)
  // Takes the text as an argument so that the clear button can save '' without waiting for the
  // state to change. A refusal stays under the field, null closes.
  function save(wanted: string): void {
    const refusal = onSave(wanted)
    setError(refusal)
    if (!refusal) onClose()
  }
  return (
    <Modal
      open
      onClose={onClose}
      size="sm"
      closeOnBackdrop={false}
      title={title}
      footer={
        <>
          <Button onClick={onClose}>إلغاء</Button>
          {clearLabel && text.trim() !== '' && <Button onClick={() => save('')}>{clearLabel}</Button>}
          <Button type="submit" form={id} variant="primary">
            حفظ
          </Button>
        </>
      }
    >
      <form
        id={id}
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          save(text)
        }}
        className="flex flex-col gap-2"
      >
        <TextAreaField
          label={label}
          rows={rows}
          dir={dir}
          value={text}
          error={error}
          onChange={(event) => {
            setText(event.target.value)
            // The complaint was about the old text, so it goes with the first change.
            setError(null)
          }}
        />
        {helper && <p className="text-secondary text-sm">{helper}</p>}
      </form>
    </Modal>
  )
}
