import type { SignedDocument } from '#src/auth/posting-key.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import type { OutboxKind, OutboxOp } from './outbox-op.ts'

type Request = { path: string; body: object; prefer?: string }

/** What the server is asked for each kind of document. Its id makes a repeat harmless. */
const requests: Record<OutboxKind, (op: OutboxOp) => Request> = {
  shift_open: (op) =>
    procedure('open_shift', {
      p_opening: Number(op.payload.opening_balance ?? 0) || 0,
      p_user_id: op.userId ?? op.payload.user_id ?? null,
      p_tenant_id: op.tenantId,
      p_shift_id: op.id,
      p_opened_at: op.createdAt,
      p_clock_behind: op.clockBehind,
    }),
  customer_create: ({ id, payload: { user_id, created_at, ...customer } }) => ({
    path: '/customers',
    body: { ...customer, id, is_active: true },
    prefer: 'return=representation,resolution=merge-duplicates',
  }),
  expense_create: (op) => procedure('post_expense', { p_expense: withId(op) }),
  voucher_create: (op) => procedure('post_voucher', { p_voucher: withId(op) }),
  customer_payment: (op) => procedure('post_customer_payment', { p_payment: withId(op) }),
  shift_close: (op) =>
    procedure('close_shift', {
      p_shift_id: String(op.payload.shift_id ?? ''),
      p_closing: op.payload.closing_balance ?? null,
      p_notes: op.payload.notes ?? null,
      p_closed_at: op.createdAt,
      p_clock_behind: op.clockBehind,
    }),
}

const procedure = (name: string, args: object): Request => ({ path: `/rpc/${name}`, body: args })

const withId = (op: OutboxOp) => ({ ...op.payload, id: op.id, clock_behind: op.clockBehind })

/** What the maker signs: with it the server does this, and nothing else, in their name. */
export function documentText(op: OutboxOp): string {
  const { path, body } = requestOf(op)
  return JSON.stringify({ path, body })
}

/** Posts one document as the signed-in user. */
export async function postOutboxOp(api: ApiClient, op: OutboxOp): Promise<void> {
  const { path, body, prefer } = requestOf(op)
  const extra: Record<string, string> = prefer ? { Prefer: prefer } : {}
  await api.send('POST', `${api.cfg.restUrl}${path}`, body, extra)
}

/** Posts one document under the name of the maker who signed it. */
export async function postSignedDocument(api: ApiClient, signed: SignedDocument): Promise<void> {
  await api.send('POST', `${api.cfg.authUrl}/posting`, signed)
}

function requestOf(op: OutboxOp): Request {
  if (!Object.hasOwn(requests, op.kind)) {
    throw new ApiError(`هذا الإصدار لا يعرف ترحيل عملية من نوع «${op.kind}»`, 400, 'unknown_kind')
  }
  return requests[op.kind as OutboxKind](op)
}
