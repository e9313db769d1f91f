import type { KeyboardEvent, ReactNode } from 'react'
import { classNames } from '#src/ui/class-names.ts'

/**
 * The choices of a small dialog. The list itself takes the focus: the Enter of a product that is scanned meanwhile
 * must not press the first of them. The arrows walk.
 */
export function ChoiceList({ children, className }: { children: ReactNode; className?: string }) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys move the focus between the buttons inside
    <div
      ref={takeFocus}
      tabIndex={-1}
      onKeyDown={walk}
      className={classNames('flex flex-col gap-2 outline-none', className)}
    >
      {children}
    </div>
  )
}

const takeFocus = (list: HTMLElement | null) => list?.focus()

function walk(event: KeyboardEvent<HTMLElement>): void {
  const by = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!by) return
  event.preventDefault()
  const buttons = [...event.currentTarget.querySelectorAll<HTMLButtonElement>('button:not(:disabled)')]
  buttons[Math.max(0, buttons.indexOf(event.target as HTMLButtonElement) + by)]?.focus()
}

export interface ChoiceButtonProps {
  children: ReactNode
  /** Under the name. */
  note?: ReactNode
  /** At the far end. */
  value: ReactNode
  disabled?: boolean
  onClick: () => void
}

export const ChoiceButton = ({ children, note, value, disabled, onClick }: ChoiceButtonProps) => (
  <button
    type="button"
    disabled={disabled}
    onClick={onClick}
    className="flex min-h-14 w-full items-center gap-3 rounded-lg border border-border px-3.5 py-2 text-start enabled:hover:border-accent-ink enabled:hover:bg-accent-light/40 enabled:active:bg-accent-light disabled:bg-surface-variant disabled:text-hint"
  >
    <span className="flex min-w-0 flex-1 flex-col">
      <span className="font-bold">{children}</span>
      {note && <span className="text-secondary text-xs">{note}</span>}
    </span>
    <span className="num shrink-0 font-bold">{value}</span>
  </button>
)
