/*
 * Checks what a posting does when a manager's key has signed it but a cashier's client sends it,
 * before and after the owner sets the manager a new password. The signer registers a public key
 * through the manager's client and returns a function that wraps a path and body into a signed
 * envelope, which the tests pass to `/posting`. The key is registered once per test, so postings
 * after the password change still carry the earlier key. They still go through, but an underpriced
 * sale is now logged and a closing count is no longer charged.
 */
import { generateKeyPairSync, randomUUID, sign } from 'node:crypto'
import { expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { database, newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf } from '#tests/harness/till.ts'

/** Signs in their name from now on, as their device does. */
async function signerFor(person: ApiClient) {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const key_id = randomUUID()
  const public_key = publicKey.export({ type: 'spki', format: 'der' }).toString('base64url')
  await person.auth('/posting-keys', { id: key_id, public_key })
  return (path: string, body: object) => {
    // The signature covers this exact string, which is sent as it stands, so path and body are
    // bound together and nobody has to serialize them again to verify.
    const document = JSON.stringify({ path, body })
    // Node signs ECDSA in DER by default; this option gives the plain 64 bytes of r and s, as Web
    // Crypto does.
    const signature = sign('sha256', Buffer.from(document), { key: privateKey, dsaEncoding: 'ieee-p1363' })
    return { key_id, document, signature: signature.toString('base64url') }
  }
}

it('a price that was signed with a manager’s former password is theirs, and on record', async () => {
  const store = await newStore()
  const [manager, cashier] = [await store.as('manager'), await store.as('cashier')]
  const television = await newProduct(store, { name: 'تلفاز', sell_price: 3000, stock_qty: 10 })
  const signed = await signerFor(manager)
  /** Answers whose sale it is, and how many the log has held against somebody by then. */
  const sell = async (sender: ApiClient, sell_price: number) => {
    const sale = saleOf([{ product: { ...television, sell_price }, quantity: 1 }])
    await sender.auth('/posting', signed('/rpc/post_sale', sale))
    return database().platform(
      (db) => db.row`
        select user_id, total, (select count(*) from activity_log where tenant_id = ${store.id}
                                   and action = 'sale_underpriced') as told
          from sales where tenant_id = ${store.id} and id = ${sale.p_sale.id}`,
    )
  }
  const { id: user_id } = (await manager.auth('/user', undefined, { method: 'GET' })) as { id: string }
  // The total is 1 × 1.15, and the sale counts as the manager's although the cashier sent it.
  expect(await sell(cashier, 1)).toEqual({ user_id, total: 1.15, told: 0 })

  await store.owner.rpc('update_staff_member', { p_user_id: user_id, p_password: 'nobody-knows-this' })
  expect(await sell(cashier, 1)).toEqual({ user_id, total: 1.15, told: 1 })
  // 3000 × 1.15 = 3450; the full price adds no entry, so the store's count stays at 1.
  expect(await sell(cashier, 3000)).toEqual({ user_id, total: 3450, told: 1 })
})

it('whoever knows a manager’s former password charges no colleague with an empty drawer', async () => {
  const store = await newStore()
  const [manager, cashier] = [await store.as('manager'), await store.as('cashier')]
  const colleague = await store.as('cashier', {})
  const open = (p_opening: number) => colleague.rpc('open_shift', { p_opening }) as Promise<{ id: string }>
  const signed = await signerFor(manager)
  const close = async ({ id }: { id: string }) => {
    const closing = signed('/rpc/close_shift', { p_shift_id: id, p_closing: 0 })
    return (await cashier.auth('/posting', closing)) as { difference: number | null }
  }
  // Counted 0 minus opening 300 gives -300.
  expect(await close(await open(300))).toMatchObject({ status: 'closed', difference: -300 })

  const { id: user_id } = (await manager.auth('/user', undefined, { method: 'GET' })) as { id: string }
  await store.owner.rpc('update_staff_member', { p_user_id: user_id, p_password: 'nobody-knows-this' })
  expect(await close(await open(500))).toMatchObject({
    status: 'closed',
    closing_balance: null,
    difference: null,
  })
  // The sum stands in the log, and she can go on.
  const log = await store.owner.rpc('activity_search', { p_action: 'shift_uncounted' })
  expect(log).toMatchObject([{ details: expect.stringMatching(/500.*لم يُحتسب: 0$/) }])
  await open(500)
})
