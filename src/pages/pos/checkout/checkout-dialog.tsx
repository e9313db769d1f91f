// untranslated file: a place-holder that people never see
import { newId } from '#src/core/new-id.ts'
import { useApi } from '#src/core/runtime.tsx'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { computeCartTotals } from '#src/domain/cart/totals.ts'
import type { PaymentMethod } from '#src/domain/sales/sale-payload.ts'
import { type SubmitSaleResult, submitSale } from '#src/domain/sales/submit-sale.ts'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { useAction } from '#src/ui/use-action.ts'

export type CheckoutOutcome = SubmitSaleResult & {
  total: number
  customerId: string | null
  customerName: string | null
  customerPhone: string | null
}

export interface CheckoutDialogProps {
  open: boolean
  onClose: () => void
  onDone: (outcome: CheckoutOutcome) => void
  preselectedCustomerId?: string | null
  initialMethod?: PaymentMethod
  autoConfirm?: boolean
}

export function CheckoutDialog({ open, onClose, onDone, initialMethod = 'cash' }: CheckoutDialogProps) {
  const api = useApi()
  const pay = useAction({
    async call() {
      const { items, clear } = cartStore.getState()
      const none = { invoiceDiscount: 0, promoDiscount: 0, loyaltyDiscount: 0, couponDiscount: 0 }
      const totals = computeCartTotals({
        items,
        ...none,
        extraFee: 0,
        defaultTaxRate: 0,
        paid: 0,
        splitCash: 0,
      })
      const sale = {
        saleId: newId(),
        items: totals.tax.items,
        discount: 0,
        tax: totals.tax.totalTax,
        extraFee: 0,
        paymentMethod: initialMethod,
        saleChannel: 'retail',
        loyaltyEarn: 0,
        loyaltyRedeem: 0,
      }
      const sold = await submitSale(api, sale)
      clear()
      return { ...sold, total: totals.total, customerId: null, customerName: null, customerPhone: null }
    },
    onDone(outcome) {
      onClose()
      onDone(outcome)
    },
  })
  return (
    <Modal
      open={open}
      onClose={onClose}
      title="إتمام البيع"
      footer={
        <Button variant="primary" loading={pay.busy} onClick={() => void pay.run()}>
          تأكيد البيع
        </Button>
      }
    />
  )
}
