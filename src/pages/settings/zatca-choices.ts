/*
 * Holds the choices and wording for electronic invoicing: environments, invoice types, document
 * states and document kinds. The option lists feed select fields, and the status tables give
 * badges their label and tone.
 */
import type { ZatcaDocumentRow } from '#src/domain/einvoice/zatca-service.ts'
import { statusTable } from '#src/ui/status-table.ts'

export const zatcaEnvironmentOptions = [
  { value: 'mock', label: 'محاكاة محلية فورية (Mock — للتجربة والاعتماد الداخلي)' },
  { value: 'sandbox', label: 'بيئة مطوّري زاتكا التجريبية (Developer Portal)' },
  { value: 'simulation', label: 'بيئة المحاكاة الرسمية (Fatoora Simulation)' },
  { value: 'production', label: 'الإنتاج الفعلي الرسمي (Fatoora Production)' },
]

/** As the badge of the current environment names them. */
export const zatcaEnvironmentLabels = statusTable([
  { key: 'mock', label: 'محاكاة محلية (Mock)' },
  { key: 'sandbox', label: 'بوابة المطورين (Sandbox)' },
  { key: 'simulation', label: 'محاكاة فاتورة (Simulation)' },
  { key: 'production', label: 'إنتاج فعلي (Production)', tone: 'primary' },
])

/**
 * By these labels the first digit stands for standard invoices and the second for simplified ones,
 * so 1100 covers both.
 */
export const zatcaInvoiceTypeOptions = [
  { value: '1100', label: 'مبسّطة وضريبية معاً (B2C للأفراد + B2B للشركات — 1100)' },
  { value: '0100', label: 'فاتورة ضريبية مبسّطة فقط (B2C للأفراد — 0100)' },
  { value: '1000', label: 'فاتورة ضريبية قياسية فقط (B2B للشركات — 1000)' },
]

export const zatcaStatusLabels = statusTable([
  { key: 'cleared', label: 'معتمدة (Cleared)', tone: 'success' },
  { key: 'reported', label: 'مبلّغة (Reported)', tone: 'success' },
  { key: 'warning', label: 'مقبولة بتحذير', tone: 'warning' },
  { key: 'pending', label: 'بانتظار الإبلاغ', tone: 'primary' },
  { key: 'rejected', label: 'مرفوضة', tone: 'danger' },
])

/**
 * The document type is tested first, so a credit note is named as such whatever its subtype.
 * Everything else is labelled 388, and a subtype other than 0100000 reads as simplified. Here
 * 0100000 means standard, unlike the option 0100 above, which means simplified.
 */
export function zatcaDocTypeLabel(row: Pick<ZatcaDocumentRow, 'doc_type' | 'subtype'>): string {
  if (row.doc_type === '381') return 'إشعار دائن (381)'
  return row.subtype === '0100000' ? 'ضريبية B2B (388)' : 'مبسّطة B2C (388)'
}
