import type { Interrupted } from './interrupted-store.ts'

export interface NoticeLine {
  message: string
  /** Invoices or sums that the message speaks of. */
  values?: readonly string[]
  ones: readonly Interrupted[]
}

/**
 * Sales that share their fate share a line: after quick reloads there may be many of them, and the till's buttons must stay in
 * sight. What came back into the cart, and everything that is no sale, says more and stands alone.
 */
export function noticeLines(told: readonly Interrupted[]): NoticeLine[] {
  // By hand: older tablets have no `Map.groupBy`.
  const groups = new Map<string, Interrupted[]>()
  for (const one of told) {
    const fate = one.total !== undefined && one.state !== 'refused' ? one.state : one.id
    groups.set(fate, [...(groups.get(fate) ?? []), one])
  }
  return [...groups.values()].map((ones) => ({ ...textOf(ones), ones }))
}

function textOf(ones: readonly Interrupted[]): Pick<NoticeLine, 'message' | 'values'> {
  const [first] = ones
  if (first && ones.length === 1) return { message: first.message }
  if (first?.state === 'done') {
    return {
      message: 'مبيعات انقطعت وهي مسجَّلة، فلا تُعِد إدخالها:',
      // The device keeps them in no order.
      values: ones.map(({ sold, total }) => `${sold?.invoiceNumber} (${total})`).sort(),
    }
  }
  return {
    message: 'انقطعت مبيعات قبل وصول الرد — لا تُعِد إدخالها، فسيُعرف مصيرها عند عودة الاتصال:',
    values: ones.map(({ total }) => String(total)),
  }
}
