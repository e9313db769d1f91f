import type { ReactNode } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { classNames } from '#src/ui/class-names.ts'
import { DotLine } from '#src/ui/dot-line.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ActionsMenu, type MenuAction } from '#src/ui/popover-menu.tsx'
import { type Tone, toneMark, toneTint } from '#src/ui/tones.ts'

interface DocumentCardProps {
  icon: IconName
  tone: Tone
  number: string
  /** Beside the number: its status and what else stands out. */
  badges: ReactNode
  /** A line of facts below, with dots between. */
  children: ReactNode
  /** What the eye looks for at the end of the row. */
  end: ReactNode
  actions: readonly MenuAction[]
  onAction: (key: string) => void
}

/** A document in its list, with all that can be done with it. */
export function DocumentCard(props: DocumentCardProps) {
  const { icon, tone, number, badges, children, end, actions, onAction } = props
  return (
    <div className="flex items-center gap-3">
      <span
        className={classNames(
          'flex size-10 shrink-0 items-center justify-center rounded-lg',
          toneTint[tone],
          toneMark[tone],
        )}
      >
        <Icon name={icon} size={20} />
      </span>
      <div className="min-w-0 flex-1">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <b className="num text-sm">{number}</b>
          {badges}
        </div>
        <DotLine>{children}</DotLine>
      </div>
      {end}
      <ActionsMenu actions={actions} onSelect={onAction} />
    </div>
  )
}

type Move<Status extends string> = { status: Status; label: string }

/** To edit, print and delete; between them `own`, and `status:<key>` for each state that the document could be in. */
export const documentActions = <Status extends string>(
  status: string,
  moves: readonly Move<Status>[],
  own: readonly MenuAction[] = [],
): MenuAction[] => [
  { key: 'edit', label: 'تعديل' },
  { key: 'print', label: 'طباعة / PDF' },
  ...own,
  ...moves
    .filter((move) => move.status !== status)
    .map((move, index) => ({ key: `status:${move.status}`, label: move.label, divider: index === 0 })),
  { key: 'delete', label: 'حذف', danger: true, divider: true },
]
