/*
 * Turns a prescription into two printable HTML documents: an A5 sheet for the patient and small
 * labels for the boxes. For labels the items first become DosageLabel records, and letterSize then
 * picks a letter size for each from the length of its name and dose. Free text placed in the
 * markup here goes through printedText, and a new field has to do the same. The current time is a
 * parameter, so a caller can fix the printed date.
 */
import { formatDate } from '#src/core/dates.ts'
import { withDoctorTitle } from '#src/domain/clinic/doctors.ts'
import { documentPage, printedTable } from '#src/ui/printable-document.ts'
import { printedText } from '#src/ui/report-print.ts'
import {
  dosageText,
  type Prescription,
  prescriptionInvoiceNumber,
  prescriptionStatuses,
} from './prescriptions.ts'

// untranslated file: prescriptions and labels are Arabic, whatever the language of the screen

type Store = { businessName: string }

/**
 * The second argument is inserted as HTML, so callers have to escape stored text before they pass
 * it.
 */
const fact = (label: string, html: string) => `<div><dt>${label}:</dt><dd>${html}</dd></div>`

/** The prescription as the patient takes it along. */
export function rxPrintHtml(rx: Prescription, { businessName }: Store, now: Date = new Date()): string {
  const number = rx.rx_number ?? ''
  const invoice = prescriptionInvoiceNumber(rx)
  const doctor = rx.doctor_name?.trim()
  // The status is free text in the record. One that isn't in the table is printed as a draft, so a
  // value such as 'unknown' still gets a label.
  const status = prescriptionStatuses.rows.some(({ key }) => key === rx.status) ? rx.status : 'draft'
  const table = printedTable({
    columns: ['#', 'الدواء', 'الكمية', 'الجرعة / التكرار / المدة'],
    rows: rx.items.map((item, index) => [
      String(index + 1),
      item.product_name,
      String(item.qty),
      dosageText(item) || '—',
    ]),
  })
  return documentPage({
    title: number || 'وصفة',
    style: `@page { size: A5; margin: 10mm; }
.what { margin-bottom: 10px; padding-bottom: 8px; border-bottom: 2px solid #12203a; }
.facts div:last-child { column-span: all; }
.facts dt { min-width: 52px; }
th:nth-child(2), td:nth-child(2) { width: 38%; }
.closing { display: flex; justify-content: space-between; gap: 16px; margin-top: 12px; color: #4b5768; font-size: 11px; }
.signature { width: 50%; margin-top: 44px; margin-inline-start: auto; padding-top: 4px; border-top: 1px dashed #4b5768; text-align: center; break-inside: avoid; }`,
    body: `<h1>${printedText(businessName)}</h1>
<p class="what">وصفة طبية ${printedText(number)} · ${printedText(formatDate(rx.created_at))}</p>
<dl class="facts">${fact('المريض', printedText(rx.patient_name || '—'))}${fact('الطبيب', doctor ? printedText(withDoctorTitle(doctor)) : '—')}${fact('التشخيص', printedText(rx.diagnosis || '—'))}</dl>
${table}
${rx.notes ? `<p class="notes"><strong>ملاحظات:</strong> ${printedText(rx.notes)}</p>` : ''}
<div class="closing"><span>الحالة: ${prescriptionStatuses.label(status)}${invoice ? ` · الفاتورة ${printedText(invoice)}` : ''}</span><span>طُبعت ${printedText(formatDate(now))}</span></div>
<p class="signature">توقيع الطبيب / الصيدلي</p>`,
  })
}

/**
 * What one label says, already reduced to text, so the layout needs no prescription.
 */
export interface DosageLabel {
  productName: string
  /** May be empty. */
  dosage: string
  /**
   * Without a name the patient's line is left out.
   */
  patientName: string | null
  /**
   * Without a number the last line holds just the date.
   */
  rxNumber: string | null
}

/**
 * Gives one label per item in the order of the prescription, whatever the quantity: an item with
 * qty 3 still has one.
 */
export const dosageLabelsFromPrescription = (rx: Prescription): DosageLabel[] =>
  rx.items.map((item) => ({
    productName: item.product_name,
    dosage: dosageText(item),
    patientName: rx.patient_name,
    rxNumber: rx.rx_number,
  }))

/** Of the room for name and dose on a label, in pixels, and of a letter as a part of its size. */
const room = { width: 204, height: 76, letter: 0.56 }

/** The largest letters with which a long dose still stays on its label. */
function letterSize(...texts: readonly string[]): number {
  // Estimates the height of the texts, each starting on a new line. At size 12 a letter takes 6.72
  // pixels, so 30 letters fit on a line and 31 need two. An empty text takes no line.
  const heightWith = (size: number) =>
    texts.reduce(
      (sum, text) => sum + Math.ceil((text.length * size * room.letter) / room.width) * size * 1.35,
      0,
    )
  let size = 12
  // Goes down in half steps until the estimate fits, and stops at 4 even if it doesn't. A name of
  // 20 letters and a dose of 120 make 1 + 4 lines: 81 pixels at size 12, about 77.6 at 11.5, and
  // 74.25 at 11, which is within 76, so 11 is returned.
  while (size > 4 && heightWith(size) > room.height) size -= 0.5
  return size
}

/** One for the box of each medicine, each on a page of its own. */
export const dosageLabelsHtml = (
  labels: readonly DosageLabel[],
  { businessName }: Store,
  now: Date = new Date(),
): string =>
  documentPage({
    title: 'ملصقات الجرعة',
    style: `@page { size: 58mm 40mm; margin: 2mm; }
body { margin: 0; font-size: 10px; line-height: 1.35; }
.label { display: flex; flex-direction: column; justify-content: space-between; width: 54mm; min-height: 34mm; break-inside: avoid; }
.label:not(:last-child) { break-after: page; }
.label h2 { margin: 0 0 3px; font-size: inherit; }
.label strong { display: block; padding: 2px 0; border: solid #1a1a2e; border-width: 0.5px 0; }
@media screen { body { padding: 12px; background: #d9dee2; } .label { margin-bottom: 12px; padding: 2mm; box-sizing: content-box; background: #fff; } }`,
    body: labels
      .map(
        ({ productName, dosage, patientName, rxNumber }) => `<div class="label">
<span>${printedText(businessName)}</span>
<div style="font-size: ${letterSize(productName, dosage)}px"><h2>${printedText(productName)}</h2>
<strong>${printedText(dosage || 'حسب إرشادات الطبيب')}</strong></div>
${patientName ? `<span>المريض: ${printedText(patientName)}</span>` : ''}
<span>${rxNumber ? `وصفة ${printedText(rxNumber)} · ` : ''}${printedText(formatDate(now))}</span>
</div>`,
      )
      .join('\n'),
  })
