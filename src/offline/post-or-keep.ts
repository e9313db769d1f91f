import { useAppStore } from '#src/core/app-store.ts'
import { isConnectivityError } from './failures.ts'
import { enqueueOutboxOp, type NewOutboxOp } from './outbox.ts'
import { isWaitingHere } from './outbox-counts.ts'
import type { OutboxOp } from './outbox-op.ts'

interface PostOrKeep<Posted> {
  post: () => Promise<Posted>
  document: NewOutboxOp & { id: string }
  /** Whom the document names: while the server doesn't know them yet, it would refuse it. */
  refersTo?: string | null
  kept: (op: OutboxOp) => Posted
}

/**
 * Posts a document. Without a connection it waits on this device under the same identifier, so that a lost answer posts
 * nothing twice; whatever the server refuses reaches the caller.
 */
export async function postOrKeep<Posted>(options: PostOrKeep<Posted>): Promise<Posted> {
  const { post, document, refersTo, kept } = options
  // Before the shift's opening has arrived, its drawer could not take the money.
  const { shift } = useAppStore.getState()
  if (!(await isWaitingHere(refersTo)) && !(await isWaitingHere(shift?.id))) {
    try {
      return await post()
    } catch (failure) {
      if (!isConnectivityError(failure)) throw failure
    }
  }
  return kept(await enqueueOutboxOp(document))
}
