/*
 * Writes a new purchase order in a dialog: products are searched or scanned into lines, the sums
 * follow the typing, and submitting sends the order to the server. `useLines` holds the lines and
 * `useForm` the other fields, so what depends on both, such as the proposed tax, is put together
 * while rendering. Lines stay texts in the chosen unit until `orderedItem` turns them into numbers
 * in base units. `orderColumns` describes the table, and `packHint` explains what a line of packs
 * comes to.
 */
import { useMemo, useState } from 'react'
import { useFeatures, useMoney } from '#src/core/app-store.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { roundMoney } from '#src/core/rounding.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type PurchaseOrderInput, purchaseOrdersApi } from '#src/domain/purchasing/purchase-orders.ts'
import { purchasingQueries, useActiveSuppliers } from '#src/domain/purchasing/use-purchasing.ts'
import { Button } from '#src/ui/button.tsx'
import { SelectField, TextAreaField, ToggleSwitch } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import type { LineColumn } from '#src/ui/line-table.tsx'
import { DialogSums, SummaryRow } from '#src/ui/summary.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type Keyed, useLines } from '#src/ui/use-lines.ts'
import { BoughtLines } from './bought-lines.tsx'
import { BoughtProductName } from './bought-product-name.tsx'
import { taxFault, useProposedTax } from './input-tax.ts'
import { InputTaxField } from './input-tax-field.tsx'
import {
  type BoughtProduct,
  figure,
  inUnit,
  lineAmount,
  newOrderLine,
  oneMore,
  orderedItem,
  orderLineFaults,
  type PurchaseOrderDraftLine,
  unitOf,
} from './order-lines.ts'
import { QuickSupplier } from './quick-supplier.tsx'
import { SupplierField } from './supplier-field.tsx'

interface Values {
  supplierId: string
  notes: string
  taxInclusive: boolean
  /** Null until somebody writes into the field: so long it follows the lines. */
  tax: string | null
  /** Holds nothing: the lines carry their messages themselves. */
  lines: null
}

const noValues: Values = { supplierId: '', notes: '', taxInclusive: false, tax: null, lines: null }

export function NewPurchaseOrderDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  const hasBatches = useFeatures().expiry === true
  const suppliers = useActiveSuppliers()
  const [adding, setAdding] = useState(false)
  // The lines are not among the form's values, so the form hears of them in two places: the
  // `lines` check below, and `changed` where the dialog is rendered.
  const { lines, ...edit } = useLines<PurchaseOrderDraftLine>([], oneMore)

  // A tax that nobody wrote is null and passes as an empty text. One faulty line is enough to
  // refuse the form.
  const form = useForm<Values>(noValues, ({ tax }) => ({
    tax: taxFault(tax ?? ''),
    lines: lines.some((line) => Object.keys(orderLineFaults(line)).length > 0) && 'أدخل كمية صحيحة',
  }))
  const { taxInclusive, tax: writtenTax, supplierId } = form.values
  // Quantity and price are both per chosen unit, so 2 cartons at 30 give 60 without converting.
  // Texts that can't be read count as 0 here.
  const goods = lines.reduce((sum, line) => sum + lineAmount(line), 0)
  const proposedTax = useProposedTax(goods, taxInclusive)
  // `??` and not `||`: an emptied field is '' and has to stay so, meaning no tax, instead of
  // jumping back to the proposal.
  const taxText = writtenTax ?? proposedTax
  const tax = figure(taxText)
  // With inclusive prices the tax is taken out of the goods first. At 15 percent, goods of 115
  // hold 15 of tax and 100 remain; exclusive goods of 100 stay 100 and get 15 on top. Both come to
  // a total of 115.
  const beforeTax = taxInclusive ? goods - tax : goods
  const total = roundMoney(beforeTax + tax, money.decimals)

  const create = useAction({
    call: (input: PurchaseOrderInput, key) => purchaseOrdersApi.create(api, input, key),
    success: ({ po_number }) => `تم إنشاء أمر الشراء بنجاح${po_number && ` (${po_number})`}`,
    failure: 'تعذّر إنشاء أمر الشراء',
    refresh: purchasingQueries,
    onDone: onClose,
  })

  function submit(): void {
    // An empty list has no faulty line, so the check of the form lets it through and it has to be
    // caught here.
    if (lines.length === 0) return void toast.warning('أضف عنصراً واحداً على الأقل')
    void create.run({
      supplierId: supplierId || null,
      notes: form.values.notes.trim() || null,
      taxAmount: tax,
      taxInclusive,
      items: lines.map(orderedItem),
    })
  }

  // A new unit needs a new price, so such a patch is replaced by the whole line from `inUnit`. A
  // price typed before is lost with it, and other fields in the same patch are not looked at.
  function change(key: string, patch: Partial<PurchaseOrderDraftLine>): void {
    // Compared with undefined because '' is a real choice, the base unit.
    const line = patch.unitIndex !== undefined && lines.find((each) => each.key === key)
    edit.change(key, line ? inUnit(line, patch.unitIndex ?? '') : patch)
  }

  // Faults in lines are held back until a submit was refused, so that a line still being typed
  // shows no errors.
  const isRefused = form.refusals > 0
  // One product that tracks batches brings the column in even where the feature is off; the cells
  // of products that don't are then disabled.
  const withBatches = hasBatches || lines.some(({ product }) => product.track_batch)
  // The lines are left out of the dependencies, since the columns receive the line as an argument.
  // What they close over must be listed here, or the table would go on showing old errors and
  // amounts.
  const columns = useMemo(
    () => orderColumns({ isRefused, withBatches, hasBatches, money: (amount) => money.number(amount) }),
    [isRefused, withBatches, hasBatches, money],
  )

  return (
    <FormDialog
      size="xl"
      title="أمر شراء جديد"
      submitLabel="إنشاء"
      form={{ ...form, changed: form.changed || lines.length > 0 }}
      busy={create.busy}
      onClose={onClose}
      onSubmit={submit}
      actions={
        lines.length > 0 && (
          <DialogSums total={<SummaryRow bold label="الإجمالي" value={money.format(total)} />}>
            <SummaryRow label="قيمة البضاعة" value={money.format(beforeTax)} />
            <SummaryRow label="ضريبة المدخلات" value={money.format(tax)} />
          </DialogSums>
        )
      }
    >
      <div className="flex flex-wrap items-end gap-3">
        <SupplierField
          query={suppliers}
          label="المورد (اختياري)"
          placeholder="بدون مورد"
          {...form.field('supplierId')}
        />
        <Button variant="ghost" icon="add" disabled={adding} onClick={() => setAdding(true)}>
          مورد جديد
        </Button>
        <ToggleSwitch label="الأسعار شاملة الضريبة" {...form.toggle('taxInclusive')} />
        <InputTaxField value={taxText} error={form.errors.tax} onWrite={(tax) => form.set({ tax })} />
      </div>
      {adding && (
        <QuickSupplier
          onClose={() => setAdding(false)}
          onAdded={(id) => {
            // The supplier just added is chosen at once, and the small form closes.
            form.set({ supplierId: id })
            setAdding(false)
          }}
        />
      )}
      <BoughtLines
        label="أصناف الأمر"
        onPick={(product, pack) => edit.add(newOrderLine(product, pack))}
        submitLabel="إنشاء"
        lines={lines}
        columns={columns}
        onChange={change}
        onRemove={edit.remove}
        removeLabel="حذف البند"
        note={packHint}
        empty="لم تُضف أصناف بعد — ابحث أو امسح الباركود أعلاه."
      />
      <TextAreaField
        aria-label="ملاحظات"
        placeholder="ملاحظات"
        rows={1}
        className="[&_textarea]:min-h-10"
        {...form.field('notes')}
      />
    </FormDialog>
  )
}

interface ColumnOptions {
  isRefused: boolean
  /** There is something to write a batch for. */
  withBatches: boolean
  /** Every product may have one. */
  hasBatches: boolean
  money: (amount: number) => string
}

function orderColumns(options: ColumnOptions): LineColumn<PurchaseOrderDraftLine>[] {
  const { isRefused, withBatches, hasBatches, money } = options
  // Takes a field and gives the check for its column. It runs the same rules as the form, so the
  // cells mark what made the form refuse.
  const fault = (field: 'qty' | 'price' | 'free') => (line: PurchaseOrderDraftLine) =>
    isRefused && orderLineFaults(line)[field]
  const batch: LineColumn<PurchaseOrderDraftLine> = {
    key: 'batch',
    head: 'رقم الدفعة',
    field: 'batch',
    kind: 'code',
    width: 104,
    disabled: ({ product }) => !hasBatches && !product.track_batch,
  }
  return [
    {
      key: 'product',
      head: 'الصنف',
      width: 150,
      grow: 3,
      show: ({ product }) => <BoughtProductName product={product} />,
    },
    {
      key: 'unitIndex',
      head: 'الوحدة',
      width: 126,
      // A product without packs has nothing to choose, so its base unit stands there as plain
      // text.
      edit: ({ product, unitIndex }, { label, change }) =>
        product.units_json.length > 0 ? (
          <SelectField
            names
            aria-label={label}
            value={unitIndex}
            options={unitOptions(product)}
            onChange={(event) => change({ unitIndex: event.target.value })}
          />
        ) : (
          <span className="px-2 text-secondary text-sm leading-10">{product.unit}</span>
        ),
    },
    { key: 'qty', head: 'الكمية', field: 'qty', kind: 'quantity', width: 76, error: fault('qty') },
    { key: 'price', head: 'السعر', field: 'price', kind: 'amount', width: 92, error: fault('price') },
    { key: 'free', head: 'مجاني', field: 'free', kind: 'quantity', width: 68, error: fault('free') },
    ...(withBatches ? [batch] : []),
    {
      key: 'amount',
      head: 'المبلغ',
      kind: 'amount',
      width: 92,
      show: (line) => <span className="num font-semibold">{money(lineAmount(line))}</span>,
    },
  ]
}

/**
 * The values are positions in `units_json` as text, with '' for the base unit, which is how
 * `unitOf` reads `unitIndex`. Filtering or sorting the packs here would make a choice point at
 * another pack.
 */
const unitOptions = ({ unit, units_json: packs }: BoughtProduct) => [
  { value: '', label: `${unit} ×1` },
  ...packs.map(({ name, factor }, index) => ({
    value: String(index),
    label: `${name} ×${formatQtyCompact(factor)}`,
  })),
]

/** What packs come to in the unit that the stock is kept in. */
function packHint(line: Keyed<PurchaseOrderDraftLine>) {
  // A factor of 1 needs no conversion, so there is no hint. `unitOf` also answers 1 for a pack
  // whose factor is not above zero.
  const { unitFactor } = unitOf(line)
  if (unitFactor === 1) return null
  return <PackHint line={line} factor={unitFactor} />
}

/**
 * A component of its own because it needs a hook, which may not come after the early return in
 * `packHint`.
 */
function PackHint({ line, factor }: { line: PurchaseOrderDraftLine; factor: number }) {
  const money = useMoney()
  const quantity = formatQtyCompact(figure(line.qty) * factor)
  // Free packs arrive in stock but are not part of the priced quantity. With 2 cartons of 12 at 30
  // and 1 free, the hint tells of 24 pieces at 2.5 and of 36 that arrive.
  const arriving = formatQtyCompact((figure(line.qty) + figure(line.free)) * factor)
  const { unit } = line.product
  return (
    <span>{`= ${quantity} ${unit} × ${money.format(figure(line.price) / factor)} للوحدة — يُضاف للمخزون ${arriving} ${unit}`}</span>
  )
}
