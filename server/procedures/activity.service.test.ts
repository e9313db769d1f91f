/*
 * Runs the activity log against real test stores: a test acts through the owner's or a cashier's
 * session and then reads the log back through `activityLogApi`. Entries come newest first, so
 * expected lists run against the order of the steps above them. Signing in leaves entries too,
 * which the lists and counts include.
 */
import { expect, it } from 'vitest'
import { activityLogApi } from '#src/domain/activity/activity-log.ts'
import { newStore, type TestStore, testPassword } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

/**
 * Joins action and details into one text, so that a single comparison covers what happened and how
 * it is worded.
 */
const lines = async (store: TestStore, search = {}) =>
  (await activityLogApi.search(store.owner, search)).rows.map(
    ({ action, details }) => `${action}: ${details}`,
  )

it('keeps prices, rights and terms with what they were, whichever way they are changed', async () => {
  const { owner, ...store } = await newStore({ type: 'grocery' })
  const { id } = (await owner.insert('products', { name: 'حليب', sell_price: 5 }))[0] as { id: string }
  // Changes a price and a description together; the entry is expected to tell of the price alone.
  await owner.update('products', { sell_price: 7, description: 'طازج' }, { id: `eq.${id}` })
  // A description by itself must leave no entry, which the exact list below proves by having none.
  await owner.update('products', { description: 'كامل الدسم' }, { id: `eq.${id}` })
  // Created without a credit limit, this customer gets no line of terms until the update; the one
  // created with a limit of 50 gets it at once.
  const [customer] = (await owner.insert('customers', { name: 'سالم' })) as { id: string }[]
  await owner.update('customers', { credit_limit: 900 }, { id: `eq.${customer?.id}` })
  await owner.insert('customers', { name: 'وليد', credit_limit: 50 })
  const price = { customer_id: customer?.id, product_id: id, price: 6 }
  await owner.insert('customer_prices', price)
  // The entry of a deletion must still tell the price that was removed.
  await owner.delete('customer_prices', { product_id: `eq.${id}` })
  const cashier = (await (await store.as('cashier')).auth('/user', undefined, { method: 'GET' })) as {
    id: string
  }
  await owner.rpc('update_staff_member', {
    p_user_id: cashier.id,
    p_display_name: 'نورة',
    p_role: 'cashier',
    p_permissions: { void_sale: true },
  })
  // Read from the bottom: the owner's login, the product, its new price, both customers' terms,
  // the special price set and deleted, the cashier's login, and the granted right. `toEqual` also
  // fails on an entry too many.
  expect(await lines({ owner, ...store }, { from: null })).toEqual([
    'staff_updated: نورة — صلاحيات مُنحت: إلغاء الفاتورة',
    expect.stringMatching(/^login: /),
    'delete: حليب — سعر خاص: 6',
    'price_changed: حليب — سعر خاص: 6',
    expect.stringContaining('customer_terms: وليد — حد الائتمان: 50'),
    'customer_terms: سالم — حد الائتمان: 0 ← 900',
    'product_updated: حليب — سعر البيع: 5 ← 7',
    'product_added: حليب — سعر البيع: 5',
    expect.stringMatching(/^login: /),
  ])
})

it('has every posting, also one whose procedure says nothing of itself', async () => {
  const store = await newStore({ type: 'grocery' })
  const product = await newProduct(store, { stock_qty: 10, cost_price: 4 })
  const supplier = (await store.owner.insert('suppliers', { name: 'المورد' }))[0] as { id: string }
  // The sale writes an entry of its own, and the return after it is the posting that has to be
  // logged without one.
  const { invoice_number } = await sell(store.owner, saleOf([{ product, quantity: 1 }]))
  await store.owner.rpc('post_supplier_return', {
    p_return: { supplier_id: supplier.id },
    p_items: [{ product_id: product.id, product_name: product.name, quantity: 1, unit_price: 4 }],
  })
  // With the newest first, the return comes before the sale. Its number is fixed at the fourth
  // journal entry, so another posting in the setup would shift it.
  const [returned, sold] = await lines(store)
  expect(returned).toMatch(/^journal_posted: JE-000004 — مرتجع /)
  expect(sold).toContain(`sale_completed: ${invoice_number}`)
})

it('has who was let go and comes with the right password', async () => {
  const store = await newStore()
  const { id, email } = (await (await store.as('cashier')).auth('/user', undefined, { method: 'GET' })) as {
    id: string
    email: string
  }
  await store.owner.rpc('set_staff_active', { p_user_id: id, p_active: false })
  // The password is the right one, so the refusal can only come from the account having been
  // stopped.
  const signIn = { email, password: testPassword, tenant_slug: store.slug }
  await expect(store.owner.auth('/token?grant_type=password', signIn, { jwt: null })).rejects.toThrow()
  // The reason follows the email here, whereas a wrong password leaves the email alone.
  expect((await lines(store))[0]).toBe(`login_failed: ${email} — هذا الحساب موقوف — تواصل مع مالك المتجر`)
})

it('names the device and the person of a refused password', async () => {
  const store = await newStore()
  const { email } = store.signIn
  const refused = { email, password: 'wrong', tenant_slug: store.slug, verify_only: true }
  await expect(store.owner.auth('/token?grant_type=password', refused)).rejects.toThrow()
  // The second attempt has no session and only claims a device by its key.
  await expect(
    store.owner.auth('/token?grant_type=password', { ...refused, device_key: 'elsewhere-1' }, { jwt: null }),
  ).rejects.toThrow()
  const { rows } = await activityLogApi.search(store.owner, { action: 'login_failed' })
  // The newest comes first: `false` belongs to the attempt without a session, whose claimed key is
  // not taken as a device, and `true` to the one made in the owner's session. Both still name the
  // person, found by the email.
  expect(rows.map(({ user_name, device_id }) => [user_name, device_id !== null])).toEqual([
    ['المالك', false],
    ['المالك', true],
  ])
  expect(rows.map(({ details }) => details)).toEqual([email, email])
  expect(JSON.stringify(rows)).not.toContain(testPassword)
})

it('is searched by text, action, person and period, and shows a cashier their own entries alone', async () => {
  const store = await newStore({ type: 'grocery' })
  const cashier = await store.as('cashier')
  const product = await newProduct(store, { stock_qty: 10 })
  await sell(store.owner, saleOf([{ product, quantity: 1 }]))
  await sell(cashier, saleOf([{ product, quantity: 1 }]))
  // Gives the number of all matches, not of the rows on the page.
  const found = async (search: Parameters<typeof activityLogApi.search>[1], by = store.owner) =>
    (await activityLogApi.search(by, search)).total
  const me = (await cashier.auth('/user', undefined, { method: 'GET' })) as { id: string }
  const [tomorrow, yesterday] = [1, -1].map((days) => new Date(Date.now() + days * 86_400_000).toISOString())

  // The spaces around the text are trimmed, and only the second sale has this number.
  expect(await found({ search: ' INV-000002 ' })).toBe(1)
  // Finds the two logins, the owner's and the cashier's, by the shown name of their action.
  expect(await found({ search: 'تسجيل دخول' }), 'the name of an action').toBe(2)
  // As a pattern, `%` and `_` would stand for other characters; here they have to be found
  // literally.
  expect(await found({ search: '100%_' }), 'no pattern').toBe(0)
  // The person and the actions must both fit: the cashier's one login and one sale make 2, and the
  // owner's are left out.
  expect(await found({ userId: me.id, actions: ['sale_completed', 'login'] })).toBe(2)
  expect(await found({ actions: ['__none__'] })).toBe(0)
  expect(await found({ action: 'sale_completed', from: yesterday, to: tomorrow })).toBe(2)
  // Both sales were made after the period's end, so none is left.
  expect(await found({ action: 'sale_completed', to: yesterday })).toBe(0)
  // A page of one row, starting at the second, still reports both sales.
  expect(await found({ action: 'sale_completed', limit: 1, offset: 1 })).toBe(2)
  // The same search gives the owner 2 and the cashier 1, as a condition on the user is added for
  // whoever is no manager.
  expect(await found({ action: 'sale_completed' }, cashier)).toBe(1)
  // Listing the actions asks for the right of a manager, so a cashier is refused outright instead
  // of getting a shorter list.
  await expect(activityLogApi.actions(cashier)).rejects.toMatchObject({ status: 403 })
})
