/*
 * Lists the cost centers with revenue, expense and net for a chosen range of dates, and lets
 * permitted users add, edit and delete them. Two queries feed the page: the centers themselves,
 * and the totals keyed by center id, which `totalsOf` joins for table, card and net alike. The
 * range reaches only the totals, so a center without movements in it is still listed. Adding and
 * editing go through one dialog, deleting through a confirmed action, and both name the same
 * queries for refreshing. The export works from the same loaded data and adds a totals row.
 */
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { round4 } from '#src/core/rounding.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { CostCenter } from '#src/domain/accounting/accounts.ts'
import {
  type CostCenterTotals,
  costCenterAdminService,
  costCenterNet,
  costCenterQueries,
  useCostCenterTotals,
  useTaggedLinesCount,
} from '#src/domain/accounting/cost-centers.ts'
import { useCostCenters } from '#src/domain/accounting/use-accounts.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { NoticeBox, ToneBadge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { CostCenterDialog } from './cost-center-dialog.tsx'

/**
 * Stands in for a center that has no entry in loaded totals: it had no movements in the range, so
 * its figures are real zeros.
 */
const nothing: CostCenterTotals = { revenue: 0, expense: 0, lines: 0 }

/** Branches and projects that entries are marked with, and what each earned and cost. */
export default function CostCentersPage() {
  const api = useApi()
  const money = useMoney()
  const mayWrite = useHasPermission('cost_centers')
  const [range, setRange] = useState(allDatesRange)
  const { p_from: from, p_to: to } = dateRangeParams(range)
  const query = useCostCenters()
  const totals = useCostCenterTotals({ from, to })
  const tagged = useTaggedLinesCount().data
  // Null means closed, an empty object opens the dialog for a new center, and an object with
  // `center` opens it for editing that one.
  const [dialog, setDialog] = useState<{ center?: CostCenter } | null>(null)
  /** Nothing until the figures are there: a dash says so, where a zero would be wrong. */
  const totalsOf = ({ id }: CostCenter) => totals.data && (totals.data[id] ?? nothing)

  // One action serves the whole list, so while one deletion runs the trash button of every row is
  // disabled.
  const remove = useAction({
    call: ({ id }: CostCenter) => costCenterAdminService.remove(api, id),
    confirm: ({ code, name }) => ({
      title: 'حذف مركز التكلفة',
      body: `حذف «${code} — ${name}» نهائياً؟ الحذف متاح فقط للمراكز التي لا حركات عليها؛ وإلا يمكنك تعطيله بدل حذفه.`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: (_, { code }) => `تم حذف المركز ${code}`,
    refresh: costCenterQueries,
  })

  // Builds the revenue and expense columns, which differ only in the key they read and their
  // header.
  const figure = (key: 'revenue' | 'expense', header: string): DataTableColumn<CostCenter> => ({
    key,
    header,
    align: 'figure',
    // The optional chaining carries "not loaded yet" through as undefined, which `amountOf` turns
    // into a dash.
    cell: (center) => <span className="num">{amountOf(totalsOf(center)?.[key], money)}</span>,
  })
  const net = (center: CostCenter) => {
    const of = totalsOf(center)
    // Stays undefined while the totals are missing, so the red of a loss is never put on a dash.
    // Zero isn't red either: only values below it are.
    const value = of && costCenterNet(of)
    return (
      <span className={classNames('num font-bold', value !== undefined && value < 0 && 'text-danger')}>
        {amountOf(value, money)}
      </span>
    )
  }
  // Shared by the table column and the card; both leave it out for users who may not write.
  const actions = (center: CostCenter) => (
    <span className="inline-flex gap-1">
      <IconButton icon="edit" title="تعديل" onClick={() => setDialog({ center })} />
      <IconButton
        icon="trash"
        title="حذف"
        tone="danger"
        disabled={remove.busy}
        onClick={() => void remove.run(center)}
      />
    </span>
  )

  // The two notices can't show together: one needs `tagged` to be exactly 0, the other needs it to
  // differ from 0. The first says that nothing has been tagged at all, the second that the totals
  // for this range came back empty. While the count is still loading `tagged` is undefined, so the
  // first stays hidden. The export button waits for both queries, since an export without totals
  // would have no figures to give.
  return (
    <Page>
      <PageHeader
        title="مراكز التكلفة"
        actions={
          <>
            <ExportButton
              disabled={!query.data?.length || !totals.data}
              payload={() => totals.data && centersExport(query.data ?? [], totals.data, range, money)}
            />
            {mayWrite && (
              <Button size="sm" variant="primary" icon="plus" onClick={() => setDialog({})}>
                مركز جديد
              </Button>
            )}
          </>
        }
      />
      <FilterBar>
        <DateRangePicker dense value={range} onChange={setRange} />
      </FilterBar>
      {query.data && query.data.length > 0 && tagged === 0 && (
        <NoticeBox>
          لا حركات موسومة بمركز تكلفة بعد — اختر مركزاً عند إنشاء القيد أو السند لتظهر الأرقام هنا
        </NoticeBox>
      )}
      {tagged !== 0 && totals.data && Object.keys(totals.data).length === 0 && (
        <NoticeBox>لا حركات موسومة ضمن هذه الفترة</NoticeBox>
      )}
      <ListBody
        query={[query, totals]}
        rows={query.data}
        rowKey={({ id }) => id}
        columns={[
          { key: 'code', header: 'الكود', ltr: true, cell: ({ code }) => code },
          {
            key: 'name',
            header: 'المركز',
            minWidth: '12rem',
            cell: (center) => <CenterName center={center} />,
          },
          figure('revenue', 'الإيرادات'),
          figure('expense', 'المصروفات'),
          { key: 'net', header: 'الصافي', align: 'figure', cell: net },
          ...(mayWrite ? [{ key: 'actions', align: 'end' as const, width: 96, cell: actions }] : []),
        ]}
        card={(center) => (
          <RowCard
            title={<CenterName center={center} />}
            notes={
              <>
                <span className="num">{center.code}</span>
                <span>
                  إيرادات <span className="num">{amountOf(totalsOf(center)?.revenue, money)}</span> · مصروفات{' '}
                  <span className="num">{amountOf(totalsOf(center)?.expense, money)}</span>
                </span>
              </>
            }
            end={net(center)}
            actions={mayWrite && actions(center)}
          />
        )}
        empty={{ icon: 'costcenter', title: 'لا توجد مراكز تكلفة — أضف فرعاً أو مشروعاً' }}
      />
      {dialog && <CostCenterDialog center={dialog.center} onClose={() => setDialog(null)} />}
    </Page>
  )
}

/**
 * Tests for undefined and not for falsiness, so an amount of 0 is formatted as money and only a
 * missing one becomes a dash.
 */
const amountOf = (amount: number | undefined, money: MoneyFormatter) =>
  amount === undefined ? '—' : money.format(amount)

/**
 * An inactive center stays in the list, struck through and with a badge, so that its past figures
 * can still be read.
 */
const CenterName = ({ center: { name, notes, is_active: isActive } }: { center: CostCenter }) => (
  <span className="min-w-0">
    <span className="flex items-center gap-2">
      <Name className={classNames('font-semibold', !isActive && 'text-hint line-through')}>{name}</Name>
      {!isActive && <ToneBadge tone="danger">معطّل</ToneBadge>}
    </span>
    {notes && <Name className="block text-hint text-xs">{notes}</Name>}
  </span>
)

/**
 * Takes loaded totals, not the query, so it never has to write a dash: a center without an entry
 * is exported with zeros.
 */
function centersExport(
  centers: readonly CostCenter[],
  totals: Readonly<Record<string, CostCenterTotals>>,
  range: DateRange,
  money: MoneyFormatter,
): ExportTable {
  // Each row is the center plus its figures side by side, so the sums and the cells below read the
  // same numbers.
  const rows = centers.map((center) => ({ center, ...(totals[center.id] ?? nothing) }))
  // Rounded once after adding, because binary fractions leave a tail: 0.1 + 0.2 adds up to
  // 0.30000000000000004.
  const revenue = round4(rows.reduce((sum, row) => sum + row.revenue, 0))
  const expense = round4(rows.reduce((sum, row) => sum + row.expense, 0))
  // Gives the three money cells of a row in the order of the columns. The footer goes through it
  // too, so its net comes from the two rounded sums: revenue 500 and expense 620 are passed on as
  // they are, and `costCenterNet` makes the last cell of them.
  const figures = (of: Pick<CostCenterTotals, 'revenue' | 'expense'>) =>
    [of.revenue, of.expense, costCenterNet(of)].map((amount) => money.format(amount))
  return {
    title: 'مراكز التكلفة',
    fileBaseName: 'cost_centers',
    subtitle: `الفترة: ${dateRangeLabel(range)}`,
    columns: ['المركز', 'الإيرادات', 'المصروفات', 'الصافي'],
    rows: rows.map(({ center, ...row }) => [`${center.code} — ${center.name}`, ...figures(row)]),
    footerTotals: ['الإجمالي', ...figures({ revenue, expense })],
  }
}
