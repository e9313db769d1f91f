import type { MoneyFormatter } from '#src/core/money.ts'

export const Balance = ({ value, money }: { value: number; money: MoneyFormatter }) => (
  <span className={`num font-semibold ${value < 0 ? 'text-danger' : ''}`}>{money.number(value)}</span>
)

export interface MovementFiguresProps {
  /** Left out for a balance brought forward. */
  moved?: { debit: number; credit: number }
  balance: number
  money: MoneyFormatter
}

/** On a phone: what one line of an account moved, above the balance after it. */
export const MovementFigures = ({ moved, balance, money }: MovementFiguresProps) => (
  <span className="flex flex-col items-end">
    {moved && (
      <span>
        <span className="text-secondary text-xs">{moved.debit > 0 ? 'مدين' : 'دائن'}</span>{' '}
        <b className="num">{money.number(moved.debit || moved.credit)}</b>
      </span>
    )}
    <span className="text-secondary text-xs">
      الرصيد <Balance value={balance} money={money} />
    </span>
  </span>
)
