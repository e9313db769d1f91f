/*
 * Shows the income statement of a chosen period as a card on screen and as a titled table with a
 * file name. The range in the props gives the from and to dates of the query, and StatementPage
 * passes the loaded statement to the paper callback for the table and to the child function for
 * the card. Both build their lines with incomeLines, so a label, order or kind changed there
 * changes in both places.
 */
import { useMoney } from '#src/core/app-store.ts'
import { dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'
import {
  partLines,
  StatementCard,
  type StatementLine,
  statementTable,
} from '#src/domain/accounting/statement-lines.tsx'
import { StatementPage } from '#src/domain/accounting/statement-page.tsx'
import { type IncomeStatement, incomeStatementTotals } from '#src/domain/accounting/statements.ts'
import { useIncomeStatement } from '#src/domain/accounting/use-statements.ts'
import type { StatementViewProps } from './trial-balance-view.tsx'

/** From what was sold to what is left of it. */
export function IncomeStatementView(props: StatementViewProps) {
  const money = useMoney()
  const { p_from: from, p_to: to } = dateRangeParams(props.range)
  return (
    <StatementPage
      {...props}
      query={useIncomeStatement({ from, to })}
      paper={(statement) =>
        statementTable(
          {
            title: 'قائمة الدخل',
            fileBaseName: 'income_statement',
            subtitle: dateRangeLabel(props.range),
          },
          incomeLines(statement),
          money,
        )
      }
    >
      {(statement) => <StatementCard lines={incomeLines(statement)} />}
    </StatementPage>
  )
}

function incomeLines(statement: IncomeStatement): StatementLine[] {
  // The net revenue, gross profit and net profit come from incomeStatementTotals, while the other
  // amounts are read from the statement as loaded, so no arithmetic happens in this list. The
  // parts from partLines stand beside the total they detail: revenue parts below sales revenue,
  // expense parts above the operating expenses.
  const { netRevenue, grossProfit, netProfit } = incomeStatementTotals(statement)
  return [
    { label: 'إيرادات المبيعات', amount: statement.salesRevenue },
    ...partLines(statement.revenueBreakdown),
    { label: 'إيرادات أخرى', amount: statement.otherRevenue },
    { label: '(-) مرتجعات المبيعات', amount: statement.salesReturns, kind: 'less' },
    { label: '(-) خصومات مسموح بها', amount: statement.salesDiscounts, kind: 'less' },
    { label: 'صافي الإيرادات', amount: netRevenue, kind: 'sum' },
    { label: '(-) تكلفة البضاعة المباعة', amount: statement.cogs, kind: 'less' },
    { label: 'مجمل الربح', amount: grossProfit, kind: 'sum' },
    { label: 'المصروفات التشغيلية:', kind: 'heading' },
    ...partLines(statement.expenseBreakdown),
    { label: 'إجمالي المصروفات التشغيلية', amount: statement.operatingExpenses, kind: 'less' },
    { label: 'صافي الربح', amount: netProfit, kind: 'result' },
  ]
}
