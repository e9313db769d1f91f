import { round4 } from '#src/core/rounding.ts'
import { type CartLine, newLineId } from '../cart/line.ts'
import type { PosProduct, TaxRate } from '../catalogue/records.ts'
import { resolveTaxRate } from '../catalogue/tax.ts'
import type { CartHandoffItem } from './handoff-record.ts'

export type HandoffLineOptions = {
  pricesIncludeTax: boolean
  /** The order has taken its goods from the stock already. */
  isStorefrontOrder: boolean
  taxRates: readonly TaxRate[]
  defaultTaxRate: number
}

/** An amount that holds its tax, without it: cart prices are before tax. */
export const withoutTax = (amount: number, taxRate: number): number => round4(amount / (1 + taxRate / 100))

export function buildHandoffLine(
  item: CartHandoffItem,
  product: PosProduct | null,
  { pricesIncludeTax, isStorefrontOrder, taxRates, defaultTaxRate }: HandoffLineOptions,
): CartLine {
  const taxRateId = product?.tax_rate_id ?? null
  const taxRate = resolveTaxRate(taxRates, taxRateId, defaultTaxRate)
  const net = (amount: number) => (pricesIncludeTax && taxRate > 0 ? withoutTax(amount, taxRate) : amount)
  const price = net(item.unitPrice)
  const stock = product?.stock_qty ?? 0
  return {
    lineId: newLineId(),
    productId: item.productId,
    productName: item.productName,
    unitPrice: price,
    quantity: item.quantity,
    discount: item.discount > 0 ? net(item.discount) : item.discount,
    stockQty: isStorefrontOrder ? stock + item.quantity : product ? stock : item.stockQty,
    isService: product?.is_service ?? false,
    basePrice: price,
    priceTiers: [],
    minOrderQty: 0,
    manualPrice: pricesIncludeTax,
    unitName: product?.unit || null,
    customerPrice: null,
    freeQty: 0,
    serials: [],
    taxRateId,
    taxRate,
    taxAmount: 0,
    trackSerial: product?.track_serial ?? false,
    trackBatch: product?.track_batch ?? false,
    serialIds: [],
    batchPicks: [],
    priceLabel: null,
    meta: { ...item.meta },
    note: item.note?.trim() || null,
    ruleDiscounts: [],
  }
}
