import { useStore } from 'zustand'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import type { FitmentVehicle } from './vehicles.ts'

/** With the cart, which takes it along when it is parked: the next customer has another vehicle. */
export function saveFitmentVehicle(vehicle: FitmentVehicle | null): void {
  const { make = '', model = '', year = '', plate = '' } = vehicle ?? {}
  handoffStore.getState().note({ fitment: vehicle && { make, model, year, plate } })
}

export const loadFitmentVehicle = (): FitmentVehicle | null =>
  readVehicle(handoffStore.getState().noted.fitment)

export function useFitmentVehicle(): FitmentVehicle | null {
  return readVehicle(useStore(handoffStore, (state) => state.noted.fitment))
}

/** A model alone says too little on an invoice. */
function readVehicle(noted: unknown): FitmentVehicle | null {
  if (typeof noted !== 'object' || noted === null) return null
  const { make = '', model = '', year = '', plate = '' } = noted as Record<string, unknown>
  const isText = [make, model, year, plate].every((word) => typeof word === 'string')
  return isText && (make || plate) ? ({ make, model, year, plate } as FitmentVehicle) : null
}
