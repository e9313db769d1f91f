/*
 * Tests the outbox against an in-memory IndexedDB, which the first import installs before the
 * modules that open it are loaded. A test queues documents through `enqueueOutboxOp`, decides what
 * the server answers, runs `flushOutbox`, and then checks the requests sent and what is left in
 * the store. Session, mocked `send` and tables are shared by all tests and set anew before each
 * one, so whatever a test changes there has to be changed after that setup.
 */
import 'fake-indexeddb/auto'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { beginPostingKey, dropPostingKey } from '#src/auth/posting-key.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { Session } from '#src/core/session.ts'
import { openOfflineDb } from './database.ts'
import { enqueueOutboxOp, flushOutbox } from './outbox.ts'
import { listPendingOutboxOps, outboxStore, pendingByStaff } from './outbox-counts.ts'
import type { OutboxKind } from './outbox-op.ts'

const store = 'store-1'
const sessionOf = (id: string, name: string): Session => ({
  accessToken: `token-of-${id}`,
  refreshToken: `refresh-of-${id}`,
  expiresAt: 0,
  user: { id, user_metadata: {} },
  claims: { app_metadata: { tenant_id: store, display_name: name, role: 'manager' } },
})

const send = vi.fn(
  async (_method: string, _path: string, _body: unknown, _headers: object): Promise<unknown> => ({}),
)
const api = {
  cfg: { restUrl: '/rest/v1', authUrl: '/auth/v1' },
  send,
} as unknown as ApiClient

/**
 * `more` is spread last, so a test can replace the payload, the time or the maker. Otherwise the
 * maker is whoever is signed in at that moment.
 */
const queue = (kind: OutboxKind, id: string, more: object = {}) =>
  enqueueOutboxOp({ kind, refPrefix: 'X', id, tenantId: store, payload: { name: id }, ...more })

beforeEach(async () => {
  // The reset also drops one-time answers that an earlier test queued and never used up.
  send.mockReset().mockResolvedValue({})
  useAppStore.setState({ session: sessionOf('noor', 'Noor') })
  const db = await openOfflineDb()
  await Promise.all(db.tables.map((table) => table.clear()))
})

// The dates run against the order of kinds: the closing is from day 1 and the opening from day 6,
// yet the opening goes first and the closing last. Time decides only between the two expenses, day
// 3 before day 4.
it('posts by kind, then by time, and before sales only what they may refer to', async () => {
  const day = (n: number) => ({ createdAt: `2026-03-0${n}T08:00:00.000Z` })
  await queue('shift_close', 'close', { ...day(1), payload: { shift_id: 'open' } })
  await queue('expense_create', 'late', day(4))
  await queue('expense_create', 'early', day(3))
  await queue('customer_create', 'customer', day(5))
  await queue('shift_open', 'open', { ...day(6), payload: { opening_balance: 50 } })
  const paths = () => send.mock.calls.map(([, path]) => path.replace('/rest/v1/', ''))

  expect(await flushOutbox(api, store, 'pre_sales')).toMatchObject({ synced: 2, failed: 0 })
  expect(paths()).toEqual(['rpc/open_shift', 'customers'])
  await flushOutbox(api, store)
  expect(paths().slice(2)).toEqual(['rpc/post_expense', 'rpc/post_expense', 'rpc/close_shift'])
  // The queued payload held only a name; `user_id` was added from the session at queueing and `id`
  // when the request was built.
  expect(send.mock.calls[2]?.[2]).toMatchObject({ p_expense: { id: 'early', user_id: 'noor' } })
  expect(await listPendingOutboxOps(store)).toEqual([])
})

// The second of three documents fails. No answer or a 401 would meet the third one too, so the
// flush stops asking and both stay pending; a refusal marks only its own document, and the third
// is still posted.
it.each([
  ['no answer', new ApiError('gone', null, 'network'), 'pending', 'pending', { synced: 1, failed: 0 }],
  ['an ended session', new ApiError('who?', 401), 'pending', 'pending', { synced: 1, failed: 0 }],
  ['a refusal', new ApiError('no', 400), 'failed', undefined, { synced: 2, failed: 1 }],
  [
    'a right that its own maker lacks',
    new ApiError('no', 403),
    'failed',
    undefined,
    { synced: 2, failed: 1 },
  ],
])('after %s', async (_, error, second, third, counts) => {
  // These times are not valid dates, but `byTime` compares them as strings, so a, b, c is the
  // posting order.
  for (const id of ['a', 'b', 'c'])
    await queue('expense_create', id, { createdAt: `2026-03-01T08:00:00.00${id}` })
  send.mockResolvedValueOnce({}).mockRejectedValueOnce(error)
  expect(await flushOutbox(api, store)).toMatchObject(counts)
  const left = new Map((await listPendingOutboxOps(store)).map((op) => [op.id, op.status]))
  expect([left.get('a'), left.get('b'), left.get('c')]).toEqual([undefined, second, third])
})

describe('a document that somebody else has made', () => {
  const refusal = new ApiError('no', 403)
  const paths = () => send.mock.calls.map(([, path]) => path)

  it.each([
    ['goes out with their signature', true, [], { synced: 1 }, ['/auth/v1/posting']],
    [
      'goes out as the sender’s own when its maker has left the store',
      true,
      [refusal],
      { synced: 1 },
      ['/auth/v1/posting', '/rest/v1/rpc/post_expense'],
    ],
    [
      'waits for its maker when neither serves',
      false,
      [refusal],
      { synced: 0, failed: 0 },
      ['/rest/v1/rpc/post_expense'],
    ],
  ])('%s', async (_rule, isSigned, refusals, outcome, asked) => {
    // A document is signed while it is being queued, so Sami's key has to begin before that and
    // Noor's only after it. The signed-in session is Noor's throughout.
    if (isSigned) await beginPostingKey(sessionOf('sami', 'Sami'))
    await queue('expense_create', 'a', { userId: 'sami' })
    await beginPostingKey(sessionOf('noor', 'Noor'))
    // Each refusal answers one request. After a refused signature the next call gets the default
    // success, which is how the second case ends up posted.
    for (const error of refusals) send.mockRejectedValueOnce(error)
    expect(await flushOutbox(api, store)).toMatchObject(outcome)
    expect(paths()).toEqual(asked)
    const [left] = await listPendingOutboxOps(store)
    expect(left?.lastError ?? null).toEqual(
      outcome.synced ? null : expect.stringContaining('محفوظ بأمان باسم منشئه'),
    )
  })
})

it('with nobody signed in sends what is signed, past what only its maker can send', async () => {
  await dropPostingKey()
  await queue('expense_create', 'unsigned')
  await beginPostingKey(sessionOf('noor', 'Noor'))
  await queue('expense_create', 'held')
  await queue('shift_close', 'close', { payload: { shift_id: 'open' } })
  // Signed out only now, because queueing took the maker from the session.
  useAppStore.setState({ session: null })
  // Two answers are enough: `unsigned` is passed over without a request, `held` gets the 403, and
  // `close`, later by kind, gets the success. These requests go through `fetch`, not the mocked
  // `send`.
  const answers = [Response.json({ code: 'maker_needed' }, { status: 403 }), Response.json({})]
  vi.stubGlobal('fetch', async () => answers.shift())
  const outcome = await flushOutbox(api, store)
  vi.unstubAllGlobals()
  expect(outcome).toMatchObject({ synced: 1, failed: 0, waiting: new Set(['unsigned', 'held']) })
  expect((await listPendingOutboxOps(store)).map(({ status }) => status)).toEqual(['pending', 'pending'])
})

it('sends nothing of one store under a session of another', async () => {
  await queue('expense_create', 'a')
  const session = sessionOf('noor', 'Noor')
  useAppStore.setState({ session: { ...session, claims: { app_metadata: { tenant_id: 'store-2' } } } })
  // Nothing was attempted, so the document counts as waiting and not as failed.
  expect(await flushOutbox(api, store)).toMatchObject({ synced: 0, failed: 0, waiting: new Set(['a']) })
  expect(send).not.toHaveBeenCalled()
})

it('counts what waits for each member of staff', async () => {
  await queue('shift_open', 'a')
  await queue('expense_create', 'b')
  useAppStore.setState({ session: null })
  await queue('customer_create', 'c')
  expect(await pendingByStaff(store)).toEqual([
    { userId: 'noor', actorName: 'Noor', actorRole: 'manager', salesCount: 0, opsCount: 1, shiftsCount: 1 },
    {
      userId: 'unknown',
      actorName: 'موظف',
      actorRole: 'cashier',
      salesCount: 0,
      opsCount: 1,
      shiftsCount: 0,
    },
  ])
  // Queueing starts a refresh without waiting for it, so the test awaits one of its own before
  // reading the counts.
  await outboxStore.getState().refresh(store)
  expect(outboxStore.getState()).toMatchObject({
    pending: 3,
    failed: 0,
    byKind: { shift_open: 1, shift_close: 0 },
  })
})
