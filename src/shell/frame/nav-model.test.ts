/*
 * Checks the menu builders together with the application's own business types, roles and route
 * rules, without mocks. A helper makes a context for a role and a type, the builders turn it into
 * sections or systems, and the results are reduced to plain paths for comparison. The expected
 * paths and labels come from the real menu data, so a change there can fail a test although the
 * builders are the same.
 */
import { describe, expect, it } from 'vitest'
import { businessTypeById } from '#src/access/business-types.ts'
import { type AccessUser, normalizeRole } from '#src/access/roles.ts'
import { checkRouteAccess } from '#src/access/routes.ts'
import type { NavContext } from '#src/extensions/menu-tree.ts'
import { buildMenuGroups, buildSidebarSections, menuBreadcrumb, switchableSystems } from './nav-model.ts'

/**
 * The defaults are a grocery in full mode, in the country SA, with no page enabled or hidden by
 * the store. The overrides are spread last and win over these, but they do not reach the access
 * data that the can function has already taken in.
 */
function contextOf(role: string, type = 'grocery', more: Partial<NavContext> = {}): NavContext {
  const business = businessTypeById(type)
  // A misspelt type stops the test with its name instead of testing an empty context.
  if (!business) throw new Error(type)
  const features = business.defaultFeatures as Record<string, boolean>
  const user: AccessUser = { role: normalizeRole(role), permissions: {} }
  const access = { user, features, businessType: type, businessKind: business.baseKind, cloud: true }
  return {
    mode: 'full',
    // Only the location varies from call to call; user, features and business stay as built above.
    can: (location) => checkRouteAccess({ ...access, location }),
    businessType: type,
    baseKind: business.baseKind,
    features,
    countryCode: 'SA',
    enabledPaths: new Set(),
    hiddenPaths: new Set(),
    ...more,
  }
}

/**
 * Keeps the order of display and any duplicates: the tests below rely on the first for index 0 and
 * on the second to notice a page listed twice.
 */
const pathsOf = (sections: ReturnType<typeof buildSidebarSections>) =>
  sections.flatMap(({ nodes }) =>
    nodes.flatMap((node) => (node.kind === 'link' ? [node.item] : node.items).map(({ path }) => path)),
  )

const menuPaths = (context: NavContext) =>
  buildMenuGroups('retail', context).flatMap(({ items }) => items.map(({ path }) => path))

describe('the sidebar of the shop', () => {
  it.each(['grocery', 'restaurant', 'hospital', 'electronics'])(
    'holds each page of the menus of a %s once, and the home page',
    (type) => {
      const context = contextOf('owner', type)
      // Both sides are sorted because the sidebar may arrange the pages differently. Comparing
      // lists and not sets makes a missing page fail as well as a doubled one. The home page is
      // added by hand, since it is expected on top of the menu pages.
      expect(pathsOf(buildSidebarSections('retail', context)).sort()).toEqual(
        ['/', ...menuPaths(context)].sort(),
      )
    },
  )

  it('of a cashier begins with the till', () => {
    const sections = buildSidebarSections('retail', contextOf('cashier'))
    expect(pathsOf(sections)[0]).toBe('/pos')
    expect(pathsOf(sections)).not.toContain('/settings')
  })

  it('has the settings before what else belongs to the system', () => {
    // The section is found by its place at the end, not by its title, so a new last section would
    // be tested instead.
    const system = buildSidebarSections('retail', contextOf('owner')).at(-1)
    expect(pathsOf([system as NonNullable<typeof system>])[0]).toBe('/settings')
  })
})

it.each([
  ['accounting', true],
  ['grocery', false],
])('customers stand in the accounting menus of a business of the type %s: %s', (type, expected) => {
  const paths = pathsOf(buildSidebarSections('accounting', contextOf('owner', type)))
  // Both paths are compared in one go, so a menu with customers but without suppliers fails for
  // either type.
  expect([paths.includes('/customers'), paths.includes('/suppliers')]).toEqual([expected, expected])
})

describe('a page of the menus', () => {
  // Each row changes one part or two of an owner's grocery context and asks for one path. The
  // country 'sd ' shows that small letters and a trailing blank must still match. The coupons are
  // missing in simple mode, appear there once enabled, and vanish from the full mode when hidden.
  it.each([
    ['is offered in its own country only', {}, '/transfer-reconciliation', false],
    ['is offered there', { countryCode: 'sd ' }, '/transfer-reconciliation', true],
    ['waits for the full mode', { mode: 'simple' }, '/coupons', false],
    [
      'is shown in the simple mode where the store wants it',
      { mode: 'simple', enabledPaths: new Set(['/coupons']) },
      '/coupons',
      true,
    ],
    ['is hidden where the store wants that', { hiddenPaths: new Set(['/coupons']) }, '/coupons', false],
  ] as [string, Partial<NavContext>, string, boolean][])('%s', (_rule, more, path, shown) => {
    expect(menuPaths(contextOf('owner', 'grocery', more)).includes(path)).toBe(shown)
  })
})

it.each([
  ['/sales/17', 'المبيعات', 'فواتير المبيعات'],
  ['/coupons', 'العروض والولاء', 'الكوبونات'],
  ['/nowhere', 'القائمة', 'الرئيسية'],
])('the way to %s reads %s › %s', (path, group, page) => {
  // A path below a listed page, such as '/sales/17', must resolve to that page, and an unknown one
  // to the home page.
  const sections = buildSidebarSections('retail', contextOf('owner'))
  expect(menuBreadcrumb(path, sections)).toEqual({ group, page })
})

// Null permissions make the user a cashier; a record makes an accountant with just those
// permissions. Each expected pair is a system and the page it is entered by, in the order of the
// switcher.
it.each<[string, Record<string, boolean> | null, string, string[][]]>([
  ['a cashier enters the shop through the till', null, 'retail', [['retail', '/pos']]],
  [
    'an accountant through whatever page of it is theirs',
    { accounting_dashboard: true, expenses: true, suppliers: true },
    'retail',
    [
      ['retail', '/suppliers'],
      ['accounting', '/accounting'],
    ],
  ],
  [
    'tax rates stand among the books, and the books open without their dashboard',
    { vouchers: true, tax_rates: true },
    'retail',
    [['accounting', '/vouchers']],
  ],
  [
    'an accounting office has no shop',
    { accounting_dashboard: true, expenses: true },
    'accounting',
    [['accounting', '/accounting']],
  ],
])('%s', (_rule, permissions, businessKind, expected) => {
  const user = { role: permissions ? 'accountant' : 'cashier', permissions: permissions ?? {} }
  const can = (location: string) => checkRouteAccess({ user, features: {}, businessKind, location })
  // The third row shows that the entry page depends on the person: without the permission for the
  // dashboard, accounting opens at '/vouchers', and the tax rates alone do not bring the shop into
  // the list.
  expect(switchableSystems(can, businessKind).map(({ id, target }) => [id, target])).toEqual(expected)
})
