/*
 * Checks which setup steps count as done for given settings and table counts, and when the list is
 * shown at all. The cases start from one store with nothing set up and override single fields, so
 * a case names just what differs.
 */
import { expect, it } from 'vitest'
import { getStartedItems, showGetStarted, visibleGetStartedItems } from './get-started.ts'

const fresh = {
  businessName: '',
  taxRate: '',
  receiptHeader: '  ',
  accounts: 0,
  openingEntries: 0,
  products: 0,
  customers: 0,
  fiscalPeriods: 0,
  hasPrintTemplate: false,
  users: 1,
}
/**
 * flatMap drops the empty arrays of open steps and keeps the keys of done ones in list order; a
 * string is not flattened, so a key stays whole.
 */
const done = (counts: Partial<typeof fresh>) =>
  getStartedItems({ ...fresh, ...counts }).flatMap((item) => (item.done ? item.key : []))

it.each([
  ['nothing in a new store', {}, []],
  ['a name and a tax rate of 0', { businessName: 'بقالة', taxRate: '0' }, ['business']],
  ['not the name that it was given', { businessName: 'فانتو POS', taxRate: '15' }, []],
  ['a second person', { users: 2 }, ['users']],
  ['a receipt header in place of a template', { receiptHeader: 'أهلاً' }, ['template']],
])('counts as done: %s', (_case, counts, expected) => {
  expect(done(counts)).toEqual(expected)
})

it('asks only for what the person can do, and goes when that is done', () => {
  const items = getStartedItems({ ...fresh, products: 3, customers: 1 })
  const simple = visibleGetStartedItems(items, 'simple')
  expect(simple.map(({ key }) => key)).toEqual(['business', 'products', 'customers', 'template', 'users'])
  // This person may open two routes, and the counts above finish both steps, so nothing is left to
  // ask.
  const own = visibleGetStartedItems(items, 'full', (route) => ['/products', '/customers'].includes(route))
  expect(showGetStarted({ items: simple, dismissed: false })).toBe(true)
  expect(showGetStarted({ items: simple, dismissed: true })).toBe(false)
  expect(showGetStarted({ items: own, dismissed: false })).toBe(false)
  expect(showGetStarted({ items: [], dismissed: false })).toBe(false)
})
