import { type ChangeEvent, useState } from 'react'
import { toast } from './toast.tsx'

export type FormErrors<Values> = { [Key in keyof Values]?: string | null | false }

type KeysOf<Values, Kind> = { [Key in keyof Values]: Values[Key] extends Kind ? Key : never }[keyof Values]

export interface Form<Values extends object> {
  values: Values
  /** The last check's messages; a field loses its own when it is changed. */
  errors: FormErrors<Values>
  /** Something has been typed that closing would lose. */
  changed: boolean
  /** Counts the refusals: after each one the cursor goes to the first marked field. */
  refusals: number
  set: (patch: Partial<Values>) => void
  /** Properties of a `TextField`, `SelectField` or `TextAreaField`. */
  field: <Key extends KeysOf<Values, string>>(key: Key) => FieldProps
  /** Properties of a `ToggleSwitch`. */
  toggle: <Key extends KeysOf<Values, boolean>>(
    key: Key,
  ) => { checked: boolean; onChange: (on: boolean) => void }
  /** Shows what is wrong, and answers whether nothing is. */
  check: () => boolean
  /** Marks fields with what only the server or a later step could know. */
  refuse: (errors: FormErrors<Values>) => void
  /** Begins anew, as if the form had just been opened with these values. */
  restart: (values: Values) => void
}

interface FieldProps {
  value: string
  error: string | undefined
  onChange: (event: ChangeEvent<HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement>) => void
}

/**
 * What is typed into a dialog, as texts. `check` answers messages by field, or one message for the whole, which
 * shows as a toast; nothing when all is well.
 */
export function useForm<Values extends object>(
  initial: Values | (() => Values),
  check?: (values: Values) => FormErrors<Values> | string | null | undefined,
): Form<Values> {
  const [start, setStart] = useState(initial)
  const [values, setValues] = useState(start)
  const [errors, setErrors] = useState<FormErrors<Values>>({})
  const [refusals, setRefusals] = useState(0)

  function refuse(found: FormErrors<Values>): void {
    setErrors(found)
    setRefusals((count) => count + 1)
  }

  function set(patch: Partial<Values>): void {
    setValues((now) => ({ ...now, ...patch }))
    setErrors((now) => {
      const left = { ...now }
      for (const key of Object.keys(patch) as (keyof Values)[]) delete left[key]
      return left
    })
  }

  return {
    values,
    errors,
    changed: (Object.keys(values) as (keyof Values)[]).some((key) => values[key] !== start[key]),
    refusals,
    refuse,
    restart(next) {
      setStart(next)
      setValues(next)
      setErrors({})
    },
    set,
    field: (key) => ({
      value: values[key] as string,
      error: errors[key] || undefined,
      onChange: (event) => set({ [key]: event.target.value } as Partial<Values>),
    }),
    toggle: (key) => ({
      checked: values[key] as boolean,
      onChange: (on) => set({ [key]: on } as Partial<Values>),
    }),
    check() {
      const found = check?.(values) ?? {}
      if (typeof found === 'string') {
        toast.error(found)
        return false
      }
      const isGood = Object.values(found).every((message) => !message)
      if (isGood) setErrors({})
      else refuse(found)
      return isGood
    },
  }
}
