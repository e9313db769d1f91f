import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { optionalText } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { useApi } from '#src/core/runtime.tsx'

const pickerDoctor = z.object({ id: z.string(), name: z.string(), specialty: optionalText })
export type PickerDoctor = z.output<typeof pickerDoctor>

/** Those who still treat patients, by name. */
export async function activeDoctorsForPicker(api: ApiClient): Promise<PickerDoctor[]> {
  const rows = await api.select('doctors', {
    select: 'id,name,specialty',
    filters: { is_active: 'is.true' },
    order: 'name.asc',
  })
  return validateRows(pickerDoctor, rows)
}

export function useActiveDoctors(enabled = true) {
  const api = useApi()
  return useQuery({ queryKey: ['doctors', 'picker'], queryFn: () => activeDoctorsForPicker(api), enabled })
}

export const doctorText = ({ name, specialty }: PickerDoctor): string =>
  specialty ? `${name} — ${specialty}` : name

/** A name as people read it, with its title in the same letters. Some write the title with it. */
export const withDoctorTitle = (name: string): string => {
  if (/^(?:د[./]|دكتور|الدكتور|dr\b)/i.test(name)) return name
  return /^[a-z]/i.test(name) ? `Dr. ${name}` : `د. ${name}`
}
