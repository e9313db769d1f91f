/*
 * Plants recognisable texts in one store, reads it as people who each hold a single right, and
 * compares who came upon which text with the list in planted. The store is filled once before the
 * tests, through the owner's client, and all of them share it together with the signed-in clients.
 * The later tests lean on the same data: they check that filters and sorting give nothing away,
 * that the log tells of the planted appointments once, and that the claim of the planted sale
 * carries its policy number.
 */
import { beforeAll, expect, it } from 'vitest'
import { type PermissionKey, permissionKeys } from '#src/access/permissions.ts'
import type { ApiClient, ProcedureName } from '#src/core/api-client.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { tableAccess } from './access.ts'
import { catalogueOf, type Table } from './tables/catalogue.ts'

const month = new Date().toISOString().slice(0, 7)
/**
 * Every right is named as false, so that spreading one true over it leaves a person with exactly
 * that right.
 */
const none = Object.fromEntries(permissionKeys.map((key) => [key, false]))

/** Those who hold one right and no other, as a cashier and as a manager (`M:`). */
const rights: readonly PermissionKey[] = [
  'customers',
  'pos',
  'prescriptions',
  'sales',
  'view_all_sales',
  'loyalty',
  'expenses',
  'vouchers',
  'general_ledger',
  'audit_trail',
  'reports',
  'payroll',
]
/**
 * These names have to match the keys of people, since the test compares them as texts.
 */
const ledger = ['audit_trail', 'general_ledger', 'M:audit_trail', 'M:general_ledger']
const treating = ['customers', 'prescriptions', 'M:customers', 'M:prescriptions']
const clinic = [...treating, 'pos', 'M:pos']

/** What stands in the store, and who may come upon it in whatever way. */
const planted: Readonly<Record<string, { text: string; for: readonly string[] }>> = {
  salary: { text: '7777.31', for: ['M:payroll'] },
  'a paid salary': { text: '6543.21', for: [...ledger, 'M:payroll'] },
  'an advance': { text: '1234.57', for: [...ledger, 'M:payroll'] },
  'a patient’s name': { text: 'مريض-سر', for: clinic },
  allergies: { text: 'حساسية-سر', for: treating },
  'a diagnosis': { text: 'تشخيص-سر', for: ['prescriptions', 'M:prescriptions'] },
  'a dose': { text: 'جرعة-سر', for: ['prescriptions', 'M:prescriptions'] },
  // Who sees all sales has to sell or report as well, and nobody here holds two rights.
  'a dose that was sold': { text: 'جرعة-مباعة', for: [] },
  'a policy': { text: 'بوليصة-سر', for: clinic },
  'a doctor’s telephone': { text: 'هاتف-سر', for: ['M:customers'] },
  // As no time has it in its seconds.
  'a doctor’s commission': { text: '87.31', for: ['M:customers', 'M:reports'] },
}

let store: TestStore
let known: Record<'insurer' | 'customer' | 'clerk', string>
const people = new Map<string, ApiClient>()

// Twelve rights in two roles make 24 clients, each under the name that the lists in planted use.
beforeAll(async () => {
  store = await newStore({ type: 'hospital' })
  known = await plant(store)
  for (const right of rights) {
    const permissions = { ...none, [right]: true }
    people.set(right, await store.as('cashier', permissions))
    people.set(`M:${right}`, await store.as('manager', permissions))
  }
})

async function plant({ owner, ...shop }: TestStore): Promise<typeof known> {
  // What is written comes from planted too, so it cannot drift apart from what is searched for
  // later.
  const text = (what: string) => planted[what]?.text ?? ''
  const add = async (table: string, row: object) => {
    const [added] = (await owner.insert(table, row)) as { id: string }[]
    return added?.id ?? ''
  }
  // The clerk's id is needed for the salary and the payments, and only the signed-in client is
  // asked for it here.
  const { id: clerk } = (await (await shop.as('cashier')).auth('/user', undefined, { method: 'GET' })) as {
    id: string
  }
  // The planted amounts do not end in a zero, so as numbers they keep their digits: 7777.31 is
  // still found as "7777.31" in JSON.
  await owner.rpc('update_staff_member', { p_user_id: clerk, p_salary: Number(text('salary')) })
  const pay = { user_id: clerk, period: month, payment_method: 'cash' } as const
  await owner.rpc('post_employee_advance', { p_ledger: { ...pay, amount: Number(text('an advance')) } })
  await owner.rpc('post_salary_payment', {
    p_pay: { ...pay, amount: Number(text('a paid salary')), period_label: month },
  })
  // An insurer is itself a customer, which is why its id also serves for the customer statement
  // below.
  const insurer = await add('customers', { name: 'شركة', customer_type: 'insurer' })
  const insurance = { insurer_id: insurer, policy_no: text('a policy'), copay_pct: 20 }
  // The policy number is planted here alone, inside the customer's attrs; the claim further down
  // leaves it out.
  const customer = await add('customers', { name: 'زبون', attrs: { insurance } })
  const doctor = await add('doctors', {
    name: 'طبيب',
    phone: text('a doctor’s telephone'),
    commission_pct: Number(text('a doctor’s commission')),
  })
  const name = text('a patient’s name')
  const patient = await add('patients', { name, allergies: text('allergies'), customer_id: customer })
  const visit = { patient_id: patient, patient_name: name, doctor_id: doctor, scheduled_at: new Date() }
  const visits = [await add('appointments', visit), await add('appointments', visit)]
  // First the change of status, then the deletion: the test of the log expects its lines in the
  // reverse of this order.
  await owner.update('appointments', { status: 'arrived' }, { id: `eq.${visits[0]}` })
  await owner.delete('appointments', { id: `eq.${visits[1]}` })
  const items = [{ product_name: 'دواء', dose: text('a dose') }]
  await add('prescriptions', { patient_name: name, diagnosis: text('a diagnosis'), items })
  // The numbers agree with each other: 9.2 and 2.3 make 11.5, of which 2.3 is the 20 percent
  // copay. The header repeats them as the insurer's credit and the amount paid.
  const claim = { insurer_id: insurer, insurer_name: 'شركة', share: 9.2, copay: 2.3, copay_pct: 20 }
  const header = { customer_id: customer, credit_party_id: insurer, credit_party_amount: 9.2, paid: 2.3 }
  // Another text than the prescription's dose, so that a dose seen through a sale can be told from
  // one seen through a prescription.
  const sold = { meta: { dosage: text('a dose that was sold') } }
  const lines = [{ product: await newProduct(store), quantity: 1, extra: sold }]
  // As a till without a line knows it: the posting adds the numbers.
  await sell(owner, saleOf(lines, { ...header, meta: { patient_name: name, claim } }))
  return { insurer, customer, clerk }
}

/** Everything that can be asked for without a record's own name. */
async function readings(): Promise<((api: ApiClient) => Promise<unknown>)[]> {
  // Tables without an entry of their own in tableAccess are left out.
  const tables = [...(await catalogueOf(database())).values()].filter(({ name }) =>
    Object.hasOwn(tableAccess, name),
  )
  // Asked in both directions below, so two tables joined by a reference are read twice, each once
  // embedded in the other.
  const refersTo = (one: Table, other: Table) => one.references.some(({ target }) => target === other.name)
  const all = { p_from: `${month}-01`, p_to: `${month}-28` }
  const asked: Record<string, object> = {
    activity_search: { p_search: planted['a patient’s name']?.text },
    activity_recent: { p_limit: 1000 },
    audit_trail: { p_accounting_only: false, p_limit: 1000 },
    pos_offline_snapshot: {},
    insurer_statement: { p_insurer_id: known.insurer },
    customer_statement: { p_customer_id: known.insurer },
    insurance_claims: {},
    list_sales: {},
    list_expenses: {},
    expenses_by_category: {},
    ledger_lines: { p_types: ['asset'] },
    list_journal_entries: {},
    report_pdf_details: all,
    doctor_commissions: all,
    month_pay: { p_period: month },
    hr_ledger: {},
  }
  // Functions that wait for a client, so one list serves all people: first each table alone, then
  // each related pair, then the procedures.
  return [
    ...tables.map(
      ({ name }) =>
        (api: ApiClient) =>
          api.select(name),
    ),
    ...tables.flatMap((table) =>
      tables
        .filter((other) => other !== table && (refersTo(table, other) || refersTo(other, table)))
        .map((other) => (api: ApiClient) => api.select(table.name, { select: `found:${other.name}(*)` })),
    ),
    ...Object.entries(asked).map(
      ([name, args]) =>
        (api: ApiClient) =>
          api.rpc(name as ProcedureName, args as never),
    ),
  ]
}

it('nobody comes upon what is not theirs, in no table, embedded record or report', async () => {
  const asked = await readings()
  // Each text starts with an empty list, so one that nobody sees is still compared, as the dose
  // that was sold must be.
  const found = Object.fromEntries(Object.keys(planted).map((what) => [what, [] as string[]]))
  await Promise.all(
    [...people].map(async ([who, api]) => {
      const texts: string[] = []
      // A refused request counts as null, since it shows nothing; the remaining readings go on.
      for (const read of asked) texts.push(JSON.stringify(await read(api).catch(() => null)))
      const all = texts.join('\n')
      // Searching the joined answers adds a person at most once per text, however many readings
      // show it.
      for (const [what, { text }] of Object.entries(planted)) if (all.includes(text)) found[what]?.push(who)
    }),
  )
  // People finish in no fixed order, hence the sorting on both sides. The comparison is exact:
  // someone who should see a text and does not fails it as well.
  const expected = Object.entries(planted).map(([what, { for: those }]) => [what, those.toSorted()])
  expect(Object.entries(found).map(([what, those]) => [what, those.toSorted()])).toEqual(expected)
}, 120_000)

it('a filter and a sorting know no more of a customer than the record shows', async () => {
  // The same number is sought in two ways, by its path within attrs and as part of the whole
  // column written as text.
  const filters = { 'attrs->insurance->>policy_no': `eq.${planted['a policy']?.text}` }
  const whole = { attrs: `like.*${planted['a policy']?.text}*` }
  const seen = async (who: string) =>
    Promise.all([filters, whole].map((asked) => people.get(who)?.count('customers', asked)))
  expect(await seen('pos')).toEqual([1, 1])
  // A count of 1 would confirm a guessed policy number without showing the record.
  expect(await seen('loyalty')).toEqual([0, 0])
  // The order of the rows alone would tell who earns more, so sorting by a column hidden from this
  // person is refused, not ignored.
  const byCommission = people.get('pos')?.select('doctors', { order: 'commission_pct.desc' })
  await expect(byCommission).rejects.toMatchObject({ status: 403 })
})

it('the log tells of an appointment once, and an old page that tells of it too adds nothing', async () => {
  const { owner } = store
  const told = async () =>
    ((await owner.rpc('activity_recent', { p_entity_type: 'appointments' })) as { details: string }[]).map(
      ({ details }) => details,
    )
  // Newest first. Both appointments were also created, but that leaves no line here.
  const lines = ['حذف موعد: مريض-سر', 'تغيير حالة موعد مريض-سر إلى حضر']
  expect(await told()).toEqual(lines)
  // If this were written down, a third line with the details x would appear.
  await owner.rpc('record_activity', {
    p_action: 'appointment_deleted',
    p_entity: 'appointments',
    p_details: 'x',
  })
  expect(await told()).toEqual(lines)
})

it('the claim of a sale without a line has the numbers that the insurer asks for', async () => {
  const [claim] = (await store.owner.rpc('insurance_claims', {})) as object[]
  // The sale was sent without a policy number in its claim, so finding it here shows that it was
  // filled in from the customer's insurance.
  expect(claim).toMatchObject({ policy_no: planted['a policy']?.text })
})
