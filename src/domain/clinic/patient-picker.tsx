import { useApi } from '#src/core/runtime.tsx'
import { Combobox, type ComboboxProps } from '#src/ui/combobox.tsx'
import { Name } from '#src/ui/name.tsx'
import { type PatientFace, searchPatients } from './patients.ts'

export type PatientPickerProps = Pick<
  ComboboxProps<PatientFace>,
  | 'value'
  | 'onPick'
  | 'onClear'
  | 'label'
  | 'aria-label'
  | 'placeholder'
  | 'error'
  | 'autoFocus'
  | 'disabled'
  | 'listAll'
  | 'className'
> & { limit?: number }

/** Finds a patient by name, phone or code; of those whom the till has on the device also without a line. */
export function PatientPicker({ limit, ...rest }: PatientPickerProps) {
  const api = useApi()
  return (
    <Combobox
      {...rest}
      icon="person_search_outlined"
      search={(text) => searchPatients(api, text, limit)}
      itemKey={({ id }) => id}
      itemText={({ name }) => name}
    >
      {({ name, code, phone }) => (
        <>
          <span className="flex min-w-0 flex-1">
            <Name>{name}</Name>
          </span>
          <span className="num shrink-0 text-secondary text-xs">{phone || code}</span>
        </>
      )}
    </Combobox>
  )
}
