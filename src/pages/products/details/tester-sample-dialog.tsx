/*
 * Takes sample pieces of one product out of stock by posting a negative stock change, with a
 * reason made from the note. The form's check refuses a quantity that the known stock does not
 * cover. The same text is parsed again on each render, for the estimated cost and for what is
 * submitted.
 */
import { useMoney } from '#src/core/app-store.ts'
import { formatQty, parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { postStockDelta } from '#src/domain/catalogue/product-stock.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { productQueries } from '#src/domain/catalogue/refresh-products.ts'
import { testerCost, testerReason } from '#src/domain/catalogue/testers.ts'
import { TextField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { useAction } from '#src/ui/use-action.ts'

/** Takes pieces out of stock to be shown or given away. */
export function TesterSampleDialog({ product, onClose }: { product: ProductRecord; onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  const { id, name, unit, stock_qty } = product
  const form = useForm({ quantity: '1', note: '' }, (values) => {
    // Unreadable text counts as 0 and so meets the same refusal as 0 or less. With a stock of 5, a
    // quantity of 5 passes and 6 is refused; with a stock of 0 or below, no quantity passes.
    const quantity = parseNumber(values.quantity) ?? 0
    if (quantity <= 0) return 'أدخل كمية صحيحة'
    if (quantity <= stock_qty) return null
    return `الكمية (${formatQty(quantity)}) تتجاوز رصيد «${name}» (${formatQty(stock_qty)})`
  })
  // The fallback to 0 keeps the cost line a number while the field is empty or half typed.
  const quantity = parseNumber(form.values.quantity) ?? 0
  const save = useAction({
    // The quantity is held as a positive number of pieces and turned round only here: 3 pieces
    // post a delta of -3. The parameter named quantity hides the outer one, so the values are
    // those given to run.
    call: ({ quantity, note }: { quantity: number; note: string }, key) =>
      postStockDelta(api, { productId: id, delta: -quantity, reason: testerReason(note) }, key),
    // The new balance is the one the posting returns. Subtracting from stock_qty could be off,
    // since that figure dates from when the product was loaded.
    success: (after, { quantity }) =>
      `سُجِّلت عيّنة ${formatQty(quantity)} ${unit} من «${name}» — الرصيد الآن ${formatQty(after)}`,
    refresh: productQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={`عيّنة / تستر — ${name}`}
      form={form}
      busy={save.busy}
      onSubmit={() => save.run({ quantity, note: form.values.note })}
      onClose={onClose}
      submitLabel="تسجيل"
    >
      <p className="text-secondary text-sm">
        {`يُسحب من المخزون كعيّنة عرض/تستر (لا بيع ولا إيراد) ويظهر في «تقارير الأصناف ⇐ العيّنات» بكلفته. الرصيد الحالي ${formatQty(stock_qty)} ${unit}.`}
      </p>
      <QuantityField autoFocus label={`الكمية (${unit})`} {...form.field('quantity')} />
      <TextField label="ملاحظة (اختياري)" placeholder="تستر الواجهة / عيّنة لعميل" {...form.field('note')} />
      <NoticeBox tone="muted">
        {`الكلفة التقديرية: ${money.format(testerCost(product.cost_price, quantity, money.decimals))} (سعر التكلفة × الكمية)`}
      </NoticeBox>
    </FormDialog>
  )
}
