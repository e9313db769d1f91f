/*
 * Draws the summary of a cart line in small type, cut off where the room ends, with the whole text
 * in the title; a line without a summary gets no element at all.
 */
import type { CartLine } from '#src/domain/cart/line.ts'
import { classNames } from '#src/ui/class-names.ts'
import { InOrder, readingTitle } from '#src/ui/name.tsx'
import { cartLineSummary } from './line-summary.ts'

/** One line that loses its end. */
export function LineSummaryText({ line, className }: { line: CartLine; className?: string }) {
  const summary = cartLineSummary(line)
  if (!summary) return null
  return (
    <span translate="no" title={readingTitle(summary)} className={classNames('block truncate', className)}>
      <InOrder>{summary}</InOrder>
    </span>
  )
}
