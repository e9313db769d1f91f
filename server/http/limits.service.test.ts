/*
 * Sends requests to a running store to see which the server turns away and which it must take. A
 * table of cases sends oversized, deeply nested and picture bodies and compares the status; the
 * other tests send a large import with a long sale, and a burst of PIN guesses. They share one
 * store, made once, so rows left by one are there for the next.
 */
import { randomBytes } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

let store: TestStore

beforeAll(async () => {
  store = await newStore()
})

/**
 * A fraction works too, as repeat drops what is left over: 0.1 gives 104,857 characters, about
 * twice longestText.
 */
const megabytes = (count: number) => 'A'.repeat(count * 1024 * 1024)
/**
 * Twelve megabytes lie between the limits for staff, 8, and for pictures, 32, so whether this text
 * is taken depends on where it stands.
 */
const photo = `data:image/jpeg;base64,/9j/${megabytes(12)}`
/**
 * Far past the fifty levels that read-json.ts allows. The cases put it into bodies written as
 * text, which are sent as they stand.
 */
const nested = '['.repeat(50_000) + ']'.repeat(50_000)
const signIn = '/auth/v1/token?grant_type=password'

it.each([
  ['a stranger’s sign-in of 2 MB', 413, 'stranger', signIn, { email: megabytes(2) }],
  ['a stranger’s question of 2 MB', 413, 'stranger', '/rest/v1/rpc/tenant_lookup', { p_slug: megabytes(2) }],
  ['40 MB under a token that has run out', 401, 'expired', '/rest/v1/products', { name: megabytes(40) }],
  ['40 MB from somebody known', 413, 'owner', '/rest/v1/products', { name: megabytes(40) }],
  ['a note of 100 KB', 413, 'owner', '/rest/v1/customers', { name: 'x', notes: megabytes(0.1) }],
  [
    'a name too long for its index',
    400,
    'owner',
    '/rest/v1/products',
    { name: randomBytes(9000).toString('hex') },
  ],
  ['lists in lists in lists', 400, 'owner', '/rest/v1/products', `{"name":"x","attrs":${nested}}`],
  ['the same in what a person keeps', 400, 'owner', '/auth/v1/user', `{"data":{"a":${nested}}}`],
  ['the same for a procedure', 400, 'owner', '/rest/v1/rpc/post_sale', `{"p_sale":${nested},"p_items":[]}`],
  ['a picture from a phone', 201, 'owner', '/rest/v1/products', { name: 'x', image_path: photo }],
  ['the same as a name', 413, 'owner', '/rest/v1/products', { name: photo }],
  ['a logo', 201, 'owner', '/rest/v1/settings', { key: 'store_logo', value: photo }],
  ['the same as another setting', 413, 'owner', '/rest/v1/settings', { key: 'receipt_header', value: photo }],
  [
    'what only begins like a picture',
    400,
    'owner',
    '/rest/v1/products',
    { name: 'x', image_path: `data:image/png;base64,${megabytes(1)}` },
  ],
  ['packs that are no list', 400, 'owner', '/rest/v1/products', { name: 'x', units_json: { a: 1 } }],
  [
    'a prefix that no invoice can carry',
    400,
    'owner',
    '/rest/v1/settings',
    { key: 'invoice_prefix', value: randomBytes(5000).toString('hex') },
  ],
])('%s: %i', async (_what, status, sender, path, body) => {
  const { cfg } = store.owner
  const method = path.startsWith('/auth/v1/user') ? 'PUT' : 'POST'
  const authorization: Record<string, string | undefined> = {
    stranger: `Bearer ${cfg.anonKey}`,
    expired: 'Bearer a.b.c',
    owner: store.owner.headers().Authorization,
  }
  const reply = await fetch(cfg.apiUrl + path, {
    method,
    // One that is kept open may end just as the next request begins.
    headers: { authorization: authorization[sender] ?? '', connection: 'close' },
    body: typeof body === 'string' ? body : JSON.stringify(body),
  })
  expect(reply.status, await reply.text()).toBe(status)
})

it('takes an import of thousands of rows and a cart of 500 lines', async () => {
  const rows = Array.from({ length: 3000 }, (_, index) => ({
    name: `صنف ${index}`,
    barcode: `77${index}`,
    stock_qty: 5,
  }))
  expect(await store.owner.insert('products', rows)).toHaveLength(3000)
  const product = await newProduct(store, { stock_qty: 1000 })
  const lines = Array.from({ length: 500 }, () => ({
    product,
    quantity: 1,
    extra: { meta: { note: 'بدون سكر' } },
  }))
  expect(await sell(store.owner, saleOf(lines))).toMatchObject({ status: 'completed' })
})

it('answers whether it is there while hundreds guess a PIN, and hears five of them', async () => {
  const cashier = await store.as('cashier')
  const { id } = (await cashier.auth('/user', undefined, { method: 'GET' })) as { id: string }
  // The select below locks by this key, so it has to be the one that the server counts these
  // guesses under.
  const subject = `pin:${store.id}:${id}`
  const guess = () => cashier.rpc('verify_supervisor_pin', { p_pin: '0000', p_action: 'pos_refund' })
  // One guess goes first so that the attempts row exists: a select for update can lock only a row
  // that is there.
  await guess()
  const guesses = await database().platform(async (db) => {
    // Those that are being checked stop here, and hold their connections.
    await db.query('select from platform.attempts where subject = $1 for update', [subject])
    const sent = Array.from({ length: 200 }, guess)
    // One answer out of the 200 shows that guesses have reached the server before its config is
    // asked for.
    await Promise.race(sent)
    const reply = await fetch(`${store.owner.cfg.apiUrl}/config.json`)
    expect(reply.status).toBe(200)
    return { sent }
  })
  // Awaited only after the transaction has ended: guesses that wait for the locked row can't
  // finish before it lets go.
  const answers = (await Promise.all(guesses.sent)) as { error: string }[]
  // The guess sent ahead isn't among these, so at most four of the 200 may be told that the PIN is
  // wrong.
  expect(answers.filter(({ error }) => error === 'رمز المشرف غير صحيح').length).toBeLessThan(5)
})
