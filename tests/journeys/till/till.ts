import { signDocument } from '#src/auth/posting-key.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { newId } from '#src/core/new-id.ts'
import { queryClient } from '#src/core/query-client.ts'
import { getSyncEngine } from '#src/core/sync-status.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { computeCartTotals } from '#src/domain/cart/totals.ts'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import { customerPaymentsApi } from '#src/domain/customers/customer-payments.ts'
import { customersApi } from '#src/domain/customers/customers.ts'
import { tellInterrupted } from '#src/domain/interrupted/interrupted.ts'
import {
  interruptedStore,
  outcomeIsShown,
  readInterrupted,
} from '#src/domain/interrupted/interrupted-store.ts'
import { signedSaleText } from '#src/domain/sales/sale-posting.ts'
import { submitSale } from '#src/domain/sales/submit-sale.ts'
import { isShiftOpen } from '#src/domain/shifts/shift.ts'
import { closeShift, openShift } from '#src/domain/shifts/shift-actions.ts'
import { shiftsApi } from '#src/domain/shifts/shifts.ts'
import { journal } from '#src/offline/journal.ts'
import { applyRecoveryVault, buildRecoveryVault } from '#src/offline/recovery-vault.ts'
import { postNow } from '#src/offline/sync-actions.ts'
import type { SyncEngine } from '#src/offline/sync-engine.ts'

/** What a cashier does, without the screen: each call goes the way that a button of the till takes. */
export type Till = ReturnType<typeof tillWith>

export const tillWith = (api: ApiClient) => ({
  /** Scans a product for the customer who comes next. */
  async scan(barcode: string, quantity = 1) {
    const product = await posProductLookup.byBarcode(api, barcode)
    if (!product) throw new Error(`No product has the barcode ${barcode}`)
    const cart = cartStore.getState()
    // What was refused still lies in the cart: pressed again, it is the same sale.
    const [refused] = cart.items
    if (refused?.productId === product.id && refused.quantity === quantity) return
    cart.clear()
    const refusal = cart.addItem(product, { qty: quantity })
    if (refusal) throw new Error(refusal)
    cart.resolveTaxRates([], 15)
  },

  /** Scans a product and takes the money; with a customer it goes on their account. */
  async sell(barcode: string, quantity = 1, customerId: string | null = null) {
    await this.scan(barcode, quantity)
    const none = { invoiceDiscount: 0, promoDiscount: 0, loyaltyDiscount: 0, couponDiscount: 0, extraFee: 0 }
    const paid = { defaultTaxRate: 15, paid: 0, splitCash: 0 }
    const { items, saleId } = cartStore.getState()
    const { tax } = computeCartTotals({ items, ...none, ...paid })
    const { session, shift } = useAppStore.getState()
    const sold = await submitSale(api, {
      saleId,
      items: tax.items,
      discount: 0,
      tax: tax.totalTax,
      extraFee: 0,
      paymentMethod: customerId ? 'credit' : 'cash',
      customerId,
      saleChannel: 'retail',
      shiftId: shift?.id ?? null,
      userId: session?.user.id ?? null,
      loyaltyEarn: 0,
      loyaltyRedeem: 0,
    })
    cartStore.getState().clear()
    outcomeIsShown(sold.saleId)
    return sold
  },

  /** What the till tells when it opens, and the cashier reads. */
  async interrupted() {
    await tellInterrupted(api)
    const { told } = interruptedStore.getState()
    await readInterrupted(told)
    return told
  },

  openShift: (opening: number) => openShift(api, opening),

  shift: () => useAppStore.getState().shift,

  /** As the list shows it, also without a line. */
  async openDrawer() {
    const userId = useAppStore.getState().session?.user.id
    return (await shiftsApi.list(api)).find((shift) => shift.user_id === userId && isShiftOpen(shift))
  },

  async closeShift(counted: number) {
    const shift = await this.openDrawer()
    return shift ? closeShift(api, { shift, closing: counted, notes: null }) : null
  },

  newCustomer: (name: string) =>
    customersApi.create(api, {
      name,
      phone: null,
      email: null,
      address: null,
      notes: null,
      vat_number: null,
      credit_limit: 100_000,
      customer_type: 'retail',
      price_list_id: null,
    }),

  takePayment: (customerId: string, amount: number) =>
    customerPaymentsApi.record(api, {
      customerId,
      amount,
      paymentMethod: 'cash',
      type: 'payment',
      notes: null,
    }),

  /** Sales that the server does not have yet. */
  waiting: async () => {
    const { pending, failed } = (await getSyncEngine()?.queue.counts()) ?? { pending: 0, failed: 0 }
    return pending + failed
  },

  /** The button "post now" of the status dialog; fails as that does. */
  postNow: () => postNow(api, queryClient, getSyncEngine() as SyncEngine),

  /** In milliseconds, from now until the server has the whole queue. */
  async timeFlush() {
    const start = performance.now()
    while ((await this.waiting()) > 0) await getSyncEngine()?.syncNow()
    return performance.now() - start
  },

  /** In milliseconds, what a sale online pays for being on the disk before it is on the wire: the middle of many. */
  async timeCopy() {
    const times: number[] = []
    for (const { id, tenantId, userId, sale, items } of (await getSyncEngine()?.queue.list('synced')) ?? []) {
      const copy = { id, tenantId, userId, kind: 'sale', work: { till: items, sale, items } }
      const start = performance.now()
      const signed = await signDocument(userId, signedSaleText(sale, items))
      await journal.write({ ...copy, signed })
      times.push(performance.now() - start)
      await journal.drop(copy)
    }
    return times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0
  },

  /** What the server itself takes for the same sales: each is sent again under a new id, one after the other. */
  async timePlainLoop() {
    const sales = (await getSyncEngine()?.queue.list('synced')) ?? []
    const start = performance.now()
    for (const { sale, items } of sales) {
      await api.rpc('post_sale', {
        p_sale: { ...sale, id: newId(), offline_synced: true },
        p_items: items.map((item) => ({ ...item, id: newId() })),
      })
    }
    return performance.now() - start
  },

  /** Until the whole catalogue lies on the device. */
  copyCatalogue: async () => getSyncEngine()?.refreshSnapshot(),

  backup: async () => JSON.stringify(await buildRecoveryVault(useAppStore.getState().tenant?.id)),
  restore: (backup: string) => applyRecoveryVault(backup),
})
