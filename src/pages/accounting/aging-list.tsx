/*
 * Lays out debts by age, both as a list on the screen and as a table for export. The caller
 * supplies the buckets, and each bucket key is also the name of a numeric field in the rows and in
 * the totals, so one list of buckets drives the columns, the footer, the phone cards and the
 * export. AgingList shows the rows through ListBody and hands amounts to Debt, while Ages stacks
 * the same figures for a narrow screen. Totals are taken from the caller and not added up here.
 */
import type { ReactNode } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import { TotalCell } from '#src/domain/accounting/journal-lines-table.tsx'
import { Card } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { ListBody, type ListBodyProps } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'

/** One age of debts, from the youngest to the oldest. */
export interface AgeBucket<Key extends string> {
  /**
   * Serves as field name in rows and totals, and as column key, so it must be unique among the
   * buckets.
   */
  key: Key
  caption: string
  /** So old that somebody should call. */
  isLate?: boolean
}

export interface AgedParty {
  /** Null for debts that no document puts to anybody's account. */
  id: string | null
  name: string
}

/**
 * The constraint on Row makes the compiler refuse a bucket key for which the row has no number.
 */
export interface AgingListProps<Key extends string, Row extends Record<Key, number>> {
  query: ListBodyProps<Row>['query']
  rows: readonly Row[] | undefined
  party: (row: Row) => AgedParty
  /** What the parties are called. */
  partyLabel: string
  buckets: readonly AgeBucket<Key>[]
  /**
   * Worked out by the caller. They should cover the same rows that are passed in, as nothing here
   * compares the two.
   */
  totals: Record<Key, number>
  /** What a party owes in all, in a last column. */
  total?: Key
  empty: string
}

/** Who owes how much for how long, with the sums of each age. */
export function AgingList<Key extends string, Row extends Record<Key, number>>(
  props: AgingListProps<Key, Row>,
) {
  const { query, rows, party, partyLabel, buckets, totals, total, empty } = props
  const money = useMoney()
  const { phone } = useViewport()
  // A party without an id is shown as plain text, since its name is then a label and not the name
  // of an account. The row key falls back to that name as well, so two rows without an id need
  // different names.
  const shownName = (row: Row) => {
    const { id, name } = party(row)
    return id ? <Name className="font-semibold">{name}</Name> : name
  }
  return (
    <>
      {phone && rows && rows.length > 0 && (
        <Card className="bg-accent-light p-3">
          <Ages title={<b>الإجمالي</b>} figures={totals} {...{ buckets, total, money }} />
        </Card>
      )}
      <ListBody
        dense
        query={query}
        rows={rows}
        rowKey={(row) => party(row).id ?? party(row).name}
        columns={[
          { key: 'party', header: partyLabel, minWidth: '10rem', cell: shownName },
          ...buckets.map((bucket) => ({
            key: bucket.key,
            header: <span dir="ltr">{bucket.caption}</span>,
            align: 'figure' as const,
            cell: (row: Row) => <Debt amount={row[bucket.key]} isLate={bucket.isLate} money={money} />,
          })),
          ...(total
            ? [
                {
                  key: 'total',
                  header: 'الإجمالي',
                  align: 'figure' as const,
                  // The total does not pass through Debt, so a zero is printed as a number here
                  // and not as a dash.
                  cell: (row: Row) => <b className="num">{money.number(row[total])}</b>,
                },
              ]
            : []),
        ]}
        footer={
          <tr>
            <TotalCell>الإجمالي</TotalCell>
            {buckets.map(({ key, isLate }) => (
              <TotalCell key={key} figure>
                <Debt amount={totals[key]} isLate={isLate} money={money} />
              </TotalCell>
            ))}
            {total && <TotalCell figure>{money.number(totals[total])}</TotalCell>}
          </tr>
        }
        card={(row) => <Ages title={shownName(row)} figures={row} {...{ buckets, total, money }} />}
        empty={{ icon: 'aging', title: empty }}
      />
    </>
  )
}

/** On a phone each party has its ages one below the other; those without a debt are left out. */
function Ages<Key extends string>({
  title,
  figures,
  buckets,
  total,
  money,
}: {
  title: ReactNode
  /**
   * Either one row or the totals of the list, as both hold a number under each bucket key. Buckets
   * that round to zero are dropped: figures of 0, 120, 0, 0 and 80 leave two ages on the card.
   */
  figures: Record<Key, number>
  buckets: readonly AgeBucket<Key>[]
  total: Key | undefined
  money: MoneyFormatter
}) {
  return (
    <>
      <div className="flex items-baseline justify-between gap-3">
        <span className="min-w-0">{title}</span>
        {total && <b className="num shrink-0">{money.format(figures[total])}</b>}
      </div>
      <dl className="mt-1 flex flex-wrap gap-x-4 text-xs">
        {buckets
          .filter(({ key }) => money.round(figures[key]) !== 0)
          .map(({ key, caption, isLate }) => (
            <div key={key} className="flex gap-1.5">
              <dt className="text-secondary">
                <span dir="ltr">{caption}</span>
              </dt>
              <dd>
                <Debt amount={figures[key]} isLate={isLate} money={money} />
              </dd>
            </div>
          ))}
      </dl>
    </>
  )
}

/**
 * An amount that rounds to zero becomes a dash. Red needs both a late bucket and an amount above
 * zero, so 250 in a late bucket is red, while a credit of -40 there is not.
 */
const Debt = ({
  amount,
  isLate = false,
  money,
}: {
  amount: number
  isLate: boolean | undefined
  money: MoneyFormatter
}) => (
  <span className={classNames('num', isLate && amount > 0 && 'text-danger')}>
    {money.round(amount) === 0 ? '-' : money.number(amount)}
  </span>
)

/**
 * Unlike in the list, the total is required here, because the header and each line of the table
 * end with it.
 */
export interface AgingPaper<Key extends string, Row extends Record<Key, number>>
  extends Pick<AgingListProps<Key, Row>, 'party' | 'partyLabel' | 'buckets' | 'totals'> {
  title: string
  fileBaseName: string
  subtitle: string
  rows: readonly Row[]
  total: Key
}

/** The same with the total of each party, to print and save. */
export function agingTable<Key extends string, Row extends Record<Key, number>>(
  paper: AgingPaper<Key, Row>,
  money: MoneyFormatter,
): ExportTable {
  const { title, fileBaseName, subtitle, rows, party, partyLabel, buckets, totals, total } = paper
  // Keeps the order of the buckets and puts the total last, which is the order of the column
  // headings too. With five buckets each line has seven cells: the name, five ages and the total.
  const amounts = (figures: Record<Key, number>) =>
    [...buckets.map(({ key }) => key), total].map((key) => money.format(figures[key]))
  return {
    title,
    fileBaseName,
    subtitle,
    isStatement: true,
    columns: [partyLabel, ...buckets.map(({ caption }) => caption), 'الإجمالي'],
    rows: rows.map((row) => [party(row).name, ...amounts(row)]),
    footerTotals: ['الإجمالي', ...amounts(totals)],
  }
}
