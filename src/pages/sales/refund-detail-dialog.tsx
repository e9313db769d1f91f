/*
 * Shows one refund in a modal: its facts, the returned goods and, for an exchange, the goods taken
 * instead with the difference in money. The refund itself comes from the list row, while its lines
 * and the exchange sale are loaded by separate queries, so one half can fail and be retried
 * without the other. Signing the credit note and printing run as actions whose busy state drives
 * the buttons.
 */
import { useQuery } from '@tanstack/react-query'
import { useMoney } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type RefundListRow, refundsApi } from '#src/domain/sales/refunds.ts'
import { salesApi } from '#src/domain/sales/sales.ts'
import { printRefund } from '#src/print/refund-receipt.ts'
import { useSalePrintOptions } from '#src/print/reprint-sale.ts'
import { Button } from '#src/ui/button.tsx'
import { SectionHeading } from '#src/ui/card.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { isQueryPending, QueryLoadState, type QueryState } from '#src/ui/query-state.tsx'
import { ErrorState } from '#src/ui/states.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { EInvoiceBadge, useEInvoice } from './e-invoice.tsx'
import { Fact, Facts } from './facts.tsx'
import { GoodsLines } from './goods-lines.tsx'
import { RefundKind } from './refund-kind.tsx'

export function RefundDetailDialog({ refund, onClose }: { refund: RefundListRow; onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  const { id, exchange_sale_id: exchangeId } = refund
  const items = useQuery({
    queryKey: queryKeys.one('refund_items', id),
    queryFn: () => refundsApi.items(api, id),
  })
  // Runs only for an exchange. The empty-string fallbacks satisfy the types and are never sent,
  // because the query is disabled while `exchangeId` is null.
  const exchange = useQuery({
    queryKey: queryKeys.one('exchange-sale', exchangeId ?? ''),
    queryFn: async () => {
      // Neither request needs the other's answer, so they go out together; if one fails, the whole
      // query does and a retry repeats both.
      const [sale, goods] = await Promise.all([
        salesApi.byId(api, exchangeId ?? ''),
        salesApi.items(api, exchangeId ?? ''),
      ])
      // When the sale is null, `data` is null too. The render below tells this from undefined:
      // null leaves the section with its heading alone, undefined shows loading or the error.
      return sale && { sale, goods }
    },
    enabled: exchangeId !== null,
  })
  // `document` decides between offering the signature and showing the badge: the footer's button
  // needs `canSign` and no document yet, whereas the badge gets `signing` to repeat it.
  const { document, canSign, signing } = useEInvoice('refund', id, true, {
    signed: 'تم توثيق الإشعار الدائن (381) للمرتجع لدى زاتكا بنجاح',
    prepared: (status) => `تم إنشاء التوقيع الرقمي للإشعار الدائن (${status})`,
    failure: 'تعذّر توقيع الإشعار الدائن لزاتكا',
  })
  const printOptions = useSalePrintOptions()
  const print = useAction({
    call: () => printRefund(api, id, printOptions),
    failure: 'حدث خطأ أثناء الطباعة',
  })
  // Lines of the exchange sale get their tax added before the price of a piece is worked out: 2
  // pieces with total 200 and tax 30 make 230, shown at 115 each. Refund lines go in as they are,
  // since their totals already hold the tax. A quantity of 0 gives a price of 0 rather than a
  // division by zero. While signing runs, the modal is marked busy and the close button is
  // disabled.
  return (
    <Modal
      open
      size="lg"
      busy={signing.busy}
      onClose={onClose}
      title={
        <span className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <Icon name={exchangeId ? 'swap' : 'undo'} />
          <span>{exchangeId ? 'استبدال فاتورة' : 'مرتجع فاتورة'}</span>
          <span className="num">{refund.invoice_number ?? '-'}</span>
          <span className="num font-normal text-secondary text-xs">{formatDateTime(refund.created_at)}</span>
          <RefundKind refund={refund} />
        </span>
      }
      footer={
        <>
          {canSign && !document && (
            <Button variant="primary" loading={signing.busy} onClick={() => void signing.run()}>
              توقيع وإرسال لزاتكا (381)
            </Button>
          )}
          <Button disabled={signing.busy} onClick={onClose}>
            إغلاق
          </Button>
          <Button icon="print" loading={print.busy} onClick={() => void print.run()}>
            طباعة
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-3">
        <Facts>
          <Fact label="المستخدم">
            <Name>{refund.user_name ?? '-'}</Name>
          </Fact>
          <Fact label="السبب">
            {refund.reason?.trim() ? <Name written>{refund.reason}</Name> : 'غير محدد'}
          </Fact>
          <Fact label="المبلغ">
            <span className="num">{money.format(refund.total)}</span>
          </Fact>
        </Facts>
        {document && (
          <EInvoiceBadge
            document={document}
            title={`إشعار دائن موثّق (زاتكا ٢ — ${document.doc_type || '381'})`}
            states={documentStates}
            fileName={refund.refund_number || `CN-${refund.invoice_number ?? id.slice(0, 8)}`}
            again={canSign && signing}
          />
        )}
        <SectionHeading>العناصر المرتجعة:</SectionHeading>
        {items.data ? <GoodsLines goods={items.data.map(pricedAsPaid)} /> : <NotRead query={items} />}
        {exchangeId && (
          <>
            <SectionHeading>المنتجات البديلة:</SectionHeading>
            {exchange.data ? (
              <>
                <GoodsLines
                  goods={exchange.data.goods.map((line) =>
                    pricedAsPaid({ ...line, total: line.total + line.tax_amount }),
                  )}
                />
                <Difference returned={refund.total} taken={exchange.data.sale.total} />
              </>
            ) : (
              exchange.data !== null && <NotRead query={exchange} />
            )}
          </>
        )}
      </div>
    </Modal>
  )
}

const documentStates = { cleared: 'معتمد (Cleared)', reported: 'مبلّغ (Reported)', pending: 'قيد الإرسال' }

/**
 * Used only where a query has no data, so what isn't pending here is treated as failed. Goods that
 * were already loaded stay on screen if a later refetch fails.
 */
const NotRead = ({ query }: { query: QueryState & { refetch: () => unknown } }) =>
  isQueryPending(query) ? (
    <QueryLoadState q={query} />
  ) : (
    <ErrorState error={query.error} onRetry={() => void query.refetch()} />
  )

/** A piece at the customer's price, so that both halves of an exchange can be compared: their totals hold the tax. */
const pricedAsPaid = <Line extends { total: number; quantity: number }>(line: Line) => ({
  ...line,
  unit_price: line.quantity > 0 ? line.total / line.quantity : 0,
})

/** What changed hands when the goods were exchanged. */
function Difference({ returned, taken }: { returned: number; taken: number }) {
  // The sign picks the label and the tone, and the amount is shown without it. Returned 115 and
  // taken 92 give 23 owed to the customer; returned 100 and taken 130 give 30 that the customer
  // paid.
  const money = useMoney()
  const difference = returned - taken
  // An even exchange falls on this side and shows as 0 owed to the customer.
  const isOwed = difference >= 0
  return (
    <div className="rounded-lg bg-surface-variant px-3.5 py-2">
      <SummaryRow label="مبلغ المرتجع" value={money.format(returned)} />
      <SummaryRow label="مبلغ البديل" value={money.format(taken)} />
      <SummaryRow
        bold
        label={isOwed ? 'يستحق العميل' : 'دفع العميل'}
        value={money.format(Math.abs(difference))}
        tone={isOwed ? 'success' : 'danger'}
      />
    </div>
  )
}
