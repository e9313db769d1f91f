import { statusTable } from '#src/ui/status-table.ts'

/** How far a claim against an insurer has come; any state may follow any other. */
export const claimStatuses = statusTable([
  { key: 'pending', label: 'بانتظار الإرسال' },
  { key: 'submitted', label: 'مُرسلة', tone: 'primary' },
  { key: 'approved', label: 'معتمدة', tone: 'success' },
  { key: 'rejected', label: 'مرفوضة', tone: 'danger' },
  { key: 'paid', label: 'مسدَّدة', tone: 'success' },
])
export type ClaimStatus = (typeof claimStatuses.rows)[number]['key']
