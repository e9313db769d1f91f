/*
 * Turns a list of transfers into a table for export, with money and dates already formatted as
 * text. The subtitle carries the tab and the period, so the file tells which selection it holds.
 * Cells are matched to headings by position alone, so a column added or moved has to change in the
 * headings, the rows and the footer together.
 */
import { type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import type { TransferRow } from './transfers.ts'

const states = { pending: 'بانتظار المطابقة', matched: 'تمت المطابقة', rejected: 'مرفوضة' }

/**
 * The footer appears only if all rows share one status; an empty list has none, since its set of
 * statuses has size 0. Two matched transfers of 100 and 50 give the label, 2, 150 and seven
 * blanks, which fill the ten columns.
 */
export const transfersExport = (
  transfers: readonly TransferRow[],
  tab: string,
  date: DateRange,
  money: MoneyFormatter,
): ExportTable => ({
  title: 'سجل مطابقة تحويلات بنكك',
  fileBaseName: 'bankak_transfer_reconciliation',
  subtitle: `${tab} — ${dateRangeLabel(date)}`,
  columns: [
    'آخر 4 أرقام',
    'رقم الفاتورة',
    'مبلغ التحويل',
    'إجمالي الفاتورة',
    'البائع',
    'العميل',
    'تاريخ العملية',
    'الحالة',
    'اعتمدها الموظف',
    'تاريخ الاعتماد',
  ],
  rows: transfers.map((transfer) => [
    `#${transfer.trx_last4}`,
    transfer.invoice_number,
    money.format(transfer.amount),
    money.format(transfer.sale_total),
    transfer.cashier_name ?? '—',
    transfer.customer_name ?? 'عميل نقدي',
    formatDateTime(transfer.created_at),
    states[transfer.status],
    transfer.matched_by_name ?? '—',
    transfer.matched_at ? formatDateTime(transfer.matched_at) : '—',
  ]),
  // What arrived and what never came make no sum together.
  ...(new Set(transfers.map(({ status }) => status)).size === 1 && {
    footerTotals: [
      'الإجمالي',
      String(transfers.length),
      money.format(transfers.reduce((sum, { amount }) => sum + amount, 0)),
      ...Array<string>(7).fill(''),
    ],
  }),
})
