/*
 * Lets the till choose a patient for the cart, then lists that patient's visits of today so that
 * their services can be added. The cart's note of patient and visits is shared state and decides
 * which of two views is shown: the search while there is no patient, the visits once there is one.
 * Choosing a patient first ensures a customer for them, then sets that customer on the sale and
 * writes the note, which switches the view. The checkout reads the same note to fill in patient,
 * visit and doctor.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { formatTime } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  setCartPatient,
  setCartVisit,
  useCartPatient,
  visitsInCart,
} from '#src/domain/clinic/cart-patient.ts'
import { withDoctorTitle } from '#src/domain/clinic/doctors.ts'
import { Initial } from '#src/domain/clinic/initial.tsx'
import { PatientFacts } from '#src/domain/clinic/patient-facts.tsx'
import {
  ensureCustomerForPatient,
  type PatientFace,
  patientsOnDevice,
  searchPatients,
} from '#src/domain/clinic/patients.ts'
import { useSoldHere } from '#src/domain/orders/paid-here.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { DotLine } from '#src/ui/dot-line.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { QueryLoadState } from '#src/ui/query-state.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { appointmentStatuses } from '../appointments.ts'
import { visitOf } from '../billing.ts'
import { useBillableToday } from '../use-patients.ts'

/** Whom the cart is for, and what of their visits today is still to be billed. */
export default function PatientSidePanel({ ctx }: SlotProps<'pos.sidePanel'>) {
  const api = useApi()
  const { patient } = useCartPatient()
  // Kept for the time without a line.
  useQuery({ ...patientsOnDevice, queryFn: () => patientsOnDevice.read(api), staleTime: 600_000 })
  return patient ? <ChosenPatient ctx={ctx} /> : <PatientChoice ctx={ctx} />
}

const shownAtOnce = 40

function PatientChoice({ ctx }: SlotProps<'pos.sidePanel'>) {
  const api = useApi()
  const [text, setText] = useState('')
  // Text and limit are both in the key, so each search has its own cached answer. `always` stops
  // TanStack Query from pausing the request without a network, so `searchPatients` gets called
  // then, too.
  const query = useQuery({
    queryKey: ['pos-patients', { search: text, limit: shownAtOnce }],
    queryFn: () => searchPatients(api, text, shownAtOnce),
    networkMode: 'always',
  })
  // The customer has to exist before the patient is noted, because the note carries the customer's
  // id. If the call fails, neither the sale nor the note is touched.
  const choose = useAction({
    call: (patient: PatientFace) => ensureCustomerForPatient(api, patient.id, patient),
    success: (_customerId, { name }) => `تم تحديد المريض «${name}» لهذه الفاتورة`,
    onDone(customerId, { id, name }) {
      // Sale and note get the same customer id. The checkout compares the two to see that this
      // customer was chosen for this patient, and then needs no lookup.
      ctx.setCustomer(customerId)
      setCartPatient({ id, name, customerId })
    },
  })
  // Empty while loading or after a failure; the messages below look at `query.data` itself, so "no
  // patients" shows only after a real, empty answer.
  const patients = query.data ?? []
  return (
    <div className="flex flex-col gap-1">
      <SearchInput
        value={text}
        onChange={setText}
        placeholder="ابحث عن مريض بالاسم أو الهاتف أو الكود"
        className="mb-1"
      />
      {query.isPending && <QueryLoadState q={query} />}
      {query.error && !query.data && (
        <p role="alert" className="py-6 text-center text-danger text-sm">
          تعذّر تحميل المرضى
        </p>
      )}
      {query.data?.length === 0 && (
        <p className="py-6 text-center text-hint text-sm">
          {text ? 'لا نتائج مطابقة' : 'لا يوجد مرضى بعد — أضفهم من شاشة المرضى'}
        </p>
      )}
      {patients.map((patient) => (
        <button
          key={patient.id}
          type="button"
          disabled={choose.busy}
          onClick={() => void choose.run(patient)}
          className="flex min-h-12 w-full items-center gap-3 rounded-lg px-2 py-1 text-start -outline-offset-2 hover:bg-surface-variant disabled:opacity-60"
        >
          <Initial name={patient.name} />
          <span className="flex min-w-0 flex-1 flex-col">
            <span className="flex min-w-0">
              <Name className="font-semibold text-sm">{patient.name}</Name>
            </span>
            <PatientFacts patient={patient} />
          </span>
        </button>
      ))}
    </div>
  )
}

/**
 * Shows the noted patient and their open visits. A visit already in the cart stays listed but is
 * highlighted and loses its button, so that its service is not added twice.
 */
function ChosenPatient({ ctx }: SlotProps<'pos.sidePanel'>) {
  const { patient, visits: noted } = useCartPatient()
  // Worked out from the cart on each render instead of being stored, so it follows changes to the
  // cart.
  const billed = new Set(visitsInCart(noted, ctx.cart).map(({ id }) => id))
  const sold = useSoldHere()
  // The list covers all patients, so it is narrowed to this one. Visits sold on this till are
  // taken out as well, since a list read before the sale may still hold them.
  const visits = (useBillableToday().data ?? []).filter(
    ({ id, patient_id }) => patient_id === patient?.id && !sold.includes(id),
  )

  // Lets go of the customer along with the patient, as the two were set together.
  function change(): void {
    ctx.setCustomer(null)
    setCartPatient(null)
  }

  return (
    <div className="flex flex-col gap-3 p-1">
      <div className="flex items-center gap-3">
        <Initial name={patient?.name ?? ''} />
        <span className="flex min-w-0 flex-1">
          <Name className="font-bold">{patient?.name}</Name>
        </span>
        <Button size="sm" onClick={change}>
          تغيير
        </Button>
      </div>
      <p className="text-secondary text-xs">سيُسجَّل المريض على الفاتورة ويُحدَّد عميله في حوار الدفع</p>
      {visits.map((appointment) => {
        // A visit without a product is listed for information only: there is nothing to add to the
        // cart.
        const { id, service, service_product_id: productId, scheduled_at, status } = appointment
        // A name of blanks counts as none; with no service either, the plain word for an
        // appointment stands in.
        const doctor = appointment.doctor?.trim()
        return (
          <div
            key={id}
            className={classNames(
              'flex flex-col gap-2 rounded-lg border px-3 py-2',
              billed.has(id) ? 'border-accent/35 bg-accent-light' : 'border-border',
            )}
          >
            <div className="flex items-center gap-2 text-sm">
              <b className="num">{formatTime(scheduled_at)}</b>
              <span className="min-w-0 flex-1">
                {service || doctor ? (
                  <DotLine>
                    {service && <Name key="service">{service}</Name>}
                    {doctor && <Name key="doctor">{withDoctorTitle(doctor)}</Name>}
                  </DotLine>
                ) : (
                  'موعد'
                )}
              </span>
              <Badge {...appointmentStatuses.badge(status)} />
            </div>
            {productId && !billed.has(id) && (
              <Button
                size="sm"
                icon="add"
                onClick={() => {
                  // The visit is noted together with the product added for it. This note is what
                  // lets the checkout name the visit that the sale pays.
                  ctx.addProduct(productId, 1)
                  setCartVisit(visitOf(appointment, productId))
                }}
              >
                إضافة الخدمة
              </Button>
            )}
          </div>
        )
      })}
    </div>
  )
}
