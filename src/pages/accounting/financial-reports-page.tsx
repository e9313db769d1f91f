/*
 * Shows one of three financial statements and switches between them. The range is kept here and
 * handed to whichever view is shown, so it survives a switch.
 */
import { useState } from 'react'
import { allDatesRange } from '#src/core/date-presets.ts'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { BalanceSheetView } from './balance-sheet-view.tsx'
import { IncomeStatementView } from './income-statement-view.tsx'
import { TrialBalanceView } from './trial-balance-view.tsx'

/**
 * The keys are the values of the switch and also the type `Statement`: an entry added here appears
 * as an option without further changes.
 */
const statements = {
  tb: { label: 'ميزان المراجعة', View: TrialBalanceView },
  income: { label: 'قائمة الدخل', View: IncomeStatementView },
  balance: { label: 'قائمة المركز المالي', View: BalanceSheetView },
}
type Statement = keyof typeof statements

const options = Object.entries(statements).map(([value, { label }]) => ({
  value: value as Statement,
  label,
}))

/** The three statements that an auditor asks for, of one period. */
export default function FinancialReportsPage() {
  const [shown, setShown] = useState<Statement>('tb')
  const [range, setRange] = useState(allDatesRange)
  // The capital letter matters: JSX would take a lowercase name for an HTML tag.
  const { View } = statements[shown]
  return (
    <View
      title="القوائم المالية"
      range={range}
      onRange={setRange}
      filters={<SegmentedControl label="القائمة" value={shown} onChange={setShown} options={options} />}
    />
  )
}
