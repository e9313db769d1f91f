import { EmptyState } from '#src/ui/states.tsx'
import type { PrinterFields } from './printer-settings.ts'

export interface PrinterTabProps extends PrinterFields {
  /** Every setting as the whole form would save it: the test receipt is printed with what is on the screen. */
  settings: Readonly<Record<string, string>>
}

export function PrinterTab(_: PrinterTabProps) {
  return <EmptyState icon="print" title="إعدادات الطابعة قيد التجهيز" />
}
