/*
 * Shows which rows a page holds and reports presses on the page and size buttons; the current page
 * and size belong to the caller. Pages count from 0 inside and from 1 on screen. The list body
 * uses the same page count to leave a page that no longer exists.
 */
import { Button } from './button.tsx'
import { classNames } from './class-names.ts'

export interface PaginationProps {
  /** Counted from 0. */
  page: number
  pageSize: number
  /** Rows in all pages; absent while nobody has counted them. */
  total?: number | null
  onPage: (page: number) => void
  /** How many rows a page may have, where people choose it. */
  sizes?: readonly number[] | undefined
  onSize?: ((pageSize: number) => void) | undefined
}

export function Pagination({ page, pageSize, total, onPage, sizes, onSize }: PaginationProps) {
  const known = typeof total === 'number'
  // With 45 rows at 20 a page, page 2 is the last, as 3 >= 3. Without a total this is false, so
  // the next button stays enabled.
  const last = known && page + 1 >= pageCount(total, pageSize)
  // `Math.min` keeps both ends within the total: page 2 of those 45 rows reads 41–45, and an empty
  // list reads 0–0.
  const from = known && Math.min(total, page * pageSize + 1)
  const to = known && Math.min(total, (page + 1) * pageSize)
  return (
    <div className="flex items-center justify-between gap-3 border-border border-t px-3 py-1 text-secondary text-xs print:hidden">
      <span className="num">{known ? `${from}–${to} / ${total}` : `صفحة ${page + 1}`}</span>
      {sizes && (
        <fieldset aria-label="حجم الصفحة" className="flex items-center gap-1">
          <span aria-hidden className="max-md:hidden">
            حجم الصفحة
          </span>
          {sizes.map((size) => (
            <button
              key={size}
              type="button"
              aria-pressed={size === pageSize}
              onClick={() => onSize?.(size)}
              className={classNames(
                'num touch-target h-7 min-w-9 rounded-md px-1.5 font-bold',
                size === pageSize ? 'bg-accent-light text-primary' : 'hover:bg-surface-variant',
              )}
            >
              {size}
            </button>
          ))}
        </fieldset>
      )}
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

/**
 * An empty list still counts as one page, so the last index is 0 and never -1.
 */
export function pageCount(total: number, pageSize: number): number {
  return Math.max(1, Math.ceil(total / pageSize))
}
