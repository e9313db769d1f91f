import { type ComponentProps, type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { classNames } from './class-names.ts'
import { FieldFrame, fieldWiring } from './fields.tsx'
import { type FigureKind, figureAtRest, figureFault } from './figure-at-rest.ts'

export interface FigureInputProps extends Omit<ComponentProps<'input'>, 'value' | 'ref'> {
  /** The text as typed, for `parseNumber`. */
  value: string
  /** At least so many are shown at rest. */
  decimals?: number
  kind?: FigureKind
  /** Reads scanned codes itself, so that they are no faults here. */
  'data-takes-scans'?: boolean
}

/**
 * What stands in a field of figures is judged once somebody has left it or pressed Enter. Until it can be read, no form
 * round the field is sent, so that nobody has to ask again what the text means.
 */
export function useFigureFault({ value, decimals, kind = 'quantity', ...rest }: FigureInputProps) {
  const [told, setTold] = useState<string | null>(null)
  const [typed, setTyped] = useState<string | null>(null)
  const takesAll = rest.disabled || rest['data-takes-scans']
  const fault = takesAll ? undefined : figureFault(value, kind, decimals, typed === value)
  return {
    error: told === value ? fault : undefined,
    wiring: {
      'data-figure': kind,
      isUnread: fault !== undefined,
      onType: setTyped,
      onLeave: () => setTold(value),
    },
  }
}

/** For places without room for words: what can't be read is marked, and says why when it is pointed at. */
export function FigureInput(props: FigureInputProps) {
  const { error, wiring } = useFigureFault(props)
  return (
    <FigureBox
      {...props}
      {...wiring}
      title={error ?? props.title}
      aria-invalid={error ? true : props['aria-invalid']}
    />
  )
}

/** Grouped at rest, as typed while it is written in. Taking the focus selects all, so that the next key replaces it. */
export function FigureBox({
  value,
  decimals,
  kind: _kind,
  className,
  onFocus,
  onBlur,
  onChange,
  onKeyDown,
  isUnread,
  onType,
  onLeave,
  ...rest
}: FigureInputProps & { isUnread: boolean; onType: (text: string) => void; onLeave: () => void }) {
  const ref = useRef<HTMLInputElement>(null)
  const [writing, setWriting] = useState(false)
  useLayoutEffect(() => {
    if (writing) ref.current?.select()
  }, [writing])
  return (
    <input
      type="text"
      inputMode="decimal"
      autoComplete="off"
      dir="ltr"
      {...rest}
      ref={ref}
      data-unchosen={isUnread || undefined}
      value={writing || isUnread ? value : figureAtRest(value, decimals)}
      onChange={(event) => {
        onType(event.target.value)
        onChange?.(event)
      }}
      onFocus={(event) => {
        setWriting(true)
        onFocus?.(event)
      }}
      onBlur={(event) => {
        setWriting(false)
        onLeave()
        onBlur?.(event)
      }}
      onKeyDown={(event) => {
        if (event.key === 'Enter') onLeave()
        onKeyDown?.(event)
      }}
      className={classNames('field', className)}
    />
  )
}

export interface FigureFieldProps extends FigureInputProps {
  label?: ReactNode
  hint?: ReactNode
  error?: ReactNode
  /** Stands inside the field, behind the figure. */
  sign?: ReactNode
  inputClassName?: string
}

function FigureField({ label, hint, error, sign, className, inputClassName, ...rest }: FigureFieldProps) {
  const ownId = useId()
  const id = rest.id ?? ownId
  const own = useFigureFault(rest)
  const shown = error || own.error
  return (
    <FieldFrame id={id} label={label} hint={hint} error={shown} className={className}>
      <span className="relative block" dir="ltr">
        <FigureBox
          {...rest}
          {...own.wiring}
          {...fieldWiring(id, { ...rest, label, hint, error: shown })}
          className={classNames(
            'text-right',
            Boolean(sign) && (typeof sign === 'string' && sign.length > 2 ? 'pe-15' : 'pe-10'),
            inputClassName,
          )}
        />
        {sign && (
          <span
            aria-hidden
            className="pointer-events-none absolute inset-y-0 right-3 flex max-w-12 items-center truncate text-secondary text-sm"
          >
            {sign}
          </span>
        )}
      </span>
    </FieldFrame>
  )
}

/**
 * Money in the store's currency: `<AmountField label="المبلغ" {...form.field('amount')} />`. The field says itself what
 * can't be read, and `parseNumber` gives the amount that it shows.
 */
export function AmountField(props: Omit<FigureFieldProps, 'sign' | 'decimals' | 'kind'>) {
  const money = useMoney()
  return <FigureField {...props} kind="amount" sign={money.symbol} decimals={money.decimals} />
}

/** A quantity, with its unit where it has one. */
export function QuantityField({
  unit,
  ...rest
}: Omit<FigureFieldProps, 'sign' | 'kind'> & { unit?: ReactNode }) {
  return <FigureField {...rest} sign={unit} />
}
