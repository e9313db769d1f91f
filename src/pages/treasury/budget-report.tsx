/*
 * Compares budgeted with actual amounts per account, as a table, as cards and as summary totals.
 * Each row first goes through compare, which narrows it to one month or to the year to date, and
 * the amounts, variance, percentage and verdict are all derived from that result. The rules for
 * variance and for what counts as favourable come from the budgets domain module, while the small
 * components and label helpers here turn them into text and colour.
 */
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import {
  type BudgetVsActualRow,
  budgetMonthShortNames,
  budgetOfMonth,
  budgetToDate,
  budgetVariance,
  budgetVariancePercent,
  budgetVsActualTotals,
  type Compared,
  isBudgetFavourable,
} from '#src/domain/accounting/budgets.ts'
import { Card } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ListBody, type ListBodyProps } from '#src/ui/list-body.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { AccountLabel } from './budget-setup.tsx'

interface BudgetReportProps {
  query: ListBodyProps<BudgetVsActualRow>['query']
  rows: readonly BudgetVsActualRow[] | undefined
  /** Counted from 1; 0 compares to date. */
  month: number
}

/** What was planned beside what came of it. */
export function BudgetReport({ query, rows, month }: BudgetReportProps) {
  const money = useMoney()
  // Month 3 reads index 2. Month 0 reads index -1, which is undefined, and that makes the column
  // headers fall back to their general wording.
  const name = budgetMonthShortNames[month - 1]
  // The one place where the period is decided. Cells must read their figures through it and not
  // from the row directly, or a column would show a different period from its neighbours.
  const compare = (row: BudgetVsActualRow) => (month ? budgetOfMonth(row, month) : budgetToDate(row))
  // Builds the budget and actual columns alike. The side serves as the column key and also as the
  // property read from the compared figures, so it has to be one of those two names.
  const figure = (header: string, side: 'budget' | 'actual'): DataTableColumn<BudgetVsActualRow> => ({
    key: side,
    header,
    align: 'figure',
    cell: (row) => <span className="num">{money.format(compare(row)[side])}</span>,
  })
  // Totals are left out while rows are undefined or empty, leaving ListBody to present those
  // states. Totals receives no month, so picking a month changes the list below it but not the
  // totals.
  return (
    <>
      {rows && rows.length > 0 && <Totals rows={rows} money={money} />}
      <ListBody
        dense
        query={query}
        rows={rows}
        rowKey={({ accountCode }) => accountCode}
        columns={[
          { key: 'account', header: 'الحساب', minWidth: '14rem', cell: (row) => <ReportAccount row={row} /> },
          figure(name ? `موازنة ${name}` : 'الموازنة', 'budget'),
          figure(name ? `فعلي ${name}` : withEnglish('الفعلي', 'Actual'), 'actual'),
          {
            key: 'variance',
            header: 'الانحراف',
            align: 'figure',
            cell: (row) => <Variance compared={compare(row)} money={money} />,
          },
          {
            key: 'percent',
            header: 'النسبة',
            align: 'figure',
            // Text comes from percentText, so the figure keeps one decimal wherever that helper is
            // used.
            cell: (row) => <span className="num">{percentText(compare(row))}</span>,
          },
          { key: 'verdict', header: 'التقييم', cell: (row) => <Verdict compared={compare(row)} /> },
        ]}
        card={(row) => (
          <RowCard
            title={<ReportAccount row={row} />}
            notes={
              <>
                <span>
                  الموازنة <span className="num">{money.format(compare(row).budget)}</span>
                </span>
                <span>
                  {withEnglish('الفعلي', 'Actual')}{' '}
                  <span className="num">{money.format(compare(row).actual)}</span>
                </span>
              </>
            }
            end={
              <span className="flex flex-col items-end gap-1">
                <Variance compared={compare(row)} money={money} />
                <Verdict compared={compare(row)} />
              </span>
            }
          />
        )}
        empty={{ icon: 'budget', title: 'لا توجد موازنات أو حركة فعلية لهذه السنة' }}
      />
    </>
  )
}

/** To date, also beside a single month. */
function Totals({ rows, money }: { rows: readonly BudgetVsActualRow[]; money: MoneyFormatter }) {
  // Summed from the rows passed in, so the totals cover exactly the accounts of the list beneath
  // them.
  const totals = budgetVsActualTotals(rows)
  // Title, budget, actual, in that order. The const assertion keeps each entry a fixed tuple, so
  // destructuring gives a string and two numbers instead of a mix of both. The title is also the
  // React key and must stay unique.
  const cards = [
    ['إجمالي الإيرادات', totals.revenueBudget, totals.revenueActual],
    ['إجمالي المصروفات', totals.expenseBudget, totals.expenseActual],
    ['الصافي', totals.netBudget, totals.netActual],
  ] as const
  return (
    <div className="grid shrink-0 gap-3 max-md:order-last md:grid-cols-3">
      {cards.map(([title, budget, actual]) => (
        <Card key={title} className="px-4 py-2">
          <h2 className="font-bold text-primary-ink text-sm">{title}</h2>
          <SummaryRow label="الموازنة" value={money.format(budget)} />
          <SummaryRow bold label={withEnglish('الفعلي', 'Actual')} value={money.format(actual)} />
        </Card>
      ))}
    </div>
  )
}

/**
 * Account label with its type beside it, shared by the table and the card so both name an account
 * the same way.
 */
const ReportAccount = ({ row }: { row: BudgetVsActualRow }) => (
  <span className="flex min-w-0 items-center gap-2">
    <AccountLabel code={row.accountCode} name={row.accountName} />
    <ToneBadge tone={row.accountType === 'revenue' ? 'success' : 'muted'}>
      {budgetTypeLabel(row.accountType)}
    </ToneBadge>
  </span>
)

/**
 * Colour follows the favourable test and not the sign of the number, because more than planned is
 * good for revenue and bad for expenses.
 */
const Variance = ({ compared, money }: { compared: Compared; money: MoneyFormatter }) => (
  <span
    className={classNames('num font-bold', isBudgetFavourable(compared) ? 'text-primary' : 'text-danger')}
  >
    {money.format(budgetVariance(compared))}
  </span>
)

/**
 * Uses the same test for tone and wording, so the badge cannot be green with an unfavourable text.
 */
const Verdict = ({ compared }: { compared: Compared }) => (
  <ToneBadge tone={isBudgetFavourable(compared) ? 'success' : 'danger'}>{verdictLabel(compared)}</ToneBadge>
)

/**
 * Anything other than revenue is labelled as an expense, so a further account type would need its
 * own case here.
 */
export const budgetTypeLabel = (type: Compared['accountType']): string =>
  type === 'revenue' ? 'إيراد' : 'مصروف'
/**
 * Two outcomes only; there is no separate wording for an exact match, which falls on whichever
 * side isBudgetFavourable puts it.
 */
export const verdictLabel = (compared: Compared): string => (isBudgetFavourable(compared) ? 'مُرضٍ' : 'غير مُرضٍ')
/**
 * Expects a value already in percent, not a fraction: 12.34 becomes '12.3%', and a whole 5 becomes
 * '5.0%'. A negative value keeps its minus sign.
 */
export const percentText = (compared: Compared): string => `${budgetVariancePercent(compared).toFixed(1)}%`
