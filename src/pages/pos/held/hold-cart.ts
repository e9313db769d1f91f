// untranslated file: a place-holder that people never see
import type { ApiClient } from '#src/core/api-client.ts'
import { newId } from '#src/core/new-id.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { cartSubtotal } from '#src/domain/cart/totals.ts'
import { cartLineFromJson, cartLineToJson } from '#src/domain/sales/held-items.ts'
import { heldSalesApi, heldSalesStore } from '#src/domain/sales/held-sales.ts'

export async function holdCart(api: ApiClient, lines: readonly CartLine[]): Promise<string> {
  const { held, add, assignId } = heldSalesStore.getState()
  const label = `طلب ${held.length + 1}`
  const waiting = `pending-${Date.now()}`
  add({ id: waiting, label, items: [...lines], heldAt: new Date() })
  const id = newId()
  await heldSalesApi.hold(api, { id, label, subtotal: cartSubtotal(lines), items: lines.map(cartLineToJson) })
  assignId(waiting, id)
  return label
}

export async function loadHeldSales(api: ApiClient): Promise<void> {
  const rows = await heldSalesApi.list(api)
  const held = rows.map((row) => ({
    id: row.id,
    label: row.notes ?? '',
    items: (row.held_items ?? []).map((line) => cartLineFromJson(line as Record<string, unknown>)),
    heldAt: new Date(row.created_at ?? Date.now()),
  }))
  heldSalesStore.getState().setHeld(held)
}
