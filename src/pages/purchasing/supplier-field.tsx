/*
 * Turns a supplier query into the options of a select field, with an empty list until data
 * arrives; a failed query's message takes the place of the caller's own error.
 */
import type { Supplier } from '#src/domain/purchasing/suppliers.ts'
import { SelectField, type SelectFieldProps } from '#src/ui/fields.tsx'

export interface SupplierFieldProps extends Omit<SelectFieldProps, 'options'> {
  query: { data: readonly Supplier[] | undefined; error: unknown }
}

/**
 * `rest` is spread first, so the `className` set here wins over one passed in.
 */
export const SupplierField = ({ query, error, ...rest }: SupplierFieldProps) => (
  <SelectField
    {...rest}
    names
    options={(query.data ?? []).map(({ id, name }) => ({ value: id, label: name }))}
    error={query.error ? 'تعذّر تحميل الموردين' : error}
    className="min-w-52 flex-1"
  />
)
