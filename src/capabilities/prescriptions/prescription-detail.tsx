/*
 * Shows one prescription in a dialog: its people, diagnosis and dates, the numbered medicines with
 * their dosage, and any notes. Everything is drawn from the prescription passed in, with nothing
 * fetched or kept here. Closing, printing and making dosage labels are handed back to the caller.
 */
import { formatDateTime } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty } from '#src/core/numbers.ts'
import { withDoctorTitle } from '#src/domain/clinic/doctors.ts'
import { Button } from '#src/ui/button.tsx'
import { InfoRow } from '#src/ui/card.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { InOrder, Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import {
  dosageText,
  type Prescription,
  prescriptionInvoiceNumber,
  prescriptionStatuses,
} from './prescriptions.ts'

/**
 * The two print callbacks receive the whole prescription, so the caller needn't remember which one
 * is open.
 */
interface PrescriptionDetailDialogProps {
  rx: Prescription
  /**
   * The dialog is open for as long as it is rendered, so the caller has to stop rendering it here.
   */
  onClose: () => void
  onPrint: (rx: Prescription) => void
  /**
   * Can't be called from the button for a prescription without medicines, since that button is
   * disabled then. Printing stays possible.
   */
  onLabels: (rx: Prescription) => void
}

/**
 * Medicines are numbered from 1 in the order of the prescription, and one without a dosage says so
 * instead of leaving a gap. The dispensing time and the notes appear only when they are there,
 * while patient, doctor and diagnosis keep their row and show a dash.
 */
export function PrescriptionDetailDialog({ rx, onClose, onPrint, onLabels }: PrescriptionDetailDialogProps) {
  // When this is empty, the invoice row is left out altogether.
  const invoice = prescriptionInvoiceNumber(rx)
  // Trimmed before the title is added: a name of spaces becomes an empty string, skips
  // withDoctorTitle and ends as a dash, where otherwise a title could stand without a name.
  const doctor = rx.doctor_name?.trim()
  // Null, undefined and the empty string all give the dash. This lets the doctor's row pass on the
  // result of its && test as it is.
  const name = (text: string | null | undefined) => (text ? <Name joined>{text}</Name> : '—')
  return (
    <Modal
      open
      onClose={onClose}
      title={
        <span className="flex items-center gap-2">
          {rx.rx_number ? <span className="num">{rx.rx_number}</span> : withEnglish('وصفة', 'Prescription')}
          <Badge {...prescriptionStatuses.badge(rx.status)} />
        </span>
      }
      footer={
        <>
          <Button onClick={onClose}>إغلاق</Button>
          <Button icon="sell" disabled={rx.items.length === 0} onClick={() => onLabels(rx)}>
            ملصقات الجرعة
          </Button>
          <Button variant="primary" icon="print" onClick={() => onPrint(rx)}>
            طباعة
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <div>
          <InfoRow label="المريض" value={name(rx.patient_name)} />
          <InfoRow label="الطبيب" value={name(doctor && withDoctorTitle(doctor))} />
          <InfoRow label="التشخيص" value={name(rx.diagnosis)} />
          <InfoRow label="التاريخ" value={<span className="num">{formatDateTime(rx.created_at)}</span>} />
          {invoice && <InfoRow label="الفاتورة" value={<b className="num text-success-ink">{invoice}</b>} />}
          {rx.dispensed_at && (
            <InfoRow label="صُرفت" value={<span className="num">{formatDateTime(rx.dispensed_at)}</span>} />
          )}
        </div>
        <section>
          <SectionTitle>الأدوية</SectionTitle>
          <ol className="divide-y divide-border">
            {rx.items.map((item, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and may name a medicine twice
              <li key={`${item.product_id}-${place}`} className="flex items-center gap-3 py-2 text-sm">
                <span className="num w-5 text-secondary">{place + 1}</span>
                <span className="flex min-w-0 flex-1 flex-col items-start">
                  <Name joined className="font-semibold">
                    {item.product_name}
                  </Name>
                  {dosageText(item) ? (
                    <Name joined className="text-secondary text-xs">
                      {dosageText(item)}
                    </Name>
                  ) : (
                    <span className="text-secondary text-xs">بلا جرعة محددة</span>
                  )}
                </span>
                <b className="num">{`× ${formatQty(item.qty)}`}</b>
              </li>
            ))}
          </ol>
        </section>
        {rx.notes && (
          <p translate="no" className="whitespace-pre-line text-secondary text-sm">
            <InOrder>{rx.notes}</InOrder>
          </p>
        )}
      </div>
    </Modal>
  )
}
