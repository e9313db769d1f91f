/*
 * Writes a return of goods to a supplier and sends it to the server. Lines and form values are
 * kept apart, and the balances of the main branch are asked for by the products in the lines.
 * Prices contain the tax here, so the tax field names a part of the total and adds nothing to it.
 * `submit` looks first for lines, then for complete ones, then for enough stock; after a refusal
 * the columns mark the same faults in their cells.
 */
import { useMemo } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type SupplierReturnInput, supplierReturnsApi } from '#src/domain/purchasing/supplier-returns.ts'
import { purchasingQueries, useAllSuppliers } from '#src/domain/purchasing/use-purchasing.ts'
import { placeRefusal } from '#src/domain/stock/place-rules.ts'
import { useMainBalances } from '#src/domain/stock/use-stock.ts'
import { TextAreaField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import type { LineColumn } from '#src/ui/line-table.tsx'
import { DialogSums, SummaryRow } from '#src/ui/summary.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type MergeLines, useLines } from '#src/ui/use-lines.ts'
import { BoughtLines } from './bought-lines.tsx'
import { BoughtProductName } from './bought-product-name.tsx'
import { taxFault, useCostWithTax, useProposedTax } from './input-tax.ts'
import { InputTaxField } from './input-tax-field.tsx'
import { type BoughtProduct, figure, isFigure, lineAmount, plusOne } from './order-lines.ts'
import { SupplierField } from './supplier-field.tsx'

/**
 * Texts as typed. There is no unit to choose: both figures are sent without converting packs.
 */
interface ReturnedLine {
  product: BoughtProduct
  qty: string
  price: string
}

/**
 * The same product again raises the quantity of the line that is there, whose price stays as it
 * was written.
 */
const oneMore: MergeLines<ReturnedLine> = (present, added) =>
  present.product.id === added.product.id && { qty: plusOne(present.qty) }

interface Values {
  supplierId: string
  notes: string
  /** Null until somebody writes into the field: so long it follows the lines. */
  tax: string | null
}

const noValues: Values = { supplierId: '', notes: '', tax: null }

/** Goods that go back to the supplier, at the prices that he gives for them. */
export function NewSupplierReturnDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  const suppliers = useAllSuppliers()
  const { lines, ...edit } = useLines<ReturnedLine>([], oneMore)
  const form = useForm<Values>(noValues, ({ supplierId, tax }) => ({
    supplierId: !supplierId && 'يجب اختيار المورد',
    tax: taxFault(tax ?? ''),
  }))
  // Undefined as long as there are no balances; both the column of products and `shortage` allow
  // for that.
  const inPlace = useMainBalances(lines.map(({ product }) => product.id))
  const goods = lines.reduce((sum, line) => sum + lineAmount(line), 0)
  // True because the goods are priced with tax: at 15 percent, a worth of 115 proposes 15 and not
  // 17.25.
  const proposedTax = useProposedTax(goods, true)
  // Turns the kept cost into the proposed price of a new line: at 15 percent, a cost of 100 is
  // proposed as 115.
  const withTax = useCostWithTax()
  // Null follows the lines, while an emptied field stays empty and is sent as a tax of 0.
  const taxText = form.values.tax ?? proposedTax

  const create = useAction({
    call: (input: SupplierReturnInput, key) => supplierReturnsApi.create(api, input, key),
    success: () => withEnglish('تم إنشاء المرتجع بنجاح', 'Return created'),
    failure: 'تعذّر إنشاء المرتجع',
    refresh: purchasingQueries,
    onDone: onClose,
  })

  function submit(): void {
    if (lines.length === 0) return void toast.error('يجب إضافة منتج واحد على الأقل')
    // Comes before the stock check, because `figure` would turn an unreadable quantity into 0
    // there.
    if (!lines.every(isWhole)) {
      // No field of the form is at fault, so none is named; the refusal itself makes `isRefused`
      // true, and the cells show their messages.
      form.refuse({})
      return void toast.error('يجب تعبئة بيانات كل المنتجات')
    }
    // Looking at one line at a time is enough, as `oneMore` merges a product that is added twice.
    const short = lines.find((line) => shortage(line, inPlace))
    if (short) {
      form.refuse({})
      return void toast.error(`«${short.product.name}»: ${shortage(short, inPlace)}`)
    }
    void create.run({
      supplierId: form.values.supplierId,
      notes: form.values.notes.trim() || null,
      taxAmount: figure(taxText),
      items: lines.map(({ product, qty, price }) => ({
        product_id: product.id,
        product_name: product.name,
        quantity: figure(qty),
        unit_price: figure(price),
      })),
    })
  }

  const isRefused = form.refusals > 0
  const columns = useMemo(
    (): LineColumn<ReturnedLine>[] => [
      {
        key: 'product',
        head: 'الصنف',
        width: 180,
        grow: 3,
        // Without a balance this passes undefined, and the name falls back to the product's whole
        // stock.
        show: ({ product }) => <BoughtProductName product={product} available={inPlace?.get(product.id)} />,
      },
      {
        key: 'qty',
        head: 'الكمية',
        field: 'qty',
        kind: 'quantity',
        // The quantity has to be above zero before the stock matters, so a cell shows one message
        // at a time: 0 or an unreadable text asks for a right quantity, and a readable one is
        // compared with the balance.
        error: (line) =>
          isRefused &&
          (figure(line.qty) > 0 ? shortage(line, inPlace) && 'أكبر من المتاح' : 'أدخل كمية صحيحة'),
      },
      {
        key: 'price',
        head: 'السعر',
        field: 'price',
        kind: 'amount',
        // A price of 0 is accepted; an empty or negative one is not.
        error: ({ price }) => isRefused && !isFigure(price) && 'أدخل سعر صحيح',
      },
      {
        key: 'amount',
        head: 'المبلغ',
        kind: 'amount',
        show: (line) => <span className="num font-semibold">{money.number(lineAmount(line))}</span>,
      },
    ],
    [isRefused, money, inPlace],
  )

  return (
    <FormDialog
      size="xl"
      title="مرتجع مورد جديد"
      form={{ ...form, changed: form.changed || lines.length > 0 }}
      busy={create.busy}
      onClose={onClose}
      onSubmit={submit}
      actions={
        lines.length > 0 && (
          <DialogSums total={<SummaryRow bold label="الإجمالي" value={money.format(goods)} />} />
        )
      }
    >
      <div className="flex flex-wrap items-start gap-3">
        <SupplierField
          query={suppliers}
          label="المورد"
          placeholder="اختر المورد"
          {...form.field('supplierId')}
        />
        <InputTaxField
          label="ضريبة المدخلات ضمن الإجمالي"
          value={taxText}
          error={form.errors.tax}
          onWrite={(tax) => form.set({ tax })}
        />
      </div>
      <BoughtLines
        label="أصناف المرتجع"
        onPick={(product) => edit.add({ product, qty: '1', price: String(withTax(product.cost_price)) })}
        picker={{ label: 'إضافة منتج', placeholder: 'اكتب اسم المنتج أو امسح الباركود' }}
        submitLabel="حفظ"
        lines={lines}
        columns={columns}
        onChange={edit.change}
        onRemove={edit.remove}
        removeLabel="حذف"
        empty="لم تُضف أصناف بعد"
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

/** Goods go back from the main branch. Without its balances the server alone looks. */
function shortage({ product, qty }: ReturnedLine, inPlace: ReadonlyMap<string, number> | undefined) {
  const held = inPlace?.get(product.id)
  // A balance of 0 is an answer and goes on to the check. Undefined stands for balances that are
  // not there, or that lack this product, and refuses nothing.
  if (held === undefined) return null
  return placeRefusal(figure(qty), { inPlace: held, total: product.stock_qty, isMain: true })
}

/**
 * Must agree with the errors of the columns, or a submit would be refused with no cell marked.
 */
const isWhole = ({ qty, price }: ReturnedLine): boolean => figure(qty) > 0 && isFigure(price)
