import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError, parseApiError } from '#src/core/api-error.ts'
import type { OutboxKind, OutboxOp } from './outbox-op.ts'

type Request = { path: string; body: object; prefer?: string }

/** What the server is asked for each kind of document. Its id makes a repeat harmless. */
const requests: Record<OutboxKind, (op: OutboxOp, tenantId: string) => Request> = {
  shift_open: (op, tenantId) =>
    procedure('open_shift', {
      p_opening: Number(op.payload.opening_balance ?? 0) || 0,
      p_user_id: op.userId ?? op.payload.user_id ?? null,
      p_tenant_id: tenantId,
      p_shift_id: op.id,
      p_opened_at: op.createdAt,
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
    }),
}

const procedure = (name: string, args: object): Request => ({ path: `/rpc/${name}`, body: args })

const withId = (op: OutboxOp) => ({ ...op.payload, id: op.id })

/** Posts one document, as the signed-in user or with the token of the one who made it. */
export async function postOutboxOp(
  api: ApiClient,
  tenantId: string,
  op: OutboxOp,
  bearerToken?: string,
): Promise<void> {
  if (!Object.hasOwn(requests, op.kind)) {
    throw new ApiError(`هذا الإصدار لا يعرف ترحيل عملية من نوع «${op.kind}»`, 400, 'unknown_kind')
  }
  const { path, body, prefer } = requests[op.kind as OutboxKind](op, tenantId)
  const url = `${api.cfg.restUrl}${path}`
  const extra: Record<string, string> = prefer ? { Prefer: prefer } : {}
  if (!bearerToken) {
    await api.send('POST', url, body, extra)
    return
  }
  // Past the client, for which a 401 would mean that the signed-in user's own session has ended.
  const response = await fetch(url, {
    method: 'POST',
    headers: api.headers(true, { ...extra, Authorization: `Bearer ${bearerToken}` }),
    body: JSON.stringify(body),
  })
  if (!response.ok) throw parseApiError(response.status, await response.text())
}
