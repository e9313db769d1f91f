/*
 * Gives a function that turns a voucher into a printable page and sends it to the printer. The
 * store's name, logo and tax number come from a hook, while session, settings and currency are
 * read at the moment of printing.
 */
import { useAppStore } from '#src/core/app-store.ts'
import { sessionDisplayName } from '#src/core/session.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { type Voucher, waitingVoucherNote } from '#src/domain/accounting/vouchers.ts'
import { voucherHtml } from '#src/print/voucher-document.ts'
import { usePrintedStore } from '#src/ui/printed-store.ts'
import { printDocumentHtml } from '#src/ui/report-print.ts'
import { toast } from '#src/ui/toast.tsx'

/** Prints a voucher to be signed, in the name of whoever prints it. */
export function usePrintVoucher(): (voucher: Voucher) => void {
  const { name, logo, taxNumber = '' } = usePrintedStore()
  return (voucher) => {
    // Read through getState on each call, so a print uses the user and settings of that moment,
    // and the hook does not render again when they change.
    const { session, settings, money, currency } = useAppStore.getState()
    const html = voucherHtml(
      {
        isReceipt: voucher.type === 'receipt',
        voucherNumber: voucher.voucher_number,
        partyName: voucher.party_name ?? '',
        amount: voucher.amount,
        method: voucher.method,
        // What the list says of a voucher that waits is no purpose.
        description: voucher.notes === waitingVoucherNote ? null : voucher.notes,
        date: voucher.voucher_date,
        userName: session && sessionDisplayName(session),
      },
      {
        businessName: name,
        taxNumber,
        logo,
        currency,
        fmt: (amount) => money.format(amount),
        lang: storeSetting('receipt_lang', settings),
      },
    )
    // Callers do not wait for printing; a failure reaches the user as a toast.
    void printDocumentHtml(html).catch(toast.error)
  }
}
