import { useMoney } from '#src/core/app-store.ts'
import { useBusinessName } from '#src/core/brand/business-name.ts'
import { formatDate } from '#src/core/dates.ts'
import type { Supplier } from '#src/domain/purchasing/suppliers.ts'
import { useSupplierStatement } from '#src/domain/purchasing/use-purchasing.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { ListBody } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { DialogSums, SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { amountOrDash, runningStatement, statementTable } from './supplier-statement.ts'
import { SupplierTitle } from './supplier-title.tsx'

export interface SupplierStatementDialogProps {
  supplier: Supplier
  onClose: () => void
}

export function SupplierStatementDialog({ supplier, onClose }: SupplierStatementDialogProps) {
  const money = useMoney()
  const businessName = useBusinessName()
  const query = useSupplierStatement(supplier.id)
  const statement = runningStatement(query.data ?? [])
  const isEmpty = statement.rows.length === 0
  const print = useAction({
    async call() {
      const { printReport } = await import('#src/ui/report-print.ts')
      await printReport(statementTable(supplier, statement, money), businessName)
    },
    failure: 'فشلت الطباعة',
  })
  return (
    <Modal
      open
      size="lg"
      onClose={onClose}
      title={<SupplierTitle what="كشف حساب:" supplier={supplier} />}
      footer={
        <>
          {!isEmpty && (
            <DialogSums total={<SummaryRow bold label="الرصيد" value={money.format(statement.balance)} />}>
              <SummaryRow label="إجمالي المشتريات" value={money.format(statement.purchases)} />
              <SummaryRow label="إجمالي المدفوع" value={money.format(statement.paid)} />
            </DialogSums>
          )}
          <Button icon="print" disabled={isEmpty} loading={print.busy} onClick={() => void print.run()}>
            طباعة
          </Button>
          <Button onClick={onClose}>إغلاق</Button>
        </>
      }
    >
      <ListBody
        dense
        query={query}
        rows={query.data && statement.rows}
        rowKey={(row) => row.id}
        empty={{ icon: 'statement', title: 'لا توجد حركات' }}
        columns={[
          {
            key: 'date',
            header: 'التاريخ',
            ltr: true,
            cell: (row) => (row.entry_date ? formatDate(row.entry_date) : '—'),
          },
          { key: 'what', header: 'البيان', minWidth: '11rem', cell: (row) => row.description },
          {
            key: 'debit',
            header: 'مشتريات',
            align: 'figure',
            cell: (row) => <span className="num text-danger">{amountOrDash(row.debit, money)}</span>,
          },
          {
            key: 'credit',
            header: 'مدفوع',
            align: 'figure',
            cell: (row) => <span className="num">{amountOrDash(row.credit, money)}</span>,
          },
          {
            key: 'balance',
            header: 'الرصيد',
            align: 'figure',
            cell: (row) => <span className="num font-bold">{money.format(row.balance)}</span>,
          },
        ]}
        card={(row) => (
          <RowCard
            title={<span className="font-normal text-sm">{row.description}</span>}
            notes={<span className="num">{row.entry_date ? formatDate(row.entry_date) : '—'}</span>}
            end={
              <span className="text-end text-sm">
                <span className={classNames('num block', row.debit > 0 && 'text-danger')}>
                  {money.format(row.debit - row.credit)}
                </span>
                <span className="num block text-secondary text-xs">{money.format(row.balance)}</span>
              </span>
            }
          />
        )}
      />
    </Modal>
  )
}
