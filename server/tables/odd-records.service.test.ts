/*
 * Sends records with contents that few would expect, such as drawings as product photos, insurance
 * data of the wrong shape and endless dates, and checks that they are refused or do no harm to
 * what other people load. The tests share one store, and each adds the product or customers it
 * needs.
 */
import { beforeAll, expect, it } from 'vitest'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

let store: TestStore

beforeAll(async () => {
  store = await newStore()
})

/**
 * `use` draws the group a second time by reference. References inside references multiply the work
 * while the file stays small.
 */
const nested =
  '<svg xmlns="http://www.w3.org/2000/svg"><g id="a"><path d="M0 0h9"/></g><use href="#a"/></svg>'
const drawing = `data:image/svg+xml;base64,${Buffer.from(nested).toString('base64')}`

it('a product takes no picture that could keep every till busy', async () => {
  const worker = await store.as('cashier', { products: true })
  const { id } = await newProduct(store)
  // The logo may be a drawing: its address is no way round.
  const logo = { key: 'store_logo', value: drawing }
  const [kept] = (await store.owner.insert('settings', logo, { upsert: true })) as Array<typeof logo>
  const { id: otherStore } = await newStore()
  // The PNG is only a header that claims 30,000 by 30,000 dots (`7530` in hex), above the limit of
  // 4096. The last two addresses lead to another store, one of them by way of `..`.
  const refused = [
    drawing,
    `data:image/png;base64,${Buffer.from('89504e470d0a1a0a0000000d4948445200007530000075300100', 'hex').toString('base64')}`,
    kept?.value,
    'https://elsewhere.example/picture.png',
    '//elsewhere.example/picture.png',
    `/media/${otherStore}/0`,
    `/media/${store.id}/../${otherStore}/0`,
  ]
  for (const address of refused) {
    for (const column of ['image_url', 'image_path']) {
      const change = worker.update('products', { [column]: address }, { id: `eq.${id}` })
      await expect(change, address).rejects.toMatchObject({ code: 'bad_picture' })
    }
    const added = worker.insert('products', { name: 'ماء', image_url: address })
    await expect(added, address).rejects.toMatchObject({ code: 'bad_picture' })
  }
  // The right form and the own store are enough: no picture with this name was stored, and only a
  // stored drawing would be refused.
  const photo = `/media/${store.id}/0`
  expect(await worker.update('products', { image_url: photo }, { id: `eq.${id}` })).toMatchObject([
    { image_url: photo },
  ])
  expect(await worker.update('products', { image_url: '' }, { id: `eq.${id}` })).toHaveLength(1)
})

it('a customer whose insurance is no record keeps no till from its catalogue', async () => {
  const cashier = await store.as('cashier')
  const policies = [['P-1'], 'P-1', { policy_no: 'P-1', copay_pct: 20 }]
  // The number in the name lets the sorting below bring back the order of `policies`.
  const rows = policies.map((insurance, place) => ({ name: `عميل ${place}`, attrs: { insurance } }))
  await cashier.insert('customers', rows)
  const { customers } = (await cashier.rpc('pos_offline_snapshot', {})) as { customers: typeof rows }
  const read = customers
    .filter(({ name }) => name.startsWith('عميل'))
    .sort((a, b) => (a.name < b.name ? -1 : 1))
  // The list and the text pass through as they are; from the record, `policy_no` is left out.
  expect(read.map(({ attrs }) => attrs.insurance)).toEqual([['P-1'], 'P-1', { copay_pct: 20 }])
})

it('a day that never comes keeps nobody from the report of what expires', async () => {
  const worker = await store.as('cashier', { products: true })
  const { id } = await newProduct(store, { stock_qty: 5, expiry_date: '2026-01-01' })
  // PostgreSQL itself takes both words as dates, so the column type alone would let them in.
  for (const expiry_date of ['-infinity', 'Infinity']) {
    const change = worker.update('products', { expiry_date }, { id: `eq.${id}` })
    await expect(change, expiry_date).rejects.toMatchObject({ status: 400 })
  }
  expect(await store.owner.rpc('report_expiry', {})).toMatchObject({ expired_count: 1 })
})
