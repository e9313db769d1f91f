import type { UseQueryResult } from '@tanstack/react-query'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useViewport } from '#src/core/use-viewport.ts'
import { Button } from './button.tsx'
import { classNames } from './class-names.ts'
import { DataTable, type DataTableProps } from './data-table.tsx'
import { Notice, OfflineNotice } from './notice.tsx'
import { Pagination, pageCount } from './pagination.tsx'
import { OfflineStaleNotice, type QueryState, useOfflineState } from './query-state.tsx'
import { rowPress } from './row-press.ts'
import { EmptyState, type EmptyStateProps, ErrorState, LoadingBlock } from './states.tsx'
import type { ListState } from './use-list-state.ts'
import { usePrinting } from './use-printing.ts'

export { type ListState, useListState } from './use-list-state.ts'

export interface ListBodyProps<Row>
  extends Pick<
    DataTableProps<Row>,
    'rowKey' | 'onRowClick' | 'selectedKey' | 'isPending' | 'footer' | 'dense'
  > {
  /** The query of the rows, first of all those that the list waits for. */
  query: ListQuery | readonly [ListQuery, ...ListQuery[]]
  /** The rows to show, in their order; absent while nothing has been loaded. */
  rows: readonly Row[] | null | undefined
  /** Given alone, the table also serves phones. */
  columns?: DataTableProps<Row>['columns']
  /** The inside of a row's card: for phones beside `columns`, for every screen without them. */
  card?: (row: Row, index: number) => ReactNode
  /** Classes that place the cards, as `lg:grid-cols-2`. */
  cardsClassName?: string
  empty?: Partial<EmptyStateProps>
  /** In place of the standard notice while there is neither a connection nor stored data. */
  offline?: ReactNode
  /** For lists read page by page; `total` is absent where nobody counts the rows. */
  pager?: Pick<ListState<object>, 'page' | 'pageSize' | 'setPage'> & { total?: number | null } & Partial<
      Pick<ListState<object>, 'setPageSize'>
    > & { sizes?: readonly number[] }
}

type ListQuery = QueryState & Pick<UseQueryResult, 'isPending' | 'refetch'>

/** A list in each of its states: loading, offline, failed, empty, filled; with its pager. */
export function ListBody<Row>(props: ListBodyProps<Row>) {
  const { rows, columns, card, pager } = props
  const queries = [props.query].flat() as ListQuery[]
  const main = queries[0] as ListQuery
  const offline = useOfflineState(main)
  const { phone } = useViewport()
  const ref = useRef<HTMLElement>(null)
  const failed = queries.find((query) => query.error)
  const retry = () => {
    for (const query of queries) void query.refetch()
  }
  const filled = rows !== null && rows !== undefined && rows.length > 0
  useLeaveMissingPage(pager, main.isPlaceholderData)

  function turnTo(page: number): void {
    pager?.setPage(page)
    if (ref.current && ref.current.getBoundingClientRect().top < 0) ref.current.scrollIntoView()
  }

  let body: ReactNode
  const inCards = filled && card && (phone || !columns)
  if (inCards) body = <Cards {...props} rows={rows} card={card} />
  else if (filled) body = <DataTable {...props} key={pager?.page} rows={rows} columns={columns ?? []} />
  else if (offline.blocked) body = props.offline ?? <OfflineNotice className="m-4" />
  else if (failed) body = <ErrorState error={failed.error} onRetry={retry} />
  else if (queries.some((query) => query.isPending)) body = <LoadingBlock />
  else body = <EmptyState title="لا توجد بيانات" {...props.empty} />

  return (
    <section ref={ref} className={classNames('flex scroll-mt-4 flex-col gap-2', !inCards && 'fills')}>
      {filled && <OfflineStaleNotice show={offline.stale} />}
      {filled && failed && !offline.stale && !offline.blocked && (
        <Notice kind="danger" className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
          <span>{failed.error instanceof Error ? failed.error.message : 'حدث خطأ غير متوقع'}</span>
          <Button size="sm" icon="refresh" onClick={retry}>
            إعادة المحاولة
          </Button>
        </Notice>
      )}
      <div className={inCards ? undefined : 'list-card card'}>
        <div
          aria-busy={main.isPlaceholderData}
          className={classNames(
            'flex min-h-0 flex-col transition-opacity',
            main.isPlaceholderData && 'opacity-60',
          )}
        >
          {body}
        </div>
        {pager && !offline.blocked && (filled || pager.page > 0) && (
          <Pagination
            page={pager.page}
            pageSize={pager.pageSize}
            total={pager.total}
            onPage={turnTo}
            sizes={pager.sizes}
            onSize={pager.setPageSize}
          />
        )}
      </div>
    </section>
  )
}

/** The last row of the last page may have been deleted: then the page before it is the last one. */
function useLeaveMissingPage(pager: ListBodyProps<unknown>['pager'], stale: boolean): void {
  const last = typeof pager?.total === 'number' ? pageCount(pager.total, pager.pageSize) - 1 : null
  const missing = last !== null && !stale && pager !== undefined && pager.page > last
  useEffect(() => {
    if (missing) pager?.setPage(last)
  }, [missing, last, pager])
}

type CardsProps<Row> = ListBodyProps<Row> & {
  rows: readonly Row[]
  card: (row: Row, index: number) => ReactNode
}

function Cards<Row>(props: CardsProps<Row>) {
  const { rows, card, rowKey, onRowClick, selectedKey, isPending, cardsClassName } = props
  const growing = useGrowingCount(rows.length)
  const shown = usePrinting() ? rows.length : growing.shown
  return (
    <>
      <ul className={classNames('mb-2 grid gap-2', cardsClassName)}>
        {rows.slice(0, shown).map((row, index) => {
          const key = rowKey(row)
          return (
            <li
              key={key}
              {...(onRowClick && { tabIndex: index === 0 ? 0 : -1, ...rowPress(() => onRowClick(row)) })}
              className={classNames(
                'card min-w-0 p-3',
                onRowClick && 'cursor-pointer hover:border-accent-ink',
                key === selectedKey && 'bg-accent-light',
                isPending?.(row) && 'bg-surface-variant/60',
              )}
            >
              {card(row, index)}
            </li>
          )
        })}
      </ul>
      {shown < rows.length && <div ref={growing.endRef} className="h-40" />}
    </>
  )
}

/** A phone draws a long list bit by bit, as the end of what is drawn comes near. */
function useGrowingCount(total: number, step = 60) {
  const [shown, setShown] = useState(step)
  const endRef = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: observed anew after each step, since the end may still be near
  useEffect(() => {
    if (!endRef.current) return
    const nearEnd = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && setShown((count) => count + step),
      { rootMargin: '1200px' },
    )
    nearEnd.observe(endRef.current)
    return () => nearEnd.disconnect()
  }, [shown, total, step])
  return { shown, endRef }
}
