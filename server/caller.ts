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
  /** When it happens, if not now: for what the server itself posts of other days. No request can say it. */
  at?: string
}

/** The moment of what this caller does. */
export const momentOf = (caller: Caller): string => caller.at ?? new Date().toISOString()

const day = 86_400_000

/** When a document was written that no device keeps back: a clock that is more than a day off is wrong. */
export function momentSent(caller: Caller, sent: string | null | undefined): string {
  const now = momentOf(caller)
  return sent && Math.abs(Date.parse(sent) - Date.parse(now)) < day ? sent : now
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
