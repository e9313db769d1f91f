/*
 * Edits one special price of a customer, or adds one for a product picked by search. Whether a row
 * is given decides the mode: with a row the product is fixed and only the price can change,
 * without one the product must be chosen first. Both modes share one form and one save action,
 * which names the price queries for refresh and closes the dialog when done.
 */
import { useMoney } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { productsApi } from '#src/domain/catalogue/products.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import type { CustomerRecord } from '#src/domain/customers/records.ts'
import { type CustomerPriceRow, customerPricesApi } from '#src/domain/customers/special-prices.ts'
import { customerPriceQueries } from '#src/domain/customers/use-customers.ts'
import { Combobox } from '#src/ui/combobox.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface SpecialPriceDialogProps {
  customer: CustomerRecord
  /** The price to change; none for a new one. */
  row?: CustomerPriceRow | null | undefined
  /**
   * Serves both for leaving the form and, as onDone, for closing it after a save.
   */
  onClose: () => void
}

/**
 * PriceForm can be named here before its definition because function declarations are hoisted;
 * turning it into a const arrow would make this line fail when the module loads.
 */
export const SpecialPriceDialog = openedAnew('row', customerPricesApi.get, PriceForm)

function PriceForm({ customer, row, onClose }: SpecialPriceDialogProps) {
  const api = useApi()
  const money = useMoney()
  // The validator returns null for a valid form and a message otherwise. A row or a picked product
  // is enough for the first half. Text that parses to null counts as 0, so a blank field, "0" and
  // negative numbers are all refused.
  const form = useForm<{ product: ProductRecord | null; price: string }>(
    { product: null, price: row ? String(row.price) : '' },
    ({ product, price }) =>
      (row || product) && (parseNumber(price) ?? 0) > 0 ? null : 'اختر المنتج وأدخل سعراً صحيحاً',
  )
  const { product, price } = form.values
  // Without a row the price is set by customer and product id; with one, the row itself is saved.
  // If the price is unchanged, call finishes without any request.
  const save = useAction({
    call: async ({ productId, typed }: { productId: string; typed: number }) => {
      if (!row) await customerPricesApi.setPrice(api, customer.id, productId, typed)
      // What nobody has typed stays as exact as it is.
      else if (typed !== row.price) await customerPricesApi.save(api, row, typed)
    },
    refresh: customerPriceQueries,
    onDone: onClose,
  })

  function choose(chosen: ProductRecord): void {
    // Uses || and not ??, so a wholesale price of 0 is passed over just like null. With wholesale
    // 90 and sell 120 it proposes 90; with wholesale 0 it proposes 120.
    const proposed = chosen.wholesale_price || chosen.sell_price
    // The proposal only fills a blank field. If the field already reads "75", the condition is
    // false, spreading false adds no key, and only the product changes.
    form.set({ product: chosen, ...(price.trim() === '' && { price: String(proposed) }) })
  }

  return (
    <FormDialog
      size="sm"
      title={row ? 'تعديل سعر خاص' : 'إضافة سعر خاص'}
      form={form}
      busy={save.busy}
      onClose={onClose}
      onSubmit={() =>
        save.run({ productId: row?.product_id ?? product?.id ?? '', typed: parseNumber(price) ?? 0 })
      }
    >
      {row ? (
        <p className="flex min-w-0">
          <Name className="font-bold">{row.product_name}</Name>
        </p>
      ) : (
        <Combobox<ProductRecord>
          autoFocus
          label="المنتج"
          placeholder="ابحث بالاسم أو الباركود"
          search={(text) => productsApi.search(api, text, 12)}
          value={product}
          onPick={choose}
          onClear={() => form.set({ product: null })}
          itemKey={({ id }) => id}
          itemText={({ name }) => name}
        >
          {(hit) => (
            <>
              <Name>{hit.name}</Name>
              <span className="ms-auto shrink-0 text-secondary text-xs">
                <span className="num">{money.format(hit.sell_price)}</span>
              </span>
            </>
          )}
        </Combobox>
      )}
      <AmountField autoFocus={Boolean(row)} label="السعر الخاص" {...form.field('price')} />
    </FormDialog>
  )
}
