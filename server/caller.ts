import type { PermissionKey } from '#src/access/permissions.ts'
import { hasPermission, normalizeRole } from '#src/access/roles.ts'

/** Who stands behind a request, as the verified token says. */
export interface Caller {
  storeId: string
  userId: string
  role: string
  permissions: Record<string, boolean>
  displayName: string
  sessionId: string | null
  deviceId: string | null
  /** A support preview: it may look at everything that its role may see and change nothing. */
  readOnly: boolean
  address: string | null
  /** Somebody else sends what this person signed before their present password: others may have known the former one. */
  isDoubted?: boolean
  /** When it happens, if not now: for what the server itself posts of other days. No request can say it. */
  at?: string
}

/** The server at work for a store, when nobody has asked. */
export const storeItself = (storeId: string): Caller => ({
  storeId,
  userId: '',
  role: '',
  permissions: {},
  displayName: '',
  sessionId: null,
  deviceId: null,
  readOnly: false,
  address: null,
})

/** Two clocks a few minutes apart are both right. */
export const toleratedMs = 600_000

/**
 * The moment of what this caller does, or when a document says that it was `made`. None was made after it arrived: then
 * the device's clock is ahead, and its money would be missing in the books until that day comes.
 */
export function momentOf(caller: Caller, made?: string | null): string {
  const arrived = caller.at ?? new Date().toISOString()
  return made && Date.parse(made) <= Date.parse(arrived) + toleratedMs ? made : arrived
}

export const can = (caller: Caller, permission: PermissionKey) => hasPermission(caller, permission)

/** Owner and admin are one role for every decision. */
export const isAdmin = ({ role }: Pick<Caller, 'role'>) => normalizeRole(role) === 'admin'

/** Managers look after other people's shifts and figures; everybody else sees their own. */
export const isManager = (caller: Caller): boolean => isAdmin(caller) || caller.role === 'manager'

/**
 * Every signed-in member of staff, managers and above, the owner and admins, who holds one of the permissions, or what a
 * rule of its own says.
 */
export type Right =
  'staff' | 'manager' | 'admin' | PermissionKey | readonly PermissionKey[] | ((caller: Caller) => boolean)

export function holds(caller: Caller, right: Right): boolean {
  if (typeof right === 'function') return right(caller)
  if (right === 'staff') return true
  if (right === 'manager') return isManager(caller)
  if (right === 'admin') return isAdmin(caller)
  const permissions: readonly PermissionKey[] = typeof right === 'string' ? [right] : right
  return permissions.some((permission) => can(caller, permission))
}
