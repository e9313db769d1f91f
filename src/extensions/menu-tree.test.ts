/*
 * Checks how extension entries are placed in a menu and what is then derived from the finished
 * menus. The placement rules run on a small menu made here, while the other tests use the real
 * `menuTree`, so they also depend on the core tables and the registered extensions.
 */
import { expect, it } from 'vitest'
import type { NavEntry } from './manifest.ts'
import type { MenuGroup } from './menu-data.ts'
import {
  addNavEntries,
  countryAllowsPath,
  hiddenToolsCount,
  menuTree,
  pageTitle,
  pathIcon,
  systemOfPath,
} from './menu-tree.ts'

const groups: MenuGroup[] = [
  {
    label: 'المخزون والمستودعات',
    icon: 'inventory_2',
    items: [{ label: 'الدفتر', path: '/ledger', icon: 'list_alt' }],
  },
]
/**
 * The default group reaches the one in `groups` only through `navGroupRenames`, so the placement
 * cases exercise the renaming too.
 */
const entry = (more: Partial<NavEntry>): NavEntry => ({
  system: 'retail',
  group: 'المخازن',
  label: 'جديد',
  path: '/new',
  icon: 'star',
  ...more,
})

it.each<[string, NavEntry[], string[][]]>([
  ['in front of the entry it names', [entry({ before: '/ledger' })], [['/new', '/ledger']]],
  ['at the end when that entry is not there', [entry({ before: '/gone' })], [['/ledger', '/new']]],
  ['once only', [entry({}), entry({ label: 'مكرر' })], [['/ledger', '/new']]],
  [
    'into one group of its own when none fits',
    [entry({ group: 'التقارير' }), entry({ group: 'غيرها', path: '/other' })],
    [['/ledger'], ['/new', '/other']],
  ],
])('an extension entry goes %s', (_rule, entries, expected) => {
  const menu = addNavEntries('retail', groups, entries)
  expect(menu.map(({ items }) => items.map(({ path }) => path))).toEqual(expected)
})

it('fits the entries of all extensions into the groups there are', () => {
  const paths = Object.fromEntries(
    menuTree.retail.map(({ label, items }) => [label, items.map(({ path }) => path)]),
  )
  // The core group is empty, so all of these come from extensions, and `toEqual` makes their order
  // part of the check.
  expect(paths.التشغيل).toEqual([
    '/repairs',
    '/preorders',
    '/sessions',
    '/prescriptions',
    '/orders',
    '/kitchen',
    '/production',
    '/patients',
  ])
  expect(paths.الإضافات).toBeUndefined()
})

it('knows the system, title and icon of a page', () => {
  expect(
    ['/journal-entries/123', '/tax-rates', '/staff', '/anything'].map((path) => systemOfPath(path)),
  ).toEqual(['accounting', 'retail', 'employees', 'retail'])
  // `pageTitle` can be passed to `map` directly because it takes one parameter; `systemOfPath`
  // above needs its arrow function, or the index would arrive as `baseKind`.
  expect(['/products/add', '/attendance', '/console'].map(pageTitle)).toEqual([
    'الأصناف والمنتجات',
    'الحضور والدوام',
    '',
  ])
  expect(['/tax-rates', '/', '/anything'].map(pathIcon)).toEqual(['percent', 'dashboard', 'grid'])
  expect(['sd ', 'SA'].map((country) => countryAllowsPath('/transfer-reconciliation', country))).toEqual([
    true,
    false,
  ])
})

it('counts what the simple mode hides from this person', () => {
  const open = new Set(['/pos', '/coupons', '/loyalty', '/transfer-reconciliation', '/staff'])
  const context = {
    businessType: 'cafe',
    baseKind: 'retail',
    countryCode: 'SA',
    features: {},
    enabledPaths: new Set<string>(),
    hiddenPaths: new Set(['/pos']),
    can: (path: string) => ({ allowed: open.has(path) }),
  }
  // The hidden till, the coupons and the staff system; a café sees its loyalty programme.
  expect(hiddenToolsCount(context)).toBe(3)
  expect(hiddenToolsCount({ ...context, baseKind: 'accounting' })).toBe(0)
  // `can` reads this set at each call, so the same context now refuses the till; without it there
  // is no simple mode and nothing counts as hidden.
  open.delete('/pos')
  expect(hiddenToolsCount(context)).toBe(0)
})
