import { useMemo } from 'react'
import { z } from 'zod'
import { useStore } from 'zustand'
import type { ApiClient } from '#src/core/api-client.ts'
import { optionalText } from '#src/core/record-fields.ts'
import { readMedicalAttrs } from '#src/domain/catalogue/medical.ts'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import { patientNotes } from '#src/domain/clinic/cart-patient.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { writeCartHandoff } from '#src/domain/sales/handoff-record.ts'
import type { SlotCartLine } from '#src/extensions/slots.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import {
  dispensedHere,
  dosageText,
  isDispensable,
  type Prescription,
  prescriptionsService,
} from './prescriptions.ts'

/** What the till keeps of the prescription for as long as its cart lies there. */
const prescriptionNote = z.object({
  rxId: z.string(),
  rxNumber: optionalText,
  /** When it was last changed: the server sells no older version. */
  seen: z.string(),
  patientId: optionalText,
  patientName: optionalText,
  doctorId: optionalText,
  doctorName: optionalText,
  productIds: z.array(z.string()),
  /** By product. */
  dosages: z.record(z.string(), z.string()),
  /** The cashier has chosen it in the payment: it covers whatever lies in the cart. */
  linked: z.boolean(),
  /** Whom the cart was for when it was taken in: the next patient doesn't inherit it. */
  cartPatientId: optionalText,
  /** The cart had no patient before it. */
  broughtPatient: z.boolean().default(false),
})
export type RxContext = z.output<typeof prescriptionNote>

const noteOf = (rx: Prescription, linked: boolean): RxContext => ({
  rxId: rx.id,
  rxNumber: rx.rx_number,
  seen: rx.updated_at ?? rx.created_at,
  patientId: rx.patient_id,
  patientName: rx.patient_name,
  doctorId: rx.doctor_id,
  doctorName: rx.doctor_name,
  productIds: rx.items.map((item) => item.product_id),
  dosages: Object.fromEntries(
    rx.items.flatMap((item) => (item.dosage?.trim() ? [[item.product_id, dosageText(item)]] : [])),
  ),
  linked,
  cartPatientId: rx.patient_id,
  broughtPatient: false,
})

type Noted = Readonly<Record<string, unknown>>

const patientIdIn = ({ patient }: Noted): string | null =>
  z.object({ id: z.string() }).safeParse(patient).data?.id ?? null

export function readCartPrescription(noted: Noted): RxContext | null {
  const rx = prescriptionNote.safeParse(noted.prescription).data
  return rx && rx.cartPatientId === patientIdIn(noted) ? rx : null
}

export function useCartPrescription(): RxContext | null {
  const noted = useStore(handoffStore, (handoff) => handoff.noted)
  return useMemo(() => readCartPrescription(noted), [noted])
}

/** One that came with its cart covers it as long as one of its medicines is there. */
export const prescriptionCoversCart = (
  rx: RxContext | null,
  cart: readonly Pick<SlotCartLine, 'productId'>[],
): boolean => rx !== null && (rx.linked || cart.some(({ productId }) => rx.productIds.includes(productId)))

/** The products of the cart that are sold with a prescription only. */
export const prescriptionOnlyLines = (
  cart: readonly Pick<SlotCartLine, 'productId' | 'productName' | 'attrs'>[],
): { productId: string; productName: string }[] => {
  const names = new Map<string, string>()
  for (const { productId, productName, attrs } of cart) {
    if (readMedicalAttrs(attrs).rx_required && !names.has(productId)) names.set(productId, productName)
  }
  return [...names].map(([productId, productName]) => ({ productId, productName }))
}

const patientOf = ({ patient_id: id, patient_name: name }: Prescription, customerId: string | null = null) =>
  id ? patientNotes({ id, name: name ?? '', customerId }) : {}

/** The sale in the till is made on this prescription, whose patient it is for unless it has one. */
export function linkPrescription(rx: Prescription): void {
  const { noted, note } = handoffStore.getState()
  const cartPatientId = patientIdIn(noted)
  const linked = noteOf(rx, true)
  if (cartPatientId) note({ prescription: { ...linked, cartPatientId } })
  else note({ prescription: { ...linked, broughtPatient: rx.patient_id !== null }, ...patientOf(rx) })
}

/** Takes the prescription out of the cart, and its patient with it. */
export function unlinkPrescription({ broughtPatient }: RxContext): void {
  handoffStore.getState().note({ prescription: null, ...(broughtPatient && { patient: null }) })
}

/**
 * Leaves the medicines for the till, whose sale dispenses the prescription. Answers which of them can't be had. A list may be
 * older than its prescriptions, so it is read again.
 */
export async function sendPrescriptionToTill(
  api: ApiClient,
  listed: Prescription,
  customerId: string | null,
): Promise<{ missing: string[] }> {
  const rx = await prescriptionsService.byId(api, listed.id).catch((failure) => {
    if (!isConnectivityError(failure)) throw failure
    return listed
  })
  if (!rx || !isDispensable(rx)) throw new Error('لم تعد هذه الوصفة مسودة — حدّث القائمة')
  if ((await dispensedHere()).has(rx.id)) {
    throw new Error('صُرفت هذه الوصفة على هذا الجهاز بلا اتصال — فاتورتها تنتظر الترحيل')
  }
  const ids = [...new Set(rx.items.map((item) => item.product_id))]
  // Without an answer nothing is known to be there.
  const products = await posProductLookup.byIds(api, ids).catch(() => [])
  const known = new Map(products.filter(({ is_active }) => is_active).map((product) => [product.id, product]))
  writeCartHandoff({
    source: 'prescription',
    refId: rx.id,
    refLabel: rx.rx_number,
    customerId,
    customerName: rx.patient_name,
    noted: { prescription: noteOf(rx, false), ...patientOf(rx, customerId) },
    items: rx.items.flatMap((item) => {
      const product = known.get(item.product_id)
      if (!product) return []
      const dosage = dosageText(item)
      return {
        productId: product.id,
        productName: product.name,
        quantity: item.qty,
        unitPrice: product.sell_price,
        stockQty: product.stock_qty,
        ...(dosage && { meta: { dosage } }),
      }
    }),
  })
  const gone = rx.items.filter((item) => !known.has(item.product_id))
  return { missing: gone.map((item) => item.product_name || item.product_id) }
}
