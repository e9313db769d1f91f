/*
 * Lists the fiscal periods with their closing entries and lets permitted users add, close, reopen
 * and delete them. One query loads the periods together with the closings, keyed by period id, and
 * table, card and export all read from that pair. Closing and reopening pass through `act`, which
 * reports a known obstacle instead of asking for confirmation; deleting goes straight to its
 * confirmation. Each action refreshes `fiscalPeriodQueries`, because what it changes reaches the
 * journal as well as this list.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  type ClosingInfo,
  closingFault,
  type FiscalPeriod,
  fiscalPeriodsService,
  reopeningFault,
} from '#src/domain/accounting/fiscal-periods.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { toast } from '#src/ui/toast.tsx'
import { toneInk, toneTint } from '#src/ui/tones.ts'
import { useAction } from '#src/ui/use-action.ts'
import { NewFiscalPeriodDialog } from './fiscal-period-dialog.tsx'
import { fiscalPeriodQueries } from './fiscal-period-queries.ts'

/**
 * Keyed by period id. A lookup may find nothing, so readers use optional chaining.
 */
type Closings = Readonly<Record<string, ClosingInfo>>

/** Years and months of the books: closing one takes its result to the retained earnings and locks its days. */
export default function FiscalPeriodsPage() {
  const api = useApi()
  const money = useMoney()
  const mayWrite = useHasPermission('fiscal_periods')
  const [isAdding, setIsAdding] = useState(false)
  const query = useQuery({
    queryKey: queryKeys.list('fiscal_periods', 'with_closing'),
    // The order is needed: the closings are asked for with the periods just read. Both are
    // returned as one result, so the page never shows new periods beside old closings, and a
    // failure of either call fails the whole query.
    queryFn: async () => {
      const items = await fiscalPeriodsService.list(api)
      return { items, closings: await fiscalPeriodsService.closings(api, items) }
    },
  })
  // The empty defaults let the export button and the actions work with plain values before the
  // first load. The list body gets `query.data?.items` instead, which keeps "not loaded" apart
  // from "no periods".
  const { items = [], closings = {} } = query.data ?? {}

  const close = useAction({
    call: ({ id }: FiscalPeriod, key) => fiscalPeriodsService.close(api, id, key),
    confirm: ({ name, end_date }) => ({
      title: 'إقفال الفترة',
      body: `سيُنشأ قيد إقفال بتاريخ ${formatDate(end_date)} يصفّر كل حسابات الإيرادات والمصروفات ضمن «${name}» ويرحّل صافي الربح/الخسارة إلى الأرباح المرحّلة، ثم تُقفل الفترة فتُمنع أي قيود جديدة بتواريخ تقع ضمنها. متابعة؟`,
      confirmLabel: 'إقفال',
      danger: true,
    }),
    // The message takes its figure from the answer of the call, not from the list, which was
    // loaded before the closing entry existed.
    success: ({ netProfit }) => `تم الإقفال — صافي ${resultKind(netProfit)}: ${size(netProfit, money)}`,
    failure: 'تعذّر إقفال الفترة',
    refresh: fiscalPeriodQueries,
  })
  const reopen = useAction({
    call: ({ id }: FiscalPeriod, key) => fiscalPeriodsService.reopen(api, id, key),
    confirm: ({ end_date }) => ({
      title: 'إعادة فتح الفترة',
      body: `سيُرحَّل قيد عكسي لقيد الإقفال بتاريخ نهاية الفترة (${formatDate(end_date)})، ولن يُحذف أي قيد — الأثر التدقيقي محفوظ كاملاً. بعدها تعود الفترة مفتوحة وتُقبل القيود ضمنها. متابعة؟`,
      confirmLabel: 'إعادة فتح',
    }),
    success: (_, { name }) => `أُعيد فتح الفترة ${name}`,
    failure: 'تعذّر فتح الفترة',
    refresh: fiscalPeriodQueries,
  })
  // Unlike closing and reopening, this hands over the whole period and not just its id.
  const remove = useAction({
    call: (period: FiscalPeriod) => fiscalPeriodsService.remove(api, period),
    confirm: ({ name }) => ({
      title: 'حذف الفترة',
      body: `حذف «${name}» نهائياً؟ لن تُحذف أي قيود، لكن ستزول حدود الفترة وقفلها. الحذف متاح للفترات غير المقفلة فقط.`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: (_, { name }) => `تم حذف الفترة ${name}`,
    refresh: fiscalPeriodQueries,
  })
  // Shared by the buttons of all rows: these actions change the periods that the others are judged
  // against, so only one may run at a time.
  const busy = close.busy || reopen.busy || remove.busy

  /** What can't be done yet is said at once, and not after a question. */
  function act(action: typeof close | typeof reopen, period: FiscalPeriod, fault: string | null): void {
    // `fault` is the text to show, or null when the action may go ahead to its confirmation.
    if (fault) toast.error(fault)
    else void action.run(period)
  }

  // A closed period offers only reopening; an open one offers closing and deleting. Deletion is
  // therefore out of reach until a closed period has been reopened.
  function actions(period: FiscalPeriod) {
    // Both checks get the whole list, as the answer may depend on other periods. Closing also gets
    // today's date.
    const fault = period.is_closed ? reopeningFault(period, items) : closingFault(period, items, todayIso())
    if (period.is_closed) {
      return (
        <Button
          size="sm"
          icon="lock_open"
          disabled={busy}
          loading={reopen.busy}
          onClick={() => act(reopen, period, fault)}
        >
          إعادة فتح
        </Button>
      )
    }
    // With a fault the close button loses its primary look but stays clickable, because the click
    // is what tells the user the reason.
    return (
      <span className="inline-flex items-center gap-1">
        <Button
          size="sm"
          icon="lock"
          variant={fault ? 'outline' : 'primary'}
          disabled={busy}
          loading={close.busy}
          onClick={() => act(close, period, fault)}
        >
          إقفال
        </Button>
        <IconButton
          icon="trash"
          title="حذف الفترة"
          tone="danger"
          disabled={busy}
          onClick={() => void remove.run(period)}
        />
      </span>
    )
  }

  // Closing number and result are drawn only for closed periods; for an open one the cell is
  // `false`, which React renders as nothing.
  return (
    <Page>
      <PageHeader
        title="الفترات المالية"
        actions={
          <>
            <ExportButton
              disabled={items.length === 0}
              payload={() => periodsExport(items, closings, money)}
            />
            {mayWrite && (
              <Button size="sm" variant="primary" icon="plus" onClick={() => setIsAdding(true)}>
                فترة جديدة
              </Button>
            )}
          </>
        }
      />
      <ListBody
        query={query}
        rows={query.data?.items}
        rowKey={({ id }) => id}
        columns={[
          {
            key: 'name',
            header: 'الفترة',
            minWidth: '14rem',
            // The same small components fill the table cells and the card, so both layouts say the
            // same about a period.
            cell: (period) => <PeriodName period={period} />,
          },
          { key: 'days', header: 'من ← إلى', cell: (period) => <Days period={period} /> },
          {
            key: 'entry',
            header: 'قيد الإقفال',
            cell: ({ id, is_closed: isClosed }) => isClosed && <ClosingNumber closing={closings[id]} />,
          },
          {
            key: 'net',
            header: 'صافي الربح',
            align: 'figure',
            cell: ({ id, is_closed: isClosed }) =>
              isClosed && <Result netProfit={closings[id]?.netProfit ?? 0} money={money} />,
          },
          ...(mayWrite ? [{ key: 'actions', align: 'end' as const, width: 168, cell: actions }] : []),
        ]}
        card={(period) => (
          <RowCard
            title={<PeriodName period={period} />}
            notes={
              <>
                <Days period={period} />
                {period.is_closed && (
                  <>
                    <span className="basis-full">
                      قيد الإقفال: <ClosingNumber closing={closings[period.id]} />
                    </span>
                    <Result netProfit={closings[period.id]?.netProfit ?? 0} money={money} />
                  </>
                )}
              </>
            }
            actions={mayWrite && actions(period)}
          />
        )}
        empty={{ icon: 'event_available', title: 'لا توجد فترات مالية — أنشئ سنة مالية' }}
      />
      {isAdding && <NewFiscalPeriodDialog onClose={() => setIsAdding(false)} />}
    </Page>
  )
}

/**
 * Zero counts as profit, so a period that broke even isn't called a loss.
 */
const resultKind = (netProfit: number) => (netProfit >= 0 ? 'ربح' : 'خسارة')
/**
 * Drops the sign because the word from `resultKind` already carries it: -1250 reads as a loss of
 * 1250, not as a loss of minus 1250. Use the two together.
 */
const size = (amount: number, money: MoneyFormatter) => money.format(Math.abs(amount))

/**
 * The tone only colours the round icon, which is hidden on narrow screens; the badge tells a
 * closed period there.
 */
function PeriodName({ period: { name, is_closed: isClosed } }: { period: FiscalPeriod }) {
  const tone = isClosed ? 'neutral' : 'success'
  return (
    <span className="flex min-w-0 items-center gap-2">
      <span
        className={classNames(
          'flex size-8 shrink-0 items-center justify-center rounded-full max-md:hidden',
          toneTint[tone],
          toneInk[tone],
        )}
      >
        <Icon name={isClosed ? 'security' : 'calendar'} size={16} />
      </span>
      <Name written className="font-semibold">
        {name}
      </Name>
      {isClosed && <ToneBadge>مقفلة</ToneBadge>}
    </span>
  )
}

/**
 * Fixed left to right, so that in a right-to-left page the start stays on the left and the arrow
 * points to the end.
 */
const Days = ({ period }: { period: FiscalPeriod }) => (
  <span className="num" dir="ltr">
    {formatDate(period.start_date)} → {formatDate(period.end_date)}
  </span>
)

/**
 * Covers a closing that wasn't found as well as one without a number: both read as unknown.
 */
const ClosingNumber = ({ closing }: { closing: ClosingInfo | undefined }) =>
  closing?.entryNumber ? <span className="num">{closing.entryNumber}</span> : <span>غير معروف</span>

/**
 * Turns red below zero, the same border at which `resultKind` changes its word.
 */
const Result = ({ netProfit, money }: { netProfit: number; money: MoneyFormatter }) => (
  <span className={classNames(netProfit < 0 && 'text-danger')}>
    <span>صافي {resultKind(netProfit)}</span>: <b className="num">{size(netProfit, money)}</b>
  </span>
)

/**
 * Writes the result as one signed amount, unlike the screen: there is no word for profit or loss
 * beside it, so -1250 must keep its minus. Open periods get empty cells for entry and result,
 * which keeps them apart from a closed period with a result of zero.
 */
function periodsExport(
  periods: readonly FiscalPeriod[],
  closings: Closings,
  money: MoneyFormatter,
): ExportTable {
  return {
    title: 'الفترات المالية',
    fileBaseName: 'fiscal_periods',
    columns: ['الاسم', 'من', 'إلى', 'الحالة', 'قيد الإقفال', 'صافي الربح'],
    rows: periods.map(({ id, name, start_date, end_date, is_closed: isClosed }) => [
      name,
      formatDate(start_date),
      formatDate(end_date),
      isClosed ? 'مقفلة' : 'مفتوحة',
      closings[id]?.entryNumber ?? '',
      isClosed ? money.format(closings[id]?.netProfit ?? 0) : '',
    ]),
  }
}
