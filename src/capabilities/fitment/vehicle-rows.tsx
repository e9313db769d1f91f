/*
 * Draws an editable list of vehicles whose columns the caller decides, so that products and
 * customers can share it. The rows on the screen live in useFormRows and may include unfinished
 * ones. Adding, typing and deleting all pass a whole new list to `change`, which shows it and
 * writes just the trimmed rows that `isKept` accepts.
 */
import type { ReactNode } from 'react'
import { Button, IconButton } from '#src/ui/button.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { useFormRows } from './use-form-rows.ts'
import { yearTyped } from './vehicles.ts'

/**
 * One text field in each row; `key` names the property of the row that it edits.
 */
export interface VehicleColumn<Key extends string> {
  key: Key
  label: string
  /**
   * Either kind makes the field left-to-right. 'year' also asks for a numeric keyboard and passes
   * what is typed through yearTyped.
   */
  kind?: 'code' | 'year'
}

export interface VehicleRowsProps<Key extends string> {
  title: string
  addLabel: string
  removeLabel: string
  hint: ReactNode
  columns: readonly VehicleColumn<Key>[]
  /**
   * May be a new array on each render, since useFormRows compares its contents as JSON.
   */
  stored: readonly Record<Key, string>[]
  /** What a row needs to be saved. */
  isKept: (row: Record<Key, string>) => boolean
  /**
   * Gets null when no row passes `isKept`.
   */
  write: (rows: Record<Key, string>[] | null) => void
}

/** Vehicles in a form: those that a part fits, or those of a customer. */
export function VehicleRows<Key extends string>(props: VehicleRowsProps<Key>) {
  const { title, addLabel, removeLabel, hint, columns, stored, isKept, write } = props
  const { rows, keyed, change } = useFormRows(stored, write)
  // Gives each column an empty text, so that the inputs have a value from the start. A row just
  // added fails the callers' isKept and is therefore shown but not written.
  const empty = () => Object.fromEntries(columns.map(({ key }) => [key, ''])) as Record<Key, string>
  return (
    <section className="@container flex flex-col gap-2">
      <SectionTitle
        action={
          <Button size="sm" icon="plus" onClick={() => change([...rows, keyed(empty())], isKept)}>
            {addLabel}
          </Button>
        }
      >
        {title}
      </SectionTitle>
      {rows.length === 0 && <p className="text-hint text-sm">{hint}</p>}
      {rows.map((row) => (
        <div
          key={row.key}
          className="flex items-end gap-2 border-border not-last:border-b not-last:pb-3 @2xl:border-0! @2xl:pb-0!"
        >
          <div className="grid min-w-0 flex-1 grid-cols-2 gap-2 @sm:grid-cols-3 @2xl:grid-cols-5">
            {columns.map(({ key, label, kind }) => (
              <TextField
                key={key}
                label={label}
                className="last:col-span-2 @2xl:last:col-span-1"
                ltr={kind !== undefined}
                inputMode={kind === 'year' ? 'numeric' : undefined}
                value={row[key]}
                onChange={({ target }) => {
                  // The edited row is then found by identity, not by its texts, as two rows may be
                  // written alike. The copy keeps the row's `key`, so React keeps the same input
                  // and its focus.
                  const text = kind === 'year' ? yearTyped(target.value) : target.value
                  change(
                    rows.map((other) => (other === row ? { ...row, [key]: text } : other)),
                    isKept,
                  )
                }}
              />
            ))}
          </div>
          <IconButton
            icon="trash"
            tone="danger"
            title="حذف"
            aria-label={removeLabel}
            onClick={() =>
              change(
                rows.filter((other) => other !== row),
                isKept,
              )
            }
          />
        </div>
      ))}
    </section>
  )
}
