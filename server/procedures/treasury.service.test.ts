import { randomUUID } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'

let store: TestStore

beforeAll(async () => {
  store = await newStore()
})

const pay = (voucher: Partial<ProcedureArgs['post_voucher']['p_voucher']>) =>
  store.owner.rpc('post_voucher', {
    p_voucher: { id: randomUUID(), type: 'payment', amount: 50, account_code: '5201', ...voucher },
  })

it('refuses a voucher that would take money without saying what for', async () => {
  await expect(pay({ account_code: '1101' })).rejects.toMatchObject({ code: 'same_account' })
  // A barcode that was scanned into the amount.
  await expect(pay({ amount: 6281007012345 })).rejects.toMatchObject({ status: 400 })
  expect(await store.owner.select('vouchers')).toEqual([])
})

it.each(['customer', 'supplier'] as const)('keeps a %s whom the books name', async (party_type) => {
  const table = `${party_type}s`
  const [party, other] = (await store.owner.insert(table, [{ name: 'سعد' }, { name: 'منى' }])) as {
    id: string
  }[]
  await pay({ account_code: party_type === 'customer' ? '1103' : '2101', party_type, party_id: party?.id })
  const remove = (id: string | undefined) => store.owner.delete(table, { id: `eq.${id}` })
  await expect(remove(party?.id)).rejects.toMatchObject({ status: 409 })
  expect(await remove(other?.id)).toBe(1)
  expect(await faultsInBooks(store.id)).toEqual([])
})
