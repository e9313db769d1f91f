import type { Interrupted } from './interrupted-store.ts'

export type NoticeLine = { message: string; ones: readonly Interrupted[] }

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
  return [...groups.values()].map((ones) => ({ message: messageOf(ones), ones }))
}

function messageOf(ones: readonly Interrupted[]): string {
  const [first] = ones
  if (first && ones.length === 1) return first.message
  if (first?.state === 'done') {
    // The device keeps them in no order.
    const sales = ones.map(({ sold, total }) => `${sold?.invoiceNumber} (${total})`).sort()
    return `مبيعات انقطعت وهي مسجَّلة، فلا تُعِد إدخالها: ${sales.join('، ')}`
  }
  const totals = ones.map(({ total }) => total)
  return `انقطعت مبيعات قبل وصول الرد، بمبالغ ${totals.join('، ')} — لا تُعِد إدخالها، فسيُعرف مصيرها عند عودة الاتصال`
}
