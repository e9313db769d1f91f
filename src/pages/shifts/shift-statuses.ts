/*
 * One table of statuses serves the badges, filters and export labels.
 */
import { statusTable } from '#src/ui/status-table.ts'

export const shiftStatuses = statusTable([
  { key: 'open', label: 'مفتوحة', tone: 'success' },
  { key: 'closed', label: 'مغلقة' },
])
