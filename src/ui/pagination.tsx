import { Button } from './button.tsx'

export interface PaginationProps {
  /** Counted from 0. */
  page: number
  pageSize: number
  /** Rows in all pages; absent while nobody has counted them. */
  total?: number | null
  onPage: (page: number) => void
}

export function Pagination({ page, pageSize, total, onPage }: PaginationProps) {
  const known = typeof total === 'number'
  const last = known && page + 1 >= pageCount(total, pageSize)
  const from = known && Math.min(total, page * pageSize + 1)
  const to = known && Math.min(total, (page + 1) * pageSize)
  return (
    <div className="flex items-center justify-between gap-3 border-border border-t px-3 py-1 text-secondary text-xs print:hidden">
      <span className="num">{known ? `${from}–${to} / ${total}` : `صفحة ${page + 1}`}</span>
      <span className="flex gap-2">
        <Button size="sm" disabled={page === 0} onClick={() => onPage(page - 1)}>
          السابق
        </Button>
        <Button size="sm" disabled={last} onClick={() => onPage(page + 1)}>
          التالي
        </Button>
      </span>
    </div>
  )
}

export function pageCount(total: number, pageSize: number): number {
  return Math.max(1, Math.ceil(total / pageSize))
}
