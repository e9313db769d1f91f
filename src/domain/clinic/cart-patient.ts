import { useMemo } from 'react'
import { z } from 'zod'
import { useStore } from 'zustand'
import { optionalText } from '#src/core/record-fields.ts'
import { customer } from '../customers/records.ts'
import { handoffStore } from '../sales/cart-handoff.ts'

/** Whom the cart in the till is for. */
const patientNote = z.object({ id: z.string(), name: z.string(), customerId: optionalText })
export type CartPatient = z.output<typeof patientNote>

/** A visit that its sale pays, with the doctor who was seen and the service that was put into the cart for it. */
const visitNote = z.object({
  id: z.string(),
  doctorId: optionalText,
  doctorName: optionalText,
  productId: optionalText,
})
export type CartVisit = z.output<typeof visitNote>

// A cart that was parked before could have one visit alone.
const visitNotes = z.union([z.array(visitNote), visitNote.transform((visit) => [visit])]).catch([])

/**
 * What the till notes of a cart (`noted` of its hand-over). It goes with the cart, so that the next patient inherits nothing;
 * an appointment that somebody else has billed goes alone.
 */
export const patientNotes = (patient: CartPatient | null, visit: CartVisit | null = null) => ({
  patient,
  appointment: visit && [visit],
})

const readNotes = (noted: Readonly<Record<string, unknown>>) => ({
  patient: patientNote.safeParse(noted.patient).data ?? null,
  visits: visitNotes.parse(noted.appointment),
})

export function useCartPatient(): { patient: CartPatient | null; visits: CartVisit[] } {
  const noted = useStore(handoffStore, (handoff) => handoff.noted)
  return useMemo(() => readNotes(noted), [noted])
}

/** The cart is for this patient from now on, or for nobody: what it was for before stays unpaid. */
export function setCartPatient(patient: CartPatient | null): void {
  const { note, set, origin } = handoffStore.getState()
  note(patientNotes(patient))
  const { name, customerId: id } = patient ?? {}
  set({ customer: id ? customer.parse({ id, name }) : null })
  // Its goods stay, at the present prices that they have.
  if (origin?.source === 'appointment') set({ origin: null, pieces: {} })
}

/** Its sale pays this visit of the patient, too. */
export function setCartVisit(visit: CartVisit): void {
  const { noted, note } = handoffStore.getState()
  const others = readNotes(noted).visits.filter(({ id }) => id !== visit.id)
  note({ appointment: [...others, visit] })
}

/** The visits whose service still lies in the cart, each with a piece of its own. */
export function visitsInCart(
  visits: readonly CartVisit[],
  cart: readonly { productId: string; quantity: number }[],
): CartVisit[] {
  const left = new Map<string, number>()
  for (const { productId, quantity } of cart) left.set(productId, (left.get(productId) ?? 0) + quantity)
  return visits.filter(({ productId }) => {
    // Its service was put in by hand, whatever that is.
    if (!productId) return true
    const pieces = left.get(productId) ?? 0
    left.set(productId, pieces - 1)
    return pieces >= 1
  })
}
