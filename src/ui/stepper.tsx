/*
 * Draws a minus button, a figure and a plus button for a number that the caller holds. A press
 * works out the next value from the current one, keeps it between `min` and `max` and reports it;
 * the figure changes when the caller passes it back. With `onPressValue` the figure is a button,
 * otherwise a plain `output`.
 */
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty, type NumberInput } from '#src/core/numbers.ts'
import { classNames } from './class-names.ts'
import { Icon, type IconProps } from './icon.tsx'

export interface StepperProps {
  value: NumberInput
  /** Gets the value after the step. */
  onChange: (value: number) => void
  /** What is counted, for screen readers. */
  label: string
  /**
   * Left out, there is no bound on that side: from 0 the minus button goes on to -1.
   */
  min?: number
  max?: number
  /** Makes the figure a button, as one that opens the `NumberPromptDialog`. */
  onPressValue?: () => void
  /** 56 px high in place of 40. */
  till?: boolean
  disabled?: boolean
}

/** − n + */
export function Stepper(props: StepperProps) {
  const { value, onChange, label, min = -Infinity, max = Infinity, onPressValue, till, disabled } = props
  // A missing value counts as 0. The conversion also makes sure that `now + by` adds: the text '2'
  // and 1 would join to '21'.
  const now = Number(value ?? 0)
  // The result is clamped, as a whole step may overshoot: with `max` 10, plus takes 9.5 to 10, not
  // to 10.5. At the bound itself the button is disabled.
  const step = (by: 1 | -1, title: string, icon: IconProps['name']) => (
    <button
      type="button"
      aria-label={title}
      title={title}
      disabled={disabled || (by < 0 ? now <= min : now >= max)}
      onClick={() => onChange(Math.min(max, Math.max(min, now + by)))}
      className={classNames(
        'flex h-full items-center justify-center text-primary-ink transition-colors hover:bg-accent-light active:bg-accent-light disabled:text-hint disabled:opacity-50 disabled:hover:bg-transparent',
        till ? 'w-14' : 'w-10',
      )}
    >
      <Icon name={icon} size={till ? 24 : 18} />
    </button>
  )
  const figure = classNames(
    'num flex h-full min-w-11 items-center justify-center border-border border-x px-1.5 font-bold',
    till ? 'text-xl' : 'text-base',
  )
  return (
    <fieldset
      aria-label={label}
      className={classNames(
        'inline-flex items-center overflow-clip rounded-lg border border-border-strong/60 bg-surface',
        till ? 'h-14' : 'h-10',
      )}
    >
      {step(-1, 'إنقاص', 'remove')}
      {onPressValue ? (
        <button
          type="button"
          title="تحديد الكمية"
          disabled={disabled}
          onClick={onPressValue}
          className={classNames(figure, 'hover:bg-surface-variant')}
        >
          {formatQty(value)}
        </button>
      ) : (
        <output className={figure}>{formatQty(value)}</output>
      )}
      {step(1, withEnglish('زيادة', 'Increase'), 'add')}
    </fieldset>
  )
}
