/*
 * Creates accounts from pasted CSV text. CsvImportDialog has the text read by parseChartCsv,
 * previews the rows with their problems and then calls create. That function puts the rows in
 * order, sends them one at a time and reports the outcome in a single toast. A failed row is noted
 * and the loop goes on.
 */
import { inLanguage, toldTogether } from '#src/core/language/language.ts'
import { newId } from '#src/core/new-id.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { Account, AccountType } from '#src/domain/accounting/accounts.ts'
import { chartAccountsService, chartTypeLabels } from '#src/domain/accounting/chart.ts'
import { type ChartImportRow, orderChartRows, parseChartCsv } from '#src/domain/accounting/chart-import.ts'
import { CsvImportDialog } from '#src/ui/csv-import-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { toast } from '#src/ui/toast.tsx'
import { chartQueries } from './account-dialog.tsx'

export interface ChartImportDialogProps {
  /**
   * Used twice: to check the rows as they are read and to order them before saving.
   */
  accounts: readonly Account[]
  /** The codes of those that entries name. */
  moved: ReadonlySet<string>
  onClose: () => void
}

/** A chart of accounts from a spreadsheet. What was made stays, also when a later row fails. */
export function ChartImportDialog({ accounts, moved, onClose }: ChartImportDialogProps) {
  const api = useApi()

  // The number of skipped rows is passed in for the report and changes nothing else.
  async function create(rows: readonly ChartImportRow[], skipped: number): Promise<void> {
    // Rows that cannot be placed come back in failed and are never sent. They open the list of
    // faults.
    const { ordered, failed } = orderChartRows(rows, accounts)
    const faults = [...failed]
    for (const { code, name, type, parentCode } of ordered) {
      try {
        const input = { code, name, type: type as AccountType, parentCode }
        // Awaited inside the loop, so a row is sent after those before it have settled. A child
        // listed after its new parent depends on this.
        await chartAccountsService.create(api, input, newId())
      } catch (failure) {
        faults.push(`${code}: ${inLanguage(failure instanceof Error ? failure.message : 'خطأ')}`)
      }
    }
    // Counts on one fault for each row that failed. Of 10 rows, 1 that could not be ordered and 2
    // refused on creation give 3 faults and 7 accounts.
    const created = rows.length - faults.length
    const result = `نتيجة الاستيراد — تم إنشاء: ${created} حساباً · تم تخطّي: ${skipped} صفاً · أخطاء: ${faults.length}`
    // The message has room for the first fault; the count covers the others.
    if (faults[0]) toast.warning(toldTogether(result, faults[0]))
    else toast.success(result)
  }

  return (
    <CsvImportDialog<ChartImportRow>
      onClose={onClose}
      title="لصق شجرة حسابات CSV"
      hint="الأعمدة: الكود، الاسم، النوع (أصول/خصوم/حقوق ملكية/إيرادات/مصروفات أو asset/liability/equity/revenue/expense)، والأب اختياري."
      example={'الكود,الاسم,النوع,الأب\n5205,مصروف إهلاك,مصروفات,5200'}
      read={(text) => parseChartCsv(text, accounts, moved)}
      preview={{
        title: 'معاينة شجرة الحسابات',
        // Keyed by line because a pasted text can repeat a code.
        rowKey: ({ line }) => String(line),
        problem: ({ problem }) => problem,
        summary: (good, all) => `سيُنشأ ${good} حساباً من ${all} صفاً`,
        columns: [
          { key: 'code', header: 'الكود', ltr: true, cell: (row) => row.code },
          { key: 'name', header: 'الاسم', cell: (row) => <Name>{row.name}</Name> },
          {
            key: 'type',
            header: 'النوع',
            hideOnMobile: true,
            // A type without a label is shown as it was typed, so the user can see what was not
            // recognised.
            cell: ({ type }) => chartTypeLabels[type as AccountType] ?? <Name>{type}</Name>,
          },
          {
            key: 'parent',
            header: 'الأب',
            ltr: true,
            hideOnMobile: true,
            cell: (row) => row.parentCode ?? '—',
          },
        ],
      }}
      saveLabel="إنشاء"
      save={create}
      refresh={chartQueries}
    />
  )
}
