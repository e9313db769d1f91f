import { type UseQueryResult, useQueryClient } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import type { DateRange } from '#src/core/date-presets.ts'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import {
  OfflineStaleNotice,
  QueryLastUpdated,
  QueryLoadState,
  useOfflineState,
} from '#src/ui/query-state.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { EmptyState, ErrorState } from '#src/ui/states.tsx'

export interface StatementPageProps<Data> {
  title: string
  query: UseQueryResult<Data>
  /** The period that the statement is about; one of a single day brings a field of its own in `filters`. */
  range?: DateRange
  onRange?: (range: DateRange) => void
  filters?: ReactNode
  /** Stands below the filters in every state. */
  notice?: ReactNode
  /** Asked when the button is pressed: all rows, with sums, as they are printed and saved. */
  paper: (data: Data) => ExportTable | null | Promise<ExportTable | null>
  /** Says that there is nothing to show; nothing where the statement has something to say. */
  empty?: (data: Data) => string | null | false
  children: (data: Data) => ReactNode
}

/** A page that shows one financial statement, prints it and saves it, in each of its states. */
export function StatementPage<Data>(props: StatementPageProps<Data>) {
  const { title, query, range, onRange, filters, notice, paper, empty, children } = props
  const { data, error, isRefetching } = query
  const queries = useQueryClient()
  // With what the page shows beside its statement, as the documents behind a line: the two must agree.
  const refetch = () => queries.refetchQueries({ queryKey: ['rpc'], type: 'active' })
  const { stale } = useOfflineState(query)
  const emptyTitle = data !== undefined && empty?.(data)
  return (
    <Page>
      <PageHeader
        title={title}
        subtitle={<QueryLastUpdated q={query} />}
        actions={
          <>
            <RefreshButton query={{ isRefetching, refetch }} />
            <ExportButton
              disabled={data === undefined || Boolean(emptyTitle)}
              payload={async () => {
                const table = data === undefined ? null : await paper(data)
                return table && { ...table, isStatement: true }
              }}
            />
          </>
        }
      />
      {(filters || (range && onRange)) && (
        <FilterBar>
          {filters}
          {range && onRange && <DateRangePicker dense value={range} onChange={onRange} />}
        </FilterBar>
      )}
      {notice}
      <QueryLoadState q={query} full />
      <OfflineStaleNotice show={stale} />
      {error && <ErrorState error={error} onRetry={() => void query.refetch()} />}
      {emptyTitle && <EmptyState icon="chart" title={emptyTitle} />}
      {data !== undefined && !emptyTitle && children(data)}
    </Page>
  )
}
