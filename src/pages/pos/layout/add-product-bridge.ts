import { createStore } from 'zustand'
import type { AddProduct } from '#src/extensions/slots.ts'

/** How slots that are drawn away from the page add products to its cart; null while no till is on the screen. */
export const posAddProductBridge = createStore<{
  addById: AddProduct | null
  register: (addById: AddProduct | null) => void
}>()((set) => ({
  addById: null,
  register: (addById) => set({ addById }),
}))
