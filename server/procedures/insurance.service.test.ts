import { beforeAll, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

type Claim = {
  sale_id: string
  total: number
  share: number
  copay: number
  status: string
  patient_name: string | null
}

let clinic: TestStore
let cashier: ApiClient
let visit: TestProduct
let insurer: Awaited<ReturnType<typeof newCustomer>>
beforeAll(async () => {
  clinic = await newStore({ type: 'hospital' })
  cashier = await clinic.as('cashier')
  visit = await newProduct(clinic, { name: 'كشف', sell_price: 100 })
  insurer = await newCustomer(clinic, { name: 'التعاونية', customer_type: 'insurer' })
})

const claims = (args: object = {}, who = clinic.owner) =>
  who.rpc('insurance_claims', args) as Promise<Claim[]>

/** 230 with tax, of which the patient pays 46. */
async function insuredSale(header: object = {}) {
  const patient = await newCustomer(clinic, { name: 'سالم' })
  const meta = { claim: { insurer_id: insurer.id, policy_no: 'P-7', status: 'pending' } }
  const sale = saleOf([{ product: visit, quantity: 2 }], {
    customer_id: patient.id,
    credit_party_id: insurer.id,
    credit_party_amount: 184,
    paid: 46,
    meta,
    ...header,
  })
  return { answer: await sell(cashier, sale), item: sale.p_items[0] }
}

it('claims what was booked, less what came back, and nothing of voided sales', async () => {
  const { answer: kept, item } = await insuredSale()
  const { answer: voided } = await insuredSale()
  expect(await claims({ p_sale_id: kept.id })).toMatchObject([
    {
      total: 230,
      share: 184,
      copay: 46,
      status: 'pending',
      policy_no: 'P-7',
      customer_name: 'سالم',
      insurer_name: 'التعاونية',
    },
  ])
  expect(await insurer.balance()).toBe(368)

  await clinic.owner.rpc('void_sale', { p_sale_id: voided.id, p_reason: 'خطأ' })
  await clinic.owner.rpc('insurance_claim_set_status', {
    p_sale_id: kept.id,
    p_status: 'approved',
    p_note: null,
  })
  await clinic.owner.rpc('post_refund', {
    p_refund: { sale_id: kept.id },
    p_items: [{ sale_item_id: item?.id, quantity: 1 }],
  } as never)
  expect(await claims()).toMatchObject([
    { sale_id: kept.id, total: 115, share: 92, copay: 23, status: 'approved' },
  ])
  expect(await claims({ p_status: 'pending' })).toEqual([])
  expect(await clinic.owner.rpc('insurance_claim_totals', {})).toMatchObject({
    claims: 1,
    share: 92,
    copay: 23,
    by_insurer: [{ insurer_id: insurer.id, insurer_name: 'التعاونية', claims: 1, share: 92 }],
    by_status: [{ status: 'approved', share: 92 }],
  })
  await expect(
    clinic.owner.rpc('insurance_claim_set_status', { p_sale_id: voided.id, p_status: 'paid' }),
  ).rejects.toThrow('لا مطالبة تأمين')

  const statement = (await clinic.owner.rpc('insurer_statement', { p_insurer_id: insurer.id })) as Record<
    string,
    unknown
  >[]
  expect(
    statement.map(({ source_type, debit, credit, patient_name }) => [
      source_type,
      debit,
      credit,
      patient_name,
    ]),
  ).toEqual([
    ['sale', 184, 0, 'سالم'],
    ['sale', 184, 0, 'سالم'],
    ['void', 0, 184, 'سالم'],
    ['refund', 0, 92, 'سالم'],
  ])
  expect(await insurer.balance()).toBe(92)
  expect(await faultsInBooks(clinic.id)).toEqual([])
})

it('shows a cashier the claims of their own sales alone, and lets only managers name an insurer', async () => {
  const other = await clinic.as('cashier', { customers: true })
  await insuredSale()
  expect(await claims({}, other)).toEqual([])
  expect((await claims({}, cashier)).length).toBeGreaterThan(0)
  const [row] = (await other.insert('customers', { name: 'سارة' })) as { id: string }[]
  const refused = expect.objectContaining({ status: 403 })
  await expect(
    other.update('customers', { customer_type: 'insurer' }, { id: `eq.${row?.id}` }),
  ).rejects.toEqual(refused)
  await expect(other.insert('customers', { name: 'وهمية', customer_type: 'insurer' })).rejects.toEqual(
    refused,
  )
})
