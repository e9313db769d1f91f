/*
 * Draws a small button with an icon above its label, coloured by a tone and sized for finger or
 * mouse. It keeps no state: a press goes straight to the caller's handler.
 */
import type { ReactNode } from 'react'
import { classNames } from './class-names.ts'
import { Icon, type IconProps } from './icon.tsx'

/**
 * The keys double as the allowed values of `tone`, so a new entry here widens the prop by itself.
 */
const toolTones = {
  neutral: 'text-secondary hover:text-primary-ink',
  primary: 'text-primary-ink',
  success: 'border-success/30 bg-success-light text-primary-ink',
  warning: 'border-warning/40 bg-warning-light text-warning-ink',
  danger: 'text-danger hover:bg-danger-light',
}

export interface LineToolProps {
  icon: IconProps['name']
  /**
   * Gives the button its name, since the icon is hidden from screen readers.
   */
  label: ReactNode
  onClick: () => void
  tone?: keyof typeof toolTones | undefined
  /** Larger, for fingers. */
  touch: boolean
}

/** One of the things that can be done with a line of the cart. */
export function LineTool({ icon, label, onClick, tone = 'neutral', touch }: LineToolProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className={classNames(
        'touch-target inline-flex flex-col items-center justify-center rounded-md border border-border bg-surface px-2 font-semibold text-2xs leading-4 transition-colors hover:border-accent-ink active:bg-accent-light',
        touch ? 'h-12 min-w-14' : 'h-10 min-w-12',
        toolTones[tone],
      )}
    >
      <Icon name={icon} size={touch ? 18 : 15} />
      {label}
    </button>
  )
}
