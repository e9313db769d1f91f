/*
 * Decides whether a person may open a path, and picks the screen they start on. A location is
 * matched to one policy in the table, and that policy is then tested against the person, the
 * store's type and its features; the first test that fails gives the reason. The landing page runs
 * candidates through the same check, so it cannot lead to a page that would be refused. Paths
 * without a policy are closed to everybody, owners included.
 */
import type { FeatureFlag } from './features.ts'
import type { PermissionKey } from './permissions.ts'
import { type AccessUser, adminRoles, hasPermission, managerRoles, normalizeRole } from './roles.ts'

/** Who may open a path and everything below it. */
export type RoutePolicy = {
  /**
   * Written without a slash at the end, because matching adds its own before it looks for pages
   * below.
   */
  path: string
  /** Open before anybody has signed in. */
  preAuth?: boolean
  /** Only these roles, whatever permissions anybody else holds. */
  roles?: ReadonlySet<string>
  /**
   * Where `roles` is set as well, a person needs both: the right role and this permission.
   */
  permKey?: PermissionKey
  feature?: FeatureFlag
  /**
   * Needed in addition to `feature`; all of them must be on.
   */
  requiresFeatures?: readonly FeatureFlag[]
  /** Business types, by id or base kind, that do not have the page at all. */
  hiddenForBusinessTypes?: ReadonlySet<string>
  /** Pages of an installation that a device of the store hosts itself. */
  deviceOnly?: boolean
  /** Open to everybody who is signed in. */
  allowAll?: boolean
}

export type AccessContext = {
  /**
   * Null until somebody has signed in; then only `preAuth` pages open.
   */
  user: AccessUser | null
  /**
   * A flag that is missing counts as off.
   */
  features: Readonly<Record<string, boolean>>
  /**
   * Left out, this is taken as `general`, the kind below as `retail`, and `cloud` as true.
   */
  businessType?: string
  businessKind?: string
  cloud?: boolean
}

export type AccessReason =
  | 'allowed'
  | 'not_registered'
  | 'not_logged_in'
  | 'not_for_business_type'
  | 'feature_off'
  | 'device_only'
  | 'role_denied'

/**
 * `policy` is absent only when no rule covers the location.
 */
export type AccessDecision = { allowed: boolean; reason: AccessReason; policy?: RoutePolicy }

/** The one answer to "may this person open this path": pages, menus, tabs, links and the landing screen ask it. */
export function checkRouteAccess(context: AccessContext & { location: string }): AccessDecision {
  const policy = matchRoutePolicy(context.location)
  if (!policy) return { allowed: false, reason: 'not_registered' }
  // A `preAuth` page skips the remaining tests, so it opens without a user and whatever the
  // store's type.
  const reason = policy.preAuth ? 'allowed' : reasonFor(policy, context)
  return { allowed: reason === 'allowed', reason, policy }
}

/**
 * The order of the tests is part of the result, as the first failure is the one reported. What the
 * store does not have is settled before the person's role, so even an owner gets `feature_off` for
 * `/repairs` while repairs are off.
 */
function reasonFor(policy: RoutePolicy, context: AccessContext): AccessReason {
  const { user, features, businessType = 'general', businessKind = 'retail', cloud = true } = context
  if (!user) return 'not_logged_in'
  if (matchesBusinessType(policy.hiddenForBusinessTypes, businessType, businessKind))
    return 'not_for_business_type'
  // Both fields become one list: `/sessions` needs `sessions` and `dine_in`. A policy that names
  // neither gives an empty list and passes.
  const needed = [...(policy.feature ? [policy.feature] : []), ...(policy.requiresFeatures ?? [])]
  if (needed.some((flag) => features[flag] !== true)) return 'feature_off'
  if (policy.deviceOnly && cloud) return 'device_only'
  if (policy.allowAll) return 'allowed'

  const role = normalizeRole(user.role)
  // Owners and admins stop here, so the role and permission tests below concern everybody else.
  if (role === 'admin') return 'allowed'
  // Comes before the permission, so that a permission cannot stand in for a role: a cashier given
  // `reports` is still refused `/reports`.
  if (policy.roles && !policy.roles.has(role)) return 'role_denied'
  // Passing the role test is not enough where a key is named: a manager whose own entry sets
  // `reports` to false is refused.
  if (policy.permKey) return hasPermission(user, policy.permKey) ? 'allowed' : 'role_denied'
  // Without a key, having passed the role test suffices, as for a manager on `/activity-log`. A
  // policy that names neither roles nor a key stays closed to everybody but admins.
  return policy.roles ? 'allowed' : 'role_denied'
}

/** The most specific rule that covers the location; `/` covers only itself. */
export function matchRoutePolicy(location: string): RoutePolicy | undefined {
  // The query plays no part in matching: `/pos?x=1` is looked up as `/pos`.
  const path = location.split('?', 1)[0] as string
  let found: RoutePolicy | undefined
  for (const policy of routeAccessTable) {
    // The slash in the prefix keeps `/posx` out of `/pos`, while `/products/import` belongs to
    // `/products`. Without the exception for `/`, odd locations beginning with two slashes would
    // fall under the dashboard's rule.
    const covers = path === policy.path || (policy.path !== '/' && path.startsWith(`${policy.path}/`))
    // The longest path wins wherever it stands in the table, so a rule for a page below another
    // may be added before or after it.
    if (covers && policy.path.length > (found?.path.length ?? 0)) found = policy
  }
  return found
}

export function matchesBusinessType(
  types: ReadonlySet<string> | undefined,
  businessType: string,
  businessKind: string,
): boolean {
  // Either the id or the base kind is enough to hide a page; a policy without a set hides it from
  // no type.
  return types !== undefined && (types.has(businessType) || types.has(businessKind))
}

/** The first screen after signing in: the first one that is open to this person. */
export function landingPath(context: AccessContext): string {
  if (!context.user) return '/login'
  const first = context.businessKind === 'accounting' ? accountingFirst(context.user) : landingCandidates()
  // The location comes last in the spread and so replaces one that the context might carry.
  const isOpen = (location: string) => checkRouteAccess({ ...context, location }).allowed
  // One's own account is open to everybody, so it is no place to begin while there is another.
  const others = [...registeredPagePaths].filter((path) => path !== ownAccountPath)
  // The preferred screens come first, then the remaining pages in table order. Paths may occur in
  // both lists; the search stops at the first open one, so repeats do no harm. A guest with only
  // `branches` finds nothing among the preferred ones and gets `/branches` from the rest.
  return [...first, ...others].find(isOpen) ?? ownAccountPath
}

const ownAccountPath = '/security'

/**
 * Others begin with the entries they write and get the accounting overview only if those are
 * closed to them.
 */
const accountingFirst = ({ role }: AccessUser) =>
  normalizeRole(role) === 'admin' ? ['/accounting'] : ['/journal-entries', '/accounting']

/**
 * A function and not a constant, because it reads the route table, which is initialised further
 * down. Order is preference: a shop page such as `/repairs` comes before `/vouchers` for somebody
 * who may open both.
 */
const landingCandidates = () => [
  '/pos',
  '/sales',
  '/products',
  '/customers',
  '/inventory-count',
  '/purchase-orders',
  '/suppliers',
  '/shifts',
  '/reports',
  ...shopRoutes().map(({ path }) => path),
  '/leads',
  // Technicians, drivers and representatives may write receipts, too: their own page is above. Many in the books and in HR
  // have the shop's expenses, and nothing else of it.
  ...bookRoutes.map(({ path }) => path),
  '/staff',
  '/employee-performance',
  '/attendance',
  '/payroll',
]

const accountingBusinessTypes: ReadonlySet<string> = new Set(['accounting'])

/** A page of a shop: an accounting office does not have it. */
function retail(path: string, permKey: PermissionKey, more?: Partial<RoutePolicy>): RoutePolicy {
  // `more` is spread last, so it can add a feature or roles and would also replace the fields
  // before it.
  return { path, permKey, hiddenForBusinessTypes: accountingBusinessTypes, ...more }
}

/**
 * Keeps table order, so moving a shop page in the table can change where somebody lands.
 */
const shopRoutes = () => routeAccessTable.filter((policy) => policy.hiddenForBusinessTypes)

/**
 * Kept apart because it is used twice: as part of the table and, in this order, as landing
 * candidates. None is hidden for a business type, so shops and accounting offices both have these
 * pages.
 */
const bookRoutes: readonly RoutePolicy[] = [
  { path: '/accounting', permKey: 'accounting_dashboard' },
  { path: '/opening-balances', permKey: 'opening_balances' },
  { path: '/journal-entries', permKey: 'journal_entries' },
  { path: '/chart-of-accounts', permKey: 'chart_of_accounts' },
  { path: '/general-ledger', permKey: 'general_ledger' },
  { path: '/financial-reports', permKey: 'financial_reports' },
  { path: '/cost-centers', permKey: 'cost_centers' },
  { path: '/fiscal-periods', permKey: 'fiscal_periods' },
  { path: '/payments', permKey: 'payments' },
  { path: '/aged-balances', permKey: 'aged_balances' },
  { path: '/vat-report', permKey: 'vat_report' },
  { path: '/cash-flow', permKey: 'cash_flow' },
  { path: '/partner-statement', permKey: 'partner_statement' },
  { path: '/vouchers', permKey: 'vouchers' },
  { path: '/fixed-assets', permKey: 'fixed_assets' },
  { path: '/accounting-settings', permKey: 'accounting_settings' },
  { path: '/cash-bank', permKey: 'cash_bank' },
  { path: '/bank-reconciliation', permKey: 'bank_reconciliation' },
  { path: '/cheques', permKey: 'cheques' },
  { path: '/recurring-entries', permKey: 'recurring_entries' },
  { path: '/budgets', permKey: 'budgets' },
  { path: '/payments-register', permKey: 'payments_register' },
  { path: '/inventory-valuation', permKey: 'inventory_valuation' },
  { path: '/audit-trail', permKey: 'audit_trail' },
]

/**
 * Has to stand after `bookRoutes` and the set of accounting types, which are read while it is
 * built. Order does not affect which rule matches, but it does decide which page is tried first
 * for landing.
 */
export const routeAccessTable: readonly RoutePolicy[] = [
  { path: '/login', preAuth: true },
  { path: '/maintenance', preAuth: true },
  { path: '/', roles: adminRoles, hiddenForBusinessTypes: accountingBusinessTypes },
  retail('/pos', 'pos'),
  retail('/sales', 'sales'),
  retail('/refunds', 'refunds'),
  retail('/products', 'products'),
  retail('/categories', 'categories'),
  retail('/purchase-orders', 'purchase_orders'),
  retail('/supplier-returns', 'supplier_returns'),
  retail('/inventory-count', 'inventory_count'),
  retail('/stock-adjustment', 'products'),
  { path: '/customers', permKey: 'customers' },
  { path: '/suppliers', permKey: 'suppliers' },
  { path: '/expenses', permKey: 'expenses' },
  { path: '/shifts', permKey: 'shifts' },
  { path: '/reports', permKey: 'reports', roles: managerRoles },
  { path: '/transfer-reconciliation', permKey: 'payments', roles: managerRoles },
  { path: '/tax-aging-reports', permKey: 'reports', roles: managerRoles },
  { path: '/employee-performance', permKey: 'employee_performance', roles: managerRoles },
  { path: '/employees', permKey: 'employees', roles: adminRoles },
  { path: '/backup', permKey: 'backup', roles: adminRoles, deviceOnly: true },
  { path: '/settings', permKey: 'settings', roles: adminRoles },
  { path: '/organization', roles: adminRoles, deviceOnly: true },
  { path: '/activity-log', roles: managerRoles },
  { path: '/security', allowAll: true },
  { path: '/console', roles: adminRoles },
  { path: '/staff', permKey: 'hr_dashboard', roles: managerRoles },
  { path: '/attendance', permKey: 'attendance', roles: managerRoles },
  { path: '/payroll', permKey: 'payroll', roles: managerRoles },
  retail('/quotations', 'quotations', { feature: 'quotations' }),
  retail('/delivery-notes', 'delivery_notes', { feature: 'delivery' }),
  retail('/promotions', 'promotions', { feature: 'promotions', roles: managerRoles }),
  retail('/expiry-alerts', 'products', { feature: 'expiry' }),
  retail('/warranty', 'products', { feature: 'warranty' }),
  retail('/orders', 'pos', { feature: 'dine_in' }),
  retail('/kitchen', 'pos', { feature: 'kitchen' }),
  retail('/production', 'products', { feature: 'production' }),
  retail('/patients', 'customers', { feature: 'patients' }),
  retail('/prescriptions', 'prescriptions', { feature: 'prescriptions' }),
  retail('/doctors', 'customers', { feature: 'doctors', roles: managerRoles }),
  retail('/insurers', 'customers', { feature: 'insurance', roles: managerRoles }),
  retail('/modifiers', 'products', { feature: 'modifiers', roles: managerRoles }),
  retail('/recipes', 'products', { feature: 'recipes', roles: managerRoles }),
  retail('/sessions', 'pos', { feature: 'sessions', requiresFeatures: ['dine_in'] }),
  retail('/preorders', 'pos', { feature: 'preorders' }),
  retail('/repairs', 'repairs', { feature: 'repairs' }),
  ...bookRoutes,
  { path: '/tax-rates', permKey: 'tax_rates' },
  retail('/price-lists', 'price_lists'),
  retail('/coupons', 'coupons'),
  retail('/loyalty', 'loyalty'),
  { path: '/leads', permKey: 'leads' },
  retail('/stock-ledger', 'stock_ledger'),
  retail('/batches', 'batches'),
  retail('/serial-numbers', 'serial_numbers'),
  { path: '/branches', permKey: 'branches' },
  retail('/stock-transfers', 'stock_transfers'),
  { path: '/print-templates', permKey: 'print_templates' },
  { path: '/integration-errors', permKey: 'integration_errors', deviceOnly: true },
  { path: '/ai', roles: managerRoles },
  { path: '/whatsapp', permKey: 'customers', roles: managerRoles },
]

/** The paths that have a page in this application, in table order. */
export const registeredPagePaths: ReadonlySet<string> = new Set(
  routeAccessTable.filter((policy) => !policy.preAuth && !policy.deviceOnly).map((policy) => policy.path),
)
