import type { MoneyFormatter } from '#src/core/money.ts'

export const Balance = ({ value, money }: { value: number; money: MoneyFormatter }) => (
  <span className={`num font-semibold ${value < 0 ? 'text-danger' : ''}`}>{money.number(value)}</span>
)

interface Moved {
  debit: number
  credit: number
}

/** On a phone: what has moved on each side that has an amount. */
export const MovedSides = ({ moved, money }: { moved: Moved; money: MoneyFormatter }) =>
  (['debit', 'credit'] as const).map(
    (side) =>
      moved[side] > 0 && (
        <span key={side} className="block text-end">
          <span className="text-secondary text-xs">{side === 'debit' ? 'مدين' : 'دائن'}</span>{' '}
          <b className="num">{money.number(moved[side])}</b>
        </span>
      ),
  )

export interface MovementFiguresProps {
  /** Left out for a balance brought forward. */
  moved?: Moved
  balance: number
  money: MoneyFormatter
}

/** On a phone: what one line of an account moved, above the balance after it. */
export const MovementFigures = ({ moved, balance, money }: MovementFiguresProps) => (
  <span className="flex flex-col items-end">
    {moved && <MovedSides moved={moved} money={money} />}
    <span className="text-secondary text-xs">
      الرصيد <Balance value={balance} money={money} />
    </span>
  </span>
)
