/*
 * Finds the electronic tax document of a sale or a refund, lets it be signed by hand, and shows
 * its state with the reasons of a refusal. The hook first queries the document; only when that is
 * missing or refused does it ask whether the store is registered, and both answers together decide
 * if signing is offered. Signing names the document query as the one to refresh, so the new state
 * comes back by the same path. The badge holds no state and draws whatever document it is given.
 */
import { useQuery } from '@tanstack/react-query'
import { useCountry } from '#src/core/current-country.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { zatcaService } from '#src/domain/einvoice/zatca-service.ts'
import { refundsApi } from '#src/domain/sales/refunds.ts'
import type { ZatcaDocumentRef } from '#src/domain/sales/sale-records.ts'
import { salesApi } from '#src/domain/sales/sales.ts'
import { downloadBytes } from '#src/print/download-bytes.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'

/**
 * In milliseconds. Within this time a component that mounts again gets the cached answer without
 * another request.
 */
const aMinute = 60_000

/**
 * The words differ between sale and refund, so the caller supplies them; prepared receives the
 * status that the service gave back.
 */
type SignTexts = { signed: string; prepared: (status: string) => string; failure: string }

/**
 * The tax authority's document of a sale or a refund, and how it gets one by hand. Saudi stores alone have any; a sale
 * without an identifier on the server has none yet.
 */
export function useEInvoice(
  kind: 'sale' | 'refund',
  id: string | null,
  isSignable: boolean,
  texts: SignTexts,
) {
  const api = useApi()
  const { isSaudi } = useCountry()
  // The identifier sits under a different name for each kind, so a sale and a refund with equal
  // ids never share a cache entry.
  const documentKey = queryKeys.list('zatca_invoices', kind === 'sale' ? { saleId: id } : { refundId: id })
  const document = useQuery({
    queryKey: documentKey,
    // The empty text only satisfies the type: the query is disabled while the id is null.
    queryFn: () =>
      kind === 'sale' ? salesApi.zatcaBySale(api, id ?? '') : refundsApi.zatcaByRefund(api, id ?? ''),
    enabled: isSaudi && id !== null,
    staleTime: aMinute,
  })
  // A refused one counts for nothing: another can follow it.
  const refused = document.data?.status === 'rejected' ? document.data : null
  // Null is an answer, that there is no document, while undefined means not loaded or not asked.
  // Comparing with null keeps the signing button from flashing up during loading.
  const isUnsigned = isSignable && (document.data === null || refused !== null)
  const registration = useQuery({
    queryKey: queryKeys.list('zatca_status_summary', 'detail'),
    queryFn: () => zatcaService.statusSummary(api),
    enabled: isSaudi && isUnsigned,
    staleTime: aMinute,
  })
  const signing = useAction({
    // A refused document hands over its id, so the service knows which one the new one follows; a
    // first signing passes undefined.
    call: () => zatcaService.sign(api, kind, id ?? '', refused?.id),
    // Rejection is tested first, because a document can be known already and still be refused, and
    // that must not read as success. The branches that return null have shown their own toast. An
    // empty status is announced as pending.
    success: ({ status, already_signed: isKnown }) => {
      if (status === 'rejected') {
        toast.error('رفضت هيئة الزكاة والضريبة هذا المستند أيضاً — راجع السبب')
        return null
      }
      if (isKnown || status === 'cleared' || status === 'reported') return texts.signed
      toast.info(texts.prepared(status || 'pending'))
      return null
    },
    failure: texts.failure,
    refresh: [documentKey],
  })
  // Signing needs the registration to be confirmed as true, so it stays unavailable while that
  // query is loading or has failed without data.
  return {
    document: document.data ?? null,
    /** Nothing that the authority knows of: the sale may still be voided. */
    isDocumented: Boolean(document.data) && refused === null,
    canSign: isUnsigned && registration.data?.onboarded === true,
    signing,
  }
}

type EInvoiceBadgeProps = {
  document: ZatcaDocumentRef
  /** What the document is, before its counter and its state. */
  title: string
  /**
   * Wording for each status; a status without an entry is shown as it came.
   */
  states: Readonly<Record<string, string>>
  fileName: string
  /** Makes another one; only asked for where the authority has refused this one. */
  again: { run: () => unknown; busy: boolean } | false
}

/**
 * Refusal switches the colour, icon and title, hides the state text and lists the errors. The
 * button for another document needs both a refusal and a caller that passed again, so false
 * removes it.
 */
export function EInvoiceBadge({ document, title, states, fileName, again }: EInvoiceBadgeProps) {
  const { icv, status, signed_xml: xml, errors = [] } = document
  const isRefused = status === 'rejected'
  // The button exists only when there is XML, so the empty fallback is for the type alone.
  // TextEncoder writes UTF-8, which matches the charset declared with the download.
  function download(): void {
    downloadBytes(new TextEncoder().encode(xml ?? ''), `${fileName}.xml`, 'application/xml;charset=utf-8')
    toast.success(`تم تنزيل ${fileName}.xml`)
  }
  return (
    <div
      className={classNames(
        'flex flex-wrap items-center gap-x-3 gap-y-1 rounded-lg px-3 py-1.5 text-xs',
        isRefused ? 'bg-danger-light' : 'bg-success-light',
      )}
    >
      <Icon
        name={isRefused ? 'warning' : 'verified'}
        size={16}
        className={isRefused ? 'text-danger' : 'text-success'}
      />
      <span className="font-bold">{isRefused ? 'رفضت هيئة الزكاة والضريبة المستند' : title}</span>
      <span>
        العدّاد <span className="num">{`ICV #${icv ?? '—'}`}</span>
      </span>
      <span className="flex-1">{!isRefused && (states[status ?? ''] ?? status)}</span>
      {isRefused && again && (
        <Button size="sm" loading={again.busy} onClick={() => void again.run()}>
          إصدار من جديد
        </Button>
      )}
      {xml && (
        <Button size="sm" icon="download" onClick={download}>
          تنزيل XML
        </Button>
      )}
      {isRefused && (
        <div className="basis-full">
          {errors.map(({ message }) => (
            <p key={message} className="text-danger">
              <bdi>{message}</bdi>
            </p>
          ))}
          <p>صحّح ما رفضته الهيئة، كبيانات العميل، ثم أصدر المستند من جديد.</p>
        </div>
      )}
    </div>
  )
}
