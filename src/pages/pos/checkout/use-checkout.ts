import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useSupervisorApproval } from '#src/auth/supervisor-pin.tsx'
import { useAppStore } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { cartStore, useCart } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import type { SerialNumber } from '#src/domain/catalogue/stock-records.ts'
import { usePosTaxRates, useRenewTaxes } from '#src/domain/catalogue/use-catalogue.ts'
import { readCustomer } from '#src/domain/customers/read-customer.ts'
import type { Customer } from '#src/domain/customers/records.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { useDefaultReceiptOptions } from '#src/domain/sales/receipt-template.ts'
import { correctionsIn } from '#src/domain/sales/submit-sale.ts'
import { confirmDialog } from '#src/ui/confirm.tsx'
import { toast } from '#src/ui/toast.tsx'
import { afterCheckout } from './after-checkout.ts'
import type { CheckoutDialogProps } from './checkout-dialog.tsx'
import { checkoutFigures } from './checkout-figures.ts'
import { type CheckoutForm, openingForm } from './checkout-form.ts'
import { readCheckoutRules } from './checkout-rules.ts'
import { methodHere } from './payment-methods.ts'
import { priceCartFor } from './price-cart-for.ts'
import { type Checkout, sellCart, UnsureSale } from './sell-cart.ts'
import type { PickSerials } from './tracked-lines.ts'

export type CheckoutState = ReturnType<typeof useCheckout>

type SerialRequest = {
  line: CartLine
  count: number
  scanned: readonly SerialNumber[]
  answer: (serials: SerialNumber[] | null) => void
}

/** One payment, from the opening of its dialog to the sale. */
export function useCheckout({
  initialMethod = 'cash',
  autoConfirm = false,
  preselectedCustomerId = null,
  onSold,
  onTakenOut,
}: Omit<CheckoutDialogProps, 'open' | 'onClose' | 'onDone'> & Pick<Checkout, 'onSold' | 'onTakenOut'>) {
  const api = useApi()
  const rules = useCheckoutRules()
  const receiptOptions = useDefaultReceiptOptions().data
  const [form, setForm] = useState<CheckoutForm>(() =>
    openingForm({
      initialMethod,
      autoConfirm,
      preselectedCustomerId,
      rules,
      handoff: handoffStore.getState(),
      foodOrder: cartStore.getState().foodOrder,
    }),
  )
  const change = useCallback(
    (patch: Partial<CheckoutForm> | ((form: CheckoutForm) => CheckoutForm)) =>
      setForm((now) => (typeof patch === 'function' ? patch(now) : { ...now, ...patch })),
    [],
  )

  const taxRates = usePosTaxRates()
  const renewTaxes = useRenewTaxes()
  const items = useCart((cart) => cart.items)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is scanned while a payment begins has no rate yet
  useEffect(() => {
    if (!taxRates.isLoading) cartStore.getState().resolveTaxRates(taxRates.data ?? [], rules.defaultTaxRate)
  }, [items, taxRates.isLoading, taxRates.data, rules.defaultTaxRate])
  // A coupon belongs to the payment, and not to the goods that go on lying there.
  useEffect(() => () => cartStore.getState().setCoupon(null), [])

  const { customer, choose, isPricing, isLost } = useCustomer(preselectedCustomerId)
  const invoiceRuleDiscounts = useCart((cart) => cart.invoiceRuleDiscounts)
  const coupon = useCart((cart) => cart.coupon)
  const figures = useMemo(
    () => checkoutFigures({ items, invoiceRuleDiscounts, coupon }, form, customer, rules),
    [items, invoiceRuleDiscounts, coupon, form, customer, rules],
  )

  const { requestApproval, gateModal } = useSupervisorApproval()
  const [serialRequest, setSerialRequest] = useState<SerialRequest | null>(null)
  const [isSubmitting, setSubmitting] = useState(false)
  const [unsure, setUnsure] = useState<UnsureSale | null>(null)
  const running = useRef(false)
  const isReady = !taxRates.isLoading && !isPricing

  const pickSerials: PickSerials = (line, count, scanned) =>
    new Promise((resolve) =>
      setSerialRequest({
        line,
        count,
        scanned,
        answer(serials) {
          setSerialRequest(null)
          resolve(serials)
        },
      }),
    )

  /** Answers whether the cart was sold. */
  async function submitCheckout(): Promise<boolean> {
    if (running.current || !isReady) return false
    running.current = true
    const fees = feesOfCart()
    // Most sales are through before anybody could see that they are on their way.
    const drawing = setTimeout(() => setSubmitting(true), 100)
    try {
      return await sellCart({
        api,
        form,
        customer,
        rules,
        ask: { confirm: confirmDialog, approval: requestApproval, serials: pickSerials },
        onTakenOut,
        onSold(sale) {
          onSold(sale)
          afterCheckout(api, sale, { taxRates: taxRates.data ?? [], receiptOptions })
        },
      })
    } catch (error) {
      setUnsure(error instanceof UnsureSale ? error : null)
      toast.error(error)
      // Others have paid the order, or its driver: what is left of it is another payment.
      if (cartStore.getState().items.length === 0 || feesOfCart() !== fees) onTakenOut?.()
      if (correctionsIn(error)?.lines.some((line) => line.tax)) await renewTaxes()
      return false
    } finally {
      running.current = false
      clearTimeout(drawing)
      setSubmitting(false)
    }
  }

  return {
    rules,
    form,
    change,
    setMethod: (method: CheckoutForm['method']) =>
      change({ method: methodHere(method, rules.isSudan), paid: null }),
    figures,
    items,
    customer,
    choose(next: Customer | null) {
      change({ redeemPoints: 0 })
      // Whoever was chosen last is the cart's customer, also when the payment is closed for one more product.
      handoffStore.getState().set({ customerId: next?.id ?? null, customer: next })
      // The list may be older than their last purchase, and their balance and points count here.
      void choose(next, next && readCustomer(api, next.id).catch(() => null))
    },
    isCustomerLost: isLost,
    isReady,
    isSubmitting,
    /** Also in the moment before the screen shows it. */
    isUnderWay: () => running.current,
    unsure,
    submitCheckout,
    serialRequest,
    gateModal,
  }
}

const feesOfCart = () => cartStore.getState().foodOrder.deliveryFee + handoffStore.getState().extraFee

export function useCheckoutRules() {
  const settings = useAppStore((state) => state.settings)
  const profile = useAppStore((state) => state.profile)
  const tenant = useAppStore((state) => state.tenant)
  const currency = useAppStore((state) => state.currency)
  return useMemo(
    () => readCheckoutRules({ settings, profile, tenant, currency }),
    [settings, profile, tenant, currency],
  )
}

/** The customer, whose prices the cart takes over. */
function useCustomer(preselectedId: string | null) {
  const api = useApi()
  const [openingId] = useState(preselectedId)
  const [customer, setCustomer] = useState<Customer | null>(null)
  const [isPricing, setPricing] = useState(openingId !== null)
  const [isLost, setLost] = useState(false)
  const turn = useRef(0)

  const choose = useCallback(
    async (next: Customer | null, renewal?: Promise<Customer | null> | null) => {
      turn.current += 1
      const mine = turn.current
      const isSameCart = cartWatch()
      setCustomer(next)
      setPricing(true)
      const isWanted = () => mine === turn.current && isSameCart()
      const [renewed] = await Promise.all([renewal, priceCartFor(api, next, isWanted)])
      if (mine !== turn.current) return
      if (renewed) setCustomer(renewed)
      setPricing(false)
    },
    [api],
  )

  useEffect(() => {
    if (openingId === null) {
      // Whoever the cart had prices of was let go of outside the payment.
      if (cartStore.getState().priceCustomerId !== null) void choose(null)
      return
    }
    let isOpen = true
    void readCustomer(api, openingId, handoffStore.getState().customer)
      .catch(() => null)
      .then((found) => {
        if (!isOpen) return
        setLost(found === null)
        return choose(found)
      })
    return () => {
      isOpen = false
    }
  }, [api, openingId, choose])

  return { customer, choose, isPricing, isLost }
}

/** Prices may arrive when the payment is long closed: the next customer must not have them. */
function cartWatch(): () => boolean {
  const present = () => [cartStore.getState().saleId, handoffStore.getState().customerId].join()
  const before = present()
  return () => present() === before
}
