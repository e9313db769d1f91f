/*
 * Asks for a percentage and turns the products' selling prices into lines of one price list. The
 * action reads the products anew at each run, leaves out services, computes the lines in memory
 * and sends them in a single bulk call. The number of lines then goes into the success message,
 * and the dialog closes.
 */
import { useMoney } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { priceListsApi } from '#src/domain/catalogue/price-lists.ts'
import { productsApi } from '#src/domain/catalogue/products.ts'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { useAction } from '#src/ui/use-action.ts'

/** Gives a list the products' own prices, dearer or cheaper by a percentage. */
export function PriceListFillDialog({ listId, onClose }: { listId: string; onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  const form = useForm({ percentage: '0' }, ({ percentage }) => {
    // Text that gives no number and anything from -100 down are refused; 0 copies the prices as
    // they are, and -99.5 still passes.
    const value = parseNumber(percentage)
    // At -100 % nothing is left of a price.
    return { percentage: (value === null || value <= -100) && 'أدخل نسبة صحيحة' }
  })
  const fill = useAction({
    async call(percentage: number) {
      const products = (await productsApi.listPickerProducts(api)).filter(({ is_service }) => !is_service)
      // At -10 the factor is 0.9, so a selling price of 50 becomes 45 before rounding. A minimum
      // quantity of 0 shows as a dash among the list's lines.
      const lines = products.map(({ id, sell_price }) => ({
        product_id: id,
        price: money.round(sell_price * (1 + percentage / 100)),
        min_qty: 0,
      }))
      // The count returned is that of the lines sent; it becomes the argument of the success
      // message.
      await priceListsApi.bulkSet(api, listId, lines)
      return lines.length
    },
    success: (count) => `تمت تعبئة ${count} صنفاً`,
    refresh: [['price_lists']],
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title="تعبئة القائمة من أسعار الأصناف"
      form={form}
      busy={fill.busy}
      onSubmit={() => fill.run(parseNumber(form.values.percentage) ?? 0)}
      onClose={onClose}
      submitLabel="تعبئة"
    >
      <p className="text-secondary text-sm">
        يُنسخ سعر بيع كل صنف نشط إلى القائمة مع تعديل بالنسبة المدخلة؛ الأسعار الموجودة تُستبدل.
      </p>
      <QuantityField
        autoFocus
        label="نسبة التعديل %"
        unit="%"
        placeholder="مثال: -10 لخصم 10%"
        {...form.field('percentage')}
      />
    </FormDialog>
  )
}
