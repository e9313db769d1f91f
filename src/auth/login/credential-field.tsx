/*
 * Draws a labelled input with an icon at its start, an optional action at its end and an error
 * message below. Input props that are not taken out here go straight to the input element, so the
 * caller keeps control of value and events.
 */
import { type ComponentProps, type ReactNode, useId } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'

interface CredentialFieldProps extends ComponentProps<'input'> {
  label: string
  icon: IconName
  /**
   * An empty string counts as no error: no message is drawn and the input is not marked invalid.
   */
  error?: string
  /** A button at the end of the box. */
  action?: ReactNode
}

/** A large field for e-mail, password and the like: its box is left to right in both languages. */
export function CredentialField({ label, icon, error, action, className, ...rest }: CredentialFieldProps) {
  // Ties the label and, with the suffix -err, the message to the input. It is set after the spread
  // props, so an id from the caller is overridden.
  const id = useId()
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="field-label">
        {label}
      </label>
      <div dir="ltr" className="relative">
        <Icon
          name={icon}
          size={18}
          className="pointer-events-none absolute top-1/2 start-3.5 -translate-y-1/2 text-hint"
        />
        <input
          {...rest}
          id={id}
          aria-invalid={error ? true : undefined}
          aria-describedby={error ? `${id}-err` : undefined}
          className={classNames('field min-h-12 ps-11 text-start', Boolean(action) && 'pe-12', className)}
        />
        {action && <div className="absolute inset-y-0 end-1.5 flex items-center">{action}</div>}
      </div>
      {error && (
        <p id={`${id}-err`} role="alert" className="font-semibold text-danger text-xs">
          {error}
        </p>
      )}
    </div>
  )
}
