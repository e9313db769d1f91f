/*
 * Presents assets on one side and liabilities with equity on the other, and tells above them
 * whether the two agree. StatementPage runs the query's result through two callbacks, one for the
 * paper and one for the screen. Both start from linesOf, which turns the sheet into labelled lines
 * with their sums, so print and screen show the same figures. The paper strings the groups
 * together under headings, while the screen gives each group a card.
 */
import { useMoney } from '#src/core/app-store.ts'
import { dateRangeParams } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import {
  partLines,
  StatementCard,
  type StatementLine,
  statementTable,
} from '#src/domain/accounting/statement-lines.tsx'
import { StatementPage } from '#src/domain/accounting/statement-page.tsx'
import { type BalanceSheet, balanceSheetTotals } from '#src/domain/accounting/statements.ts'
import { useBalanceSheet } from '#src/domain/accounting/use-statements.ts'
import { BalanceNotice } from './balance-notice.tsx'
import type { StatementViewProps } from './trial-balance-view.tsx'

/** What the store owns and what it owes, on the last day of the period. */
export function BalanceSheetView(props: StatementViewProps) {
  const money = useMoney()
  // A balance sheet describes one day, so the start of the range plays no part. Without an end the
  // query gets no day and the label says "to date".
  const { p_to: to } = dateRangeParams(props.range)
  const asOf = to ? `حتى ${formatDate(to)}` : 'حتى تاريخه'
  return (
    <StatementPage
      {...props}
      query={useBalanceSheet(to)}
      paper={(sheet) => {
        // The flag balanced is not taken here, as the notice belongs to the screen.
        const { assets, liabilities, equity, all } = linesOf(sheet)
        return statementTable(
          { title: 'قائمة المركز المالي', fileBaseName: 'balance_sheet', subtitle: asOf },
          [
            { label: '— الأصول —', kind: 'heading' },
            ...assets,
            { label: '— الالتزامات —', kind: 'heading' },
            ...liabilities,
            { label: '— حقوق الملكية —', kind: 'heading' },
            ...equity,
            all,
          ],
          money,
        )
      }}
    >
      {(sheet) => {
        // Worked out anew from the sheet on each render; linesOf keeps no state.
        const { assets, liabilities, equity, all, balanced } = linesOf(sheet)
        return (
          <>
            <BalanceNotice balanced={balanced}>
              <span className="flex flex-wrap justify-between gap-x-4">
                <span>
                  {balanced
                    ? 'المعادلة المحاسبية متوازنة: الأصول = الالتزامات + حقوق الملكية'
                    : 'تنبيه: المعادلة غير متوازنة'}
                </span>
                <span className="text-secondary text-xs">{asOf}</span>
              </span>
            </BalanceNotice>
            <div className="grid items-start gap-3 md:grid-cols-2">
              <StatementCard title="الأصول" lines={assets} />
              <div className="flex min-w-0 flex-col gap-3">
                <StatementCard title="الالتزامات" lines={liabilities} />
                <StatementCard title="حقوق الملكية" lines={equity} />
                <StatementCard lines={[all]} />
              </div>
            </div>
          </>
        )
      }}
    </StatementPage>
  )
}

/**
 * Each group is its part lines followed by its sum, and that order is the order of display. The
 * profit of the period goes between the equity accounts and the equity sum. The line all stands
 * apart from the groups, because the screen puts it on a card of its own and the paper at the very
 * end.
 */
function linesOf(sheet: BalanceSheet) {
  const totals = balanceSheetTotals(sheet)
  // Marks a line as a sum through its kind, and the annotated return type has the compiler check
  // that word.
  const sum = (label: string, amount: number): StatementLine => ({ label, amount, kind: 'sum' })
  return {
    balanced: totals.balanced,
    assets: [...partLines(sheet.assets), sum('إجمالي الأصول', totals.assets)],
    liabilities: [...partLines(sheet.liabilities), sum('إجمالي الالتزامات', totals.liabilities)],
    equity: [
      ...partLines(sheet.equity),
      // What no closing has taken to the retained earnings yet.
      { label: 'أرباح الفترة', amount: sheet.periodProfit, kind: 'part' } satisfies StatementLine,
      sum('إجمالي حقوق الملكية', totals.equity),
    ],
    all: {
      label: 'إجمالي الالتزامات وحقوق الملكية',
      amount: totals.liabilitiesAndEquity,
      kind: 'sum',
    } satisfies StatementLine,
  }
}
