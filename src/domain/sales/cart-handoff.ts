import { createStore } from 'zustand'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { currentCountry } from '#src/core/current-country.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { round4 } from '#src/core/rounding.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { cartStore } from '../cart/cart-store.ts'
import type { CartLine } from '../cart/line.ts'
import { posTaxRatesApi } from '../catalogue/pos-catalogue.ts'
import { posProductLookup } from '../catalogue/product-lookup.ts'
import { buildHandoffLine, withoutTax } from './handoff-line.ts'
import { type CartHandoff, readCartHandoff } from './handoff-record.ts'
import type { PaymentMethod, SourceDocument } from './sale-payload.ts'
import type { SubmitSaleResult } from './submit-sale.ts'

/** The document that the cart in the till came from. */
export type HandoffOrigin = { source: string; refId: string; refLabel: string | null }

type HandoffFields = {
  origin: HandoffOrigin | null
  customerId: string | null
  customerName: string | null
  customerPhone: string | null
  extraFee: number
  extraFeeLabel: string | null
  paymentMethod: PaymentMethod | null
  notes: string | null
}

const nothing: HandoffFields = {
  origin: null,
  customerId: null,
  customerName: null,
  customerPhone: null,
  extraFee: 0,
  extraFeeLabel: null,
  paymentMethod: null,
  notes: null,
}

const discountRule = 'handoff_discount'

/** Where the cart in the till came from, and what the checkout starts with. */
export const handoffStore = createStore<
  HandoffFields & { set(fields: Partial<HandoffFields>): void; clear(): void }
>()((set) => ({
  ...nothing,
  set: (fields) => set(fields),
  clear() {
    cartStore.getState().applyRuleDiscounts([{ ruleId: discountRule, amount: 0, label: '' }])
    set(nothing)
  },
}))

/**
 * The document whose prices the cart in the till has taken over, for its sale to name: the one that was handed over, or
 * the table's order that was called back.
 */
export function cartSource(): SourceDocument | null {
  const { origin } = handoffStore.getState()
  if (origin) return { kind: origin.source, id: origin.refId }
  const { orderId } = cartStore.getState().foodOrder
  return orderId ? { kind: 'order', id: orderId } : null
}

/** A finished sale, left for the page that handed its cart over. */
export type CompletedSaleMessage = HandoffOrigin & { saleId: string; invoiceNumber: string }

export const completedSaleStore = createStore<{ sale: CompletedSaleMessage | null }>()(() => ({ sale: null }))

export const setCompletedSale = (sale: CompletedSaleMessage | null): void =>
  completedSaleStore.setState({ sale })

/** The message of this sale for this kind of document; it is handed out once. */
export function takeCompletedSale(saleId: string, source: string): CompletedSaleMessage | null {
  const { sale } = completedSaleStore.getState()
  if (sale?.saleId !== saleId || sale.source !== source) return null
  setCompletedSale(null)
  return sale
}

/** After every checkout. A sale that still waits on the device has no invoice to hand back. */
export function finishCartHandoff(
  result: Pick<SubmitSaleResult, 'saleId' | 'invoiceNumber' | 'pending'>,
): void {
  const { origin, clear } = handoffStore.getState()
  clear()
  const { saleId, invoiceNumber, pending } = result
  setCompletedSale(origin && !pending ? { ...origin, saleId, invoiceNumber } : null)
}

const trimmed = (text: string | null | undefined) => text?.trim() || null

/** Takes the cart that another page has left into the till. */
export async function loadCartHandoff(api: ApiClient): Promise<void> {
  const handoff = readCartHandoff()
  if (!handoff) return
  const { source, refId, refLabel, pricesIncludeTax = false } = handoff
  const origin = refId ? { source, refId, refLabel: refLabel ?? null } : null
  const { settings } = useAppStore.getState()
  const defaultTaxRate = storeSetting('tax_rate', settings, { country: currentCountry().code })
  const fee = Math.max(0, handoff.extraFee)
  const customerId = handoff.customerId || (await customerWithPhone(api, handoff.customerPhone))

  handoffStore.getState().set({
    origin,
    customerId,
    customerName: trimmed(handoff.customerName),
    customerPhone: trimmed(handoff.customerPhone),
    extraFee: pricesIncludeTax && defaultTaxRate > 0 ? withoutTax(fee, defaultTaxRate) : fee,
    extraFeeLabel: trimmed(handoff.extraFeeLabel),
    paymentMethod: handoff.paymentMethod ?? null,
    notes: trimmed(handoff.notes),
  })
  if (origin) cartStore.getState().clear()
  if (handoff.items.length === 0) return

  // Without an answer the lines are built from what the other page knew.
  const [products, taxRates] = await Promise.all([
    posProductLookup.byIds(api, [...new Set(handoff.items.map((item) => item.productId))]).catch(() => []),
    posTaxRatesApi.all(api).catch(() => []),
  ])
  const options = {
    pricesIncludeTax,
    isStorefrontOrder: origin?.source === 'storefront',
    taxRates,
    defaultTaxRate,
  }
  const lines = handoff.items.map((item) =>
    buildHandoffLine(item, products.find((product) => product.id === item.productId) ?? null, options),
  )
  cartStore.getState().setItems(lines)
  if (handoff.invoiceDiscount > 0) {
    const amount = netInvoiceDiscount(handoff, lines)
    const label = refLabel ? `خصم الطلب ${refLabel}` : 'خصم الطلب'
    cartStore.getState().applyRuleDiscounts([{ ruleId: discountRule, amount, label }])
  }
}

/** A discount on prices with tax becomes smaller in the same measure as the lines did. */
function netInvoiceDiscount(handoff: CartHandoff, lines: readonly CartLine[]): number {
  const sum = (items: readonly { unitPrice: number; quantity: number; discount: number }[]) =>
    items.reduce((total, item) => total + item.unitPrice * item.quantity - item.discount, 0)
  const gross = sum(handoff.items)
  if (!handoff.pricesIncludeTax || gross <= 0) return handoff.invoiceDiscount
  return round4((handoff.invoiceDiscount * sum(lines)) / gross)
}

/** By the last nine digits, since country codes are written in many ways. */
async function customerWithPhone(api: ApiClient, phone: string | null | undefined): Promise<string | null> {
  const digits = normalizeDigits(phone ?? '')
    .replace(/\D/g, '')
    .slice(-9)
  if (digits.length < 7) return null
  try {
    const [row] = await api.select('customers', {
      select: 'id',
      filters: { phone: `ilike.*${digits}*` },
      limit: 1,
    })
    return (row as { id?: string } | undefined)?.id ?? null
  } catch {
    return null // The name and the number are kept all the same, and the cashier can choose the customer.
  }
}
