/*
 * Turns sales into the table behind the export button, one row for each in the order given, with a
 * footer of count and sum. Voided and pending sales keep their rows, marked beside the payment
 * method, but stay out of the footer.
 */
import { type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import type { SaleListRow } from '#src/domain/sales/sale-records.ts'
import { salesPaymentLabel } from '#src/domain/sales/sales-register.tsx'
import type { ExportTable } from '#src/ui/csv.ts'

/** What the last line adds up is what the figures above the list say: completed sales alone. */
export function salesExportTable(
  sales: readonly SaleListRow[],
  date: DateRange,
  money: MoneyFormatter,
): ExportTable {
  // Completed sales of 100 and 50 beside a voided one of 30 give three rows, a count of 2 and a
  // total of 150.
  const completed = sales.filter((sale) => sale.status === 'completed')
  return {
    title: 'المبيعات',
    fileBaseName: 'sales',
    subtitle: dateRangeLabel(date),
    columns: ['رقم الفاتورة', 'التاريخ', 'العميل', 'طريقة الدفع', 'الإجمالي'],
    rows: sales.map((sale) => [
      sale.invoice_number,
      formatDateTime(sale.created_at),
      sale.customer_name ?? 'نقدي',
      [salesPaymentLabel(sale.payment_method), uncounted[sale.status]].filter(Boolean).join(' — '),
      money.format(sale.total),
    ]),
    footerTotals: [
      'الإجمالي',
      '',
      '',
      `${completed.length} فاتورة`,
      money.format(completed.reduce((sum, sale) => sum + sale.total, 0)),
    ],
  }
}

/**
 * A completed sale finds no entry, and filter(Boolean) drops the undefined so that no dash trails
 * the payment method.
 */
const uncounted: Readonly<Record<string, string>> = { voided: 'ملغاة', pending: 'بانتظار المطابقة' }
