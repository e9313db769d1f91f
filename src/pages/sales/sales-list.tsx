/*
 * Puts the sales register together: figures, filters, notices, the list and the dialogs for one
 * sale. useSalesList supplies rows and sums, and a single dialog state says which sale is open and
 * whether its details or its refund are shown. Rows and the detail dialog share one set of
 * callbacks, so refund and void permissions are applied in one place. Voiding, refreshing and a
 * finished refund all work with salesQueries. An invoice number in the address opens its sale
 * through the same function as a click on a row.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { useCanAccess, useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useViewport } from '#src/core/use-viewport.ts'
import { RefundExchangeDialog } from '#src/domain/sales/refund-dialog/refund-exchange-dialog.tsx'
import { salesApi } from '#src/domain/sales/sales.ts'
import type { SalesRegisterRow } from '#src/domain/sales/sales-register.tsx'
import { offlineQueueRoute } from '#src/offline/status-texts.ts'
import { useAfterRefund } from '#src/print/refund-receipt.ts'
import { reprintSaleWithNotice, useSalePrintOptions } from '#src/print/reprint-sale.ts'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Badge, Notice } from '#src/ui/notice.tsx'
import { noServerConnectionText, offlineWillLoadText } from '#src/ui/query-state.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { EmptyState } from '#src/ui/states.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { currentRow } from './queued-rows.ts'
import { SaleCard, saleColumns } from './sale-columns.tsx'
import { SaleDetailDialog } from './sale-detail-dialog.tsx'
import { salesExportTable } from './sales-export.ts'
import { SalesFigures, SalesFilterBar, SellerChips } from './sales-filters.tsx'
import { salesQueries } from './sales-queries.ts'
import { useRefresh } from './use-refresh.ts'
import { useSalesList } from './use-sales-list.ts'

/**
 * One value serves both dialogs, so starting a refund from the details replaces them and the two
 * are not open together. Null means that both are closed.
 */
type OpenDialog = { kind: 'detail' | 'refund'; sale: SalesRegisterRow } | null

/** The register of all sales, with those on top that this device has not handed over yet. */
export function SalesListPage() {
  const api = useApi()
  const money = useMoney()
  const { w } = useViewport()
  const printOptions = useSalePrintOptions()
  const mayRefund = useHasPermission('refunds')
  const mayVoid = useHasPermission('void_sale')
  // rows can be undefined, hence the fallbacks below. everything is a function, called only when
  // the user exports.
  const { list, query, stats, figures, queuedRows, rows, everything, seesAll } = useSalesList()
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)
  const show = (sale: SalesRegisterRow) => setDialog({ kind: 'detail', sale })
  useInvoiceInAddress(show)
  const refresh = useRefresh(salesQueries)
  const afterRefund = useAfterRefund(refresh)

  // The question is built from the sale given to run. The refreshed queries reach beyond sales to
  // products and customers, since voiding returns the stock and reverses the entries. busy is
  // handed to the detail dialog, which disables its close, refund and void buttons meanwhile.
  const voiding = useAction({
    call: (sale: SalesRegisterRow, key) => salesApi.voidSale(api, sale.id, null, key),
    confirm: ({ invoice_number }) => ({
      title: 'إلغاء الفاتورة',
      body: `هل تريد إلغاء الفاتورة ${invoice_number}؟\nسيُعاد المخزون وتُعكس القيود. لا يمكن التراجع.`,
      confirmLabel: 'إلغاء الفاتورة',
      cancelLabel: 'تراجع',
      danger: true,
    }),
    success: 'تم إلغاء الفاتورة',
    refresh: salesQueries,
    onDone: close,
  })
  // Spreading false adds nothing, so without the permission the key is absent altogether. The
  // detail dialog takes that absence as the sign to leave the button out.
  const actions = {
    onPrint: (sale: SalesRegisterRow) => void reprintSaleWithNotice(api, sale, printOptions),
    onShow: show,
    ...(mayRefund && { onRefund: (sale: SalesRegisterRow) => setDialog({ kind: 'refund', sale }) }),
    ...(mayVoid && { onVoid: (sale: SalesRegisterRow) => void voiding.run(sale) }),
  }
  // Pages count from zero. Testing the page first keeps the pager on a later page that turns out
  // empty, so the user can still go back. On the first page a server row is needed: with queued
  // rows alone there is no pager.
  const hasPages = list.page > 0 || rows?.some((row) => !row.offline_pending)
  // Counts the queued rows among the listed ones: two of them above twenty from the server give 2,
  // and rows not yet loaded give 0.
  const waiting = rows?.filter((row) => row.offline_pending).length ?? 0

  // The dialog state holds the row as it was when opened, so the details get their sale through
  // currentRow, given the listed and the queued rows as well. The pager total is the listed count;
  // without figures it is 0 once stats exist and null, for unknown, before that. Export stays
  // disabled while nothing is listed. The refund dialog remains mounted and is steered by open,
  // unlike the details, which are mounted only when shown.
  return (
    <Page>
      <PageHeader
        title="المبيعات"
        subtitle={seesAll ? undefined : <Badge>تُعرض مبيعاتك فقط</Badge>}
        actions={
          <>
            <RefreshButton query={{ isRefetching: query.isRefetching, refetch: refresh }} />
            <ExportButton
              disabled={!figures?.listed}
              payload={async () => salesExportTable(await everything(), list.filters.date, money)}
            />
          </>
        }
      />
      {stats && <SalesFigures figures={figures} />}
      {seesAll && stats && stats.sellers.length > 0 && (
        <SellerChips
          stats={stats}
          value={list.filters.userId}
          onChange={(userId) => list.setFilter('userId', userId)}
        />
      )}
      <SalesFilterBar list={list} />
      {figures && figures.pending_count > 0 && (
        <AwaitedTransfers count={figures.pending_count} total={money.format(figures.pending_total)} />
      )}
      {waiting > 0 && (
        <Notice kind="warning" className="text-xs">
          <span>
            {waiting} فاتورة معلّقة بلا اتصال (OFF-…) في أعلى الجدول — تُرحَّل تلقائياً عند عودة الاتصال وتحمل
            حينها رقماً رسمياً؛ غير محسوبة في الإحصائيات حتى الترحيل.
          </span>{' '}
          <Link to={offlineQueueRoute} className="font-bold underline">
            الفواتير المعلّقة
          </Link>
        </Notice>
      )}
      <ListBody
        query={query}
        rows={rows}
        rowKey={(sale) => sale.id}
        columns={saleColumns(money, actions, w >= 1200)}
        card={(sale) => <SaleCard sale={sale} money={money} {...actions} />}
        onRowClick={show}
        dense
        empty={
          list.filtered
            ? { icon: 'receipt', title: 'لا توجد مبيعات', hint: 'لا شيء يطابق البحث والفلاتر المحددة' }
            : { icon: 'receipt', title: 'لا توجد مبيعات', hint: 'ابدأ عمليات البيع من نقطة البيع' }
        }
        offline={<EmptyState icon="wifiOff" title={noServerConnectionText} hint={offlineWillLoadText} />}
        // What waits on this device is on no page of the server's.
        {...(hasPages && { pager: { ...list, total: figures?.listed ?? (stats ? 0 : null) } })}
      />
      {dialog?.kind === 'detail' && (
        <SaleDetailDialog
          sale={currentRow(dialog.sale, [...(rows ?? []), ...queuedRows])}
          busy={voiding.busy}
          onClose={close}
          onReprint={(sale, mode) => void reprintSaleWithNotice(api, sale, printOptions, mode)}
          onRefund={actions.onRefund}
          onVoid={actions.onVoid}
        />
      )}
      <RefundExchangeDialog
        open={dialog?.kind === 'refund'}
        initialSale={dialog?.sale}
        onClose={close}
        onDone={afterRefund}
      />
    </Page>
  )
}

function AwaitedTransfers({ count, total }: { count: number; total: string }) {
  const path = '/transfer-reconciliation'
  // Access decides on the link alone; a user who may not open the matching page still learns that
  // these transfers are left out of the figures.
  const { allowed } = useCanAccess(path)
  return (
    <Notice kind="warning" className="text-xs">
      <span>
        لديك {count} عملية تحويل (بنكك) بحالة «بانتظار المطابقة» بقيمة {total} — غير محتسبة في الإحصائيات
        والتقارير المالية حتى اعتمادها.
      </span>{' '}
      {allowed && (
        <Link to={path} className="font-bold underline">
          صفحة مطابقة التحويلات
        </Link>
      )}
    </Notice>
  )
}

/** `/sales?invoice=INV-000123` opens that sale, once. */
function useInvoiceInAddress(show: (sale: SalesRegisterRow) => void): void {
  const api = useApi()
  const [params, setParams] = useSearchParams()
  const number = params.get('invoice')
  // As an Effect Event this reads the current api and show without making them dependencies. show
  // is a new function on each render, so as a dependency it would run the effect again each time.
  const open = useEffectEvent(async (wanted: string) => {
    // An invoice that is not found and a lookup that fails get different messages. The failure has
    // to be caught here, because the effect discards the promise and nobody else would handle it.
    try {
      const sale = await salesApi.byInvoice(api, wanted)
      if (sale) show(sale)
      else toast.error('لم يتم العثور على الفاتورة')
    } catch (failure) {
      toast.error(failure)
    }
  })
  useEffect(() => {
    // Covers both a missing and an empty invoice parameter, and also the run that follows the
    // clearing below.
    if (!number) return
    void open(number)
    // Drops the whole query string as soon as the lookup has started, so that a reload does not
    // open the sale again. number then becomes null and the next run stops at the check above,
    // while the lookup already under way goes on. Replacing the history entry keeps the Back
    // button from returning to the address with the invoice in it.
    setParams({}, { replace: true })
  }, [number, setParams])
}
