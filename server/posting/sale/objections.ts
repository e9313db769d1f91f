import type { Activity } from '../../activity.ts'
import { Refusal } from '../../refusal.ts'
import { invoiceMark } from '../books/numbers.ts'
import type { Objection, SaleInput } from '../sale-input.ts'

export interface Objections {
  /** For what speaks against the sale. */
  object: Objection
  /** For what nobody can change any more, wherever the sale comes from. */
  warn: Objection
  warnings: readonly Warning[]
}

/** Made online a sale is refused; one from a device's queue has already happened, and the same becomes a warning. */
export function objectionsTo(sale: SaleInput): Objections {
  const warnings: Warning[] = []
  const warn: Objection = (reason, code = '') => {
    warnings.push({ reason, action: warningActions[code] ?? 'sync' })
  }
  const refuse: Objection = (reason, code = 'sale_refused', details) => {
    throw new Refusal(reason, { code, details })
  }
  return { object: sale.offline_synced ? warn : refuse, warn, warnings }
}

/** What a sale from the queue would have been refused for, and the key under which the activity log keeps it. */
export interface Warning {
  reason: string
  action: Activity['action']
}

const warningActions: Readonly<Record<string, Activity['action']>> = {
  out_of_stock: 'stock_negative_offline',
  expired: 'expired_batch_offline',
  expired_product: 'expired_sale_offline',
  underpriced: 'sale_underpriced',
}

/** What the log keeps of the sale. A queued one passes rules that hold for all others, so the log tells it apart. */
export function activitiesOfSale(sale: SaleInput, warnings: readonly Warning[]): Activity[] {
  const facts = [invoiceMark, sale.total, sale.offline_synced && 'بيع بلا اتصال', sale.offline_ref]
  return [
    { action: 'sale_completed', details: facts.filter(Boolean).join(' — ') },
    ...[...Map.groupBy(sale.offline_synced ? warnings : [], (warning) => warning.action)].map(
      ([action, alike]) => ({
        action,
        details: `${invoiceMark}: ${alike.map(({ reason }) => reason).join(' · ')}`,
      }),
    ),
  ]
}
