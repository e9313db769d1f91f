/*
 * Lists recent transfers between accounts with their sum, and offers the same rows for export. One
 * query feeds the table, the export and the total, so they agree with each other. The export
 * button is handed to the bar function of the parent, which decides where it stands, and the list
 * is drawn beneath it.
 */
import type { ReactNode } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { round4 } from '#src/core/rounding.ts'
import { type CashTransfer, useRecentTransfers } from '#src/domain/accounting/cash-bank.ts'
import { TotalCell } from '#src/domain/accounting/journal-lines-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'

/** The last transfers between all accounts, whichever card is chosen. */
export function TransfersView({ bar }: { bar: (end: ReactNode) => ReactNode }) {
  const money = useMoney()
  const query = useRecentTransfers()
  // The empty array serves the sum and the export while nothing has been read. ListBody gets
  // query.data itself, so it can still tell not loaded from empty.
  const transfers = query.data ?? []
  // Adding decimals as floats leaves crumbs, as 0.1 + 0.2 gives 0.30000000000000004, so the sum is
  // rounded once at the end. It covers the loaded transfers, not all that were ever made.
  const total = round4(transfers.reduce((sum, { amount }) => sum + amount, 0))
  return (
    <>
      {bar(
        <ExportButton
          disabled={transfers.length === 0}
          payload={() => ({
            title: 'التحويلات بين الحسابات',
            fileBaseName: 'cash_transfers',
            columns: ['التاريخ', 'رقم القيد', 'من', 'إلى', 'المبلغ', 'البيان'],
            rows: transfers.map((transfer) => [
              formatDate(transfer.entry_date),
              transfer.entry_number,
              `${transfer.from_code} ${transfer.from_name}`,
              `${transfer.to_code} ${transfer.to_name}`,
              money.format(transfer.amount),
              transfer.description,
            ]),
            footerTotals: ['الإجمالي', '', '', '', money.format(total), ''],
          })}
        />,
      )}
      <ListBody
        dense
        query={query}
        rows={query.data}
        rowKey={({ entry_id }) => entry_id}
        columns={[
          { key: 'date', header: 'التاريخ', ltr: true, cell: (transfer) => formatDate(transfer.entry_date) },
          { key: 'number', header: 'رقم القيد', ltr: true, cell: (transfer) => transfer.entry_number },
          { key: 'from', header: 'من', cell: (transfer) => <Place {...transfer} side="from" /> },
          { key: 'to', header: 'إلى', cell: (transfer) => <Place {...transfer} side="to" /> },
          {
            key: 'amount',
            header: 'المبلغ',
            align: 'figure',
            // The footer below counts on this being the fifth column: its label spans the four
            // before it, and an empty cell closes the row under the description. A column added or
            // moved needs the span changed too.
            cell: (transfer) => <b className="num">{money.format(transfer.amount)}</b>,
          },
          {
            key: 'what',
            header: 'البيان',
            minWidth: '12rem',
            cell: (transfer) => <Name written>{transfer.description}</Name>,
          },
        ]}
        footer={
          <tr>
            <TotalCell span={4}>الإجمالي</TotalCell>
            <TotalCell figure>{money.format(total)}</TotalCell>
            <TotalCell />
          </tr>
        }
        empty={{ icon: 'swap_horiz', title: 'لا توجد تحويلات مسجّلة' }}
      />
    </>
  )
}

/**
 * Shows one end of a transfer. The side builds the field names, so 'from' reads from_code and
 * from_name, and one component serves both columns.
 */
const Place = ({ side, ...transfer }: CashTransfer & { side: 'from' | 'to' }) => (
  <span className="flex gap-1.5">
    <span className="num text-secondary">{transfer[`${side}_code`]}</span>
    <Name shipped>{transfer[`${side}_name`]}</Name>
  </span>
)
