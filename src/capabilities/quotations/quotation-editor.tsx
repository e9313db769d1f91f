/*
 * Edits a new or an existing quotation in a dialog and saves it. Lines are held as typed text;
 * `editedLine` and `itemOf` convert between them and stored items, and the totals are recomputed
 * from the text on every render. `submit` builds a draft from the usable lines and passes it to
 * `useSaving`, which creates or updates and, if the server wants an approval, asks for it and
 * writes once more.
 */
import { useMemo, useState } from 'react'
import { useSupervisorApproval } from '#src/auth/supervisor-pin.tsx'
import { useAppStore, useFeatures, useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQtyCompact, parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { sumToApprove } from '#src/domain/cart/approved-discount.ts'
import { startingPrice } from '#src/domain/cart/unit-price.ts'
import { usePickerProducts } from '#src/domain/catalogue/use-products.ts'
import { Button } from '#src/ui/button.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { TextAreaField, TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { type LineColumn, LineTable } from '#src/ui/line-table.tsx'
import { Name } from '#src/ui/name.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { ProductPickDialog } from '#src/ui/product-picker.tsx'
import { DialogSums, SectionTitle, SummaryRow } from '#src/ui/summary.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { useLines } from '#src/ui/use-lines.ts'
import {
  computeQuotationTotals,
  proposedValidity,
  type Quotation,
  type QuotationDraft,
  type QuotationItem,
  quotationLineTotal,
  quotationsService,
} from './quotations.ts'
import { quotationQueries, useQuotationSettings, useQuotationTaxRate } from './use-quotations.ts'

/** Figures as typed. */
type EditedLine = { productId: string; productName: string; qty: string; price: string; discount: string }

/**
 * A discount of 0 becomes an empty field, and `itemOf` turns an unfilled one back into 0.
 */
const editedLine = (item: QuotationItem): EditedLine => ({
  productId: item.product_id,
  productName: item.product_name,
  qty: String(item.quantity),
  price: String(item.unit_price),
  discount: item.discount === 0 ? '' : String(item.discount),
})

/**
 * Text that gives no number counts as 0, so a half-typed line can still be summed. `submit` later
 * drops lines whose quantity is not above 0.
 */
const itemOf = (line: EditedLine): QuotationItem => ({
  product_id: line.productId,
  product_name: line.productName,
  quantity: parseNumber(line.qty) ?? 0,
  unit_price: parseNumber(line.price) ?? 0,
  discount: parseNumber(line.discount) ?? 0,
})

interface QuotationEditorDialogProps {
  /**
   * Left out for a new quotation. Its presence also decides between update and create in
   * `useSaving`.
   */
  existing?: Quotation | undefined
  onClose: () => void
}

export const QuotationEditorDialog = openedAnew('existing', quotationsService.get, QuotationForm)

function QuotationForm({ existing, onClose }: QuotationEditorDialogProps) {
  const money = useMoney()
  const taxRate = useQuotationTaxRate()
  const { validDays } = useQuotationSettings()
  const [isPicking, setPicking] = useState(false)
  // The proposed validity is for new quotations only: an existing one without a last day opens
  // with an empty date, and is not given one merely by being edited.
  const form = useForm(() => ({
    customerName: existing?.customer_name ?? '',
    validUntil: existing ? (existing.valid_until ?? '').slice(0, 10) : proposedValidity(validDays),
    notes: existing?.notes ?? '',
  }))
  // Kept in state so that it stays the list the dialog opened with; it is both the starting value
  // of the lines and what they are compared with later.
  const [before] = useState(() => (existing?.items_json ?? []).map(editedLine))
  const edited = useLines<EditedLine>(before)
  const { lines, change, remove, add } = edited
  const { save, gateModal } = useSaving(existing, taxRate, onClose)
  // Memoised on the formatter, so that typing in a line does not produce new column definitions.
  const columns = useMemo(() => lineColumns(money), [money])
  // The form tracks only its own fields, so changes to lines are found by comparing text. The row
  // `key` is removed first because `before` has none. A quantity changed from '1' to '2' and back
  // counts as unchanged. The comparison depends on the order of properties, so lines should be
  // built in the order `editedLine` uses.
  const hasNewLines = JSON.stringify(lines.map(({ key: _, ...line }) => line)) !== JSON.stringify(before)
  const totals = computeQuotationTotals(lines.map(itemOf), taxRate)

  function submit(): void {
    // With quantities of '2', '' and '0', only the first line is saved. If none is left, a warning
    // appears and nothing is sent.
    const items = lines.map(itemOf).filter((item) => item.product_id && item.quantity > 0)
    if (items.length === 0) return void toast.warning('أضف صنفاً واحداً على الأقل')
    const { customerName, validUntil, notes } = form.values
    // Blank notes and a cleared date are stored as null and not as empty text.
    void save.run({
      customerName: customerName.trim(),
      items,
      notes: notes.trim() || null,
      validUntil: validUntil || null,
    })
  }

  // The picker and the supervisor's dialog are rendered beside the form dialog and not inside it.
  // The tax row appears only for a rate above 0.
  return (
    <>
      <FormDialog
        size="lg"
        title={existing ? 'تعديل عرض السعر' : 'عرض سعر جديد'}
        form={{ ...form, changed: form.changed || hasNewLines }}
        busy={save.busy}
        onClose={onClose}
        onSubmit={submit}
        actions={
          <DialogSums total={<SummaryRow bold label="الإجمالي" value={money.format(totals.total)} />}>
            {taxRate > 0 && (
              <SummaryRow
                label={`الضريبة (${formatQtyCompact(taxRate)}٪)`}
                value={money.format(totals.tax)}
              />
            )}
          </DialogSums>
        }
      >
        <div className="grid gap-4 sm:grid-cols-2">
          <TextField autoFocus={!existing} label="اسم العميل" {...form.field('customerName')} />
          <DateField
            label="صالح حتى"
            value={form.values.validUntil}
            onChange={(validUntil) => form.set({ validUntil })}
          />
        </div>
        <section className="flex flex-col gap-2">
          <SectionTitle
            action={
              <Button size="sm" icon="add" onClick={() => setPicking(true)}>
                إضافة صنف
              </Button>
            }
          >
            الأصناف
          </SectionTitle>
          <LineTable
            label="الأصناف"
            lines={lines}
            columns={columns}
            onChange={change}
            onRemove={remove}
            removeLabel="حذف الصنف"
            empty={<p className="py-6 text-center text-hint text-sm">لم تُضف أصناف بعد</p>}
          />
        </section>
        <TextAreaField rows={2} label="ملاحظات" {...form.field('notes')} />
      </FormDialog>
      {isPicking && (
        <ProductPicker
          onClose={() => setPicking(false)}
          onPick={(line) => {
            // Adds a line for each pick without looking for the product among the others, so
            // picking it twice gives two lines. The picker then closes.
            add(line)
            setPicking(false)
          }}
        />
      )}
      {gateModal}
    </>
  )
}

/** The server says whether somebody has to allow these prices, as it does of a sale: then a supervisor is asked. */
function useSaving(existing: Quotation | undefined, taxRate: number, onDone: () => void) {
  const api = useApi()
  const { requestApproval, gateModal } = useSupervisorApproval()
  const save = useAction({
    // `id` comes from the action and is used when a new quotation is created, by the first attempt
    // and by the one after an approval alike.
    async call(draft: QuotationDraft, id) {
      // Read at the moment of saving, so the current session's user is recorded. Without a session
      // the quotation is created with a null user.
      const { session, money } = useAppStore.getState()
      const write = async () => {
        if (existing) await quotationsService.update(api, existing, draft, taxRate)
        else await quotationsService.create(api, { id, draft, taxRate, userId: session?.user.id ?? null })
      }
      try {
        await write()
      } catch (error) {
        // Null means that the error is not a request for approval, and it goes on to the action as
        // an ordinary failure.
        const given = sumToApprove(error)
        if (given === null) throw error
        // Computed only for the text the supervisor reads; the sum to be approved is the one taken
        // from the error.
        const { discount, total } = computeQuotationTotals(draft.items, taxRate)
        // The approval names the document it is for: the existing quotation, or the `id` under
        // which the new one is about to be created.
        const isAllowed = await requestApproval({
          action: 'pos_line_discount',
          actionLabel: 'اعتماد أسعار عرض السعر',
          details: `الخصم: ${money.format(discount)} — الإجمالي: ${money.format(total)}`,
          sum: { documentId: existing?.id ?? id, amount: given },
        })
        // A refusal ends with the server's first error, so the save counts as failed.
        if (!isAllowed) throw error
        // Tried once more and outside the `try`, so a second error is not turned into another
        // request for approval.
        await write()
      }
    },
    failure: 'تعذّر حفظ عرض السعر',
    refresh: quotationQueries,
    onDone,
  })
  return { save, gateModal }
}

/**
 * Turns a picked product into a line as if it had been typed: a quantity of '1', its starting
 * price as text, and no discount.
 */
function ProductPicker({ onClose, onPick }: { onClose: () => void; onPick: (line: EditedLine) => void }) {
  const products = usePickerProducts()
  // The feature counts as off when it is not set; it is handed to `startingPrice`, which picks the
  // price to begin with.
  const { wholesale = false } = useFeatures()
  return (
    <ProductPickDialog
      open
      products={products.data ?? []}
      loading={products.isLoading}
      onClose={onClose}
      onPick={(product) =>
        onPick({
          productId: product.id,
          productName: product.name,
          qty: '1',
          price: String(startingPrice(product, wholesale)),
          discount: '',
        })
      }
    />
  )
}

/**
 * The columns with a `field` are edited in place, and their names must be those of `EditedLine`.
 * The product and the total are only shown.
 */
const lineColumns = (money: MoneyFormatter): LineColumn<EditedLine>[] => [
  {
    key: 'product',
    head: 'الصنف',
    width: 150,
    grow: 3,
    show: ({ productName }) => <Name className="font-bold">{productName}</Name>,
  },
  { key: 'qty', head: 'الكمية', width: 76, field: 'qty', kind: 'quantity' },
  { key: 'price', head: 'السعر', width: 92, field: 'price', kind: 'amount' },
  { key: 'discount', head: 'خصم', width: 80, field: 'discount', kind: 'amount' },
  {
    key: 'total',
    head: 'الإجمالي',
    width: 96,
    // Goes through `itemOf` as saving does, so the figure follows the typing and an unreadable
    // number counts as 0.
    show: (line) => <b className="num">{money.number(quotationLineTotal(itemOf(line)))}</b>,
  },
]
