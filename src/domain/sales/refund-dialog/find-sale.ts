/*
 * Looks up the one sale that goods are to come back of, and tells why it can't be had when
 * something stands in the way. A typed or scanned number and a chosen row both run through `find`,
 * which first gets a row or a message, then reads the refundable sale by its id and checks that
 * something of it is left. Each run takes a new number from `turn`, and an answer is dropped once
 * a later run has begun. `readAgain` refreshes the sale that is already shown without starting a
 * run of its own.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { useOnline } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useIsOffline } from '#src/core/sync-status.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import type { RefundableSale } from '../refund-plan.ts'
import { refundsApi } from '../refunds.ts'
import { saleLookupApi } from '../sale-lookup.ts'
import type { SaleLookupRow } from '../sale-records.ts'

export const refundOfflineMessage =
  'لا يوجد اتصال بالإنترنت — المرتجعات غير متاح في وضع عدم الاتصال (البيع وحده يستمر وتُرحَّل فواتيره عند العودة)'

const offlineInvoiceRefundMessage = (reference: string) =>
  `الفاتورة ${reference} بيعت بلا اتصال ولم تُرحَّل بعد — المرتجع ممكن بعد ترحيلها برقمها الرسمي (تابعها من «الفواتير المعلّقة»)`

/**
 * Ignores case and outer spaces, so ' off-12' counts too.
 */
const isOfflineInvoiceRef = (text: string) => /^OFF-/i.test(text.trim())

/**
 * The connection may drop while the till still counts as online, so a failed request can lead to
 * the offline message as well.
 */
const failureText = (error: unknown) =>
  isConnectivityError(error) ? refundOfflineMessage : 'حدث خطأ أثناء البحث'

export function useRefundOffline(): boolean {
  // Read into a constant first: behind the `||` this hook would be skipped in some renders, and
  // React needs the same hooks in the same order each time.
  const engineOffline = useIsOffline()
  return !useOnline() || engineOffline
}

/** Why nothing of the sale can come back. */
function refusal(sale: RefundableSale): string | null {
  if (sale.status === 'voided') return 'هذه الفاتورة ملغاة — لا يمكن إرجاعها'
  if (sale.status !== 'completed') return 'لا يمكن إرجاع فاتورة ملغاة أو غير مكتملة'
  // One line with a piece left is enough, so a partly returned sale can still be opened.
  const isLeft = sale.lines.some((line) => line.remaining_qty > 0)
  return isLeft ? null : 'تم إرجاع جميع عناصر هذه الفاتورة مسبقاً'
}

/** The sale that goods come back of: typed, scanned, pressed in the list, or handed over by the page. */
export function useFindSale(initial: SaleLookupRow | undefined) {
  const api = useApi()
  const isOffline = useRefundOffline()
  const [text, setText] = useState('')
  const [sale, setSale] = useState<RefundableSale | null>(null)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  // A later choice makes the answer to an earlier one worthless.
  const turn = useRef(0)
  // `find` is rebuilt only when `api` changes, so the `sale` in its closure would be out of date;
  // the ref gives it the latest one.
  const present = useRef(sale)
  useEffect(() => {
    present.current = sale
  }, [sale])

  const find = useCallback(
    async (look: () => Promise<SaleLookupRow | string>) => {
      turn.current += 1
      const mine = turn.current
      const end = (problem: string | null) => {
        setError(problem)
        setBusy(false)
      }
      /** What finds nothing takes nothing away: the invoice before it stays, with its number in the field. */
      const findNothing = (problem: string) => {
        if (mine !== turn.current) return
        if (present.current) setText(present.current.invoice_number)
        end(problem)
      }
      setError(null)
      setBusy(true)
      try {
        const row = await look()
        if (typeof row === 'string') return findNothing(row)
        // The number goes into the field before the sale itself is read. If that read then fails,
        // `findNothing` puts back the number of the sale that stays.
        if (mine === turn.current) setText(row.invoice_number)
        const found = await refundsApi.refundableSale(api, row.id)
        if (mine !== turn.current) return
        const problem = refusal(found)
        // A sale that was found but can't be refunded does clear the one before it, unlike a
        // search that finds nothing.
        setSale(problem ? null : found)
        end(problem)
      } catch (failure) {
        findNothing(failureText(failure))
      }
    },
    [api],
  )

  const choose = useCallback(
    (row: SaleLookupRow) =>
      find(async () => {
        // A message returned here ends in `findNothing`: no request is made, and the sale chosen
        // before stays.
        if (row.status === 'voided') return 'هذه الفاتورة ملغاة — لا يمكن إرجاعها'
        return isOffline ? refundOfflineMessage : row
      }),
    [find, isOffline],
  )

  const search = (scanned?: string) => {
    const typed = (scanned ?? text).trim()
    if (!typed) return
    // Either false or the message. The number is still looked up when online, and the message is
    // used only if no row is found.
    const isWaiting = isOfflineInvoiceRef(typed) && offlineInvoiceRefundMessage(typed)
    void find(async () => {
      const found = isOffline ? null : await saleLookupApi.findByInvoice(api, typed, scanned !== undefined)
      if (found) return found
      if (isWaiting || isOffline) return isWaiting || refundOfflineMessage
      return sale ? `لم يتم العثور على الفاتورة ${typed}` : 'لم يتم العثور على الفاتورة'
    })
  }

  /** After a refusal: goods of the same sale may have come back at another till. */
  async function readAgain(): Promise<void> {
    // Takes the current turn without raising it, so a search begun meanwhile wins. If the read
    // fails, the sale stays as it was.
    const mine = turn.current
    const found = sale && (await refundsApi.refundableSale(api, sale.id).catch(() => null))
    if (!found || mine !== turn.current) return
    const problem = refusal(found)
    setSale(problem ? null : found)
    setError(problem)
  }

  // `choose` changes whenever the till goes on or off line, which runs the effect again. Emptying
  // the ref makes sure that the handed-over row is looked up once and doesn't replace a later
  // choice.
  const handedOver = useRef(initial)
  useEffect(() => {
    if (handedOver.current) void choose(handedOver.current)
    handedOver.current = undefined
  }, [choose])

  // Nothing may be confirmed of one sale while another is looked for.
  return { text, setText, sale: busy ? null : sale, busy, error, choose, search, readAgain }
}
