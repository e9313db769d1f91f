import { type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { activityActionLabel } from './activity-actions.ts'
import { namelessActor } from './activity-details.ts'
import type { ActivityEntry } from './activity-log.ts'

export type ActivityExportOptions = {
  title: string
  fileBaseName: string
  period: DateRange
  /** What else the entries were chosen by. */
  chosenBy?: readonly (string | false)[]
  /** All that were found, where that is more than the entries. */
  total?: number
}

/** Entries of the log as they are saved and printed. */
export function activityExport(
  entries: readonly ActivityEntry[],
  { title, fileBaseName, period, chosenBy = [], total }: ActivityExportOptions,
): ExportTable {
  const count = total === undefined ? `${entries.length} حدث` : `${entries.length} من ${total} حدث`
  return {
    title,
    fileBaseName,
    subtitle: [dateRangeLabel(period), ...chosenBy].filter(Boolean).join(' · '),
    columns: ['التاريخ/الوقت', 'المستخدم', 'العملية', 'التفاصيل', 'الجهاز', 'IP'],
    rows: entries.map((entry) => [
      formatDateTime(entry.created_at),
      entry.user_name || namelessActor(entry),
      activityActionLabel(entry.action),
      entry.details || '-',
      entry.device_name || '-',
      entry.ip || '-',
    ]),
    footerTotals: ['الإجمالي', '', '', count, '', ''],
  }
}
