import { signDocument } from '#src/auth/posting-key.ts'
import { assertMayKeep } from '#src/auth/support-preview.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { newId } from '#src/core/new-id.ts'
import { clockBehind, presentTime } from '#src/core/server-clock.ts'
import { sessionDisplayName, sessionRole, sessionTenantId } from '#src/core/session.ts'
import { isOfflineDbAvailable, type OfflineDb, openDurableDb, openOfflineDb } from './database.ts'
import { dayStamp } from './day-stamp.ts'
import { classifySyncError, failureMessage, isConnectivityError, onDevice, withinTime } from './failures.ts'
import { browserHost, type Host } from './host.ts'
import { computeIntegrityHash } from './integrity-hash.ts'
import { oneWindowAtATime } from './one-window.ts'
import { outboxStore } from './outbox-counts.ts'
import { byKindAndTime, isInScope, type OutboxKind, type OutboxOp, type OutboxScope } from './outbox-op.ts'
import { documentText, postOutboxOp, postSignedDocument } from './outbox-posting.ts'
import { scheduleVaultSave } from './recovery-vault.ts'
import { asNobody, authorityFor, missingSession, speaksByWordAlone } from './store-session.ts'

export type NewOutboxOp = {
  kind: OutboxKind
  /** Names the kind in the provisional number: SHF, CUS, EXP, PV, RV, PAY, SHC. */
  refPrefix: string
  payload: Record<string, unknown>
  tenantId?: string | null
  id?: string
  createdAt?: string
  userId?: string | null
  shiftId?: string | null
}

export type OutboxFlush = {
  synced: number
  failed: number
  /** Documents that may still be posted by another try: a sale that needs one of them has to wait. */
  waiting: ReadonlySet<string>
  lastError: string | null
}

type PostedListener = (op: OutboxOp) => Promise<unknown>
const postedListeners: PostedListener[] = []

/** The listener hears of each document that the server has taken, before it leaves the outbox, and never fails. */
export const onPosted = (listener: PostedListener): void => void postedListeners.push(listener)

/** Keeps a document that could not be sent. Resolves once it is on the disk. */
export async function enqueueOutboxOp(input: NewOutboxOp): Promise<OutboxOp> {
  const op = await newOutboxOp(input)
  await putOutboxOp(op)
  return op
}

/** The document as it would wait here, signed by its maker. */
export async function newOutboxOp(input: NewOutboxOp): Promise<OutboxOp> {
  const { session, tenant, shift } = useAppStore.getState()
  assertMayKeep(session)
  const tenantId = input.tenantId || tenant?.id || (session && sessionTenantId(session))
  if (!tenantId || !isOfflineDbAvailable()) {
    throw new ApiError('لا يوجد اتصال بالإنترنت وتعذّر الوصول للتخزين المحلي', null, 'offline')
  }
  const { kind, payload } = input
  const id = input.id ?? newId()
  const createdAt = input.createdAt ?? textOrNull(payload.created_at) ?? presentTime().toISOString()
  const userId = input.userId ?? textOrNull(payload.user_id) ?? session?.user.id ?? null
  const maker = session && session.user.id === userId ? session : null
  const stored = {
    ...payload,
    ...(userId && !payload.user_id && { user_id: userId }),
    ...(!payload.created_at && { created_at: createdAt }),
  }
  const { amount, opening_balance, closing_balance } = payload
  const op: OutboxOp = {
    id,
    tenantId,
    kind,
    status: 'pending',
    offlineRef: `OFF-${input.refPrefix}-${dayStamp(Date.now())}-${100 + Math.floor(Math.random() * 900)}`,
    createdAt,
    clockBehind: clockBehind(),
    payload: stored,
    attempts: 0,
    lastError: null,
    syncedAt: null,
    userId,
    actorName: maker ? sessionDisplayName(maker) : textOrNull(payload.user_name),
    actorRole: maker && sessionRole(maker),
    shiftId: input.shiftId ?? shift?.id ?? null,
    integrityHash: await computeIntegrityHash(
      JSON.stringify({
        id,
        tid: tenantId,
        kind,
        userId,
        createdAt,
        amount: amount ?? opening_balance ?? closing_balance ?? null,
      }),
    ),
  }
  op.signed = await signDocument(userId, documentText(op))
  return op
}

export async function putOutboxOp(op: OutboxOp): Promise<void> {
  await onDevice(
    browserHost,
    openDurableDb().then((db) => db.ops_queue.put(op)),
  )
  if (op.kind === 'customer_create') await showCustomerAtTill(op)
  void outboxStore.getState().refresh(op.tenantId)
  scheduleVaultSave()
}

/**
 * Posts what waits, by kind and then by time. Each outcome is written on its document, so a flush fails only when
 * the local database does. One flush waits for the other, in this window and in all others.
 */
export async function flushOutbox(
  api: ApiClient,
  tenantId: string,
  scope: OutboxScope = 'all',
  host: Host = browserHost,
): Promise<OutboxFlush> {
  if (!tenantId || !isOfflineDbAvailable())
    return { synced: 0, failed: 0, waiting: new Set(), lastError: null }
  try {
    return await oneWindowAtATime(host, `${tenantId}:outbox`, () => postAll(api, tenantId, scope, host))
  } finally {
    void outboxStore.getState().refresh(tenantId)
    scheduleVaultSave()
  }
}

async function postAll(
  api: ApiClient,
  tenantId: string,
  scope: OutboxScope,
  host: Host,
): Promise<OutboxFlush> {
  const db = await openOfflineDb()
  // A document in `posting` was left there by a killed page: nobody else posts while it is our turn.
  const stored = await db.ops_queue.where('tenantId').equals(tenantId).toArray()
  const ops = stored.filter((op) => isInScope(op, scope)).sort(byKindAndTime)
  const waiting = new Set<string>()
  const result: OutboxFlush = { synced: 0, failed: 0, waiting, lastError: null }
  const noSession = ops.length > 0 ? missingSession(tenantId) : null
  const isByWord = noSession !== null && speaksByWordAlone(tenantId)
  let obstacle: unknown = isByWord ? null : noSession

  for (const op of ops) {
    const hasNoWord = isByWord && !op.signed
    if (hasNoWord) result.lastError = failureMessage(noSession)
    if (obstacle || hasNoWord) {
      waiting.add(op.id)
      continue
    }
    await db.ops_queue.update(op.id, { status: 'posting' })
    const outcome = isByWord ? await postByWord(api, op, host) : await postOne(api, op, host)
    if (outcome.kind === 'posted') {
      for (const listener of postedListeners) await listener(op)
      await db.ops_queue.delete(op.id)
      result.synced += 1
      continue
    }
    const { error } = outcome
    result.lastError = failureMessage(error)
    if (outcome.kind === 'unreachable') {
      obstacle = error
      waiting.add(op.id)
      await db.ops_queue.update(op.id, { status: 'pending' })
    } else if (outcome.kind === 'held') {
      // The next sign-in sends it: until then what refers to it waits as well.
      if (isByWord) waiting.add(op.id)
      await db.ops_queue.update(op.id, { status: 'pending', lastError: heldNote })
      result.lastError = heldNote
    } else {
      if (classifySyncError(error) === 'transient') waiting.add(op.id)
      result.failed += 1
      await db.ops_queue.update(op.id, {
        status: 'failed',
        attempts: op.attempts + 1,
        lastError: result.lastError,
      })
    }
  }
  if (obstacle) result.lastError = failureMessage(obstacle)
  return result
}

const heldNote = 'محفوظ بأمان باسم منشئه — سيُرحَّل تلقائياً عند توفر صلاحيته'

type Outcome =
  | { kind: 'posted' }
  /** No answer, or the session has ended: it would be the same for every other document. */
  | { kind: 'unreachable'; error: unknown }
  /** Only its maker may post it, and has not signed it. */
  | { kind: 'held'; error: unknown }
  | { kind: 'refused'; error: unknown }

async function postOne(api: ApiClient, op: OutboxOp, host: Host): Promise<Outcome> {
  const { session } = useAppStore.getState()
  const isForbidden = (error: unknown): error is ApiError => error instanceof ApiError && error.status === 403
  try {
    if (op.signed && authorityFor(op, session) === 'signature') {
      const posted = await withinTime(host, postSignedDocument(api, op.signed)).then(
        () => true,
        (error) => {
          // Its maker has left the store, or the device's keys have ended: an admin can still post it.
          if (isForbidden(error) && error.code !== 'maker_needed') return false
          throw error
        },
      )
      if (posted) return { kind: 'posted' }
    }
    await withinTime(host, postOutboxOp(api, op))
    return { kind: 'posted' }
  } catch (error) {
    const hasEnded = error instanceof ApiError && error.status === 401
    if (isConnectivityError(error) || hasEnded) return { kind: 'unreachable', error }
    const madeByAnother = op.userId && op.userId !== session?.user.id
    return { kind: isForbidden(error) && madeByAnother ? 'held' : 'refused', error }
  }
}

/** Without a session a document that the word does not get through waits for one, and holds up no other. */
async function postByWord(api: ApiClient, { signed }: OutboxOp, host: Host): Promise<Outcome> {
  if (!signed) throw new Error('Nobody has signed this document')
  return withinTime(host, postSignedDocument(asNobody(api), signed)).then(
    () => ({ kind: 'posted' }),
    (error) => {
      if (isConnectivityError(error)) return { kind: 'unreachable', error }
      const needsSession = error instanceof ApiError && [401, 403].includes(error.status ?? 0)
      return { kind: needsSession ? 'held' : 'refused', error }
    },
  )
}

/** The till looks customers up in the catalogue copy while it is offline. */
async function showCustomerAtTill({ id, tenantId, payload, createdAt }: OutboxOp): Promise<void> {
  const db: OfflineDb = await openOfflineDb()
  const name = textOrNull(payload.name)?.trim() ?? ''
  await db.customers.put({
    id,
    tenantId,
    name,
    barcode: textOrNull(payload.phone)?.trim() || null,
    row: {
      id,
      tenant_id: tenantId,
      name,
      phone: payload.phone ?? null,
      email: payload.email ?? null,
      address: payload.address ?? null,
      notes: payload.notes ?? null,
      vat_number: payload.vat_number ?? null,
      credit_limit: Number(payload.credit_limit ?? 0) || 0,
      balance: 0,
      loyalty_points: 0,
      customer_type: payload.customer_type ?? 'retail',
      price_list_id: payload.price_list_id ?? null,
      is_active: true,
      created_at: createdAt,
    },
  })
}

const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null)
