/*
 * Lets the user plan a year's budget or compare it with the actual figures, for one cost center or
 * for all of them. The chosen year and center feed the budget and actuals queries, whose results,
 * joined with the accounts, supply both the views and the exports. Tables and export wait until
 * all three queries have data, because the rows are computed on each render even from partial
 * input. A single dialog state decides whether the copy dialog, the editor of one account or
 * neither is open.
 */
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { presentTime } from '#src/core/server-clock.ts'
import type { Account } from '#src/domain/accounting/accounts.ts'
import {
  budgetMonthNames,
  buildBudgetVsActualRows,
  useBudgetActuals,
  useBudgets,
} from '#src/domain/accounting/budgets.ts'
import { useAccounts, useCostCenters } from '#src/domain/accounting/use-accounts.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { BudgetEditorDialog } from './budget-editor-dialog.tsx'
import { BudgetReport } from './budget-report.tsx'
import { BudgetSetup, budgetedAccounts } from './budget-setup.tsx'
import { comparisonExport, setupExport } from './budgets-export.ts'
import { CopyBudgetDialog } from './copy-budget-dialog.tsx'
import { YearField } from './year-field.tsx'

/**
 * The literal values, kept by "as const", also form the type of the mode state, so a new entry
 * here widens that type too.
 */
const modes = [
  { value: 'setup', label: 'إعداد الموازنة' },
  { value: 'report', label: 'الموازنة مقابل الفعلي' },
] as const

/** What a year was meant to earn and cost, and what it did. */
export default function BudgetsPage() {
  const money = useMoney()
  const mayWrite = useHasPermission('budgets')
  // The year comes from presentTime, the same clock that is handed to the comparison below. The
  // initializer runs on the first render only, so a page left open over New Year keeps its year.
  const [year, setYear] = useState(() => presentTime().getFullYear())
  const [center, setCenter] = useState('')
  const [mode, setMode] = useState<(typeof modes)[number]['value']>('setup')
  /** Counted from 1; 0 compares up to the present month. */
  const [month, setMonth] = useState(0)
  // One state for both dialogs, so they cannot be open together: 'copy' opens the copy dialog, an
  // account object opens that account's editor, and null closes either.
  const [dialog, setDialog] = useState<'copy' | Account | null>(null)
  const accounts = useAccounts(true)
  const centers = useCostCenters(true).data ?? []
  const budgets = useBudgets(year, center)
  const actuals = useBudgetActuals(year, center)
  const queries = [accounts, budgets, actuals] as const
  // Tests for data, not for the absence of loading, so a refetch that still holds earlier data
  // does not blank the page.
  const isReady = queries.every((query) => query.data !== undefined)
  const leaves = budgetedAccounts(accounts.data ?? [])
  // Missing data is replaced by empty collections so that this can run while loading. The result
  // is then incomplete, for instance with every actual absent, which is why it is passed on only
  // when isReady holds.
  const rows = buildBudgetVsActualRows(
    accounts.data ?? [],
    budgets.data ?? [],
    actuals.data ?? {},
    year,
    presentTime(),
  )
  // The name goes into the export's subtitle. If no loaded center has the chosen id, including
  // while the centers are still loading, it falls back to the label for all centers.
  const centerName = centers.find(({ id }) => id === center)?.name ?? 'كل المراكز'
  const close = () => setDialog(null)
  // Searches the loaded budgets at each call, so an open editor receives the budget as it stands
  // in the latest data, not a copy taken when the row was clicked.
  const budgetOf = ({ code }: Account) => budgets.data?.find((budget) => budget.account_code === code)

  // The month list puts "no breakdown" before the month names, so the option's index is the month
  // itself: 0 for none, 1 for the first month. Leaving the report view hides this field but keeps
  // its value for the next visit. Without write permission, onEdit is undefined, which removes the
  // edit column and the row click together.
  return (
    <Page>
      <PageHeader
        title="الموازنات"
        actions={
          <>
            {mayWrite && (
              <Button size="sm" icon="content_copy" onClick={() => setDialog('copy')}>
                نسخ من سنة
              </Button>
            )}
            <ExportButton
              disabled={!isReady}
              payload={() =>
                mode === 'setup'
                  ? setupExport({ accounts: leaves, budgets: budgets.data ?? [], year, centerName, money })
                  : comparisonExport({ rows, year, centerName, money })
              }
            />
          </>
        }
      />
      <FilterBar>
        <span className="flex items-center gap-1">
          <IconButton icon="arrow_back" title="السنة السابقة" onClick={() => setYear(year - 1)} />
          <YearField year={year} onChange={setYear} />
          <IconButton icon="arrow_forward" title="السنة التالية" onClick={() => setYear(year + 1)} />
        </span>
        <SelectField
          names
          aria-label="مركز التكلفة"
          className="w-48"
          placeholder="كل المراكز"
          value={center}
          onChange={(event) => setCenter(event.target.value)}
          options={centers.map(({ id, code, name }) => ({ value: id, label: `${code} - ${name}` }))}
        />
        <SegmentedControl label="العرض" value={mode} onChange={setMode} options={modes} />
        {mode === 'report' && (
          <SelectField
            aria-label="تفصيل شهر"
            className="w-36"
            value={String(month)}
            onChange={(event) => setMonth(Number(event.target.value))}
            options={['بدون تفصيل', ...budgetMonthNames].map((label, value) => ({
              value: String(value),
              label,
            }))}
          />
        )}
      </FilterBar>
      {mode === 'setup' ? (
        <BudgetSetup
          query={queries}
          accounts={isReady ? leaves : undefined}
          budgetOf={budgetOf}
          onEdit={mayWrite ? setDialog : undefined}
        />
      ) : (
        <BudgetReport query={queries} rows={isReady ? rows : undefined} month={month} />
      )}
      {dialog === 'copy' && <CopyBudgetDialog year={year} costCenterId={center} onClose={close} />}
      {dialog !== null && typeof dialog === 'object' && (
        <BudgetEditorDialog
          account={dialog}
          budget={budgetOf(dialog)}
          year={year}
          costCenterId={center}
          onClose={close}
        />
      )}
    </Page>
  )
}
