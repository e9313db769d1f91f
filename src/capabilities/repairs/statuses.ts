import { type StatusRow, statusTable } from '#src/ui/status-table.ts'

const received: StatusRow<'received'> = {
  key: 'received',
  label: 'مستلَمة',
  tone: 'primary',
  icon: 'inventory_2',
}

export const repairStatuses = statusTable([
  received,
  { key: 'diagnosing', label: 'قيد التشخيص', tone: 'primary', icon: 'search' },
  { key: 'waiting_parts', label: 'بانتظار قطع', tone: 'neutral', icon: 'hourglass_empty' },
  { key: 'ready', label: 'جاهزة للتسليم', tone: 'success', icon: 'check_circle' },
  { key: 'delivered', label: 'مسلَّمة', tone: 'success', icon: 'done_all' },
  { key: 'cancelled', label: 'ملغاة', tone: 'danger', icon: 'cancel' },
])
export type RepairStatus = (typeof repairStatuses)['rows'][number]['key']

/** In the workshop. */
export const openRepairStatuses: readonly RepairStatus[] = [
  'received',
  'diagnosing',
  'waiting_parts',
  'ready',
]

/** A ticket is delivered by its invoice, or handed back without one: no move leads there. */
export const repairTransitions: Readonly<Record<RepairStatus, readonly RepairStatus[]>> = {
  received: ['diagnosing', 'waiting_parts', 'ready', 'cancelled'],
  diagnosing: ['waiting_parts', 'ready', 'cancelled'],
  waiting_parts: ['diagnosing', 'ready', 'cancelled'],
  ready: ['diagnosing', 'waiting_parts', 'cancelled'],
  delivered: [],
  cancelled: [],
}

const isRepairStatus = (status: string): status is RepairStatus => Object.hasOwn(repairTransitions, status)

/** A status from a newer server looks like the first one, and allows nothing. */
export const repairStatusInfo = (status: string) =>
  repairStatuses.rows.find(({ key }) => key === status) ?? received

export const isOpenRepairStatus = (status: string): boolean =>
  isRepairStatus(status) && openRepairStatuses.includes(status)

/** The moves that a ticket's buttons offer. */
export const repairMoves = (status: string): readonly RepairStatus[] =>
  isRepairStatus(status) ? repairTransitions[status] : []

export const canMoveRepair = (from: string, to: RepairStatus): boolean => repairMoves(from).includes(to)

export const isRepairOverdue = (
  { status, promised_at: promised }: { status: string; promised_at: string | null },
  now: number,
): boolean => isOpenRepairStatus(status) && promised !== null && new Date(promised).getTime() < now

/** Says when a number that looks like an IMEI can't be one: its last digit is made of the others. */
export function checkImeiLuhn(serial: string): string | null {
  const digits = serial.replace(/[\s-]/g, '')
  if (!/^\d{15}$/.test(digits)) return null
  const sum = [...digits].reverse().reduce((total, digit, place) => {
    const value = Number(digit) * (place % 2 === 0 ? 1 : 2)
    return total + (value > 9 ? value - 9 : value)
  }, 0)
  return sum % 10 === 0 ? null : 'رقم IMEI لا يجتاز فحص Luhn — تأكد من الرقم'
}

/** The statuses that the ticket list offers, as the setting names them; all when it names none. */
export function parseVisibleStatuses(setting: string | null | undefined): RepairStatus[] {
  const named = new Set((setting ?? '').split(',').map((name) => name.trim()))
  const known = [...named].filter(isRepairStatus)
  return known.length > 0 ? known : repairStatuses.rows.map(({ key }) => key)
}
