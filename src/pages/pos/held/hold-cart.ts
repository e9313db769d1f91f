import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { newId } from '#src/core/new-id.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { getSyncEngine } from '#src/core/sync-status.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { cartSubtotal } from '#src/domain/cart/totals.ts'
import { handoffStore, presentHandover } from '#src/domain/sales/cart-handoff.ts'
import { cartLinesFromJson, cartLineToJson } from '#src/domain/sales/held-items.ts'
import {
  type HeldSale,
  type HeldSaleRow,
  heldSalesApi,
  heldSalesStore,
} from '#src/domain/sales/held-sales.ts'
import { toast } from '#src/ui/toast.tsx'
import { keepTyped } from '../food/keep-typed.ts'

/** Only this till has it: the server has not answered yet, or could not be reached. */
export const isOnlyHere = ({ id }: Pick<HeldSale, 'id'>): boolean => id.startsWith('pending-')

/** Whose row the server has, or may get. */
const rowOf = ({ id }: HeldSale): string => id.replace(/^pending-/, '')

export const newIdHere = (row: string = newId()): string => `pending-${row}`

/** Sales whose carts are being taken back: the server lists them no longer, and the till still needs them. */
export const comingBack = new Set<string>()

/** This page, so that a second try after a lost answer is no other till's. */
export const thisTill = newId()

/** Rows of carts that were taken back or deleted before the server had answered for them. */
const unwanted = new Set<string>()

/**
 * No other till finds the row any more; whoever has taken it back there all the same sells it once. It stays for a while,
 * since it grants the prices.
 */
const hide = (api: ApiClient, row: string): Promise<boolean> =>
  heldSalesApi.take(api, row, thisTill).catch(() => false)

/** The server may have the row without our knowing. What was approved for the cart is then used up, and the row grants it. */
async function hideUnanswered(api: ApiClient, row: string, { saleId, backedBy }: HeldSale): Promise<void> {
  const isThere = await hide(api, row)
  const isInTill = cartStore.getState().saleId === saleId && handoffStore.getState().heldId === backedBy
  if (isThere && isInTill) handoffStore.setState({ heldId: row })
  // Taken back without a line before, the cart still stands there as it was then.
  if (backedBy && backedBy !== row) await hide(api, backedBy)
}

export function takeFromList(api: ApiClient, sale: HeldSale): void {
  if (isOnlyHere(sale)) {
    unwanted.add(rowOf(sale))
    void hideUnanswered(api, rowOf(sale), sale)
  }
  const { held, setHeld } = heldSalesStore.getState()
  setHeld(held.filter((entry) => entry.saleId !== sale.saleId))
}

/**
 * Parks the lines with their restaurant order and answers the name they stand under. They are in the list before the
 * server has them, so the caller may empty the cart at once.
 */
export async function holdCart(api: ApiClient, lines: readonly CartLine[]): Promise<string> {
  // Other tills may be asked for the bill of its order. Without an answer the parked cart has it still, and so has its sale.
  void keepTyped(api).catch(() => undefined)
  const { held, add, assignId } = heldSalesStore.getState()
  const { saleId, foodOrder, priceCustomerId } = cartStore.getState()
  // Taken back, the lines have their customer's prices before a payment asks for them again.
  const isPriced = lines.some(({ priceLabel }) => priceLabel !== null)
  const customerId = priceCustomerId ?? (isPriced ? handoffStore.getState().customerId : null)
  const label = `طلب ${held.length + 1}`
  const handover = presentHandover()
  const id = newId()
  const waiting = newIdHere(id)
  const backedBy = handoffStore.getState().heldId ?? id
  const cart = { label, items: [...lines], saleId, customerId, foodOrder, handover }
  const sale: HeldSale = { ...cart, id: waiting, backedBy, heldAt: presentTime() }
  add(sale)
  try {
    await heldSalesApi.hold(api, {
      ...cart,
      id,
      subtotal: cartSubtotal(lines),
      items: lines.map(cartLineToJson),
      userId: useAppStore.getState().session?.user.id,
    })
  } catch (error) {
    const reason = error instanceof Error && error.message
    toast.warning(
      reason
        ? `تعذّر حفظ الطلب المعلّق «${label}» في السحابة — يبقى في هذه الجلسة: ${reason}`
        : `تعذّر حفظ الطلب المعلّق «${label}» في السحابة — يبقى في هذه الجلسة`,
    )
    return label
  }
  assignId(waiting, id)
  if (unwanted.has(id)) await hideUnanswered(api, id, sale)
  else if (backedBy !== id) await hide(api, backedBy)
  return label
}

/** Fills the list from the server. What only this till has stays. */
export async function loadHeldSales(api: ApiClient): Promise<void> {
  if (getSyncEngine()?.isOffline) return
  const before = heldSalesStore.getState().held
  const shown = new Set(before.map(rowOf))
  // Not what is still being saved: that the list lacks it is no proof that another till has it.
  const known = new Set(before.flatMap((sale) => (isOnlyHere(sale) ? [] : sale.id)))
  try {
    const rows = (await heldSalesApi.list(api)).map(fromRow)
    // What was parked, taken back or deleted while the list was on its way must neither stand there twice nor be lost.
    const { held, setHeld } = heldSalesStore.getState()
    const inCart = cartStore.getState().saleId
    const present = new Set(held.map(rowOf))
    const isTaken = ({ id }: HeldSale) => unwanted.has(id) || (shown.has(id) && !present.has(id))
    // Taken back without a line, and parked again since: here, or on the server, too.
    const isOlder = ({ id }: HeldSale) => held.some((own) => own.backedBy === id && rowOf(own) !== id)
    const isReplaced = ({ saleId, heldAt }: HeldSale) =>
      rows.some((row) => row.saleId === saleId && row.heldAt > heldAt)
    for (const row of rows.filter(isReplaced)) void hide(api, row.id)
    const listed = rows.filter(
      (row) => row.saleId !== inCart && !isTaken(row) && !isOlder(row) && !isReplaced(row),
    )
    const isWanted = (sale: HeldSale) =>
      (!known.has(sale.id) || comingBack.has(sale.saleId)) &&
      !listed.some((row) => row.saleId === sale.saleId)
    setHeld([...listed, ...held.filter(isWanted)])
  } catch (error) {
    toast.error(error)
  }
}

const fromRow = (row: HeldSaleRow): HeldSale => ({
  id: row.id,
  label: row.notes?.trim() || row.invoice_number || 'طلب معلّق',
  items: cartLinesFromJson(row.held_items),
  saleId: row.meta?.sale_id ?? newId(),
  customerId: row.meta?.customer_id,
  foodOrder: row.meta?.food_order,
  handover: row.meta?.handover,
  heldAt: new Date(row.created_at ?? Date.now()),
})
