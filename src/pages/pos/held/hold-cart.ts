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

/** Only this till has it: the server has not answered yet, or could not be reached. */
export const isOnlyHere = ({ id }: Pick<HeldSale, 'id'>): boolean => id.startsWith('pending-')

export const newIdHere = (): string => `pending-${Date.now()}`

/** Sales whose carts are being taken back: the server lists them no longer, and the till still needs them. */
export const comingBack = new Set<string>()

/**
 * Parks the lines with their restaurant order and answers the name they stand under. They are in the list before the
 * server has them, so the caller may empty the cart at once.
 */
export async function holdCart(api: ApiClient, lines: readonly CartLine[]): Promise<string> {
  const { held, add, assignId } = heldSalesStore.getState()
  const { saleId, foodOrder, priceCustomerId: customerId } = cartStore.getState()
  const label = `طلب ${held.length + 1}`
  const waiting = newIdHere()
  const handover = presentHandover()
  const id = newId()
  const backedBy = handoffStore.getState().heldId ?? id
  const heldAt = presentTime()
  add({ id: waiting, label, items: [...lines], saleId, customerId, foodOrder, handover, backedBy, heldAt })
  try {
    await heldSalesApi.hold(api, {
      id,
      label,
      subtotal: cartSubtotal(lines),
      items: lines.map(cartLineToJson),
      saleId,
      customerId,
      foodOrder,
      handover,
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
  // Recalled or deleted while it was being saved: no other till may find it.
  const isListed = heldSalesStore.getState().held.some((sale) => sale.id === id)
  if (!isListed) await heldSalesApi.remove(api, id).catch(() => undefined) // Whoever recalls it there sells it once.
  return label
}

/** Fills the list from the server. What only this till has stays. */
export async function loadHeldSales(api: ApiClient): Promise<void> {
  if (getSyncEngine()?.isOffline) return
  const before = heldSalesStore.getState().held
  // Not what was still being saved: the list may have been read just before, and is no proof that another till has it.
  const known = idsOf(before.filter((sale) => !isOnlyHere(sale)))
  try {
    const rows = (await heldSalesApi.list(api)).map(fromRow)
    const { held, setHeld } = heldSalesStore.getState()
    // What was parked, taken back or deleted while the list was on its way must neither stand there twice nor be lost.
    const inCart = cartStore.getState().saleId
    const saved = idsOf(rows)
    const present = idsOf(held)
    const gone = idsOf(before.filter((sale) => !present.has(sale.saleId)))
    const isWanted = (sale: HeldSale) =>
      isOnlyHere(sale) || comingBack.has(sale.saleId) || !known.has(sale.saleId)
    setHeld([
      ...rows.filter((sale) => sale.saleId !== inCart && !gone.has(sale.saleId)),
      ...held.filter((sale) => isWanted(sale) && !saved.has(sale.saleId)),
    ])
  } catch (error) {
    toast.error(error)
  }
}

const idsOf = (sales: readonly HeldSale[]) => new Set(sales.map((sale) => sale.saleId))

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
