/*
 * Edits the stock and the selling price of one variant and sends only what was touched. Both are
 * compared as text with what the form started from. A new price is saved on the product, while a
 * new stock is posted as a difference with its own reason. The exported dialog is CellForm wrapped
 * by openedAnew, which is also given the call that gets a product.
 */
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty, parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { postStockDelta, stockDelta, variantMatrixAdjustReason } from '#src/domain/catalogue/product-stock.ts'
import { productsApi } from '#src/domain/catalogue/products.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { productQueries } from '#src/domain/catalogue/refresh-products.ts'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { useAction } from '#src/ui/use-action.ts'

/**
 * Both stay as typed until saving, because "touched" means that the text differs.
 */
type Cell = { stock: string; price: string }

/**
 * Text that cannot be read becomes -1 and is refused like a negative number: "x" and "-2" are bad,
 * "0" is good.
 */
const isBad = (text: string) => !((parseNumber(text) ?? -1) >= 0)

/** Stock and price of one variant. What is not touched keeps its value. */
export const VariantCellDialog = openedAnew('product', productsApi.get, CellForm)

function CellForm({ product, onClose }: { product: ProductRecord; onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  const { id, name, stock_qty, sell_price, barcode } = product
  // The starting text and the text compared on saving must come from this same conversion;
  // formatted differently, an untouched field would look changed.
  const before: Cell = { stock: String(stock_qty), price: String(sell_price) }
  // A stock of -3 that is left alone passes, so the price of such a variant can still be changed;
  // typing -2 in its place is refused. The price is checked even when untouched.
  const form = useForm<Cell>(before, ({ stock, price }) =>
    // An oversold one has less than nothing in stock.
    stock !== before.stock && isBad(stock) ? 'أدخل رصيداً صحيحاً' : isBad(price) ? 'أدخل سعراً صحيحاً' : null,
  )
  const save = useAction({
    async call({ stock, price }: Cell, key) {
      // The price goes first and is awaited, so when saving it fails, no stock change is posted.
      if (price !== before.price) {
        await productsApi.save(api, product, { sell_price: money.round(parseNumber(price) ?? 0) })
      }
      // Null stands for nothing to post, either because the text was not touched or because
      // stockDelta returns it. The old stock comes first and the typed one second; swapped, the
      // change would have the wrong sign.
      const delta = stock === before.stock ? null : stockDelta(stock_qty, parseNumber(stock) ?? 0)
      if (delta !== null) {
        await postStockDelta(api, { productId: id, delta, reason: variantMatrixAdjustReason }, key)
      }
    },
    success: `تم تحديث «${name}»`,
    refresh: productQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={<Name>{name}</Name>}
      form={form}
      busy={save.busy}
      onSubmit={() => save.run(form.values)}
      onClose={onClose}
    >
      <div>
        <QuantityField autoFocus label={withEnglish('الرصيد', 'Stock')} {...form.field('stock')} />
        <p className="mt-1 text-hint text-xs">
          {`الحالي ${formatQty(stock_qty)} — الفرق يُسجَّل تعديل مخزون بسبب «${variantMatrixAdjustReason}»`}
        </p>
      </div>
      <AmountField label="سعر البيع" {...form.field('price')} />
      {barcode && (
        <p className="flex items-center gap-1.5 text-secondary text-sm">
          <Icon name="barcode" size={16} /> <span className="num">{barcode}</span>
        </p>
      )}
    </FormDialog>
  )
}
