import type { SignedDocument } from '#src/auth/posting-key.ts'

export type OutboxStatus = 'pending' | 'posting' | 'failed'

/** A document other than a sale, made while the server was out of reach. It is deleted once it is posted. */
export type OutboxOp = {
  /** The document's own identifier, under which the server keeps it. */
  id: string
  tenantId: string
  kind: string
  status: OutboxStatus
  offlineRef: string
  createdAt: string
  /** By how much the clock that says so was behind: see `clockBehind`. Older pages have kept none. */
  clockBehind?: number | null
  payload: Record<string, unknown>
  attempts: number
  lastError: string | null
  syncedAt: null
  userId: string | null
  actorName: string | null
  actorRole: string | null
  shiftId: string | null
  integrityHash: string
  /** The document as its maker signed it, for whoever is signed in when the connection returns. */
  signed?: SignedDocument | null
}

/** In posting order: a document never goes before one that it may refer to. */
export const outboxKinds = [
  'shift_open',
  'customer_create',
  'expense_create',
  'voucher_create',
  'customer_payment',
  'shift_close',
] as const

export type OutboxKind = (typeof outboxKinds)[number]

export type OutboxScope = 'all' | 'pre_sales'

const preSaleKinds: readonly string[] = ['shift_open', 'customer_create'] satisfies OutboxKind[]

/** A deposit for a document goes before the sale that takes it off. */
export const isInScope = (op: OutboxOp, scope: OutboxScope): boolean =>
  scope === 'all' || preSaleKinds.includes(op.kind) || op.payload.document !== undefined

export function byKindAndTime(a: OutboxOp, b: OutboxOp): number {
  return kindOrder(a.kind) - kindOrder(b.kind) || byTime(a, b)
}

export const byTime = (a: OutboxOp, b: OutboxOp): number =>
  a.createdAt === b.createdAt ? 0 : a.createdAt < b.createdAt ? -1 : 1

/** A kind of another version, come back with a recovery copy, goes last. */
function kindOrder(kind: string): number {
  const place = (outboxKinds as readonly string[]).indexOf(kind)
  return place < 0 ? outboxKinds.length : place
}
