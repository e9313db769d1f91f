/*
 * Checks four things through the real rule tables, with nothing mocked: what a person may do,
 * which pages open for them and why not, which rule a location falls under, and where they land
 * after signing in. The small builders below make a person and a context, and each table row then
 * changes just the part its rule is about. Rows name the refusal and not only the outcome, so they
 * also hold the order of the checks in place.
 */
import { expect, it } from 'vitest'
import { permissionKeys } from './permissions.ts'
import { hasPermission, roleLabel } from './roles.ts'
import {
  type AccessContext,
  type AccessReason,
  checkRouteAccess,
  landingPath,
  matchRoutePolicy,
} from './routes.ts'

/**
 * Without a second argument the person has no entries of their own, so the role's set alone
 * decides.
 */
const person = (role: string, permissions: Record<string, boolean> = {}) => ({ role, permissions })
/**
 * Writes an entry for every known key, false ones included. A false entry beats the role's set, so
 * a cashier built this way loses even the till. The role itself still counts where a page names
 * roles, which is why the payroll row uses a manager.
 */
const withOnly = (...keys: string[]) =>
  Object.fromEntries(permissionKeys.map((key) => [key, keys.includes(key)]))
/**
 * With no features given, pages bound to a feature are closed. Business type, kind and cloud are
 * left to the defaults of the route check.
 */
const shop = (user: AccessContext['user'], more: Partial<AccessContext> = {}): AccessContext => ({
  user,
  features: {},
  ...more,
})

// The last row guards the lookup by role: `constructor` is inherited by plain objects, so a lookup
// without an own-key test would find something there.
it.each([
  ['an owner keeps what the map takes away', person('owner', { settings: false }), 'settings', true],
  ['a role has its own set', person('cashier'), 'pos', true],
  ['and nothing beside it', person('cashier'), 'refunds', false],
  ['an entry grants what the role lacks', person('manager', { settings: true }), 'settings', true],
  ['an entry takes what the role has', person('manager', { reports: false }), 'reports', false],
  [
    'a role without a set has only its entries',
    person('accountant', { journal_entries: true }),
    'journal_entries',
    true,
  ],
  [
    'a role without a set has nothing else',
    person('accountant', { journal_entries: true }),
    'vouchers',
    false,
  ],
  ['a name of the language is no role', person('constructor'), 'pos', false],
] as const)('permissions: %s', (_rule, user, key, expected) => {
  expect(hasPermission(user, key)).toBe(expected)
})

// Several rows would fail more than one check and pin down which is reported. `/quotations` in an
// accounting office also lacks its feature, yet the business type is the expected answer.
// `/sessions` needs both `sessions` and `dine_in`, so one of them alone is not enough.
it.each<[string, string, AccessContext, AccessReason]>([
  ['an unknown path', '/point', shop(person('owner')), 'not_registered'],
  ['the sign-in page is open to all', '/login', shop(null), 'allowed'],
  ['everything else is not', '/security', shop(null), 'not_logged_in'],
  ['everybody has the security page', '/security', shop(person('guest')), 'allowed'],
  ['the dashboard is the admins’', '/', shop(person('manager')), 'role_denied'],
  ['and so the owner’s', '/', shop(person('owner')), 'allowed'],
  [
    'an accounting office has no till',
    '/pos',
    shop(person('owner'), { businessKind: 'accounting' }),
    'not_for_business_type',
  ],
  [
    'the type counts before the feature',
    '/quotations',
    shop(person('owner'), { businessType: 'accounting' }),
    'not_for_business_type',
  ],
  ['no feature, no page, for nobody', '/repairs', shop(person('owner')), 'feature_off'],
  [
    'all features it requires',
    '/sessions',
    shop(person('owner'), { features: { sessions: true } }),
    'feature_off',
  ],
  [
    'with them it opens',
    '/sessions/1',
    shop(person('cashier'), { features: { sessions: true, dine_in: true } }),
    'allowed',
  ],
  ['pages of a device’s own installation', '/backup', shop(person('owner')), 'device_only'],
  [
    'a permission does not replace a role',
    '/reports',
    shop(person('cashier', { reports: true })),
    'role_denied',
  ],
  [
    'a role does not replace a permission',
    '/reports',
    shop(person('manager', { reports: false })),
    'role_denied',
  ],
  [
    'a role of its own opens what it was given',
    '/vouchers',
    shop(person('accountant', { vouchers: true })),
    'allowed',
  ],
])('pages: %s', (_rule, location, context, reason) => {
  const decision = checkRouteAccess({ ...context, location })
  // Only these two fields are compared, since the decision may also carry the policy it was based
  // on.
  expect(decision).toMatchObject({ reason, allowed: reason === 'allowed' })
})

// `/posx` merely begins with the same letters as `/pos`; a rule reaches further only across a
// slash.
it.each([
  ['/pos?x=1', '/pos'],
  ['/products/import', '/products'],
  ['/tax-aging-reports', '/tax-aging-reports'],
  ['/posx', undefined],
])('%s falls under the rule of %s', (location, path) => {
  expect(matchRoutePolicy(location)?.path).toBe(path)
})

// The order of candidates is what counts here. The driver lands on `/delivery-notes` while
// delivery is on; without it that page is closed and the search goes on to `/vouchers`. Expenses
// come up late, so `/fixed-assets` wins over them.
it.each<[string, AccessContext, string]>([
  ['signed out', shop(null), '/login'],
  ['a cashier', shop(person('cashier')), '/pos'],
  ['a warehouse keeper', shop(person('warehouse')), '/products'],
  ['a cashier without the till', shop(person('cashier', { pos: false })), '/sales'],
  ['somebody who may open nothing of the shop', shop(person('guest')), '/security'],
  [
    'a book-keeper who has the expenses too',
    shop(person('cashier', withOnly('expenses', 'fixed_assets'))),
    '/fixed-assets',
  ],
  [
    'a technician who writes receipts',
    shop(person('technician', { repairs: true, vouchers: true, expenses: true }), {
      features: { repairs: true },
    }),
    '/repairs',
  ],
  [
    'a driver who writes receipts',
    shop(person('driver', { delivery_notes: true, vouchers: true, payments: true }), {
      features: { delivery: true },
    }),
    '/delivery-notes',
  ],
  [
    'the same in a shop that delivers nothing',
    shop(person('driver', { delivery_notes: true, vouchers: true })),
    '/vouchers',
  ],
  ['a representative who writes receipts', shop(person('cashier', withOnly('leads', 'vouchers'))), '/leads'],
  ['whoever pays the salaries', shop(person('manager', withOnly('expenses', 'payroll'))), '/payroll'],
  [
    'whoever settles what the staff owe',
    shop(person('manager', withOnly('expenses', 'employee_performance'))),
    '/employee-performance',
  ],
  ['somebody who has nothing but the expenses', shop(person('cashier', withOnly('expenses'))), '/expenses'],
  ['a clerk with nothing but the branches', shop(person('guest', { branches: true })), '/branches'],
  ['the owner of an accounting office', shop(person('owner'), { businessKind: 'accounting' }), '/accounting'],
  [
    'its book-keeper',
    shop(person('cashier', { journal_entries: true }), { businessKind: 'accounting' }),
    '/journal-entries',
  ],
  ['its staff without the books', shop(person('cashier'), { businessKind: 'accounting' }), '/customers'],
])('first screen: %s', (_who, context, path) => {
  expect(landingPath(context)).toBe(path)
})

// `toString` must come back as plain text and not as the function that objects inherit.
it('shows a role it does not know as it is', () => {
  expect(['owner', 'accountant', 'toString'].map(roleLabel)).toEqual([
    'مالك المتجر',
    'accountant',
    'toString',
  ])
})
