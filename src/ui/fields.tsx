import { type ChangeEvent, type ComponentProps, type ReactNode, useId } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { telephoneSigns } from '#src/core/telephone.ts'
import { classNames } from './class-names.ts'
import { Icon } from './icon.tsx'

interface FieldFrameProps {
  id: string
  label?: ReactNode
  hint?: ReactNode
  error?: ReactNode
  className?: string
  children: ReactNode
}

/** Label line, control and error text: the same round every field. */
export function FieldFrame({ id, label, hint, error, className, children }: FieldFrameProps) {
  return (
    <label htmlFor={id} className={classNames('flex min-w-0 flex-col gap-1', className)}>
      {label && (
        <span className="flex items-baseline justify-between gap-3">
          <span className="field-label">{label}</span>
          {hint && (
            <span id={`${id}-hint`} className="text-2xs text-hint">
              {hint}
            </span>
          )}
        </span>
      )}
      {children}
      {error && (
        <span id={`${id}-err`} role="alert" className="text-xs font-semibold text-danger">
          {error}
        </span>
      )}
    </label>
  )
}

/** Identifier, accessible name, description and error mark of the control inside a frame. */
export function fieldWiring(
  id: string,
  { label, hint, error, ...own }: Pick<FieldFrameProps, 'label' | 'hint' | 'error'> & NamingProps,
) {
  const described = [error && `${id}-err`, label && hint && `${id}-hint`, own['aria-describedby']]
  return {
    id,
    'aria-invalid': error ? true : own['aria-invalid'],
    'aria-describedby': described.filter(Boolean).join(' ') || undefined,
    // Without it the name would also hold the hint and the error, which stand inside the label element.
    'aria-label':
      own['aria-label'] ?? (own['aria-labelledby'] || typeof label !== 'string' ? undefined : label),
  }
}

type NamingProps = Pick<
  ComponentProps<'input'>,
  'aria-describedby' | 'aria-invalid' | 'aria-label' | 'aria-labelledby'
>

export interface TextFieldProps extends ComponentProps<'input'> {
  label?: ReactNode
  /** Small text at the end of the label line; not shown without a label. */
  hint?: ReactNode
  error?: ReactNode
  /** For codes, amounts, e-mail addresses and the like. */
  ltr?: boolean
  /** `className` goes to the frame round label and input, this to the input itself. */
  inputClassName?: string
}

export function TextField({
  label,
  hint,
  error,
  ltr = false,
  className,
  inputClassName,
  id: givenId,
  ...rest
}: TextFieldProps) {
  const ownId = useId()
  const id = givenId ?? ownId
  return (
    <FieldFrame id={id} label={label} hint={hint} error={error} className={className}>
      <input
        dir={ltr ? 'ltr' : undefined}
        {...rest}
        {...(rest.type === 'tel' && { onChange: withTelephone(rest.onChange) })}
        {...fieldWiring(id, { ...rest, label, hint, error })}
        className={classNames('field', ltr && 'text-left', inputClassName)}
      />
    </FieldFrame>
  )
}

/** For fields of `type="tel"`: a telephone number is shown and sent as it is kept. */
export const withTelephone =
  (onChange: TextFieldProps['onChange']) => (event: ChangeEvent<HTMLInputElement>) => {
    const input = event.target
    const { value, selectionStart } = input
    const kept = telephoneSigns(value)
    if (kept !== value) {
      const place = telephoneSigns(value.slice(0, selectionStart ?? value.length)).length
      input.value = kept
      input.setSelectionRange(place, place)
    }
    onChange?.(event)
  }

export interface SelectOption {
  value: string
  label: string
  disabled?: boolean
}

export interface SelectFieldProps extends ComponentProps<'select'> {
  label?: ReactNode
  error?: ReactNode
  options: readonly SelectOption[]
  /** The options are what people typed, as branches and categories: they keep their names in every language. */
  names?: boolean
  /** Text of a first entry with the empty value. */
  placeholder?: string
}

export function SelectField({
  label,
  error,
  options,
  names = false,
  placeholder,
  className,
  id: givenId,
  ...rest
}: SelectFieldProps) {
  const ownId = useId()
  const id = givenId ?? ownId
  return (
    <FieldFrame id={id} label={label} error={error} className={className}>
      <select {...rest} {...fieldWiring(id, { ...rest, label, error })} className="field">
        {placeholder !== undefined && <option value="">{placeholder}</option>}
        {options.map((option) => (
          <option
            key={option.value}
            value={option.value}
            disabled={option.disabled}
            translate={names ? 'no' : undefined}
          >
            {option.label}
          </option>
        ))}
      </select>
    </FieldFrame>
  )
}

export interface TextAreaFieldProps extends ComponentProps<'textarea'> {
  label?: ReactNode
  error?: ReactNode
}

export function TextAreaField({ label, error, className, id: givenId, ...rest }: TextAreaFieldProps) {
  const ownId = useId()
  const id = givenId ?? ownId
  return (
    <FieldFrame id={id} label={label} error={error} className={className}>
      <textarea
        rows={3}
        {...rest}
        {...fieldWiring(id, { ...rest, label, error })}
        className="field min-h-20"
      />
    </FieldFrame>
  )
}

export interface ToggleSwitchProps {
  label: ReactNode
  hint?: ReactNode
  checked: boolean
  onChange: (checked: boolean) => void
  icon?: IconName
  disabled?: boolean
  'data-testid'?: string
}

/** The whole row switches. */
export function ToggleSwitch({ label, hint, checked, onChange, icon, disabled, ...rest }: ToggleSwitchProps) {
  return (
    <label
      {...rest}
      className={classNames(
        'relative flex min-h-10 items-center gap-3 py-1',
        disabled ? 'cursor-not-allowed opacity-60' : 'cursor-pointer',
      )}
    >
      {icon && <Icon name={icon} size={20} className="text-primary" />}
      <span className="min-w-0 flex-1">
        <span className="block font-semibold">{label}</span>
        {hint && <span className="block text-xs text-secondary">{hint}</span>}
      </span>
      <input
        type="checkbox"
        role="switch"
        className="peer sr-only"
        checked={checked}
        aria-checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
      />
      <SwitchTrack on={checked} />
    </label>
  )
}

const SwitchTrack = ({ on }: { on: boolean }) => (
  <span
    aria-hidden
    className={classNames(
      'relative block h-6 w-11 shrink-0 rounded-full transition-colors peer-focus-visible:outline-2 peer-focus-visible:outline-offset-2 peer-focus-visible:outline-focus',
      on ? 'bg-primary' : 'bg-border-strong',
    )}
  >
    <span
      className={classNames(
        'absolute top-0.5 size-5 rounded-full bg-white shadow-sm transition-[inset-inline-start]',
        on ? 'start-[22px]' : 'start-0.5',
      )}
    />
  </span>
)

export interface BareSwitchProps {
  /** What pressing it does. */
  label: string
  /** What it says now. */
  title: string
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
}

/** Without a text beside it, as in a list. */
export const BareSwitch = ({ label, title, checked, onChange, disabled }: BareSwitchProps) => (
  <button
    type="button"
    role="switch"
    aria-checked={checked}
    aria-label={label}
    title={title}
    disabled={disabled}
    onClick={() => onChange(!checked)}
    className="touch-target shrink-0 rounded-full disabled:opacity-60"
  >
    <SwitchTrack on={checked} />
  </button>
)
