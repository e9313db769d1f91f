import { permissionKeys, permissionLabels } from '#src/access/permissions.ts'
import { hasPermission, roleLabel } from '#src/access/roles.ts'

export interface StaffRights {
  role: string
  permissions: Record<string, boolean>
}

export interface StaffPay {
  salary: number
  commission_rate: number
}

/**
 * What a change of a person's rights gives and takes, for the activity log; empty when it does neither. Another role says
 * by its name what comes with it: after it stands only what this person has otherwise.
 */
export function rightsChanges(before: StaffRights, after: StaffRights): string {
  const usual = before.role === after.role ? before : { role: after.role, permissions: {} }
  const gained = permissionKeys.filter((key) => !hasPermission(usual, key) && hasPermission(after, key))
  const lost = permissionKeys.filter((key) => hasPermission(usual, key) && !hasPermission(after, key))
  const named = (keys: typeof permissionKeys) => keys.map((key) => permissionLabels[key]).join('، ')
  return [
    before.role !== after.role && `الدور: ${roleLabel(before.role)} ← ${roleLabel(after.role)}`,
    gained.length > 0 && `صلاحيات مُنحت: ${named(gained)}`,
    lost.length > 0 && `صلاحيات سُحبت: ${named(lost)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

/** The same of what they earn, which not everybody who reads the log may know. */
export const payChanges = (before: StaffPay, after: StaffPay): string =>
  [
    before.salary !== after.salary && `الراتب: ${before.salary} ← ${after.salary}`,
    before.commission_rate !== after.commission_rate &&
      `العمولة: ${before.commission_rate}% ← ${after.commission_rate}%`,
  ]
    .filter(Boolean)
    .join(' · ')
