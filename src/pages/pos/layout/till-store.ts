import { createStore, useStore } from 'zustand'
import type { PaymentMethod } from '#src/domain/sales/sale-payload.ts'
import type { SlotReadiness } from '#src/extensions/slot-readiness.ts'
import type { PosDialogName, SaleSummary } from '#src/extensions/slots.ts'

/** What the till shows beside the cart, whatever the size of the window. It lives as long as the page. */
export type TillState = {
  /** At most one of the till's dialogs is open. */
  dialog: PosDialogName | null
  checkout: { initialMethod: PaymentMethod; autoConfirm: boolean }
  /** Of the payment that waits until the promotions have seen this cart and this customer. */
  paymentReadiness: SlotReadiness | null
  /** How the cart is being paid with one press, once that takes long enough to be seen. */
  payingAtOnce: PaymentMethod | null
  categoryId: string | null
  /** What the dialog that defines and sells a product begins with. */
  quickProduct: { barcode: string; name: string } | null
  cameraOpen: boolean
  afterSale: SaleSummary | null
  sideTab: 'products' | 'extensions'
  phonePanel: 'menu' | 'cart' | 'ops'
}

const atFirst: TillState = {
  dialog: null,
  checkout: { initialMethod: 'cash', autoConfirm: false },
  paymentReadiness: null,
  payingAtOnce: null,
  categoryId: null,
  quickProduct: null,
  cameraOpen: false,
  afterSale: null,
  sideTab: 'products',
  phonePanel: 'menu',
}

export const tillStore = createStore<TillState>()(() => atFirst)

export const useTill = <T>(selector: (till: TillState) => T): T => useStore(tillStore, selector)

/** Also while a payment at one press goes on behind the screen: its cart must not be taken away or paid again. */
export const isBusy = (): boolean => tillStore.getState().dialog !== null

export const forgetTill = (): void => tillStore.setState(atFirst)
