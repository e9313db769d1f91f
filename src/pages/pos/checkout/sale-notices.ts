/*
 * Warns the store after a sale about goods that run low and customers near their credit limit. The
 * decisions are made by lowStockProducts and highDebtBalance, which only compute; the notify
 * functions fetch what these need and pass the result to the notification service.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { getSyncEngine } from '#src/core/sync-status.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { posProductsApi } from '#src/domain/catalogue/pos-catalogue.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { readSnapshotProduct } from '#src/domain/catalogue/snapshot-products.ts'
import type { Customer } from '#src/domain/customers/records.ts'
import { notificationService } from '#src/domain/notifications/notifications.ts'
import type { PaymentMethod } from '#src/domain/sales/sale-payload.ts'

type SoldLine = Pick<CartLine, 'productId' | 'productName' | 'quantity' | 'stockQty'>
type StockRow = Pick<PosProduct, 'id' | 'name' | 'stock_qty' | 'min_stock' | 'is_service'>

/** Tells the store which of the sold goods run out. It never fails. */
export async function notifyLowStockAfterSale(
  api: ApiClient,
  lines: readonly SoldLine[],
  { pending }: { pending: boolean },
): Promise<void> {
  // An empty sale asks the server nothing.
  if (lines.length === 0) return
  try {
    const ids = [...new Set(lines.map((line) => line.productId))]
    // A pending sale hasn't reached the server, so its stock would be too high. The device's own
    // rows are used then, with the sold quantity taken off.
    const rows = pending ? await storedRows(ids, lines) : await posProductsApi.byIds(api, ids)
    for (const { id, name, stock_qty, min_stock } of lowStockProducts(lines, rows)) {
      notificationService.lowStock(id, name, stock_qty, min_stock)
    }
  } catch {
    // A notice that cannot be had is none: the sale stands.
  }
}

/** As this device has them, less what it has just sold. */
async function storedRows(ids: readonly string[], lines: readonly SoldLine[]): Promise<StockRow[]> {
  const snapshot = getSyncEngine()?.snapshot
  return Promise.all(
    ids.map(async (id) => {
      // One product can lie on several lines: with 10 in stock, lines of 2 and 3 leave 5.
      const alike = lines.filter((line) => line.productId === id)
      const sold = alike.reduce((sum, line) => sum + line.quantity, 0)
      const row = readSnapshotProduct((await snapshot?.productById(id)) ?? null)
      // Without a row in the snapshot, the stock that the cart line remembers has to do.
      const stock = row?.stock_qty ?? alike[0]?.stockQty ?? 0
      // An unknown product gets a minimum of 0, and for that lowStockProducts gives no notice.
      const { name = '', min_stock = 0, is_service = false } = row ?? {}
      return { id, name, min_stock, is_service, stock_qty: stock - sold }
    }),
  )
}

/** In the order of the lines, each product once. */
export function lowStockProducts(lines: readonly SoldLine[], rows: readonly StockRow[]): StockRow[] {
  // Reversed, because the last entry of a key wins in a Map: so the name on the product's first
  // line is kept.
  const names = new Map(lines.toReversed().map((line) => [line.productId, line.productName]))
  return [...new Set(lines.map((line) => line.productId))].flatMap((id) => {
    const row = rows.find((each) => each.id === id)
    // A minimum of 0 means that nobody watches this product. Stock that just equals the minimum is
    // low already.
    const isLow = row && !row.is_service && row.min_stock > 0 && row.stock_qty <= row.min_stock
    return isLow ? [{ ...row, name: names.get(id) || row.name }] : []
  })
}

type CreditSale = {
  paymentMethod: PaymentMethod
  customer: Pick<Customer, 'id' | 'name' | 'balance' | 'credit_limit'> | null
  /** What the customer owes for it. */
  due: number
}

/** The customer's new balance when it has come near the limit. */
export function highDebtBalance({ paymentMethod, customer, due }: CreditSale): number | null {
  // A limit of zero or less gives no notice, as there is nothing to come near to.
  if (paymentMethod !== 'credit' || !customer || customer.credit_limit <= 0) return null
  const balance = customer.balance + due
  // Near means from 80 percent on: with a limit of 1000, a balance of 700 and 100 due give 800,
  // which is reported; 99 due would not be.
  return balance >= customer.credit_limit * 0.8 ? balance : null
}

export function notifyHighDebt(sale: CreditSale): void {
  const balance = highDebtBalance(sale)
  const { customer } = sale
  if (balance !== null && customer) {
    notificationService.highDebt(customer.id, customer.name, balance, customer.credit_limit)
  }
}
