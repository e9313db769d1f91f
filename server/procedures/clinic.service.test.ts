/*
 * Runs the clinic reports and the rules of access against a test store, through the same clients
 * that the application uses. The tests first make sales, refunds and appointments, then compare
 * what the reports return with sums worked out by hand. One hospital store is opened for the file
 * and keeps the rows of earlier tests, so each test looks for its own by id, by name or by a far
 * day. The test of past months opens a second store, since it changes doctors without naming one.
 */
import { beforeAll, expect, it } from 'vitest'
import { callProcedure, type Procedure } from '#server/procedure.ts'
import { loadProcedures } from '#server/procedures/registry.ts'
import { callerOf } from '#server/seed/history.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

type Row = Record<string, unknown> & { id: string }

let clinic: TestStore
let cashier: ApiClient
let visit: TestProduct
let cream: TestProduct

// The visit is a service and the cream is goods, which is what separates the scopes 'services' and
// 'all'. Their prices of 300 and 100 let a discount split three to one.
beforeAll(async () => {
  clinic = await newStore({ type: 'hospital' })
  cashier = await clinic.as('cashier')
  visit = await newProduct(clinic, { name: 'كشف', sell_price: 300, is_service: true, stock_qty: 0 })
  cream = await newProduct(clinic, { name: 'مرهم', sell_price: 100 })
})

/**
 * Inserts as the owner and gives back the stored row, whose id the tests then refer to.
 */
const add = async (table: string, row: object) => (await clinic.owner.insert(table, row))[0] as Row
const allDays = { p_from: null, p_to: null }

it('pays doctors a part of what their invoices brought, less what came back', async () => {
  // The name is built from the base and the scope, so that a doctor can still be recognised by it
  // after deletion, when only the name on the invoices is left.
  const rule = (commission_base: string, commission_scope: string) =>
    add('doctors', {
      name: `${commission_base} ${commission_scope}`,
      commission_pct: 10,
      commission_base,
      commission_scope,
    })
  // Promise.all keeps the order of its input, so the expected rows below line up with these four
  // rules, and doctors[1] is the one named 'gross all'.
  const doctors = await Promise.all([
    rule('net', 'all'),
    rule('gross', 'all'),
    rule('net', 'services'),
    rule('gross', 'services'),
  ])
  const lines = [
    { product: visit, quantity: 1 },
    { product: cream, quantity: 1 },
  ]
  const voided: string[] = []
  // Each doctor gets the same two sales: one that is kept but loses its cream to a refund, and one
  // without a discount that is voided later. If a void failed to come off, invoices would be 2
  // instead of 1.
  for (const { id, name } of doctors) {
    const meta = { doctor_id: id, doctor_name: name }
    // 400 less 40: of the discount the visit bears 30.
    const { id: kept } = await sell(clinic.owner, saleOf(lines, { meta, discount: 40, extra_fee: 20 }))
    const back = [{ product_id: cream.id, quantity: 1 }]
    await clinic.owner.rpc('post_refund', { p_refund: { sale_id: kept }, p_items: back })
    voided.push((await sell(cashier, saleOf(lines, { meta }))).id)
  }
  for (const id of voided) await clinic.owner.rpc('void_sale', { p_sale_id: id })

  const rows = (await clinic.owner.rpc('doctor_commissions', allDays)) as Row[]
  // The report sorts by commission, so rows are matched by doctor id to put them back in the order
  // of the rules.
  const earned = doctors.map(({ id }) => rows.find((row) => row.doctor_id === id))
  // The visit alone is left: 270, with tax 310.50; the fee of 20 with its tax counts for the whole invoice only.
  expect(earned.map((row) => [row?.invoices, row?.base_amount, row?.commission])).toEqual([
    [1, 270, 27],
    [1, 333.5, 33.35],
    [1, 270, 27],
    [1, 310.5, 31.05],
  ])
  // The day's total is the gross one: 310.50 for the visit and 23 for the fee with its tax make
  // 333.50, whatever base the doctor is paid on.
  expect(await clinic.owner.rpc('doctors_today', {})).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ doctor_id: doctors[0]?.id, invoices: 1, total: 333.5 }),
    ]),
  )

  // Who is deleted keeps their invoices.
  await clinic.owner.delete('doctors', { id: `eq.${doctors[1]?.id}` })
  // The invoices still come to 333.50, but with the doctor gone the commission of 33.35 falls to
  // 0.
  expect(await clinic.owner.rpc('doctor_commissions', allDays)).toContainEqual(
    expect.objectContaining({ doctor_name: 'gross all', gross: 333.5, commission: 0 }),
  )
  await expect(cashier.rpc('doctor_commissions', allDays)).rejects.toMatchObject({ status: 403 })
  expect(await faultsInBooks(clinic.id)).toEqual([])
})

it('a month that is over keeps its rate and rule, and a refund goes by those of its sale', async () => {
  // A store of its own, because rule updates doctors without a condition and earned reads only the
  // first row: both need exactly one doctor.
  const own = await newStore({ type: 'hospital' })
  const product = await newProduct(own, { name: 'كشف', sell_price: 1000, is_service: true, stock_qty: 0 })
  const procedures = await loadProcedures()
  const people = (await own.owner.select('staff', {})) as {
    user_id: string
    role: string
    display_name: string
  }[]
  const owner = people[0] as (typeof people)[number]
  // Noon at the offset +03:00 keeps the moment well inside the named day. The caller carries this
  // moment, which lets procedures run as if on a past day.
  const at = (day: string) => callerOf(own.id, owner, new Date(`${day}T12:00:00+03:00`))
  // Calls the procedure directly, because the rpc of a store client takes no moment to run at.
  const call = (day: string, name: string, args: object) =>
    callProcedure(database(), name, procedures.get(name) as Procedure, args, at(day)) as Promise<Row>
  const rule = (day: string, columns: string) =>
    database().as(at(day), 'procedures', (db) => db.query(`update doctors set ${columns}`))
  const [doctor] = (await own.owner.insert('doctors', { name: 'ريم' })) as Row[]
  const visit = async (day: string) => {
    const meta = { doctor_id: doctor?.id, doctor_name: 'ريم' }
    const sale = saleOf([{ product, quantity: 1 }], { meta, created_at: `${day}T12:00:00+03:00` })
    return (await call(day, 'post_sale', sale)).id
  }
  const refund = (day: string, sale_id: string) =>
    call(day, 'post_refund', { p_refund: { sale_id }, p_items: [{ product_id: product.id, quantity: 1 }] })
  // Day 28 exists in every month, February included, and the sales and refunds here fall before
  // it.
  const earned = async (month: string, days = 28) => {
    const period = { p_from: `${month}-01`, p_to: `${month}-${days}` }
    const [row] = (await own.owner.rpc('doctor_commissions', period)) as Row[]
    return [row?.commission, row?.rates]
  }

  // Two visits of 1000 in January, of which only the first is needed by id, for the refund in
  // March.
  const [first] = [await visit('2026-01-10'), await visit('2026-01-11')]
  // The doctor had no rate in January. The first one set reaches back to it, and the second, set
  // on the same day, replaces it: 10% of 2000 is 200, where 100% would have given 2000.
  await rule('2026-02-03', 'commission_pct = 100')
  await rule('2026-02-03', 'commission_pct = 10')
  expect(await earned('2026-01'), 'a first rate reaches back, as it was corrected').toEqual([200, [10]])
  const second = await visit('2026-02-10')
  // From March the rate is 20% of the gross: 1000 with tax is 1150, which brings 230. January and
  // February stay at 10% of the net.
  await rule('2026-03-02', `commission_pct = 20, commission_base = 'gross'`)
  await visit('2026-03-10')
  expect([await earned('2026-01'), await earned('2026-02')]).toEqual([
    [200, [10]],
    [100, [10]],
  ])
  expect(await earned('2026-03')).toEqual([230, [20]])
  await refund('2026-03-12', first)
  await call('2026-03-12', 'void_sale', { p_sale_id: second })
  // Both sales taken back were made at 10% of the net, so each takes off 100: 230 less 200 leaves
  // 30. At the rate of March they would have taken off 460. Both rates are listed, as both had a
  // part in the sum.
  expect(await earned('2026-03')).toEqual([30, [10, 20]])
  expect(await earned('2026-02'), 'a month that is over stays as it was').toEqual([100, [10]])
})

// The invoices are made today for appointments in 2031, so a report that went by the day of the
// sale would find nothing.
it('counts appointments by their own day, with what their invoices came to by now', async () => {
  const patient = await add('patients', { name: 'سالم' })
  const at = (scheduled_at: string) => add('appointments', { patient_id: patient.id, scheduled_at })
  const [paid, refunded] = [await at('2031-05-01T10:00:00Z'), await at('2031-05-01T11:00:00Z')]
  // Lies one day past the period and must not be counted.
  await at('2031-05-02T11:00:00Z')
  const bill = ({ id }: Row) =>
    sell(cashier, saleOf([{ product: visit, quantity: 1 }], { meta: { appointment_id: id } }))
  await bill(paid)
  const { id: back } = await bill(refunded)
  // The last day is included, so the same date twice means one whole day. Each visit of 300 comes
  // to 345 with tax, and two make 690.
  const day = { p_from: '2031-05-01', p_to: '2031-05-01' }
  expect(await clinic.owner.rpc('report_appointments', day)).toEqual([
    { status: 'done', total: 2, billed: 2, revenue: 690 },
  ])
  const goods = [{ product_id: visit.id, quantity: 1 }]
  await clinic.owner.rpc('post_refund', { p_refund: { sale_id: back }, p_items: goods })
  // The refund takes the appointment back to 'arrived' and unbilled. Both groups now hold one, and
  // equal totals are ordered by status, so 'arrived' comes first.
  expect(await clinic.owner.rpc('report_appointments', day)).toEqual([
    { status: 'arrived', total: 1, billed: 0, revenue: 0 },
    { status: 'done', total: 1, billed: 1, revenue: 345 },
  ])
})

it('shows a till whom it sells to, and people’s health to those who look after it', async () => {
  const patient = await add('patients', {
    name: 'هند',
    phone: '0551112223',
    allergies: 'بنسلين',
    blood_type: 'O+',
    notes: 'سكري',
  })
  await add('appointments', {
    patient_id: patient.id,
    scheduled_at: '2031-06-01T10:00:00Z',
    notes: 'ألم في الصدر',
  })
  const filters = { id: `eq.${patient.id}` }
  // Starts from a cashier and sets single permissions, so that the right to sell is what remains
  // to open the patient's row.
  const till = await clinic.as('cashier', { pos: true, customers: false, prescriptions: false, sales: false })
  const [seen] = (await till.select('patients', { filters })) as Row[]
  expect(seen).toMatchObject({ name: 'هند', phone: '0551112223' })
  for (const hidden of ['allergies', 'blood_type', 'notes']) expect(seen).not.toHaveProperty(hidden)
  // Leaving the column out of the answer is not enough: a filter on it would tell by the rows it
  // finds what the column holds, so the query must be refused.
  await expect(till.select('patients', { filters: { allergies: 'ilike.*بنسلين*' } })).rejects.toMatchObject({
    status: 403,
  })
  const [visitSeen] = await till.select('appointments', { filters: { patient_id: `eq.${patient.id}` } })
  expect(visitSeen).not.toHaveProperty('notes')
  // Who bills them may give them an account, and change nothing else.
  await expect(till.update('patients', { name: 'سواها' }, filters)).rejects.toMatchObject({ status: 403 })

  // The opposite case: prescriptions without the till or the customers opens the health columns.
  const pharmacist = await clinic.as('cashier', { prescriptions: true, pos: false, customers: false })
  expect(await pharmacist.select('patients', { filters })).toMatchObject([{ allergies: 'بنسلين' }])

  // Puts a patient's name into the meta of a sale, which the waiter below must neither read nor
  // search by.
  await sell(
    cashier,
    saleOf([{ product: visit, quantity: 1 }], { meta: { patient_id: patient.id, patient_name: 'هند' } }),
  )
  // May see everyone's sales without having the permission for sales itself, so the rows come but
  // without their meta.
  const waiter = await clinic.as('cashier', {
    pos: false,
    sales: false,
    reports: false,
    view_all_sales: true,
    customers: true,
  })
  expect((await waiter.select('sales', { limit: 1 }))[0]).not.toHaveProperty('meta')
  await expect(
    waiter.select('sales', { filters: { 'meta->>patient_name': 'eq.هند' } }),
  ).rejects.toMatchObject({ status: 403 })
})
