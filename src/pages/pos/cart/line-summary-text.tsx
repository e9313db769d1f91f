import type { CartLine } from '#src/domain/cart/line.ts'
import { classNames } from '#src/ui/class-names.ts'
import { cartLineSummary, lineSummaryParts } from './line-summary.ts'

/** One line that loses its end. */
export function LineSummaryText({ line, className }: { line: CartLine; className?: string }) {
  const parts = lineSummaryParts(line)
  if (parts.length === 0) return null
  return (
    <span title={cartLineSummary(line) ?? undefined} className={classNames('block truncate', className)}>
      {parts.map(({ key, words, typed }, place) => (
        <span key={key}>
          {place > 0 && ' · '}
          {words && <span>{words}</span>}
          {typed && <bdi>{typed}</bdi>}
        </span>
      ))}
    </span>
  )
}
