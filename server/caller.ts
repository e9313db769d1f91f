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
}

export const can = (caller: Caller, permission: PermissionKey) => hasPermission(caller, permission)

/** Owner and admin are one role for every decision. */
export const isAdmin = ({ role }: Pick<Caller, 'role'>) => normalizeRole(role) === 'admin'

/** Every signed-in member of staff, the owner and admins, or who holds one of the permissions. */
export type Right = 'staff' | 'admin' | PermissionKey | readonly PermissionKey[]

export function holds(caller: Caller, right: Right): boolean {
  if (right === 'staff') return true
  if (right === 'admin') return isAdmin(caller)
  const permissions: readonly PermissionKey[] = typeof right === 'string' ? [right] : right
  return permissions.some((permission) => can(caller, permission))
}
