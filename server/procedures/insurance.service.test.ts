/*
 * Sells to insured patients and checks what the claims, the insurer's account and the activity log
 * say afterwards. One store, cashier, product and insurer are made once and shared, and
 * insuredSale adds a new patient and sale to them for each case. Those sales stay in the store, so
 * the first test, which expects exact balances and a single remaining claim, has to run before the
 * others.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newPatient, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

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

/**
 * The default owner is looked up at each call, so this may be defined before beforeAll has
 * assigned clinic.
 */
const claims = (args: object = {}, who = clinic.owner) =>
  who.rpc('insurance_claims', args) as Promise<Claim[]>

/** 230 with tax, of which the patient pays 46. */
async function insuredSale(header: object = {}, policy: object = {}) {
  // A case can replace the 20 percent through policy, or add another insurer or an expiry day.
  const patient = await newPatient(clinic, insurer, { copay_pct: 20, ...policy })
  const meta = { claim: { insurer_id: insurer.id, policy_no: 'P-7', status: 'pending' } }
  // Two units at 100 come to 230 with tax: 20 percent is the 46 paid now, the other 184 falls to
  // the insurer. The header is spread last and replaces any field, but the amounts are not worked
  // out anew, so a case that changes one must keep them consistent itself.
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
  // Two sales of 184 each; the 46 that each patient paid is not on this account.
  expect(await insurer.balance()).toBe(368)

  await clinic.owner.rpc('void_sale', { p_sale_id: voided.id, p_reason: 'خطأ' })
  // Set before the refund, so that the list below also shows the status surviving it.
  await clinic.owner.rpc('insurance_claim_set_status', {
    p_sale_id: kept.id,
    p_status: 'approved',
    p_note: null,
  })
  // One of two units comes back: 230 becomes 115, 184 becomes 92, and the copay is the 23 between
  // them.
  await clinic.owner.rpc('post_refund', {
    p_refund: { sale_id: kept.id },
    p_items: [{ sale_item_id: item?.id, quantity: 1 }],
  } as never)
  // toMatchObject wants arrays of equal length, so this also proves that the voided sale is gone
  // from the list.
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
  // A void leaves the row of its sale and books the opposite: 184 + 184 - 184 - 92 gives the
  // balance of 92 checked below.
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
  // Sales of earlier tests by this cashier count as well, hence no exact number.
  expect((await claims({}, cashier)).length).toBeGreaterThan(0)
  // This plain insert goes through, so the refusals below are about customer_type and not about
  // writing customers.
  const [row] = (await other.insert('customers', { name: 'سارة' })) as { id: string }[]
  const refused = expect.objectContaining({ status: 403 })
  await expect(
    other.update('customers', { customer_type: 'insurer' }, { id: `eq.${row?.id}` }),
  ).rejects.toEqual(refused)
  await expect(other.insert('customers', { name: 'وهمية', customer_type: 'insurer' })).rejects.toEqual(
    refused,
  )
})

describe('an insurer', () => {
  const logged = async (action: string) => {
    const [entry] = (await clinic.owner.rpc('activity_search', { p_action: action, p_limit: 1 })) as {
      details: string
    }[]
    return entry?.details
  }

  it('pays for those alone who have a policy with them on that day', async () => {
    const other = await newCustomer(clinic, { customer_type: 'insurer' })
    const refused = { message: expect.stringContaining('بوليصة') }
    // In turn: no patient on the sale, a policy with another insurer, and a policy that has run
    // out.
    for (const [header, policy] of [
      [{ customer_id: null }, {}],
      [{}, { insurer_id: other.id }],
      [{}, { expires_on: '2020-12-31' }],
    ] as const) {
      await expect(insuredSale(header, policy)).rejects.toMatchObject(refused)
      // The same sale marked as synced from offline is accepted, and the objection comes back as a
      // warning.
      const late = await insuredSale({ ...header, offline_synced: true }, policy)
      expect(late.answer.warnings).toEqual([expect.stringContaining('بوليصة')])
    }
    // Needs no expectation: a refusal would reject the promise and fail the test.
    await insuredSale({}, { expires_on: '2999-12-31' })
  })

  it('is what a manager has made one: a policy that names somebody else bills nobody', async () => {
    // Sale and policy name the same payer here, so nothing but its customer_type can be the reason
    // for the refusal.
    const { id } = await newCustomer(clinic, { customer_type: 'wholesale' })
    await expect(insuredSale({ credit_party_id: id }, { insurer_id: id })).rejects.toThrow(
      'لا يتحمل جزءاً من الفاتورة إلا شركة تأمين',
    )
  })

  it('pays more than the policy says on the cashier’s word, which stands in the log', async () => {
    // The policy leaves 80 percent of 230 to the insurer, which is the 184 in the log line.
    const { answer } = await insuredSale({ credit_party_amount: 230, paid: 0 })
    expect(await logged('insurance_share')).toBe(
      `${answer.invoice_number}: 230 على شركة التأمين بدل 184 حسب البوليصة`,
    )
  })

  it('has its policies in the log, with what was changed', async () => {
    const policy = { insurer_id: insurer.id, copay_pct: 20, expires_on: '2999-12-31' }
    const patient = await newPatient(clinic, insurer, policy)
    const before = 'التعاونية · التحمّل %: 20 · ينتهي: 2999-12-31'
    expect(await logged('insurance_policy')).toBe(`سالم — ${before}`)
    const write = (attrs: object) => cashier.update('customers', { attrs }, { id: `eq.${patient.id}` })
    // A copay of zero is still written out in the log, while an expiry of null drops out of the
    // text.
    await write({ insurance: { ...policy, copay_pct: 0, expires_on: null } })
    expect(await logged('insurance_policy')).toBe(`سالم — ${before} ← التعاونية · التحمّل %: 0`)
    await write({ insurance: null })
    expect(await logged('insurance_policy')).toBe('سالم — التعاونية · التحمّل %: 0 ← بلا تأمين')
  })
})
