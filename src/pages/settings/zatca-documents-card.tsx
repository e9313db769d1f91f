/*
 * Lists the signed tax documents and lets the user inspect one, download its XML, or send the
 * pending ones again. Rows, the pending count and the loading state come from the parent, and
 * `reload` asks it to read them anew. Inspecting and downloading each fetch the document's detail
 * by its id: the first keeps it in state, which fills the inspector, and the second turns it
 * straight into a file. Failures go through `showFailure`, so a server's message is shown as it is
 * and other errors get a fixed text.
 */
import { useState } from 'react'
import { ApiError } from '#src/core/api-error.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  type ZatcaDocumentDetail,
  type ZatcaDocumentRow,
  zatcaService,
} from '#src/domain/einvoice/zatca-service.ts'
import { Button } from '#src/ui/button.tsx'
import { SectionCard } from '#src/ui/card.tsx'
import { downloadBlob } from '#src/ui/csv.ts'
import { DataTable, type DataTableColumn } from '#src/ui/data-table.tsx'
import { Badge, Notice } from '#src/ui/notice.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { showFailure } from './show-failure.ts'
import { zatcaDocTypeLabel, zatcaStatusLabels } from './zatca-choices.ts'
import { ZatcaInspector } from './zatca-inspector.tsx'

export interface ZatcaDocumentsCardProps {
  rows: readonly ZatcaDocumentRow[]
  /**
   * Shown as given and not counted from `rows`, which hold only the latest documents. The button
   * for sending again appears only above zero.
   */
  pending: number
  loading: boolean
  /** Reads status and documents again. */
  reload: () => Promise<unknown>
}

/** The last documents, each with its signed invoice and what its QR code says. */
export function ZatcaDocumentsCard({ rows, pending, loading, reload }: ZatcaDocumentsCardProps) {
  const api = useApi()
  // Null means that there is nothing to inspect; closing the inspector sets it back to null.
  const [inspected, setInspected] = useState<ZatcaDocumentDetail | null>(null)
  // The id of the row being downloaded. The action's own busy state is shared by the whole table,
  // so the id is what keeps the spinner on the row that was pressed.
  const [fetching, setFetching] = useState<string | null>(null)
  const retry = useAction({
    call: async () => {
      const outcome = await zatcaService.retryPending(api)
      // Awaited before the outcome is returned, so by the time the success message appears the
      // reading of the new states and count has finished. If this read fails, the action counts as
      // failed although the documents were sent.
      await reload()
      return outcome
    },
    success: ({ succeeded, retried }) => `اكتملت إعادة الإرسال: نجحت ${succeeded} من أصل ${retried}`,
    onError: showFailure('تعذّر إعادة إرسال الفواتير المعلّقة'),
  })
  const inspect = useAction({
    call: (row: ZatcaDocumentRow) => zatcaService.getInvoiceXml(api, row.id),
    onDone: setInspected,
    onError: showFailure('تعذّر تحميل تفاصيل التوقيع'),
  })
  const download = useAction({
    call: async (row: ZatcaDocumentRow) => {
      setFetching(row.id)
      try {
        const detail = await zatcaService.getInvoiceXml(api, row.id)
        // Thrown as an `ApiError` so that `showFailure` shows this very text; a plain `Error`
        // would be replaced by the general download message. It also keeps an empty file from
        // being saved and reported as a success.
        if (!detail.signed_xml) throw new ApiError('ملف XML غير متوفر لهذا المستند', null, 'no_xml')
        saveXml(detail)
      } finally {
        // Runs after a failure as well, or the row would keep its spinner for good.
        setFetching(null)
      }
    },
    success: (_, row) => `تم تنزيل المستند الموقّع (${row.invoice_number}.xml)`,
    onError: showFailure('تعذّر تنزيل ملف XML'),
  })

  const columns: DataTableColumn<ZatcaDocumentRow>[] = [
    { key: 'icv', header: 'ICV', ltr: true, hideOnMobile: true, cell: (row) => `#${row.icv}` },
    { key: 'number', header: 'رقم المستند', ltr: true, cell: (row) => row.invoice_number },
    { key: 'type', header: 'النوع', hideOnMobile: true, cell: zatcaDocTypeLabel },
    { key: 'status', header: 'الحالة', cell: (row) => <Badge {...zatcaStatusLabels.badge(row.status)} /> },
    {
      key: 'hash',
      header: 'البصمة (SHA-256)',
      ltr: true,
      hideOnMobile: true,
      // The first 12 characters are enough to compare rows by eye; the full hash is in the
      // tooltip.
      cell: (row) => <span title={row.invoice_hash}>{row.invoice_hash.slice(0, 12)}…</span>,
    },
    {
      key: 'time',
      header: 'التوقيت',
      ltr: true,
      hideOnMobile: true,
      cell: (row) => formatDateTime(row.created_at),
    },
    {
      key: 'actions',
      header: 'إجراءات',
      cell: (row) => (
        <span className="flex gap-1 max-md:flex-col max-md:items-start">
          <Button
            size="sm"
            variant="ghost"
            title="معاينة حقول QR التسعة والختم الرقمي"
            onClick={() => void inspect.run(row)}
          >
            فحص QR
          </Button>
          <Button
            size="sm"
            variant="ghost"
            icon="download"
            title="تنزيل الفاتورة الإلكترونية الموقّعة بصيغة UBL 2.1 XML"
            loading={fetching === row.id}
            onClick={() => void download.run(row)}
          >
            XML
          </Button>
        </span>
      ),
    },
  ]

  return (
    <SectionCard icon="history" title="٣) سجل المستندات الضريبية الموقّعة وتنزيل XML (آخر 25 مستنداً)">
      <p className="text-secondary text-sm">
        يشمل الفواتير الضريبية (388) والإشعارات الدائنة للمرتجعات (381) بسلسلة التجزئة التراكمية (ICV + PIH)
        مع إمكانية فحص حقول QR التسعة وتنزيل XML.
      </p>
      <div className="flex flex-wrap gap-2">
        <Button icon="refresh" size="sm" loading={loading} onClick={() => void reload()}>
          تحديث
        </Button>
        {pending > 0 && (
          <Button variant="primary" size="sm" loading={retry.busy} onClick={() => void retry.run()}>
            إعادة إرسال المعلّق ({pending})
          </Button>
        )}
      </div>
      {rows.length === 0 ? (
        <Notice>
          لا توجد مستندات موقّعة بعد — بمجرد تفعيل شهادة CSID ستُوقَّع كل فاتورة بيع ومرتجع تلقائياً فور إصدارها من
          الكاشير.
        </Notice>
      ) : (
        <DataTable rows={rows} columns={columns} rowKey={(row) => row.id} dense />
      )}
      <ZatcaInspector document={inspected} onClose={() => setInspected(null)} onDownload={saveXml} />
    </SectionCard>
  )
}

/**
 * Shared by the row's download button and the inspector. It works on a detail that is already
 * loaded and makes no request of its own, so the caller must see to it that `signed_xml` is there.
 * The file takes its name from the invoice number, as the success message says.
 */
const saveXml = ({ invoice_number, signed_xml }: ZatcaDocumentDetail) =>
  downloadBlob(new Blob([signed_xml], { type: 'application/xml;charset=utf-8' }), `${invoice_number}.xml`)
