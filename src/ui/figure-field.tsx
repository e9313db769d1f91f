import { type ComponentProps, type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { classNames } from './class-names.ts'
import { FieldFrame, fieldWiring } from './fields.tsx'
import { figureAtRest } from './figure-at-rest.ts'

export interface FigureInputProps extends Omit<ComponentProps<'input'>, 'value' | 'ref'> {
  /** The text as typed, for `parseNumber`. */
  value: string
  /** At least so many are shown at rest. */
  decimals?: number
}

/** Grouped at rest, as typed while it is written in. Taking the focus selects all, so that the next key replaces it. */
export function FigureInput({ value, decimals, className, onFocus, onBlur, ...rest }: FigureInputProps) {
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
      value={writing ? value : figureAtRest(value, decimals)}
      onFocus={(event) => {
        setWriting(true)
        onFocus?.(event)
      }}
      onBlur={(event) => {
        setWriting(false)
        onBlur?.(event)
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
  return (
    <FieldFrame id={id} label={label} hint={hint} error={error} className={className}>
      <span className="relative block" dir="ltr">
        <FigureInput
          {...rest}
          {...fieldWiring(id, { ...rest, label, hint, error })}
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

/** Money in the store's currency: `<AmountField label="المبلغ" {...form.field('amount')} />` */
export function AmountField(props: Omit<FigureFieldProps, 'sign' | 'decimals'>) {
  const money = useMoney()
  return <FigureField {...props} sign={money.symbol} decimals={money.decimals} />
}

/** A quantity, with its unit where it has one. */
export function QuantityField({ unit, ...rest }: Omit<FigureFieldProps, 'sign'> & { unit?: ReactNode }) {
  return <FigureField {...rest} sign={unit} />
}
