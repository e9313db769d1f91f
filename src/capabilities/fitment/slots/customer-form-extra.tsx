/*
 * Edits a customer's vehicles within the customer form. The form owns the list: it is parsed from
 * `values.vehicles` on each render, and a change hands back the rows worth keeping, or null when
 * none is left.
 */
import { withEnglish } from '#src/core/language/language.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { type VehicleColumn, VehicleRows } from '../vehicle-rows.tsx'
import { type CustomerVehicle, parseCustomerVehicles } from '../vehicles.ts'

const columns = (): VehicleColumn<keyof CustomerVehicle>[] => [
  { key: 'plate', label: 'اللوحة', kind: 'code' },
  { key: 'make', label: withEnglish('الماركة', 'Make') },
  { key: 'model', label: 'الموديل' },
  { key: 'year', label: 'السنة', kind: 'year' },
  { key: 'vin', label: 'VIN', kind: 'code' },
]

export default function CustomerVehiclesSection({
  ctx: { values, onChange },
}: SlotProps<'customer.formExtra'>) {
  // A row with only a year or a VIN stays on the screen but isn't written, as isKept asks for a
  // plate, a make or a model.
  return (
    <VehicleRows
      title="مركبات العميل"
      addLabel="إضافة مركبة"
      removeLabel="حذف المركبة"
      hint="بلا مركبات — تظهر في «المركبة» بالكاشير لاختيار القطع المتوافقة"
      columns={columns()}
      stored={parseCustomerVehicles(values.vehicles)}
      isKept={({ plate, make, model }) => Boolean(plate || make || model)}
      write={(vehicles) => onChange({ vehicles })}
    />
  )
}
