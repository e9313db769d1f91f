/*
 * Draws lines of goods as a read-only table: position, name, quantity, unit price and total.
 * Amounts are shown as given and nothing is recalculated, and an empty list becomes a short
 * message.
 */
import type { ReactNode } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatQty } from '#src/core/numbers.ts'
import { Name } from '#src/ui/name.tsx'

/**
 * The least a line must have. The id is the row key, so it has to be unique within the list.
 */
type Good = { id: string; product_name: string; quantity: number; unit_price: number; total: number }

/**
 * Generic over the line, so that more receives the caller's own type and can read fields beyond
 * those of Good.
 */
type GoodsLinesProps<Line extends Good> = {
  goods: readonly Line[]
  /** Below the name of a line. */
  more?: (line: Line) => ReactNode
}

/** The goods of a sale or a refund, to be read. */
export function GoodsLines<Line extends Good>({ goods, more }: GoodsLinesProps<Line>) {
  // Called before the early return, because hooks must run in the same order whether or not there
  // are goods.
  const money = useMoney()
  if (goods.length === 0) return <p className="py-4 text-center text-hint text-sm">لا توجد عناصر</p>
  return (
    <table className="w-full text-sm">
      <tbody className="divide-y divide-border align-baseline">
        {goods.map((line, index) => (
          <tr key={line.id} className="*:py-1.5 *:ps-3 *:first:ps-0">
            <td className="num text-hint text-xs">{index + 1}</td>
            <td className="w-full max-w-0">
              <span className="name-lines block">
                <Name>{line.product_name}</Name>
              </span>
              {more?.(line)}
            </td>
            <td className="text-right text-secondary">
              <span className="num">{`×${formatQty(line.quantity)}`}</span>
            </td>
            <td className="text-right text-secondary">
              <span className="num">{money.number(line.unit_price)}</span>
            </td>
            <td className="text-right font-bold">
              <span className="num">{money.number(line.total)}</span>
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
