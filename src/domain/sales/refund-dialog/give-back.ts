import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { round4 } from '#src/core/rounding.ts'
import type { SaleCorrections } from '../../cart/corrections.ts'
import { type CartLine, newCartLine } from '../../cart/line.ts'
import { type CartTotals, computeCartTotals } from '../../cart/totals.ts'
import { bundleAvailableSets, parseBundleComponents } from '../../catalogue/bundles.ts'
import { posProductLookup } from '../../catalogue/product-lookup.ts'
import type { PosProduct, TaxRate } from '../../catalogue/records.ts'
import type { SerialNumber } from '../../catalogue/stock-records.ts'
import { resolveTaxRate } from '../../catalogue/tax.ts'
import type { RefundableSale, SaleItemWithRemaining } from '../refund-plan.ts'
import type { RefundInput } from '../refunds.ts'
import { type SubmitSaleResult, submitSale } from '../submit-sale.ts'

/** What the cashier has entered for one line of the sale: the quantity as typed, and which pieces they are. */
export type Returned = { typed: string; serials: readonly string[] }
export type ReturnedLines = ReadonlyMap<string, Returned>

export function returnedQuantity(line: SaleItemWithRemaining, returned: ReturnedLines): number {
  const typed = parseNumber(returned.get(line.id)?.typed ?? '') ?? 0
  return Math.min(line.remaining_qty, Math.max(0, typed))
}

/** Whether somebody has to say which of the line's pieces come back: with all of them, all serial numbers do. */
export const needsSerials = (line: SaleItemWithRemaining, quantity: number): boolean =>
  line.serials.length > 0 && quantity > 0 && quantity < line.remaining_qty

export const goodsHandedIn = (sale: RefundableSale, returned: ReturnedLines): RefundInput['items'] =>
  sale.lines.flatMap((line) => {
    const quantity = returnedQuantity(line, returned)
    if (quantity === 0) return []
    const { id, product_id, product_name, unit_price } = line
    const serials = needsSerials(line, quantity) ? returned.get(id)?.serials : undefined
    return { sale_item_id: id, product_id, product_name, quantity, unit_price, ...(serials && { serials }) }
  })

/** What goes out in place of the goods that came back. */
export type Replacement = {
  product: PosProduct
  quantity: number
  unitPrice: number
  serials: readonly SerialNumber[]
}

/** How many can be had; of a bundle, as many as its parts allow. */
export async function availableStock(api: ApiClient, product: PosProduct): Promise<number> {
  const components = parseBundleComponents(product.attrs)
  if (components.length === 0) return product.stock_qty
  const parts = await posProductLookup.byIds(
    api,
    components.map((part) => part.product_id),
  )
  return bundleAvailableSets(components, (id) => parts.find((part) => part.id === id))
}

/** The goods as the server has them, where the refused sale said otherwise. */
export const correctedReplacements = (
  replacements: readonly Replacement[],
  { lines }: SaleCorrections,
): Replacement[] =>
  replacements.map((replacement, place) => {
    const found = lines.find(({ position }) => position === place)
    if (!found) return replacement
    const { price, tax, parts } = found
    const { product } = replacement
    return {
      ...replacement,
      unitPrice: price?.unit ?? replacement.unitPrice,
      product: {
        ...product,
        tax_rate_id: tax ? tax.tax_rate_id : product.tax_rate_id,
        attrs: parts ? { ...product.attrs, bundle_components: parts } : product.attrs,
      },
    }
  })

export function replacementTotals(
  replacements: readonly Replacement[],
  taxRates: readonly TaxRate[],
  defaultTaxRate: number,
): CartTotals {
  const items = replacements.map((replacement): CartLine => {
    const { product, quantity, unitPrice: price, serials } = replacement
    const components = parseBundleComponents(product.attrs)
    return {
      ...newCartLine(product, { price, qty: quantity, base: price, manual: false, special: null }),
      taxRate: resolveTaxRate(taxRates, product.tax_rate_id, defaultTaxRate),
      serials: serials.map(({ serial }) => serial),
      serialIds: serials.map(({ id }) => id),
      meta: components.length > 0 ? { bundle_components: components } : {},
    }
  })
  const nothingOff = { invoiceDiscount: 0, promoDiscount: 0, loyaltyDiscount: 0, couponDiscount: 0 }
  return computeCartTotals({
    items,
    ...nothingOff,
    extraFee: 0,
    defaultTaxRate,
    paid: 0,
    splitCash: 0,
    decimals: useAppStore.getState().currency.decimals,
  })
}

/**
 * The second half of an exchange. Sent again under its own id after a failure, it is sold once. `deposit` is what has come
 * back of the customer's own, and pays for the new goods.
 */
export function sellReplacement(
  api: ApiClient,
  { id, sale, deposit }: { id: string; sale: Pick<RefundableSale, 'id' | 'customer_id'>; deposit: number },
  { tax, total }: CartTotals,
  saleId: string,
): Promise<SubmitSaleResult> {
  const { session, shift } = useAppStore.getState()
  return submitSale(api, {
    saleId,
    items: tax.items,
    discount: 0,
    tax: tax.totalTax,
    extraFee: 0,
    paymentMethod: 'cash',
    userId: session?.user.id ?? null,
    shiftId: shift?.id ?? null,
    // untranslated: the server finds the replaced sale by these words
    notes: `استبدال - مرتجع ${sale.id}`,
    exchangeRefundId: id,
    ...(deposit > 0 &&
      sale.customer_id && {
        customerId: sale.customer_id,
        creditParty: { partyId: sale.customer_id, amount: deposit },
        paid: round4(total - deposit),
      }),
    saleChannel: 'retail',
    loyaltyEarn: 0,
    loyaltyRedeem: 0,
  })
}
