/*
 * Shows the cashier what was interrupted and offers to print the receipts that are still owed.
 * They come from two sources: interrupted sales, which InterruptedNotice passes to `action`, and
 * papers whose printing broke off, which stand in paperStore. Each source has its own button and
 * its own action, and a sale found in both is offered only once.
 */
import { useStore } from 'zustand'
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { arabicCountPhrase } from '#src/core/arabic-count.ts'
import { useApi } from '#src/core/runtime.tsx'
import { InterruptedLine, InterruptedNotice } from '#src/domain/interrupted/interrupted-notice.tsx'
import { type Interrupted, readInterrupted } from '#src/domain/interrupted/interrupted-store.ts'
import { Button } from '#src/ui/button.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { printPaper, printSoldReceipt } from '../checkout/after-checkout.ts'
import { type Paper, paperStore, unprintedReceipts } from '../checkout/unprinted-receipts.ts'

/** What was cut off, with the receipts that customers still wait for. */
export function TillNotice() {
  const api = useApi()
  const money = useMoney()
  const userId = useAppStore((state) => state.session?.user.id)
  const unprinted = useStore(paperStore, (state) => state.unprinted)
  // Another user's papers stay in the store but are neither shown, printed nor put away here.
  const papers = unprinted.filter((paper) => paper.userId === userId)
  const printSold = useAction({
    call: async (ones: readonly Interrupted[]) => {
      // One after the other: should a print throw, the sales after it are not tried and stay in
      // the notice.
      for (const one of ones) {
        await printSoldReceipt(api, one.id)
        void readInterrupted([one]).catch(() => undefined) // Then it is told once more.
      }
    },
  })
  const printPapers = useAction({
    call: async (wanted: readonly Paper[]) => {
      for (const paper of wanted) {
        await printPaper(api, paper)
        // Struck off one by one, after its print. If the second of three throws, the first is gone
        // from the list and two remain to be printed.
        unprintedReceipts.printed(paper.saleId)
      }
    },
  })
  return (
    <InterruptedNotice
      action={(ones) => {
        // Offers only sales known to be posted: without `sold` the comparison is false. Those
        // among the papers are left out, since the line below prints them, and a receipt would
        // else come out twice.
        const unprinted = ones.filter(
          ({ id, sold }) => sold?.pending === false && !papers.some((paper) => paper.saleId === id),
        )
        return (
          unprinted.length > 0 && (
            <PrintButton busy={printSold.busy} onClick={() => void printSold.run(unprinted)} />
          )
        )
      }}
      onClose={() => unprintedReceipts.putAway(papers)}
    >
      {papers.length > 0 && (
        <InterruptedLine message={unprintedText(papers, (amount) => money.format(amount))}>
          <PrintButton busy={printPapers.busy} onClick={() => void printPapers.run(papers)} />
        </InterruptedLine>
      )}
    </InterruptedNotice>
  )
}

const PrintButton = ({ busy, onClick }: { busy: boolean; onClick: () => void }) => (
  <Button size="sm" icon="print" disabled={busy} onClick={onClick}>
    طباعة
  </Button>
)

/** However many there are, they share a line. */
function unprintedText(papers: readonly Paper[], money: (amount: number) => string): string {
  const [first] = papers
  if (first && papers.length === 1) {
    const { invoiceNumber, total } = first.receipt
    return `انقطعت طباعة إيصال الفاتورة ${invoiceNumber} بمبلغ ${money(total)}`
  }
  const numbers = papers.map(({ receipt }) => receipt.invoiceNumber)
  // Names at most three, and the last ones: 11 to 15 give 13, 14 and 15 with an ellipsis, while
  // exactly three are all named without one.
  const named = numbers.length > 3 ? `${numbers.slice(-3).join('، ')}…` : numbers.join('، ')
  return `بقي بلا طباعة ${arabicCountPhrase(papers.length, 'إيصال', 'إيصالان', 'إيصالات')}: ${named}`
}
