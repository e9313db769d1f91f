/*
 * Turns an appointment into a handoff for the till's cart. `billAppointment` first looks for the
 * product behind the service, then writes one record with the customer, the notes on the visit and
 * at most one item. It reports whether a product was found and leaves opening the till to the
 * caller.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { type CartVisit, patientNotes } from '#src/domain/clinic/cart-patient.ts'
import { visitMarks } from '#src/domain/documents/seen-marks.ts'
import { writeCartHandoff } from '#src/domain/sales/handoff-record.ts'
import type { TillAppointment } from './appointments.ts'

export const visitOf = ({ id, doctor_id, doctor }: TillAppointment, productId: string | null): CartVisit => ({
  id,
  doctorId: doctor_id,
  doctorName: doctor?.trim() || null,
  productId,
})

/** Leaves the visit for the till: its service, and whom it is for. The sale closes the appointment. */
export async function billAppointment(
  api: ApiClient,
  appointment: TillAppointment,
  customerId: string | null,
): Promise<{ matchedService: boolean }> {
  const { id, patient_id, patient_name: name } = appointment
  const product = await serviceOf(api, appointment)
  writeCartHandoff({
    source: 'appointment',
    refId: id,
    refLabel: name,
    seen: visitMarks(appointment),
    customerId,
    customerName: name,
    noted: patientNotes(
      { id: patient_id, name: name ?? '', customerId },
      visitOf(appointment, product?.id ?? null),
    ),
    items: product
      ? [
          {
            productId: product.id,
            productName: product.name,
            quantity: 1,
            unitPrice: product.sell_price,
            stockQty: product.stock_qty,
          },
        ]
      : [],
  })
  return { matchedService: product !== null }
}

const plain = (name: string | null) => (name ?? '').trim().toLowerCase()

/** The product that was chosen for it, else the one of that name. Without either the cashier adds the service by hand. */
async function serviceOf(
  api: ApiClient,
  { service_product_id: productId, service }: TillAppointment,
): Promise<PosProduct | null> {
  // A failed lookup counts as nothing found, so the visit still reaches the till, just without an
  // item.
  const nothing = () => []
  const [chosen] = productId ? await posProductLookup.byIds(api, [productId]).catch(nothing) : []
  const name = plain(service)
  // A chosen product that can't be found falls through to the name.
  if (chosen || !name) return chosen ?? null
  const alike: PosProduct[] = await posProductLookup.search(api, name, 500).catch(nothing)
  // Only an equal name will do, apart from case and outer spaces: `Checkup ` fits `checkup`,
  // `checkup follow-up` doesn't. The first of several equal ones is taken.
  return alike.find((product) => plain(product.name) === name) ?? null
}
