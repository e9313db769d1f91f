/*
 * Asks for a number in a small dialog and hands it to the caller once it passes the checks. What
 * is typed stays a text until the form is submitted; then it is parsed, checked and offered to
 * `onConfirm`, and the dialog either closes or shows the refusal under the field. Text and error
 * live in the inner component, which exists only while the prompt is open, so each opening starts
 * afresh.
 */
import { type FormEvent, type ReactNode, useId, useRef, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { FieldFrame, fieldWiring } from './fields.tsx'
import { type FigureKind, figureFault } from './figure-at-rest.ts'
import { FigureInput } from './figure-field.tsx'
import { Modal } from './modal.tsx'
import { TillButton } from './till-button.tsx'

export interface NumberPromptDialogProps {
  open: boolean
  onClose: () => void
  title: ReactNode
  label: string
  /** The text that stands in the field at the beginning. */
  initial?: string
  hint?: string
  /** Under the field. */
  helper?: ReactNode
  placeholder?: string
  confirmLabel?: string
  /** Answers why the number can't be taken; nothing closes the prompt. */
  // biome-ignore lint/suspicious/noConfusingVoidType: what answers nothing at all is welcome too
  onConfirm: (value: number) => string | null | undefined | void
  /** A further button, between the two. */
  extra?: ReactNode
  /** Above the field. */
  above?: ReactNode
  allowZero?: boolean
  /** Of money, `1,250` may be a question. */
  kind?: FigureKind
}

/** Asks for one number: a quantity, a price, a discount. */
export function NumberPromptDialog(props: NumberPromptDialogProps) {
  // The key mounts the prompt anew when `initial` changes while it is open, since `useState` reads
  // it only on mounting. Anything typed by then is lost.
  return props.open ? <Prompt key={props.initial} {...props} /> : null
}

function Prompt({
  onClose,
  title,
  label,
  initial = '',
  hint,
  helper,
  placeholder,
  confirmLabel = 'تأكيد',
  onConfirm,
  extra,
  above,
  allowZero = false,
  kind = 'quantity',
}: NumberPromptDialogProps) {
  const id = useId()
  const { decimals } = useMoney()
  const inputRef = useRef<HTMLSpanElement>(null)
  const [text, setText] = useState(initial)
  const [error, setError] = useState('')

  function confirm(event: FormEvent): void {
    event.preventDefault()
    // React events bubble through portals to the parents in the component tree, so without this a
    // form around the prompt would be submitted too.
    event.stopPropagation()
    const value = parseNumber(text)
    // With `allowZero` a 0 passes, otherwise the value must be above it; negative numbers and
    // unreadable text fail either way.
    const valid = value !== null && (allowZero ? value >= 0 : value > 0)
    // The order matters: a fault found in the text ends the check here, so `onConfirm` runs only
    // for a valid number without such a fault.
    const refusal = figureFault(text, kind, decimals) ?? (valid ? onConfirm(value) : 'أدخل رقماً صحيحاً')
    if (refusal) {
      setError(refusal)
      // The ref is on the span around the field, hence the search for the input. Selecting its
      // text lets the next keystroke replace the refused number.
      inputRef.current?.querySelector('input')?.select()
    } else onClose()
  }

  // The footer is drawn outside the form, so the submit button is tied to it by `id`.
  return (
    <Modal
      open
      onClose={onClose}
      size="sm"
      title={title}
      footer={
        <>
          <TillButton onClick={onClose}>إلغاء</TillButton>
          {extra}
          <TillButton type="submit" form={id} variant="primary" className="grow">
            {confirmLabel}
          </TillButton>
        </>
      }
    >
      <form id={id} noValidate onSubmit={confirm} className="flex flex-col gap-3">
        {above}
        <FieldFrame id={`${id}-n`} label={label} hint={hint} error={error}>
          <span ref={inputRef}>
            <FigureInput
              {...fieldWiring(`${id}-n`, { label, hint, error })}
              autoFocus
              kind={kind}
              placeholder={placeholder}
              value={text}
              onChange={(event) => {
                setText(event.target.value)
                // A refusal belongs to the text that was submitted, so it goes with the first
                // change.
                setError('')
              }}
              className="min-h-14 text-center font-bold text-2xl"
            />
          </span>
        </FieldFrame>
        {helper && <p className="text-secondary text-sm">{helper}</p>}
      </form>
    </Modal>
  )
}
