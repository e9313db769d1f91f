/*
 * Holds the state of the attendance screen and shares it between three tabs. It reads staff, the
 * period's log, the records around today and the week's roster, fixes one present time and one
 * current day for all of them, and passes these to the daily view. That view sends the employee
 * filter and edit requests back up, where they set the rows and open the manual dialog. The other
 * two tabs are drawn by RosterView from its own data.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { customDateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { useNow } from '#src/core/use-now.ts'
import { useMyTodayAttendance } from '#src/domain/workforce/attendance.ts'
import { type AttendanceRecord, useHrAttendance } from '#src/domain/workforce/attendance-log.ts'
import { hrFilterStore } from '#src/domain/workforce/hr-period.ts'
import { RosterView } from '#src/domain/workforce/roster-view.tsx'
import { useStaff } from '#src/domain/workforce/staff.ts'
import { useWeekRoster } from '#src/domain/workforce/week-roster.ts'
import { addDaysIso, dayInZone } from '#src/domain/workforce/working-days.ts'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Tabs } from '#src/ui/segmented.tsx'
import { attendanceTable, DailyAttendance } from './daily-attendance.tsx'
import { ManualAttendanceDialog } from './manual-attendance-dialog.tsx'

const tabs = [
  { value: 'daily', label: 'الحضور اليومي والسجل', icon: 'fingerprint' },
  { value: 'schedule', label: 'جدول الدوام الأسبوعي', icon: 'calendar' },
  { value: 'compliance', label: 'سجل الالتزام بالمواعيد', icon: 'fact_check' },
] as const

/** Who is at work, who was, and who is to be. */
export default function AttendancePage() {
  const [tab, setTab] = useState<(typeof tabs)[number]['value']>('daily')
  const { filter } = useStore(hrFilterStore)
  // An empty id means all employees.
  const [employee, setEmployee] = useState('')
  // Null means closed. An open dialog with a null record makes a new entry, with userId naming the
  // employee if one was chosen from a card.
  const [dialog, setDialog] = useState<{ record: AttendanceRecord | null; userId?: string } | null>(null)

  useNow(60_000)
  // Read once per render and handed down, so that all durations on the screen are measured against
  // the same instant.
  const now = presentTime().getTime()
  const timeZone = useMyTodayAttendance().data?.timezone
  // The day is that of the given time zone, not of the browser, and may differ near midnight. For
  // 10 March, the records below span 9 to 11 March.
  const today = dayInZone(now, timeZone)
  const staff = useStaff()
  const log = useHrAttendance(filter)
  // With the days around today: a night shift goes on after midnight, and one from midnight begins before it.
  const recent = useHrAttendance(customDateRange(addDaysIso(today, -1), addDaysIso(today, 1)), 60_000)
  const roster = useWeekRoster(null)
  // Stays undefined until the log has loaded, which keeps loading apart from an empty result. The
  // employee filter works on loaded records and sends no new request.
  const rows = log.data?.filter(({ user_id }) => !employee || user_id === employee)

  return (
    <Page>
      <PageHeader
        title="الحضور والانصراف وجدول الدوام"
        subtitle="جدول الدوام الأسبوعي للفريق، تحضير وانصراف فوري، ومراجعة سجلات الالتزام بالمواعيد"
        actions={
          tab === 'daily' && (
            <>
              <ExportButton
                disabled={!rows || rows.length === 0}
                payload={() => rows && attendanceTable(rows, dateRangeLabel(filter), now, timeZone)}
              />
              <Button
                size="sm"
                variant="primary"
                icon="calendar"
                disabled={!staff.data}
                onClick={() => setDialog({ record: null })}
              >
                تسجيل يدوي
              </Button>
            </>
          )
        }
      />
      <Tabs label="الحضور والدوام" value={tab} onChange={setTab} tabs={tabs} />
      {tab === 'daily' ? (
        <DailyAttendance
          {...{ staff, log, rows, now, today, timeZone, employee }}
          recent={recent.data}
          roster={roster.data}
          onEmployee={setEmployee}
          onEdit={(record, userId) => setDialog({ record, userId })}
        />
      ) : (
        <RosterView view={tab === 'compliance' ? 'compliance' : 'roster'} />
      )}
      {dialog && staff.data && (
        <ManualAttendanceDialog
          {...dialog}
          staff={staff.data}
          today={today}
          timeZone={timeZone}
          onClose={() => setDialog(null)}
        />
      )}
    </Page>
  )
}
