import { useMemo } from 'react'
import { z } from 'zod'
import { useStore } from 'zustand'
import { optionalText } from '#src/core/record-fields.ts'
import { customer } from '../customers/records.ts'
import { handoffStore } from '../sales/cart-handoff.ts'

/** Whom the cart in the till is for. */
const patientNote = z.object({ id: z.string(), name: z.string(), customerId: optionalText })
export type CartPatient = z.output<typeof patientNote>

/** The visit that its sale pays, with the doctor who was seen. */
const visitNote = z.object({ id: z.string(), doctorId: optionalText, doctorName: optionalText })
export type CartVisit = z.output<typeof visitNote>

/**
 * What the till notes of a cart (`noted` of its hand-over). It goes with the cart, so that the next patient inherits nothing;
 * an appointment that somebody else has billed goes alone.
 */
export const patientNotes = (patient: CartPatient | null, visit: CartVisit | null = null) => ({
  patient,
  appointment: visit,
})

const readNotes = (noted: Readonly<Record<string, unknown>>) => ({
  patient: patientNote.safeParse(noted.patient).data ?? null,
  visit: visitNote.safeParse(noted.appointment).data ?? null,
})

export function useCartPatient(): { patient: CartPatient | null; visit: CartVisit | null } {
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
export const setCartVisit = (visit: CartVisit): void => handoffStore.getState().note({ appointment: visit })
