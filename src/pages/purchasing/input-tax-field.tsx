/*
 * Wraps the amount field for a tax: `onWrite` gets the bare text, and an error of null, false or
 * '' reaches the field as undefined.
 */
import { AmountField } from '#src/ui/figure-field.tsx'

export interface InputTaxFieldProps {
  label?: string
  hint?: string
  value: string
  error: string | null | undefined | false
  onWrite: (text: string) => void
}

export const InputTaxField = ({ label = 'ضريبة المدخلات', error, onWrite, ...rest }: InputTaxFieldProps) => (
  <AmountField
    {...rest}
    label={label}
    error={error || undefined}
    onChange={(event) => onWrite(event.target.value)}
    className="min-w-36"
  />
)
