/*
 * Lets the user book a delivery against a purchase order, in full or in part, line by line. The
 * order and its items are queried by id; an effect turns them into editable lines, which typing,
 * scanning and the fill button then change. The lines live in useLines and the tax entries in the
 * form, whose validator reads both. Submitting sends the filled lines through the receive action;
 * if somebody else received goods meanwhile, the affected quantities are blanked and the dialog
 * stays open.
 */
import { useEffect, useMemo, useState } from 'react'
import { ApiError } from '#src/core/api-error.ts'
import { useMoney } from '#src/core/app-store.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import { cleanCode } from '#src/domain/catalogue/pos-catalogue.ts'
import {
  type PurchaseOrder,
  type PurchaseReceiptInput,
  purchaseOrdersApi,
} from '#src/domain/purchasing/purchase-orders.ts'
import { purchasingQueries, useArrivingOrder } from '#src/domain/purchasing/use-purchasing.ts'
import { parseSerialList } from '#src/domain/stock/serials.ts'
import { Button } from '#src/ui/button.tsx'
import { Combobox } from '#src/ui/combobox.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { focusCell } from '#src/ui/line-keys.ts'
import type { LineColumn } from '#src/ui/line-table.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { ScannedLines } from '#src/ui/scanned-lines.tsx'
import { DialogSums, SummaryRow } from '#src/ui/summary.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type Keyed, useLines } from '#src/ui/use-lines.ts'
import { taxFault } from './input-tax.ts'
import { InputTaxField } from './input-tax-field.tsx'
import { figure } from './order-lines.ts'
import {
  type ArrivalFault,
  type ArrivingLine,
  afterOthers,
  allOpen,
  arrivalFault,
  arrivingLines,
  openQuantity,
  takesBatch,
  toReceiveLines,
  validateReceiveLines,
} from './receive-lines.ts'

export interface ReceivePurchaseOrderDialogProps {
  order: PurchaseOrder
  onClose: () => void
}

/**
 * Holds what the user overrode. The lines slot carries no data: it gives the validator's message
 * about the lines a key of its own in form.errors.
 */
interface Values {
  /** Null stands for what the order says. */
  tax: string | null
  taxInclusive: boolean | null
  lines: null
}

const noValues: Values = { tax: null, taxInclusive: null, lines: null }

/** Goods arrive, all of an order or a part of it. */
export function ReceivePurchaseOrderDialog({ order: shown, onClose }: ReceivePurchaseOrderDialogProps) {
  const api = useApi()
  const money = useMoney()
  const query = useArrivingOrder(shown.id)
  const { lines, ...edit } = useLines<ArrivingLine>()
  // The lines are outside the form's values, so the form can't see their changes; this flag is
  // joined to form.changed below.
  const [touched, setTouched] = useState(false)
  // A tax that was not touched is null and is checked as an empty text, not as the order's own
  // amount.
  const form = useForm<Values>(noValues, ({ tax }) => ({
    tax: taxFault(tax ?? ''),
    lines: validateReceiveLines(lines),
  }))

  const { data } = query
  // The rest object edit is new on each render, so the effect depends on replaceAll alone; with
  // edit as a dependency it would run after each render and throw away what was typed.
  const { replaceAll } = edit
  // Runs when the data arrives or is replaced, and starts the lines over from the proposals.
  // Status 'pending' counts as the first delivery, the only one in which free-only items come as
  // gifts.
  useEffect(() => {
    if (data) replaceAll(arrivingLines(data.items, data.order.status === 'pending'))
  }, [data, replaceAll])

  const order = data?.order ?? shown
  // The same text is shown and submitted, so an untouched field sends the order's tax as rounded
  // to money.decimals: 1.5 with three decimals is "1.500".
  const taxText = form.values.tax ?? order.tax_amount.toFixed(money.decimals)
  const taxInclusive = form.values.taxInclusive ?? order.tax_inclusive
  // Counts only the quantities typed in: 2 pieces at 10 and 1 at 5 give 25. Tax is not added, and
  // a gift with its blank quantity adds nothing.
  const worth = lines.reduce((sum, { item, qty }) => sum + figure(qty) * item.unit_price, 0)

  const receive = useAction({
    async call(input: PurchaseReceiptInput, key) {
      try {
        return await purchaseOrdersApi.receive(api, input, key)
      } catch (failure) {
        if (failure instanceof ApiError && failure.code === 'received_meanwhile') {
          // Lines whose received_qty moved get the new item and a blank quantity, so the user must
          // decide again before the next try: if others received 2 of 3 open pieces, 1 is left and
          // not the 3 that were typed.
          replaceAll(afterOthers(lines, await purchaseOrdersApi.items(api, order.id)))
        }
        // Thrown on so that the action ends as a failure; swallowing it would count as success and
        // close the dialog.
        throw failure
      }
    },
    success: 'تم استلام الكميات وتحديث المخزون',
    failure: 'تعذّر الاستلام',
    refresh: purchasingQueries,
    onDone: onClose,
  })

  function change(key: string, patch: Partial<ArrivingLine>): void {
    edit.change(key, patch)
    setTouched(true)
    // The lines are judged as a whole, so an edit to one of them makes the shown message out of
    // date.
    if (form.errors.lines) form.set({ lines: null })
  }

  /** Goes to the quantity of a line; one that had been emptied expects the rest of its order. */
  function goTo(line: Keyed<ArrivingLine>): void {
    // A blank line gets its open rest, while a quantity already there is left alone, so scanning
    // an item twice does not add to it.
    if (line.qty.trim() === '') change(line.key, { qty: allOpen(line).qty })
    // The search box takes the focus back to itself after it has reported the choice.
    queueMicrotask(() =>
      focusCell(document.querySelector(`[data-line="${line.key}"] [data-cell="qty"] input:not(:disabled)`)),
    )
  }

  // One filled line is enough to turn the button into emptying; it fills only when no line has a
  // quantity above 0, and gifts stay blank either way.
  const isFilled = lines.some(({ qty }) => figure(qty) > 0)
  function fillOrEmpty(): void {
    edit.replaceAll(lines.map((line) => (isFilled ? { ...line, qty: '' } : allOpen(line))))
    setTouched(true)
  }

  // Faults are marked in the cells only after a submit was refused, so a fresh dialog isn't full
  // of errors.
  const isRefused = form.refusals > 0
  const withBatches = lines.some(takesBatch)
  const withSerials = lines.some(({ item }) => item.track_serial)
  // The columns depend on these three booleans only, so typing into a line keeps the same column
  // array.
  const columns = useMemo(
    () => arrivalColumns({ isRefused, withBatches, withSerials }),
    [isRefused, withBatches, withSerials],
  )

  return (
    <FormDialog
      size="xl"
      title="استلام أمر الشراء"
      submitLabel="استلام"
      form={{ ...form, changed: form.changed || touched }}
      busy={receive.busy}
      disabled={!data}
      onClose={onClose}
      onSubmit={() =>
        receive.run({
          orderId: order.id,
          lines: toReceiveLines(lines),
          taxAmount: figure(taxText),
          taxInclusive,
          orderBranchId: order.branch_id,
        })
      }
      actions={
        data && (
          <DialogSums total={<SummaryRow bold label="قيمة المستلم الآن" value={money.format(worth)} />} />
        )
      }
    >
      {data ? (
        <>
          <div className="flex flex-wrap items-end justify-between gap-3">
            <p className="min-w-52 flex-1 self-center text-sm">
              <b>
                <Name>{order.supplier_name ?? 'غير محدد'}</Name>
              </b>{' '}
              <span className="num text-secondary">{order.po_number}</span>
              <span className="block text-secondary">أدخل الكميات المستلمة الآن (يمكن الاستلام جزئياً):</span>
            </p>
            <ToggleSwitch
              label="الأسعار شاملة الضريبة"
              checked={taxInclusive}
              onChange={(on) => form.set({ taxInclusive: on })}
            />
            <InputTaxField
              hint="للأمر كله"
              value={taxText}
              error={form.errors.tax}
              onWrite={(tax) => form.set({ tax })}
            />
          </div>
          <ScannedLines
            label="البضاعة المستلمة"
            search={
              <div className="flex items-end gap-3">
                <Combobox
                  autoFocus
                  icon="barcode"
                  label="انتقل إلى صنف — اكتب الاسم أو امسح الباركود"
                  className="flex-1"
                  search={(text) => lines.filter(({ item }) => isNamed(item, text))}
                  byCode={async (code) => lineWithCode(lines, code)}
                  onNothing={() => toast.warning('الصنف ليس في هذا الأمر')}
                  itemKey={({ key }) => key}
                  itemText={({ item }) => item.product_name}
                  onPick={goTo}
                />
                <Button onClick={fillOrEmpty}>{isFilled ? 'إفراغ الكميات' : 'كل المتبقي'}</Button>
              </div>
            }
            byCode={async (code) => {
              // Hands back the step to take, not its result; null says that the code belongs to no
              // line of this order.
              const line = lineWithCode(lines, code)
              return line ? () => goTo(line) : null
            }}
            submitLabel="استلام"
            lines={lines}
            columns={columns}
            onChange={change}
            numbered
          />
          {form.errors.lines && <Notice kind="danger">{form.errors.lines}</Notice>}
        </>
      ) : (
        // Nothing to list yet: it loads, waits for a connection, or says what failed.
        <ListBody<never> query={query} rows={null} rowKey={String} />
      )}
    </FormDialog>
  )
}

/** Of two lines of one product, as pieces and packs, the one that still has no quantity. */
function lineWithCode(lines: readonly Keyed<ArrivingLine>[], code: string): Keyed<ArrivingLine> | undefined {
  const found = lines.filter(({ item }) => item.barcodes.includes(cleanCode(code)))
  // When all matches have a quantity the first is returned; without a match the result is
  // undefined.
  return found.find(({ qty }) => qty.trim() === '') ?? found[0]
}

const isNamed = ({ product_name }: ArrivingLine['item'], text: string) => searched(text)(product_name)

const marks: Record<ArrivalFault['field'], string> = {
  qty: 'أدخل كمية صحيحة',
  batch: 'مطلوب',
  serials: 'راجع الأرقام',
}

function arrivalColumns(has: {
  isRefused: boolean
  withBatches: boolean
  withSerials: boolean
}): LineColumn<ArrivingLine>[] {
  // arrivalFault stops at a line's first fault, so at most one cell of a line is marked: a missing
  // batch hides a wrong serial count until it is filled in.
  const fault = (field: ArrivalFault['field']) => (line: ArrivingLine) =>
    has.isRefused && arrivalFault(line)?.field === field && marks[field]
  const columns: (LineColumn<ArrivingLine> | false)[] = [
    { key: 'product', head: 'الصنف', width: 220, grow: 3, show: ({ item }) => <OrderedItem item={item} /> },
    {
      key: 'qty',
      head: 'استلام',
      field: 'qty',
      kind: 'quantity',
      width: 88,
      placeholder: ({ isGift }) => (isGift ? 'مجاني' : ''),
      // A gift's quantity is fixed by the order, and a line with nothing open takes no more; the
      // :disabled selector in goTo passes over both.
      disabled: ({ isGift, item }) => isGift || openQuantity(item) <= 0,
      error: fault('qty'),
    },
    has.withBatches && {
      key: 'batch',
      head: 'رقم الدفعة',
      width: 120,
      error: fault('batch'),
      // The column appears as soon as one line takes a batch, so the other lines leave their cell
      // empty. A line that merely has a batch number, without track_batch, may be left blank.
      edit: (line, { label, error, change }) =>
        takesBatch(line) && (
          <TextField
            ltr
            aria-label={label}
            error={error}
            autoComplete="off"
            placeholder={line.item.track_batch ? 'مطلوب' : undefined}
            value={line.batch}
            onChange={(event) => change({ batch: event.target.value })}
            inputClassName="px-2 text-sm"
          />
        ),
    },
    has.withBatches && {
      key: 'expiry',
      head: 'تاريخ الانتهاء',
      width: 136,
      edit: (line, { label, change }) =>
        takesBatch(line) && (
          <DateField aria-label={label} value={line.expiry} onChange={(expiry) => change({ expiry })} />
        ),
    },
    has.withSerials && {
      key: 'serials',
      head: 'أرقام تسلسلية',
      width: 150,
      error: fault('serials'),
      edit: (line, { label, error, change }) =>
        line.item.track_serial && (
          <SerialList
            label={label}
            error={error}
            value={line.serials}
            onChange={(serials) => change({ serials })}
          />
        ),
    },
  ]
  return columns.filter((column) => column !== false)
}

const OrderedItem = ({ item }: { item: ArrivingLine['item'] }) => (
  <span className="-mt-1.5 flex min-w-0 flex-col items-start">
    <Name className="max-w-full font-bold">{item.product_name}</Name>
    <span className="flex flex-wrap gap-x-2 font-normal text-2xs text-secondary">
      <span>
        {`مطلوب: ${formatQtyCompact(item.quantity)} • مستلم: ${formatQtyCompact(item.received_qty)} • متبقٍ: ${formatQtyCompact(openQuantity(item))}`}
      </span>
      {item.unit && <span>الوحدة: {item.unit}</span>}
      {item.free_qty > 0 && (
        <span>
          مجاني: <span className="num">{formatQtyCompact(item.free_qty)}</span>
        </span>
      )}
    </span>
  </span>
)

interface SerialListProps {
  label: string
  error: string | undefined
  value: string
  onChange: (text: string) => void
}

/** Scanned one after the other: each takes a line of its own. */
function SerialList({ label, error, value, onChange }: SerialListProps) {
  // Counted by the same parser as the check, so the number shown is the one that arrivalFault
  // compares.
  const count = parseSerialList(value).length
  // The box grows with its text from one to six rows: two serials on two lines take 2 rows, nine
  // take 6.
  return (
    <>
      <textarea
        dir="ltr"
        aria-label={label}
        aria-invalid={error ? true : undefined}
        placeholder="رقم في كل سطر"
        rows={Math.min(6, Math.max(1, value.split('\n').length))}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        className="field block min-h-10 resize-none px-2 text-left text-sm"
      />
      {(error || count > 0) && (
        <span className={error ? 'font-semibold text-2xs text-danger' : 'text-2xs text-secondary'}>
          {error} <span className="num">{count}</span>
        </span>
      )}
    </>
  )
}
