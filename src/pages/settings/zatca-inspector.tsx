/*
 * Renders one signed e-invoice document in a modal, from the values it is handed and without
 * fetching or keeping state. The QR content is broken into its TLV fields by describeZatcaTlv and
 * listed below the identifiers and hashes that tie the document to the one before it. What the
 * authority answered goes through Remarks twice, first the errors and then the warnings. The
 * parent owns the selection: it opens the modal by passing a document, and closing or downloading
 * is reported back to it through callbacks.
 */
import { describeZatcaTlv } from '#src/domain/einvoice/qr-content.ts'
import type { ZatcaDocumentDetail, ZatcaRemark } from '#src/domain/einvoice/zatca-service.ts'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Badge, Notice } from '#src/ui/notice.tsx'
import { QrCode } from '#src/ui/qr-code.tsx'
import { toast } from '#src/ui/toast.tsx'

export interface ZatcaInspectorProps {
  /**
   * Null means that nothing is selected, and no modal is rendered then.
   */
  document: ZatcaDocumentDetail | null
  onClose: () => void
  onDownload: (document: ZatcaDocumentDetail) => void
}

/** What a signed document says of itself, and what the authority said of it. */
export function ZatcaInspector({ document, onClose, onDownload }: ZatcaInspectorProps) {
  // This component calls no hook, so it may return early here. A hook added later has to stand
  // above this line, or the number of hooks would change as soon as a document is selected.
  if (!document) return null
  const fields = describeZatcaTlv(document.qr)
  // Each label doubles as the React key of its row, so no two may be equal. The trailing space
  // keeps label and value apart, since both are shown inline. An empty PIH shows as a dash.
  const facts: [string, string][] = [
    ['المعرّف العالمي (UUID): ', document.uuid],
    ['العدّاد التتابعي (ICV): ', `#${document.icv}`],
    ['بصمة المستند الحالي (Invoice Hash): ', document.invoice_hash],
    ['بصمة المستند السابق (PIH): ', document.pih || '—'],
  ]
  return (
    <Modal
      open
      size="lg"
      title={`تفاصيل التوقيع الرقمي وحقول زاتكا — ${document.invoice_number}`}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>إغلاق</Button>
          {document.signed_xml && (
            <Button
              variant="primary"
              icon="download"
              onClick={() => {
                onDownload(document)
                toast.success(`تم تنزيل ${document.invoice_number}.xml`)
              }}
            >
              تنزيل ملف XML الموقّع (UBL 2.1)
            </Button>
          )}
        </>
      }
    >
      <div className="flex flex-col gap-4 text-sm">
        <div className="flex flex-wrap items-start gap-4">
          {document.qr && (
            <QrCode data={document.qr} size={132} label="رمز استجابة سريعة زاتكا المرحلة الثانية" />
          )}
          <dl className="flex min-w-60 flex-1 flex-col gap-1.5">
            {facts.map(([label, value]) => (
              <div key={label}>
                <dt className="inline text-secondary">{label}</dt>
                <dd className="num inline whitespace-normal break-all font-mono text-xs">{value}</dd>
              </div>
            ))}
          </dl>
        </div>
        <Remarks kind="danger" title="أخطاء بوابة زاتكا:" remarks={document.errors} />
        <Remarks kind="warning" title="تنبيهات بوابة زاتكا:" remarks={document.warnings} />
        <div>
          <h3 className="mb-2 font-bold">حقول رمز QR المشفّرة (TLV — {fields.length} حقول):</h3>
          <ul className="flex flex-col gap-2">
            {fields.map(({ tag, label, value, isCrypto }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a faulty code may hold the same field twice
              <li key={index} className="flex items-center gap-x-2 max-sm:flex-wrap">
                <Badge tone={isCrypto ? 'primary' : 'neutral'}>Tag {tag}</Badge>
                <span className="shrink-0 text-secondary text-xs">{label}</span>
                <span
                  dir="auto"
                  title={value}
                  className="min-w-0 flex-1 truncate font-mono text-xs max-sm:basis-full"
                >
                  {value}
                </span>
              </li>
            ))}
          </ul>
        </div>
      </div>
    </Modal>
  )
}

interface RemarksProps {
  kind: 'danger' | 'warning'
  title: string
  remarks: readonly ZatcaRemark[]
}

function Remarks({ kind, title, remarks }: RemarksProps) {
  // Without remarks the whole notice is left out, title included, so no empty box appears. A
  // remark with code X1 and message M reads "[X1] M", one without a code just "M".
  if (remarks.length === 0) return null
  return (
    <Notice kind={kind} title={title}>
      {remarks.map(({ code, message }) => (
        <p key={`${code}${message}`} dir="auto">
          {code ? `[${code}] ${message}` : message}
        </p>
      ))}
    </Notice>
  )
}
