/*
 * Sets the price of one product in a list, for a new line or an existing one. A new line starts
 * with the product picker, and picking fills in a suggested price; an existing line opens with its
 * product, price and quantity. Submitting turns the texts into a line, which one action saves over
 * the old line or adds to the list.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type PriceListLine, priceListsApi } from '#src/domain/catalogue/price-lists.ts'
import { ProductPickerField } from '#src/domain/catalogue/product-picker-field.tsx'
import type { PriceListItem, ProductRecord } from '#src/domain/catalogue/records.ts'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface PriceListPriceDialogProps {
  listId: string
  /** The line to change; null for a new one. */
  item: PriceListItem | null
  /** Products that have a line already. */
  priced: readonly string[]
  onClose: () => void
}

/**
 * The part of a product that the form needs, small enough to be built from a stored line as well
 * as from a picked product.
 */
type PricedProduct = { id: string; name: string; sell_price: number }

export const PriceListPriceDialog = openedAnew('item', priceListsApi.item, PriceForm)

function PriceForm({ listId, item, priced, onClose }: PriceListPriceDialogProps) {
  const api = useApi()
  const money = useMoney()
  // Null shows the picker and disables the submit. An existing line starts with its product, so
  // the picker never shows and its product stays fixed.
  const [product, setProduct] = useState<PricedProduct | null>(
    item && { id: item.product_id, name: item.product_name, sell_price: item.sell_price },
  )
  // A minimum quantity of 0 opens as an empty field. An empty price counts as 0 and is refused.
  const form = useForm(
    { price: item ? String(item.price) : '', from: item?.min_qty ? String(item.min_qty) : '' },
    ({ price }) => ({ price: !((parseNumber(price) ?? 0) > 0) && 'أدخل سعراً أكبر من صفر' }),
  )
  const { price, from } = form.values
  const save = useAction({
    call: async (line: PriceListLine) => {
      if (item) await priceListsApi.saveItem(api, item, line)
      else await priceListsApi.addItem(api, listId, line)
    },
    success: `تم حفظ سعر ${product?.name ?? ''}`,
    refresh: [['price_lists']],
    onDone: onClose,
  })

  // Refills both fields for the picked product. With a wholesale price of 100 and a selling price
  // of 120 it suggests 100; without a wholesale price, 120.
  function pick({ id, name, sell_price, wholesale_price }: ProductRecord): void {
    setProduct({ id, name, sell_price })
    form.restart({ price: String(wholesale_price ?? sell_price), from: '' })
  }

  function submit(): void {
    // Nothing can be saved before a product is picked; this also narrows the type for the lines
    // below.
    if (!product) return
    // Left as it is, a price keeps decimals that its field doesn't show.
    const isKept = item !== null && price === String(item.price)
    // A stored 10.125 left untouched is sent as 10.125, while a price typed anew is rounded. An
    // empty or negative quantity becomes 0.
    void save.run({
      product_id: product.id,
      price: isKept ? item.price : money.round(parseNumber(price) ?? 0),
      min_qty: Math.max(0, parseNumber(from) ?? 0),
    })
  }

  return (
    <FormDialog
      size="sm"
      title={
        product ? (
          <>
            سعر: <Name>{product.name}</Name>
          </>
        ) : (
          'اختيار صنف'
        )
      }
      form={form}
      busy={save.busy}
      disabled={!product}
      onSubmit={submit}
      onClose={onClose}
    >
      {product ? (
        <p className="text-secondary text-sm">{`سعر البطاقة: ${money.format(product.sell_price)}`}</p>
      ) : (
        <ProductPickerField
          autoFocus
          label="الصنف"
          placeholder="بحث بالاسم أو الباركود"
          excludeIds={priced}
          onPick={pick}
        />
      )}
      <AmountField
        key={product?.id}
        autoFocus={Boolean(product)}
        label="سعر القائمة"
        {...form.field('price')}
      />
      <QuantityField
        label="يبدأ من كمية"
        hint="شريحة الكمية: 1 = السعر الأساسي للقائمة"
        {...form.field('from')}
      />
    </FormDialog>
  )
}
