/*
 * Lists the documents behind one line of the VAT return, a page of twenty at a time. The list name
 * picks both the rows and the total out of one useVatDetail answer, so table and pager share a
 * single query. Until that answer is there, the count handed in by the return line serves as the
 * total. A click on a row passes its entry id up, and the caller decides what opens.
 */
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { signedMoneyText } from '#src/domain/accounting/statement-lines.tsx'
import type { ReportPeriod, VatDetailQuery } from '#src/domain/accounting/statements.ts'
import { useVatDetail } from '#src/domain/accounting/use-statements.ts'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { RowCard } from '#src/ui/row-card.tsx'

/**
 * Taken from the query type, so the names here and there cannot drift apart. NonNullable removes
 * the unset case, because a list name is needed below to index the answer.
 */
export type VatList = NonNullable<VatDetailQuery['list']>

export interface VatDocumentsProps {
  list: VatList
  title: string
  /** How many there are in all. */
  count: number
  period: ReportPeriod
  onEntry: (id: string) => void
}

/** The documents behind one line of the return, newest first; each opens its entry. */
export function VatDocuments({ list, title, count, period, onEntry }: VatDocumentsProps) {
  const money = useMoney()
  const pager = useListState({}, { pageSize: 20 })
  const { page, pageSize } = pager
  // Pages count from 0, so the offset is page times size: page 2 asks for the rows from 40 on.
  const query = useVatDetail({ ...period, list, limit: pageSize, offset: page * pageSize })
  return (
    <section aria-label={title}>
      <ListBody
        dense
        query={query}
        rows={query.data?.[list]}
        rowKey={({ line_id }) => line_id}
        onRowClick={({ entry_id: id }) => id && onEntry(id)}
        columns={[
          { key: 'date', header: 'التاريخ', ltr: true, cell: ({ date }) => formatDate(date) },
          { key: 'type', header: 'النوع', cell: ({ doc_type }) => doc_type },
          { key: 'number', header: 'الرقم', ltr: true, cell: ({ doc_number }) => doc_number },
          { key: 'party', header: 'الطرف', cell: ({ party }) => <Name>{party}</Name> },
          {
            key: 'base',
            header: 'الوعاء',
            align: 'figure',
            // A null base becomes a dash and never reaches the money formatter, while a base of
            // zero is formatted as an amount.
            cell: ({ taxable }) => (
              <span className="num">{taxable === null ? '—' : signedMoneyText(taxable, money)}</span>
            ),
          },
          {
            key: 'tax',
            header: 'الضريبة',
            align: 'figure',
            cell: ({ vat }) => <Tax vat={vat} money={money} />,
          },
        ]}
        card={(line) => (
          <RowCard
            title={<span>{line.doc_type}</span>}
            notes={
              <>
                <span className="num">{line.doc_number}</span>
                <span className="num">{formatDate(line.date)}</span>
                {line.party !== '—' && <Name>{line.party}</Name>}
              </>
            }
            end={<Tax vat={line.vat} money={money} />}
          />
        )}
        pager={{ ...pager, total: query.data?.counts[list] ?? count }}
      />
    </section>
  )
}

/**
 * Used by the tax column and by the card, so both show the amount alike.
 */
const Tax = ({ vat, money }: { vat: number; money: MoneyFormatter }) => (
  <b className="num">{signedMoneyText(vat, money)}</b>
)
