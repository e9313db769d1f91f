/*
 * Shows how cash moved from its opening to its closing balance over a period, divided into
 * operating, investing and financing activities. The range in state feeds both the query and the
 * labels, and StatementPage changes it through onRange. linesOf turns the loaded statement into an
 * opening line, three sections and closing lines. The screen puts these on cards, and the paper
 * flattens them into one list with a heading before each section.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { dateRangeLabel, dateRangeParams, dateRangePreset } from '#src/core/date-presets.ts'
import {
  partLines,
  StatementCard,
  type StatementLine,
  statementTable,
} from '#src/domain/accounting/statement-lines.tsx'
import { StatementPage } from '#src/domain/accounting/statement-page.tsx'
import { type CashFlowStatement, cashFlowTotals } from '#src/domain/accounting/statements.ts'
import { useCashFlow } from '#src/domain/accounting/use-statements.ts'
import { Icon } from '#src/ui/icon.tsx'

/**
 * Each key is looked up in the statement for its lines and in the totals for its net amount, so it
 * must exist in both. The order here is the order of the sections on screen and paper.
 */
const activities = [
  { key: 'operating', icon: 'repeat', label: 'الأنشطة التشغيلية', sum: 'صافي الأنشطة التشغيلية' },
  { key: 'investing', icon: 'wallet', label: 'الأنشطة الاستثمارية', sum: 'صافي الأنشطة الاستثمارية' },
  { key: 'financing', icon: 'bank', label: 'الأنشطة التمويلية', sum: 'صافي الأنشطة التمويلية' },
] as const

/** Where the money of a period came from and went to. */
export default function CashFlowPage() {
  const money = useMoney()
  // Passed as a function so that the preset is worked out on the first render and not on each one.
  const [range, setRange] = useState(() => dateRangePreset('month'))
  const { p_from: from, p_to: to } = dateRangeParams(range)
  return (
    <StatementPage
      title="التدفقات النقدية"
      query={useCashFlow({ from, to })}
      range={range}
      onRange={setRange}
      paper={(statement) => {
        // The flattened list needs a heading line per section, which the cards replace with their
        // title.
        const { opening, sections, closing } = linesOf(statement)
        return statementTable(
          {
            title: 'قائمة التدفقات النقدية',
            fileBaseName: 'cash_flow',
            subtitle: `الفترة: ${dateRangeLabel(range)}`,
          },
          [
            opening,
            ...sections.flatMap(({ label, lines }): StatementLine[] => [
              { label, kind: 'heading' },
              ...lines,
            ]),
            ...closing,
          ],
          money,
        )
      }}
    >
      {(statement) => {
        const { opening, sections, closing } = linesOf(statement)
        return (
          <>
            <p className="px-1 text-secondary text-sm">
              الفترة: <span>{dateRangeLabel(range)}</span>
            </p>
            <StatementCard lines={[opening]} />
            {sections.map(({ key, icon, label, lines }) => (
              <StatementCard
                key={key}
                title={
                  <span className="flex items-center gap-2">
                    <Icon name={icon} size={16} /> {label}
                  </span>
                }
                lines={lines}
                empty="لا حركات نقدية ضمن هذا النشاط"
              />
            ))}
            <StatementCard lines={closing} />
          </>
        )
      }}
    </StatementPage>
  )
}

/**
 * Amounts come from the statement and from cashFlowTotals; nothing is summed here. A section is
 * its part lines followed by its net.
 */
function linesOf(statement: CashFlowStatement) {
  // The outflow is negated for display: a total of 300 appears as -300 below the receipts, so that
  // line reads as money going out.
  const totals = cashFlowTotals(statement)
  return {
    opening: { label: 'رصيد النقدية أول المدة', amount: statement.opening } satisfies StatementLine,
    sections: activities.map(({ key, icon, label, sum }) => ({
      key,
      icon,
      label,
      lines: [
        ...partLines(statement[key]),
        { label: sum, amount: totals[key], kind: 'sum' },
      ] satisfies StatementLine[],
    })),
    closing: [
      { label: 'إجمالي المقبوضات', amount: totals.inflow },
      { label: 'إجمالي المدفوعات', amount: -totals.outflow },
      { label: 'صافي التغير في النقدية', amount: totals.net, kind: 'sum' },
      { label: 'رصيد النقدية آخر المدة', amount: totals.closing, kind: 'result' },
    ] satisfies StatementLine[],
  }
}
