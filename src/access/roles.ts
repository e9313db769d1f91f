import { type PermissionKey, permissionKeys } from './permissions.ts'

export type Role = 'owner' | 'admin' | 'manager' | 'warehouse' | 'cashier'

export const roleLabels: Readonly<Record<Role, string>> = {
  owner: 'مالك المتجر',
  admin: 'مدير النظام',
  manager: 'مدير المبيعات',
  warehouse: 'المخازن',
  cashier: 'كاشير',
}

/** What the access rules know of a signed-in person. The role is the session's own text, not only a `Role`. */
export type AccessUser = {
  role: string
  permissions: Readonly<Record<string, boolean>>
}

/** Owner and admin are one role for every decision. */
export function normalizeRole(role: string): string {
  return role === 'owner' ? 'admin' : role
}

export function roleLabel(role: string): string {
  return Object.hasOwn(roleLabels, role) ? roleLabels[role as Role] : role
}

export const adminRoles: ReadonlySet<string> = new Set(['admin'])
export const managerRoles: ReadonlySet<string> = new Set(['admin', 'manager'])

const notForManagers: ReadonlySet<PermissionKey> = new Set<PermissionKey>([
  'suppliers',
  'purchase_orders',
  'backup',
  'settings',
  'employees',
  'branches',
  'print_templates',
  'integration_errors',
  'delivery_notes',
  'accounting_settings',
])

/** What each role may do until its holder's own permissions say otherwise. */
export const rolePermissions: Readonly<Record<Exclude<Role, 'owner'>, ReadonlySet<PermissionKey>>> = {
  admin: new Set(permissionKeys),
  manager: new Set(permissionKeys.filter((key) => !notForManagers.has(key))),
  warehouse: new Set<PermissionKey>([
    'products',
    'categories',
    'suppliers',
    'purchase_orders',
    'inventory_count',
    'supplier_returns',
    'delivery_notes',
    'stock_ledger',
    'serial_numbers',
    'batches',
    'stock_transfers',
  ]),
  cashier: new Set<PermissionKey>([
    'pos',
    'sales',
    'customers',
    'shifts',
    'item_enquiry',
    'prescriptions',
    'repairs',
  ]),
}

/** A person's own entry for a key beats the role's, both ways; nothing is ever taken from an owner or admin. */
export function hasPermission(user: AccessUser, key: PermissionKey): boolean {
  const role = normalizeRole(user.role)
  if (role === 'admin') return true
  if (Object.hasOwn(user.permissions, key)) return user.permissions[key] === true
  return Object.hasOwn(rolePermissions, role) && rolePermissions[role as 'manager'].has(key)
}
