/*
 * Shows the trial balance of a period and checks that its debits equal its credits. The range
 * becomes the two bounds of the query, and `StatementPage` passes the loaded rows to one function
 * for the paper and to another for the screen. Both take their sums from `trialBalanceCheck` over
 * those same rows, so the two outputs cannot disagree on the totals.
 */
import { useMoney } from '#src/core/app-store.ts'
import { type DateRange, dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'
import { type AccountType, accountTypeLabels } from '#src/domain/accounting/accounts.ts'
import { AccountName, amountColumn, TotalCell } from '#src/domain/accounting/journal-lines-table.tsx'
import { MovedSides } from '#src/domain/accounting/movement-figures.tsx'
import { StatementPage, type StatementPageProps } from '#src/domain/accounting/statement-page.tsx'
import { trialBalanceCheck } from '#src/domain/accounting/statements.ts'
import { useTrialBalance } from '#src/domain/accounting/use-statements.ts'
import { ListBody } from '#src/ui/list-body.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { BalanceNotice } from './balance-notice.tsx'

/** What the page hands to each of its statements. */
export type StatementViewProps = Pick<StatementPageProps<never>, 'title' | 'filters' | 'onRange'> & {
  /**
   * Not among the picked props, yet the view cannot do without it: the query bounds and the
   * subtitle of the paper are both derived from it.
   */
  range: DateRange
}

/** Every account with what moved on it: both columns come to the same sum. */
export function TrialBalanceView(props: StatementViewProps) {
  const money = useMoney()
  const { p_from: from, p_to: to } = dateRangeParams(props.range)
  // The bounds are part of the request, so another range asks for other rows; the rows are not
  // filtered here.
  const query = useTrialBalance({ from, to })
  // The query is used twice: `StatementPage` needs it for the page as a whole, and `ListBody`
  // inside gets it again with the rows.
  return (
    <StatementPage
      {...props}
      query={query}
      empty={(rows) => rows.length === 0 && 'لا توجد حركات في الفترة'}
      paper={(rows) => {
        // The footer of the paper has a cell for each of its columns, with an empty one under the
        // code. A column added to the paper needs a cell in the footer too, or the sums shift away
        // from their amounts.
        const { debit, credit } = trialBalanceCheck(rows)
        return {
          title: 'ميزان المراجعة',
          fileBaseName: 'trial_balance',
          subtitle: dateRangeLabel(props.range),
          columns: ['الكود', 'الحساب', 'مدين', 'دائن'],
          rows: rows.map((row) => [row.code, row.name, money.format(row.debit), money.format(row.credit)]),
          footerTotals: ['', 'الإجمالي', money.format(debit), money.format(credit)],
        }
      }}
    >
      {(rows) => {
        // `balanced` picks the wording and the sign between the sums, "=" or "≠". It is taken from
        // the check and not from comparing the formatted texts.
        const { debit, credit, balanced } = trialBalanceCheck(rows)
        // The plain cell in the footer stands under the account type. That column is hidden on
        // mobile, so the cell hides on narrow screens as well; without it the sums would move one
        // column over.
        return (
          <>
            <BalanceNotice balanced={balanced}>
              {balanced ? 'الميزان متوازن ✓' : 'الميزان غير متوازن!'} — مدين{' '}
              <span className="num">{money.format(debit)}</span> {balanced ? '=' : '≠'} دائن{' '}
              <span className="num">{money.format(credit)}</span>
            </BalanceNotice>
            <ListBody
              dense
              query={query}
              rows={rows}
              rowKey={({ code }) => code}
              columns={[
                {
                  key: 'account',
                  header: 'الحساب',
                  cell: (row) => <AccountName code={row.code} name={row.name} />,
                },
                {
                  key: 'type',
                  header: 'النوع',
                  hideOnMobile: true,
                  // The cast merely satisfies the index type. A type that has no label is shown as
                  // its raw text.
                  cell: ({ type }) => accountTypeLabels[type as AccountType] ?? type,
                },
                amountColumn('debit', money),
                amountColumn('credit', money),
              ]}
              card={(row) => (
                <RowCard
                  title={<AccountName code={row.code} name={row.name} />}
                  end={<MovedSides moved={row} money={money} />}
                />
              )}
              footer={
                <tr>
                  <TotalCell>الإجمالي</TotalCell>
                  <td className="th sticky bottom-0 bg-accent-light max-md:hidden" />
                  <TotalCell figure>{money.number(debit)}</TotalCell>
                  <TotalCell figure>{money.number(credit)}</TotalCell>
                </tr>
              }
            />
          </>
        )
      }}
    </StatementPage>
  )
}
