/*
 * Shows how much of a customer's credit limit the balance has used, as a bar and as a percentage.
 * Bar and text take the same clamped share and the same tone thresholds, so they change colour
 * together.
 */
import { classNames } from '#src/ui/class-names.ts'
import { type Tone, toneInk } from '#src/ui/tones.ts'

export interface CreditLimitMeterProps {
  balance: number
  limit: number
  /** Narrow, with its percentage above the bar. */
  compact?: boolean
}

/** How much of the credit limit is used, from 0 to 1; a deposit uses nothing. */
export const usedCredit = (balance: number, limit: number): number =>
  limit > 0 ? Math.min(1, Math.max(0, balance / limit)) : 0

/**
 * With a limit of 1000, a balance of 799 stays primary, 800 turns to warning and 1000 or more to
 * danger.
 */
const toneOf = (used: number): Tone => (used >= 1 ? 'danger' : used >= 0.8 ? 'warning' : 'primary')

/**
 * Primary has no entry on purpose of the lookup below: the bar then falls back to the accent
 * colour.
 */
const barColour: Partial<Record<Tone, string>> = { danger: 'bg-danger', warning: 'bg-warning' }

export function UsedCreditText({ balance, limit }: Omit<CreditLimitMeterProps, 'compact'>) {
  const used = usedCredit(balance, limit)
  // Rounded down so that 100% appears only once the limit is reached: 999 of 1000 reads 99%.
  return <b className={classNames('num', toneInk[toneOf(used)])}>{Math.floor(used * 100)}%</b>
}

export function CreditLimitMeter({ balance, limit, compact = false }: CreditLimitMeterProps) {
  const used = usedCredit(balance, limit)
  return (
    <span className={classNames('flex flex-col gap-0.5', compact ? 'w-24' : 'w-full')}>
      {compact && (
        <span className={classNames('text-3xs', toneInk[toneOf(used)])}>
          {Math.floor(used * 100)}% من السقف
        </span>
      )}
      <span
        aria-hidden
        className={classNames(
          'block overflow-hidden rounded-full bg-border [print-color-adjust:exact]',
          compact ? 'h-1' : 'h-2',
        )}
      >
        <span
          className={classNames('block h-full rounded-full', barColour[toneOf(used)] ?? 'bg-accent')}
          style={{ width: `${used * 100}%` }}
        />
      </span>
    </span>
  )
}
