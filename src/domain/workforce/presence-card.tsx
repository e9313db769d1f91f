import type { ReactNode } from 'react'
import { withEnglish } from '#src/core/language/language.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Name } from '#src/ui/name.tsx'

export interface PresenceCardProps {
  name: string
  /** Beside the name. */
  aside: ReactNode
  /** A line of its own below it: what was planned. */
  plan?: ReactNode
  presence: 'away' | 'present' | 'left'
  /** Something is wrong with the day. */
  isAlarming?: boolean
  /** When the person came and left. */
  children: ReactNode
  /** Absent for those who only look. */
  actions?: PresenceActions | undefined
}

export interface PresenceActions {
  /** Somebody is being checked in or out. */
  busy: boolean
  onArrive: () => void
  onLeave: () => void
  editTitle: string
  onEdit: () => void
}

/** Whether one of the staff is here, and the press that says they came or left. */
export function PresenceCard(props: PresenceCardProps) {
  const { name, aside, plan, presence, isAlarming = false, children, actions } = props
  return (
    <li
      className={classNames(
        'card flex min-w-0 flex-col gap-1 p-2.5 text-sm',
        isAlarming
          ? 'border-danger/50'
          : presence === 'present'
            ? 'border-success/60 bg-success-light/40'
            : presence === 'left' && 'border-info/40 bg-info-light/40',
      )}
    >
      <div className="flex min-w-0 items-center justify-between gap-2">
        <Name className="font-bold">{name}</Name>
        <span className="shrink-0">{aside}</span>
      </div>
      {plan && <div className="flex min-w-0 gap-1 text-secondary text-xs">{plan}</div>}
      <div className="mt-auto flex min-h-9 items-center gap-2">
        <p className="min-w-0 flex-1 text-xs">{children}</p>
        {actions &&
          (presence === 'present' ? (
            <Button size="sm" variant="danger" disabled={actions.busy} onClick={actions.onLeave}>
              انصراف الآن
            </Button>
          ) : (
            <Button
              size="sm"
              variant={presence === 'left' ? 'ghost' : 'primary'}
              disabled={actions.busy}
              onClick={actions.onArrive}
            >
              {presence === 'left' ? 'استئناف' : withEnglish('حضور الآن', 'Clock in')}
            </Button>
          ))}
        {actions && <IconButton icon="edit" title={actions.editTitle} onClick={actions.onEdit} />}
      </div>
    </li>
  )
}

/** The cards of a team; those of a large one scroll by themselves. */
export const PresenceCards = ({ children }: { children: ReactNode }) => (
  <ul className="grid gap-2 sm:grid-cols-2 md:max-h-72 md:overflow-y-auto lg:grid-cols-3 2xl:grid-cols-4">
    {children}
  </ul>
)
