/*
 * Shows one week's roster with its navigation, export and dialogs. The chosen week goes into
 * useWeekRoster, whose data feeds today's cards, the grid and the exported table alike. Children
 * don't open dialogs themselves: they report what was clicked, and the single dialog state here
 * decides which one is drawn. The filter bar and the dialogs stand outside QueryBody, so they
 * don't depend on what it draws for the query.
 */
import { useState } from 'react'
import { roleLabel } from '#src/access/roles.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { AttendanceTimeDialog, type TimeEditTarget } from './attendance-time-dialog.tsx'
import { RosterDayEditor } from './roster-day-editor.tsx'
import { RosterGrid } from './roster-grid.tsx'
import { TeamScheduleDialog, usualTeamSchedule } from './team-schedule-dialog.tsx'
import { TodayBoard } from './today-board.tsx'
import { usePresence } from './use-presence.ts'
import { type RosterDay, type RosterEmployee, useWeekRoster, type WeekRoster } from './week-roster.ts'
import { addDaysIso, weekdayName } from './working-days.ts'

/**
 * One value for all dialogs, so two can't be open at once: asking for a time edit from the day
 * editor replaces the editor. The employee, day and target are kept as they were at the click; the
 * refetch each minute doesn't change them under an open dialog.
 */
type OpenDialog =
  | { kind: 'day'; employee: RosterEmployee; day: RosterDay }
  | { kind: 'time'; target: TimeEditTarget }
  | { kind: 'team' }
  | null

/** Who works when in a week, and who of today's staff is here. */
export function WeeklyRosterBoard() {
  const presence = usePresence()
  // Null asks for the current week without naming a date, so the board moves on by itself when a
  // new week begins.
  const [weekStart, setWeekStart] = useState<string | null>(null)
  const [dialog, setDialog] = useState<OpenDialog>(null)
  // Lives here and not in the dialog, which is unmounted on closing; reopened, it starts from the
  // schedule it last handed back.
  const [teamSchedule, setTeamSchedule] = useState(usualTeamSchedule)
  const query = useWeekRoster(weekStart)
  const roster = query.data
  const close = () => setDialog(null)
  // Counts from the week_start of the loaded roster, since weekStart is null for the current week.
  // With 2027-01-03 on screen, turn(7) asks for 2027-01-10 and turn(-7) for 2026-12-27. Before a
  // roster has loaded it does nothing, and the buttons are disabled then too.
  const turn = (days: number) => roster && setWeekStart(addDaysIso(roster.week_start, days))

  return (
    <>
      <FilterBar>
        <Button size="sm" icon="chevron_left" disabled={!roster} onClick={() => turn(-7)}>
          الأسبوع السابق
        </Button>
        <Button
          size="sm"
          variant={weekStart === null ? 'primary' : 'outline'}
          onClick={() => setWeekStart(null)}
        >
          هذا الأسبوع
        </Button>
        <Button
          size="sm"
          icon="chevron_right"
          className="flex-row-reverse"
          disabled={!roster}
          onClick={() => turn(7)}
        >
          الأسبوع القادم
        </Button>
        {roster && (
          <span className="num px-1 font-bold text-sm">{`${roster.week_start} → ${roster.week_end}`}</span>
        )}
        <span className="ms-auto flex flex-wrap items-center gap-2">
          <RefreshButton query={query} disabled={!roster} />
          <ExportButton
            disabled={!roster || roster.employees.length === 0}
            payload={() => roster && weekTable(roster)}
          />
          {roster?.can_manage && roster.employees.length > 0 && (
            <Button size="sm" variant="primary" icon="calendar" onClick={() => setDialog({ kind: 'team' })}>
              تعبئة جدول قياسي للفريق
            </Button>
          )}
        </span>
      </FilterBar>
      <QueryBody
        query={query}
        empty={({ employees }) => employees.length === 0 && { icon: 'users', title: 'لا يوجد موظفون نشطون' }}
      >
        {(shown) => (
          <>
            {shown.can_manage && !shown.has_any_schedule && (
              <NoticeBox tone="warning">
                لم يُضبط جدول الأسبوع بعد — اضغط «تعبئة جدول قياسي للفريق» أو انقر أي يوم للبدء
              </NoticeBox>
            )}
            <TodayBoard
              roster={shown}
              presence={presence}
              onEditTime={(target) => setDialog({ kind: 'time', target })}
            />
            <RosterGrid
              roster={shown}
              onEdit={(employee, day) => setDialog({ kind: 'day', employee, day })}
            />
          </>
        )}
      </QueryBody>
      {roster && dialog?.kind === 'day' && (
        <RosterDayEditor
          {...dialog}
          today={roster.today}
          onClose={close}
          onOpenTimeEdit={(target) => setDialog({ kind: 'time', target })}
        />
      )}
      {roster && dialog?.kind === 'team' && (
        <TeamScheduleDialog
          employees={roster.employees}
          start={teamSchedule}
          onClose={(chosen) => {
            // The schedule is stored on every close, whatever the dialog was closed for, and must
            // be taken from the argument before the dialog goes.
            setTeamSchedule(chosen)
            close()
          }}
        />
      )}
      {dialog?.kind === 'time' && (
        <AttendanceTimeDialog target={dialog.target} timeZone={roster?.timezone} onClose={close} />
      )}
    </>
  )
}

/**
 * Each row has two leading cells, one per day and two closing ones, in step with the columns. The
 * day headings come from roster.days but the cells from employee.days, so both lists must hold the
 * same dates in the same order. A date of 2027-01-04 is headed 01-04 after its weekday. A day that
 * isn't configured gives a dash, which keeps it apart from a configured day off.
 */
function weekTable(roster: WeekRoster): ExportTable {
  return {
    title: 'جدول الدوام الأسبوعي والمناوبات',
    fileBaseName: `weekly_schedule_${roster.week_start}`,
    subtitle: `الفترة: ${roster.week_start} ← ${roster.week_end}`,
    columns: [
      'الموظف',
      'الدور',
      ...roster.days.map(({ d, dow }) => `${weekdayName(dow)} (${d.slice(5)})`),
      'ساعات مجدولة',
      'الالتزام',
    ],
    rows: roster.employees.map((employee) => [
      employee.name,
      roleLabel(employee.role),
      ...employee.days.map((day) =>
        !day.is_configured
          ? '—'
          : day.is_working
            ? `${day.start_time}–${day.end_time} (${day.shift_label})`
            : 'إجازة',
      ),
      `${employee.scheduled_hours} س`,
      `${employee.compliance_rate}%`,
    ]),
  }
}
