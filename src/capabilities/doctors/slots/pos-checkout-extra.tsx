/*
 * Shows the doctor picker of the checkout and reports to its slot whether a service is being sold
 * with no doctor. The choice is not held here: it is read from `values` and goes back through
 * `onChange`, so the select follows whatever the checkout holds. The warning goes out twice from
 * one condition, as text under the picker and as the report `warns`.
 */
import { useEffect } from 'react'
import { doctorText, useActiveDoctors } from '#src/domain/clinic/doctors.ts'
import { useSlotReport } from '#src/extensions/slot-report.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryLoadState } from '#src/ui/query-state.tsx'
import { useDoctorSettings } from '../use-doctors.ts'

const words = (value: unknown): string => (typeof value === 'string' ? value : '')

/** Names the doctor whose commission this sale counts for. */
export default function CheckoutDoctorPicker({ ctx }: SlotProps<'pos.checkoutExtra'>) {
  const { cart, values, onChange } = ctx
  const query = useActiveDoctors()
  const { warnAtCheckout } = useDoctorSettings()
  // An empty list stands in while the doctors load or when they could not be loaded.
  const doctors = query.data ?? []
  const doctorId = words(values.doctor_id)
  const named = words(values.doctor_name)
  // Newer than the device's list, or no longer there: the visit names them all the same.
  const isListed = doctors.some(({ id }) => id === doctorId)
  // Needs an id and a name. With id `d9` and a name, but no `d9` in the list, the select gets one
  // more option for it; without that the select would fall back to its empty option although a
  // doctor is set.
  const isOther = !isListed && doctorId !== '' && named !== ''
  // Asks for three things at once: the setting is on, no doctor is set, and the cart holds a
  // service. A cart of goods alone does not warn.
  const isMissing = warnAtCheckout && !doctorId && cart.some(({ isService }) => isService)

  const report = useSlotReport()
  useEffect(() => report(isMissing ? 'warns' : 'settled'), [report, isMissing])

  function choose(id: string): void {
    const doctor = doctors.find((each) => each.id === id)
    // Both fields change together, so a name never stays behind with another id. The empty option
    // matches no doctor and sets both to null.
    onChange({ doctor_id: doctor?.id ?? null, doctor_name: doctor?.name ?? null })
  }

  return (
    <div className="flex flex-col gap-1.5 rounded-xl border border-border px-4 py-2 text-sm">
      <div className="flex min-w-0 items-center gap-2">
        <Icon name="medical_services" size={18} className="text-accent-ink" />
        <span className="shrink-0 font-semibold">الطبيب</span>
        {query.isLoading ? (
          <QueryLoadState q={query} />
        ) : (
          <select
            aria-label="الطبيب المعالج"
            className="field ms-auto min-w-0 max-w-72 flex-1"
            value={isListed || isOther ? doctorId : ''}
            onChange={({ target }) => choose(target.value)}
          >
            <option value="">{query.data?.length === 0 ? 'لا أطباء نشطون' : 'بلا طبيب'}</option>
            {doctors.map((doctor) => (
              <option key={doctor.id} value={doctor.id} translate="no">
                {doctorText(doctor)}
              </option>
            ))}
            {isOther && (
              <option value={doctorId} translate="no">
                {named}
              </option>
            )}
          </select>
        )}
      </div>
      {!doctorId && named && (
        <p className="flex min-w-0 text-secondary text-xs">
          <span className="shrink-0 whitespace-pre">
            {words(values.appointment_id) ? 'من الموعد: ' : 'من الوصفة: '}
          </span>
          <Name>{named}</Name>
        </p>
      )}
      {isMissing && (
        <p role="status" className="font-semibold text-warning-ink text-xs">
          الفاتورة تحوي خدمة بلا طبيب — اختر الطبيب كي تُحسب عمولته
        </p>
      )}
    </div>
  )
}
