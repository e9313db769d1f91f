import { Icon } from '#src/ui/icon.tsx'
import { Badge } from '#src/ui/notice.tsx'
import type { SaleItemRow, SaleListRow } from './sale-records.ts'

/** A sale as the register lists it: posted, or still waiting on this device. */
export type SalesRegisterRow = SaleListRow & { offline_pending?: OfflinePendingInfo }

export interface OfflinePendingInfo {
  items: SaleItemRow[]
  status: 'pending' | 'posting' | 'failed'
  lastError: string | null
  attempts: number
}

export const salesPaymentLabels: Readonly<Record<string, string>> = {
  cash: 'نقدي',
  credit: 'آجل',
  card: 'شبكة',
  bankak: 'بنكك',
  transfer: 'شبكة',
  wallet: 'محفظة',
  split: 'مقسّم',
}

export const salesPaymentLabel = (method: string): string =>
  (Object.hasOwn(salesPaymentLabels, method) && salesPaymentLabels[method]) || method

/** `K7Q` of `INV-K7Q-000123`; empty for numbers that name no device. */
export function deviceCodeFromInvoice(invoiceNumber: string): string {
  const parts = invoiceNumber.split('-')
  const code = parts.length >= 3 ? (parts.at(-2) ?? '') : ''
  return code.length <= 4 ? code : ''
}

export function PaymentMethodBadge({ method }: { method: string }) {
  const tone = method === 'cash' ? 'success' : method === 'credit' ? 'danger' : 'info'
  return <Badge tone={tone}>{salesPaymentLabel(method)}</Badge>
}

/** Marks a sale that the server doesn't know yet. */
export function OfflinePendingChip({ status }: Pick<OfflinePendingInfo, 'status'>) {
  const hasFailed = status === 'failed'
  return (
    <Badge tone={hasFailed ? 'danger' : 'warning'}>
      <Icon name="wifiOff" size={12} />
      {hasFailed ? 'فاشلة — بلا اتصال' : 'معلّقة — بلا اتصال'}
    </Badge>
  )
}
