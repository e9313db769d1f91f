/*
 * Shows at checkout which patient the invoice is for and shares patient, visits and doctor with
 * the checkout as values. The patient can come from three places: the customer chosen for the
 * sale, the note that the till keeps with the cart, or the picker shown here when neither gives
 * one. The visits come from the cart's note, narrowed to those whose service is still in the cart.
 */
import { useState } from 'react'
import { setCartPatient, useCartPatient, visitsInCart } from '#src/domain/clinic/cart-patient.ts'
import { PatientPicker } from '#src/domain/clinic/patient-picker.tsx'
import type { PatientFace } from '#src/domain/clinic/patients.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { useSharedCheckoutValues } from '#src/extensions/use-checkout-values.ts'
import { Button } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryLoadState } from '#src/ui/query-state.tsx'
import { usePatientOfCustomer } from '../use-patients.ts'

/** Writes on the invoice whom it is for, which visit it pays, and who was seen. */
export default function PatientCheckoutExtra({ ctx }: SlotProps<'pos.checkoutExtra'>) {
  const { customerId } = ctx
  const { patient: noted, visits } = useCartPatient()
  const [picked, setPicked] = useState<PatientFace | null>(null)
  // The till knows already whose customer it has chosen for its patient.
  const isTheirs = noted !== null && customerId !== null && noted.customerId === customerId
  // The customer's id is left out when the till's note already answers whose customer this is.
  const ofCustomer = usePatientOfCustomer(isTheirs ? null : customerId)
  const own = isTheirs ? null : (ofCustomer.data ?? null)
  // The customer's own file comes first, then the till's note, then the pick. If the note says
  // Salem but the chosen customer is Hind, who has a file, the invoice is Hind's.
  const patient = own ?? noted ?? picked
  // A father who has a file himself pays for his child's visit, too.
  const paid = visitsInCart(visits, ctx.cart)
  // The doctor is taken from the last visit being paid. Without one, the last noted visit still
  // tells who was seen, provided the patient is the noted one.
  const seen = paid.at(-1) ?? (patient?.id === noted?.id ? visits.at(-1) : undefined)
  useSharedCheckoutValues(
    ctx,
    [
      { values: { patient_id: patient?.id ?? null, patient_name: patient?.name ?? null } },
      { values: { appointment_id: paid.at(-1)?.id ?? null } },
      // An empty list says that none is left: the cart may still come from one.
      { values: { appointment_ids: visits.length > 0 ? paid.map(({ id }) => id) : null } },
      { values: { doctor_id: seen?.doctorId ?? null, doctor_name: seen?.doctorName ?? null }, yields: true },
    ],
    { loading: ofCustomer.isLoading },
  )
  // The till's note is shown without a code; only the customer's file and a picked patient supply
  // one.
  const code = own?.code ?? (patient === picked ? picked?.code : null)

  // Clears both sources: with one left, the fallback above would bring a patient back. The button
  // is offered only where the patient does not follow from the customer.
  function remove(): void {
    setPicked(null)
    setCartPatient(null)
  }

  return (
    <div className="flex flex-col gap-1.5 rounded-xl border border-border px-4 py-2 text-sm">
      <div className="flex min-h-8 min-w-0 items-center gap-2">
        <Icon name="medical_information" size={18} className="text-accent-ink" />
        <span className="shrink-0 font-semibold">المريض</span>
        {ofCustomer.isLoading ? (
          <QueryLoadState q={ofCustomer} />
        ) : patient ? (
          <>
            <Name className="min-w-0 font-bold">{patient.name}</Name>
            {code && <span className="num text-secondary text-xs">{code}</span>}
            {!own && !isTheirs && (
              <Button size="sm" className="ms-auto" onClick={remove}>
                إزالة
              </Button>
            )}
          </>
        ) : (
          <span className="text-secondary text-xs">
            {customerId ? 'العميل ليس مريضاً مسجَّلاً' : 'بلا مريض — اختر عميلاً مريضاً أو ابحث هنا'}
          </span>
        )}
      </div>
      {!patient && !ofCustomer.isLoading && (
        <PatientPicker
          limit={8}
          aria-label="ربط مريض بالفاتورة"
          placeholder="ربط مريض بالفاتورة (اسم/هاتف/كود)"
          onPick={setPicked}
        />
      )}
    </div>
  )
}
