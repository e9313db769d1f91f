/*
 * Runs once a sale is finished: tells the cashier how it ended, marks the outcome as shown, opens
 * the slot for extensions, refreshes and gives the focus back to the search.
 */
import { useCallback } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { outcomeIsShown } from '#src/domain/interrupted/interrupted-store.ts'
import type { SaleSummary } from '#src/extensions/slots.ts'
import { toast } from '#src/ui/toast.tsx'
import type { CheckoutOutcome } from '../checkout/checkout-dialog.tsx'
import { tillStore } from './till-store.ts'
import type { TillActions } from './use-till-actions.ts'

/** What follows a finished sale. None of it keeps the next customer waiting. */
export function useAfterSale({ refresh, focusSearch }: TillActions): (outcome: CheckoutOutcome) => void {
  return useCallback(
    (outcome) => {
      tellOutcome(outcome)
      outcomeIsShown(outcome.saleId)
      // A sale that was saved offline opens no slot.
      if (!outcome.pending) tillStore.setState({ afterSale: afterSaleInfo(outcome) })
      refresh()
      focusSearch()
    },
    [refresh, focusSearch],
  )
}

function tellOutcome({ pending, reconciliationPending, invoiceNumber, trxLast4 }: CheckoutOutcome): void {
  // The order decides: a sale that is both pending and awaiting reconciliation is told as saved
  // offline.
  if (pending) {
    toast.success(`حُفظت الفاتورة بلا اتصال — ${invoiceNumber}`)
  } else if (reconciliationPending) {
    toast.info(
      trxLast4
        ? `سُجّلت الفاتورة ${invoiceNumber} بحالة «بانتظار المطابقة» (إشعار #${trxLast4})`
        : `سُجّلت الفاتورة ${invoiceNumber} بحالة «بانتظار المطابقة»`,
    )
  } else {
    toast.success(`تم البيع بنجاح — ${invoiceNumber}`)
  }
}

/**
 * Fields that the outcome leaves undefined become null. The money format is read from the store at
 * the moment of the call, so this also works outside a component.
 */
export const afterSaleInfo = (outcome: CheckoutOutcome): SaleSummary => ({
  id: outcome.saleId,
  invoiceNumber: outcome.invoiceNumber,
  totalText: useAppStore.getState().money.format(outcome.total),
  customerId: outcome.customerId ?? null,
  customerName: outcome.customerName ?? null,
  customerPhone: outcome.customerPhone ?? null,
})
