/*
 * Follows leads through a test store from creation to conversion, then checks the overdue rule by
 * itself. The long test depends on its order: the leads made first are counted and listed before
 * one of them is converted, and the due list is read again afterwards. Time is passed in as a
 * fixed instant, so the results do not depend on the day of the run.
 */
import { expect, it } from 'vitest'
import { customersApi } from '#src/domain/customers/customers.ts'
import { newStore } from '#tests/harness/store.ts'
import { isLeadOverdue, type LeadFields, leadsApi } from './leads.ts'

/**
 * A complete set of fields in which a test names only what matters to it. What is given in the
 * second argument is spread last and replaces the defaults.
 */
const fields = (name: string, more: Partial<LeadFields> = {}): LeadFields => ({
  name,
  phone: null,
  email: null,
  company: null,
  source: null,
  status: 'new',
  expected_value: 0,
  notes: null,
  assigned_to: null,
  next_follow_up: null,
  ...more,
})

it('a lead is followed up until it is a customer, which it becomes once', async () => {
  const { owner } = await newStore()
  const now = new Date('2027-01-10T12:00:00Z')
  // Both lie before the fixed now, Monday earlier than Tuesday.
  const [monday, tuesday] = ['2027-01-04T06:00:00Z', '2027-01-05T06:00:00Z']
  const hotel = await leadsApi.create(
    owner,
    fields('فندق', {
      phone: '0551112223',
      email: 'buy@hotel.example',
      notes: 'غرف',
      next_follow_up: tuesday,
    }),
  )
  // Created after the hotel but due a day earlier, so it shows that the due list is sorted by
  // follow-up and not by creation.
  await leadsApi.create(owner, fields('مدرسة', { company: 'النخبة', next_follow_up: monday }))
  // This lead is still in the future and the next is lost, so neither may appear as due.
  await leadsApi.create(owner, fields('بعيد', { next_follow_up: '2027-02-01T06:00:00Z' }))
  await leadsApi.create(owner, fields('خسرناه', { status: 'lost', next_follow_up: monday }))
  // Saved again after a lost answer.
  const again = {
    id: hotel.id,
    ...fields('فندق', { phone: '0551112223', email: 'buy@hotel.example', notes: 'غرف' }),
  }
  // The same id must not make a second lead: the count of new ones below stays at 3.
  await leadsApi.create(owner, { ...again, next_follow_up: tuesday })
  const names = (leads: readonly { name: string }[]) => leads.map(({ name }) => name)
  expect(names(await leadsApi.due(owner, now))).toEqual(['مدرسة', 'فندق'])
  expect(names(await leadsApi.list(owner, { status: 'new', search: 'النخبة' }))).toEqual(['مدرسة'])
  expect(Object.fromEntries(await leadsApi.counts(owner))).toEqual({ new: 3, lost: 1 })

  // Two people press at once: one customer.
  const both = await Promise.allSettled([
    leadsApi.convert(owner, hotel.id),
    leadsApi.convert(owner, hotel.id),
  ])
  // Either call may win, so the outcomes are sorted before they are compared.
  expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  await expect(leadsApi.convert(owner, hotel.id)).rejects.toThrow('محوَّل مسبقاً إلى عميل')
  const customers = await customersApi.all(owner)
  // Matching an array also checks its length, so this proves there is exactly one customer.
  expect(customers).toMatchObject([
    { name: 'فندق', phone: '0551112223', email: 'buy@hotel.example', notes: 'غرف', balance: 0 },
  ])
  expect(await leadsApi.list(owner, { status: 'won', search: '' })).toMatchObject([
    { id: hotel.id, converted_customer_id: customers[0]?.id },
  ])
  // The hotel's follow-up time is still past. Its new status alone takes it off the list.
  expect(names(await leadsApi.due(owner, now))).toEqual(['مدرسة'])
})

// The second row holds the boundary: a follow-up at exactly the present instant is not yet
// overdue.
it.each([
  ['qualified', '2027-01-10T11:59:59Z', true],
  ['qualified', '2027-01-10T12:00:00Z', false],
  ['lost', '2027-01-01T06:00:00Z', false],
  ['new', null, false],
])('a lead that is %s, to be followed up at %s: overdue %s', (status, next_follow_up, expected) => {
  expect(isLeadOverdue({ status, next_follow_up }, Date.parse('2027-01-10T12:00:00Z'))).toBe(expected)
})
