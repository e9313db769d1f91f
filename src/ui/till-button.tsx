import type { ReactNode } from 'react'
import { Button, type ButtonProps } from './button.tsx'
import { classNames } from './class-names.ts'
import { Icon, type IconProps } from './icon.tsx'

export interface TillButtonProps extends Omit<ButtonProps, 'size' | 'icon'> {
  icon?: IconProps['name']
  /** A second line, as the amount to pay. */
  note?: ReactNode
  /** The icon above the text, for choices that stand side by side. */
  stacked?: boolean
  /** One of several choices, and whether it is the chosen one: that one has a frame. Dark is the button that goes on. */
  selected?: boolean
}

/** What a cashier presses all day: 56 px high at least, larger with a second line. */
export function TillButton({
  icon,
  note,
  stacked = false,
  selected,
  variant = 'outline',
  className,
  children,
  ...rest
}: TillButtonProps) {
  return (
    <Button
      {...rest}
      variant={variant}
      aria-pressed={selected}
      icon={icon && <Icon name={icon} size={24} />}
      className={classNames(
        'min-h-14 min-w-14 shrink text-lg',
        stacked ? 'flex-col gap-0.5 px-2 py-1.5 text-sm' : 'px-5',
        selected && 'border-accent-ink! bg-accent-light! ring-1 ring-accent-ink',
        className,
      )}
    >
      <span className="flex min-w-0 flex-col">
        <span>{children}</span>
        {note && <span className="font-semibold text-xs opacity-85">{note}</span>}
      </span>
    </Button>
  )
}
