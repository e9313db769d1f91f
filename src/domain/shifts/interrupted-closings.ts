import { useAppStore } from '#src/core/app-store.ts'
import { type Finding, journal, type UnreadPosting } from '#src/offline/journal.ts'
import { putOutboxOp } from '#src/offline/outbox.ts'
import type { OutboxOp } from '#src/offline/outbox-op.ts'

/** A closing as it would wait in the outbox. */
export type ClosingEntry = UnreadPosting<'shift_close', OutboxOp>

export const closingEntry = (op: OutboxOp): ClosingEntry => ({
  id: op.id,
  tenantId: op.tenantId,
  userId: op.userId,
  kind: 'shift_close',
  work: op,
})

/**
 * A closing without an answer waits in the outbox, like one that was made without a line. Before anybody asks which shift
 * is open, those that were cut off are put there.
 */
export async function takeUpClosings(tenantId: string): Promise<void> {
  for (const entry of await journal.cutOff(tenantId)) {
    if (entry.kind === 'shift_close') await putOutboxOp((entry as ClosingEntry).work)
  }
}

export function interruptedClosing({ work }: ClosingEntry): Finding {
  const amount = work.payload.closing_balance
  const message =
    amount === null
      ? 'إغلاق الوردية الذي انقطع محفوظ بلا عدّ — لا تُعِده'
      : `إغلاق الوردية الذي انقطع محفوظ بالعدد ${useAppStore.getState().money.format(Number(amount))} — لا تُعِده`
  return { state: 'done', message }
}
