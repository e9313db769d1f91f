import { randomBytes } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

let store: TestStore

beforeAll(async () => {
  store = await newStore()
})

const megabytes = (count: number) => 'A'.repeat(count * 1024 * 1024)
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
  ['the same for a procedure', 400, 'owner', '/rest/v1/rpc/post_sale', `{"p_sale":${nested},"p_items":[]}`],
  [
    'a picture from a phone',
    201,
    'owner',
    '/rest/v1/products',
    { name: 'x', image_path: `data:image/jpeg;base64,${megabytes(12)}` },
  ],
])('%s: %i', async (_what, status, sender, path, body) => {
  const { cfg } = store.owner
  const authorization: Record<string, string | undefined> = {
    stranger: `Bearer ${cfg.anonKey}`,
    expired: 'Bearer a.b.c',
    owner: store.owner.headers().Authorization,
  }
  const reply = await fetch(cfg.apiUrl + path, {
    method: 'POST',
    headers: { authorization: authorization[sender] ?? '' },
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
