import { type Range, useVirtualizer } from '@tanstack/react-virtual'
import {
  type CSSProperties,
  memo,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { classNames } from './class-names.ts'
import { rowPress } from './row-press.ts'
import { EmptyState, type EmptyStateProps, ErrorState, LoadingBlock } from './states.tsx'
import { usePrinting } from './use-printing.ts'

export interface DataTableColumn<Row> {
  key: string
  /** Left out for a column of buttons, which is not printed. */
  header?: ReactNode
  cell: (row: Row, index: number) => ReactNode
  /** `figure` stands on the right in both languages, so that the decimals of a column stand under one another. */
  align?: 'start' | 'center' | 'end' | 'figure'
  width?: CSSProperties['width']
  /** Text columns are never narrower than two short words; long notes want more. */
  minWidth?: CSSProperties['minWidth']
  /** Codes, numbers and dates: left to right, on one line. */
  ltr?: boolean
  /** Left out below 768 px. */
  hideOnMobile?: boolean
  /** Stays in view while a table that is wider than the screen scrolls sideways. For the first column. */
  pinned?: boolean
}

export interface DataTableProps<Row> {
  /** Absent while nothing has been loaded. */
  rows: readonly Row[] | null | undefined
  columns: readonly DataTableColumn<Row>[]
  rowKey: (row: Row) => string
  loading?: boolean
  error?: unknown
  onRetry?: () => void
  emptyTitle?: EmptyStateProps['title']
  emptyHint?: EmptyStateProps['hint']
  onRowClick?: (row: Row) => void
  selectedKey?: string | null
  /** Draws a row on grey: something about it is still to be done. */
  isPending?: (row: Row) => boolean
  /** Rows of totals; they stay in view. */
  footer?: ReactNode
  dense?: boolean
}

/** Shows the rows in the order given: sorting, filtering and paging are the screen's. */
export function DataTable<Row>(props: DataTableProps<Row>) {
  const { rows, loading, error, onRetry, emptyTitle = 'لا توجد بيانات', emptyHint, columns } = props
  const printing = usePrinting()
  if (error) return <ErrorState error={error} onRetry={onRetry} />
  if (loading && !rows) return <LoadingBlock />
  if (!rows || rows.length === 0) return <EmptyState title={emptyTitle} hint={emptyHint} />
  if (rows.length <= drawnWhole || printing) return <WholeTable {...props} rows={rows} />
  return <LongTable key={columns.map((column) => column.key).join()} {...props} rows={rows} />
}

/** Up to here, drawing every row is quicker than keeping count of the visible ones. */
const drawnWhole = 200

type FilledProps<Row> = DataTableProps<Row> & { rows: readonly Row[] }

/** The keyboard scrolls a table from its rows, or from the table itself where no row takes the focus. */
const scrollStop = ({ onRowClick }: Pick<DataTableProps<never>, 'onRowClick'>) => (onRowClick ? undefined : 0)

function WholeTable<Row>(props: FilledProps<Row>) {
  const { rows, rowKey, selectedKey } = props
  const entry = Math.max(0, selectedKey ? rows.findIndex((row) => rowKey(row) === selectedKey) : 0)
  return (
    <div tabIndex={scrollStop(props)} className="table-scroller fills">
      <table className="w-full border-separate border-spacing-0">
        <TableHead columns={props.columns} />
        <tbody>
          {rows.map((row, index) => (
            <TableRow key={rowKey(row)} {...rowProps(props, row, index)} entry={index === entry} />
          ))}
        </tbody>
        {props.footer && <tfoot>{props.footer}</tfoot>}
      </table>
    </div>
  )
}

/** Draws only the rows in view, and a few round them. */
function LongTable<Row>(props: FilledProps<Row>) {
  const { rows, rowKey, columns, dense } = props
  const scrollRef = useRef<HTMLDivElement>(null)
  const tableRef = useRef<HTMLTableElement>(null)
  const { widths, least } = useSteadyWidths(scrollRef, tableRef)
  const rowHeight = dense ? 32 : 38
  const view = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scrollRef.current,
    estimateSize: () => rowHeight,
    getItemKey: (index) => rowKey(rows[index] as Row),
    rangeExtractor: wholeBlocks,
  })
  const items = view.getVirtualItems()
  const before = items[0]?.start ?? 0
  const after = view.getTotalSize() - (items.at(-1)?.end ?? 0)
  return (
    <div
      ref={scrollRef}
      tabIndex={scrollStop(props)}
      className="table-scroller fills max-h-[max(20rem,calc(100dvh-12rem))]"
    >
      <table
        ref={tableRef}
        aria-rowcount={rows.length + 1}
        className={classNames('w-full border-separate border-spacing-0', widths && 'table-fixed')}
      >
        <TableHead columns={columns} widths={widths} least={least} />
        <tbody>
          {before > 0 && <tr aria-hidden style={{ height: before }} />}
          {items.map(({ index, key }, place) => (
            <TableRow
              key={String(key)}
              {...rowProps(props, rows[index] as Row, index)}
              entry={place === 0}
              measure={view.measureElement}
              height={rowHeight}
            />
          ))}
          {after > 0 && <tr aria-hidden style={{ height: after }} />}
        </tbody>
        {props.footer && <tfoot>{props.footer}</tfoot>}
      </table>
    </div>
  )
}

const block = 4

/** Whole blocks of rows, with one to spare on either side: most steps of a scroll then change nothing on the page. */
function wholeBlocks({ startIndex, endIndex, count }: Range): number[] {
  const first = Math.max(0, Math.floor(startIndex / block) - 1) * block
  // Counted from the first row, so that both ends move in the same step.
  const blocks = Math.ceil((endIndex - startIndex) / block) + 3
  return Array.from({ length: Math.min(blocks * block, count - first) }, (_, place) => first + place)
}

/**
 * Rows come and go while a long table scrolls, and the browser would fit the columns to each new set. So the first
 * fit is kept, until the table gets another width or a wider text comes into view.
 */
function useSteadyWidths(
  scrollRef: RefObject<HTMLElement | null>,
  tableRef: RefObject<HTMLTableElement | null>,
) {
  const [widths, setWidths] = useState<number[] | null>(null)
  const [least, setLeast] = useState<number[]>([])
  const seen = useRef(new WeakSet<Element>())

  useLayoutEffect(() => {
    const table = tableRef.current
    const heads = [...(table?.tHead?.rows[0]?.cells ?? [])]
    if (!table?.querySelector('[data-index]')) return
    if (!widths) return setWidths(heads.map((head) => head.getBoundingClientRect().width))
    const wider = [...least]
    for (const row of table.tBodies[0]?.rows ?? []) {
      if (seen.current.has(row)) continue
      seen.current.add(row)
      for (const [index, cell] of [...row.cells].entries()) {
        if (cell.scrollWidth > cell.clientWidth + 1) {
          wider[index] = Math.max(wider[index] ?? 0, cell.scrollWidth + 12)
        }
      }
    }
    if (wider.some((width, index) => width !== least[index])) {
      setLeast(wider)
      setWidths(null)
    }
  })

  useEffect(() => {
    const scroll = scrollRef.current
    if (!scroll) return
    let known = scroll.clientWidth
    const sizes = new ResizeObserver(() => {
      if (scroll.clientWidth === known) return
      known = scroll.clientWidth
      setWidths(null)
    })
    sizes.observe(scroll)
    return () => sizes.disconnect()
  }, [scrollRef])

  return { widths, least }
}

/** Buttons stay in view while a table that is wider than the screen scrolls sideways. */
const hasButtons = ({ key, header }: { key: string; header?: ReactNode }) =>
  header === undefined || key === 'actions'

const alignClass = { start: undefined, center: 'text-center', end: 'text-end', figure: 'text-right' }

interface TableHeadProps<Row> {
  columns: readonly DataTableColumn<Row>[]
  widths?: readonly number[] | null
  least?: readonly number[]
}

function TableHead<Row>({ columns, widths, least }: TableHeadProps<Row>) {
  return (
    <thead>
      <tr>
        {columns.map(
          ({ key, header, width, minWidth, align = 'start', ltr, hideOnMobile, pinned }, index) => {
            const isText = header && align === 'start' && !ltr && !width
            return (
              <th
                key={key}
                scope="col"
                style={{
                  width: widths?.[index] ?? width,
                  minWidth: least?.[index] ?? minWidth ?? (isText ? '6rem' : undefined),
                }}
                className={classNames(
                  'th sticky top-0',
                  pinned ? 'start-0 z-2' : hasButtons({ key, header }) ? 'held-buttons z-2' : 'z-1',
                  alignClass[align],
                  hideOnMobile && 'max-md:hidden',
                  header === undefined && 'print:hidden',
                )}
              >
                {header ?? <span className="sr-only">إجراءات</span>}
              </th>
            )
          },
        )}
      </tr>
    </thead>
  )
}

interface TableRowProps<Row> {
  row: Row
  index: number
  columns: readonly DataTableColumn<Row>[]
  onRowClick?: (row: Row) => void
  selected: boolean
  pending?: boolean
  dense?: boolean
  /** The row that Tab reaches. */
  entry: boolean
  measure?: (element: HTMLTableRowElement | null) => void
  /** At least; a text that wraps makes its row higher. */
  height?: number
}

const rowProps = <Row,>(props: FilledProps<Row>, row: Row, index: number) => ({
  row,
  index,
  columns: props.columns,
  onRowClick: props.onRowClick,
  selected: props.selectedKey != null && props.rowKey(row) === props.selectedKey,
  pending: props.isPending?.(row),
  dense: props.dense,
})

// Scrolling draws the table again; the rows that stay in view must cost nothing then.
const TableRow = memo(function TableRow<Row>(props: TableRowProps<Row>) {
  const { row, index, columns, onRowClick, selected, pending, dense, entry, measure, height } = props
  return (
    <tr
      ref={measure}
      data-index={index}
      aria-rowindex={measure && index + 2}
      aria-selected={selected || undefined}
      style={{ height }}
      {...(onRowClick && { tabIndex: entry ? 0 : -1, ...rowPress(() => onRowClick(row)) })}
      className={classNames(
        onRowClick && 'cursor-pointer scroll-mt-10 -outline-offset-2',
        selected ? 'bg-accent-light' : pending ? 'bg-row' : 'bg-surface',
        onRowClick && !selected && 'hover:bg-row',
      )}
    >
      {columns.map(({ key, header, cell, align = 'start', ltr, hideOnMobile, pinned }) => (
        <td
          key={key}
          className={classNames(
            'td',
            dense && 'td-dense',
            pinned && 'sticky start-0 bg-inherit',
            !pinned && hasButtons({ key, header }) && 'held-buttons',
            alignClass[align],
            hideOnMobile && 'max-md:hidden',
            header === undefined && 'print:hidden',
          )}
        >
          {ltr ? <span className="num">{cell(row, index)}</span> : cell(row, index)}
        </td>
      ))}
    </tr>
  )
}) as <Row>(props: TableRowProps<Row>) => ReactNode
