/*
 * Turns the status of a roster day into Arabic wording with a tone, grades a rate of compliance,
 * and sorts statuses into the groups of a filter. Statuses arrive as plain strings, so the
 * compiler reports neither a misspelt nor a new one: it gets the neutral badge of the default case
 * and belongs to no group but 'all'. A new status therefore needs a case here and, if people
 * should find it, a place in a group.
 */
import type { StatusTone } from '#src/ui/status-table.ts'

export interface ComplianceBadge {
  label: string
  /** For cells and cards. */
  short: string
  tone: StatusTone
}

/** How a day of somebody's went against the roster, in words. */
export function complianceBadge(status: string, late = 0, early = 0): ComplianceBadge {
  // Minutes go into the words as given, so a caller that leaves them out for a late status shows
  // 0: ('late', 12) gives 'تأخير 12 د' as the short form.
  switch (status) {
    case 'on_time':
      return { label: 'ملتزم بالموعد ✓', short: 'ملتزم ✓', tone: 'success' }
    case 'present_on_time':
      return { label: 'حاضر في الموعد ✓', short: 'حاضر بالموعد ✓', tone: 'success' }
    case 'late':
      return { label: `متأخر ${late} دقيقة`, short: `تأخير ${late} د`, tone: 'warning' }
    case 'late_not_in':
      return { label: `متأخر ${late} د (لم يحضر بعد)`, short: `متأخر ${late} د`, tone: 'danger' }
    case 'early_leave':
      return { label: `انصراف مبكر ${early} دقيقة`, short: `مبكر ${early} د`, tone: 'warning' }
    case 'late_and_early':
      return {
        label: `تأخير ${late} د + انصراف مبكر ${early} د`,
        short: `تأخير ${late} د / مبكر ${early} د`,
        tone: 'danger',
      }
    case 'absent':
      return { label: 'غياب بدون حضور', short: 'غياب', tone: 'danger' }
    case 'scheduled_today':
      return { label: 'بانتظار بدء الدوام', short: 'بانتظار الدوام', tone: 'primary' }
    case 'upcoming':
      return { label: 'مجدول قادماً', short: 'مجدول', tone: 'neutral' }
    case 'off':
      return { label: 'إجازة أسبوعية', short: 'إجازة', tone: 'neutral' }
    case 'overtime_day':
      return { label: 'عمل إضافي (يوم إجازة)', short: 'دوام إضافي', tone: 'primary' }
    case 'unscheduled_present':
      return { label: 'حاضر (بدون جدول)', short: 'حاضر', tone: 'primary' }
    default:
      return { label: 'غير مجدول', short: 'غير مجدول', tone: 'neutral' }
  }
}

/** From where on a rate of kept shifts is good, and below what it is bad. */
export const complianceTone = (rate: number): 'success' | 'warning' | 'danger' =>
  rate >= 85 ? 'success' : rate >= 60 ? 'warning' : 'danger'

/** The states that people look for in a record of days. */
export const complianceGroups = [
  { value: 'all', label: 'كل السجلات', statuses: null },
  { value: 'late', label: 'حالات التأخير', statuses: ['late', 'late_and_early', 'late_not_in'] },
  { value: 'absent', label: 'حالات الغياب', statuses: ['absent'] },
  { value: 'early', label: 'انصراف مبكر', statuses: ['early_leave', 'late_and_early'] },
  { value: 'on_time', label: 'ملتزم بالموعد', statuses: ['on_time', 'present_on_time'] },
] as const
export type ComplianceGroup = (typeof complianceGroups)[number]['value']

export function isInGroup(group: ComplianceGroup, status: string): boolean {
  // The wider type lets includes take any string; the literal tuples would accept only their own
  // members.
  const statuses: readonly string[] | null | undefined = complianceGroups.find(
    ({ value }) => value === group,
  )?.statuses
  // The null of 'all' lets every status through. Groups may overlap: 'late_and_early' is found
  // under both 'late' and 'early'.
  return !statuses || statuses.includes(status)
}
