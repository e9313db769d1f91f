import type { ReactNode } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Name } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'

export const PaneHead = ({ children, note }: { children: ReactNode; note?: ReactNode }) => (
  <div className="flex min-h-5 items-center gap-2">
    <h2 className="min-w-0 truncate font-bold text-primary-ink text-sm">{children}</h2>
    {note && <ToneBadge tone="primary">{note}</ToneBadge>}
  </div>
)

/** Money that went out is red. */
export function SignedAmount({ amount }: { amount: number }) {
  const money = useMoney()
  return <b className={classNames('num', amount < 0 && 'text-danger')}>{money.format(amount)}</b>
}

interface MovementTextProps {
  what: ReactNode
  /** The day, and the number or reference that it goes by. */
  notes: readonly (string | null)[]
}

/** What a movement is, with its day below: two narrow lists stand side by side. */
export const MovementText = ({ what, notes }: MovementTextProps) => (
  <span className="flex w-0 min-w-full flex-col">
    <span className="flex min-w-0">{what}</span>
    <span className="flex min-w-0 gap-1.5 text-hint text-xs">
      {notes.filter(Boolean).map((note, place) => (
        <span key={note} className={classNames('flex gap-1.5', place > 0 && 'min-w-0')}>
          {place > 0 && '•'} <Name>{note}</Name>
        </span>
      ))}
    </span>
  </span>
)

/** Of a column that takes the room which the others leave. */
export const widest = { width: '100%', minWidth: '9rem' } as const
