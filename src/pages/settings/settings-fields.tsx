import type { ChangeEvent, ReactNode } from 'react'
import { inLanguage } from '#src/core/language/language.ts'
import { currencyTable } from '#src/core/money.ts'
import type { AnySetting } from '#src/core/settings/setting-kinds.ts'
import { IconButton } from '#src/ui/button.tsx'
import { type SettingsErrors, type SettingsForm, settingsTable } from './settings-form.ts'

/** What the page hands to the tabs that share its form. */
export interface SettingsFields {
  form: SettingsForm
  set: <Field extends keyof SettingsForm>(field: Field, value: SettingsForm[Field]) => void
  /** Messages of the last check, by field. */
  errors: SettingsErrors
}

type FieldsOf<Kind> = {
  [Field in keyof SettingsForm]: SettingsForm[Field] extends Kind ? Field : never
}[keyof SettingsForm]

/** The five fields of the scale's labels have no rows of their own. */
const rowOf = (field: string) => (settingsTable as Readonly<Record<string, AnySetting>>)[field]

/** Properties of the controls by the names of their fields, as `useForm` gives them. */
export const controlsOf = ({ form, set, errors }: SettingsFields) => ({
  field: <Field extends FieldsOf<string>>(field: Field) => ({
    label: rowOf(field)?.label,
    value: form[field] as string,
    error: errors[field],
    onChange: (event: ChangeEvent<HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement>) =>
      set(field, event.target.value as SettingsForm[Field]),
  }),
  choices: (field: FieldsOf<string>) =>
    Object.entries(rowOf(field)?.options ?? {}).map(([value, label]) => ({ value, label })),
  toggle: <Field extends FieldsOf<boolean>>(field: Field) => ({
    label: rowOf(field)?.label,
    checked: form[field] as boolean,
    onChange: (on: boolean) => set(field, on as SettingsForm[Field]),
  }),
})

/** Every currency by its name, with what tells it apart. */
export const currencyOptions = (mark: 'code' | 'symbol') =>
  currencyTable.map((currency) => {
    return { value: currency.code, label: `${inLanguage(currency.nameAr)} (${currency[mark]})` }
  })

export interface RecordRowsProps<Row> {
  rows: readonly Row[]
  onChange: (rows: Row[]) => void
  /** The fields of a row; `change` takes what is new. */
  children: (row: Row, change: (patch: Partial<Row>) => void) => ReactNode
}

/** A short list inside the form: wallets, foreign currencies. */
export const RecordRows = <Row extends object>({ rows, onChange, children }: RecordRowsProps<Row>) =>
  rows.map((row, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the fields keep nothing of their own
    <div key={index} className="flex items-end gap-3">
      <div className="grid min-w-0 flex-1 gap-3 sm:grid-cols-2">
        {children(row, (patch) =>
          onChange(rows.map((other, at) => (at === index ? { ...other, ...patch } : other))),
        )}
      </div>
      <IconButton
        icon="delete"
        title="حذف"
        tone="danger"
        className="mb-1"
        onClick={() => onChange(rows.filter((_, at) => at !== index))}
      />
    </div>
  ))
