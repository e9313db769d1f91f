import { searched } from '#src/core/search-filter.ts'
import { Combobox } from '#src/ui/combobox.tsx'
import { useCustomerNames, useSupplierNames } from './use-accounts.ts'

export interface PartyPickerProps {
  type: 'customer' | 'supplier'
  /** The identifier of the chosen one. */
  value: string
  /** An empty text when the choice is taken back. */
  onChange: (id: string, name: string) => void
  label?: string
  'aria-label'?: string
  placeholder?: string
  error?: string
  autoFocus?: boolean
  className?: string
}

const shownAtOnce = 60

/** Chooses a customer or supplier by name; those who are stopped are found too, for their debts remain. */
export function PartyPicker({ type, value, onChange, placeholder, ...rest }: PartyPickerProps) {
  const customers = useCustomerNames(type === 'customer')
  const suppliers = useSupplierNames(type === 'supplier')
  const query = type === 'customer' ? customers : suppliers
  const parties = query.data ?? []
  return (
    <Combobox
      {...rest}
      error={query.error ? 'تعذّر تحميل الأسماء' : rest.error}
      placeholder={placeholder ?? (type === 'customer' ? 'اختر العميل' : 'اختر المورد')}
      listAll
      search={(text) => {
        const isFound = searched(text)
        return parties.filter(({ name }) => isFound(name)).slice(0, shownAtOnce)
      }}
      value={parties.find(({ id }) => id === value) ?? null}
      onPick={({ id, name }) => onChange(id, name)}
      onClear={() => onChange('', '')}
      itemKey={({ id }) => id}
      itemText={({ name }) => name}
    />
  )
}
