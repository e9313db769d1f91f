/*
 * Draws the week's roster as a table with a row for each employee and a column for each day.
 * RosterGrid lays out the rows and passes each day to DayCell, which takes the wording and tone of
 * the verdict from complianceBadge. Nothing is changed here: pressing a cell hands the employee
 * and the day to onEdit, and only when roster.can_manage is set. The grid holds no state of its
 * own, so what it shows follows the roster it is given.
 */
import { roleLabel } from '#src/access/roles.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import type { StatusTone } from '#src/ui/status-table.ts'
import { SectionTitle } from '#src/ui/summary.tsx'
import { toneInk } from '#src/ui/tones.ts'
import { complianceBadge, complianceTone } from './compliance.ts'
import type { RosterDay, RosterDayTotals, RosterEmployee, WeekRoster } from './week-roster.ts'
import { timeInZone, weekdayName } from './working-days.ts'

export interface RosterGridProps {
  roster: WeekRoster
  onEdit: (employee: RosterEmployee, day: RosterDay) => void
}

/** Everybody's week, a cell for each day. */
export function RosterGrid({ roster, onEdit }: RosterGridProps) {
  // Headings come from roster.days and cells from each employee's own days, matched by position
  // alone: both lists must hold the same dates in the same order, or times appear under the wrong
  // day. Without the right to manage, the cells are disabled buttons that can't take focus, so the
  // scrolling container gets a tabIndex to stay reachable by keyboard. The h-px on a cell gives it
  // a definite height, which lets the button inside fill the row.
  return (
    <section className="flex min-w-0 flex-col gap-2">
      <div>
        <SectionTitle>جدول توزيع الموظفين وأوقات بداية ونهاية الدوام لكل يوم</SectionTitle>
        <p className="text-secondary text-xs [@media(height<50rem)]:hidden">
          {roster.can_manage
            ? 'اضغط على أي خلية لتكليف الموظف أو تعديل وقت بداية ونهاية دوامه أو منحه إجازة (بشكل أسبوعي ثابت أو لتاريخ محدد).'
            : 'جدول أوقات الدوام المعتمد لهذا الأسبوع.'}
        </p>
      </div>
      <div className="card table-scroller" tabIndex={roster.can_manage ? undefined : 0}>
        <table className="w-full min-w-[56rem] table-fixed border-separate border-spacing-0">
          <thead>
            <tr>
              <th scope="col" className="th sticky start-0 z-10 w-36 md:w-44">
                الموظف والساعات
              </th>
              {roster.days.map((day) => (
                <DayHead key={day.d} day={day} isToday={day.d === roster.today} />
              ))}
            </tr>
          </thead>
          <tbody>
            {roster.employees.map((employee) => (
              <tr key={employee.user_id}>
                <th scope="row" className="td sticky start-0 z-10 bg-surface py-2 text-start font-normal">
                  <PersonCell employee={employee} />
                </th>
                {employee.days.map((day) => (
                  <td
                    key={day.date}
                    className={classNames(
                      'h-px border-border border-b p-1 align-top',
                      day.date === roster.today && 'bg-accent-light/50',
                    )}
                  >
                    <DayCell roster={roster} day={day} onEdit={() => onEdit(employee, day)} />
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </section>
  )
}

/**
 * The date loses its year to fit the column: '2027-01-09' is shown as '01-09'.
 */
const DayHead = ({ day, isToday }: { day: RosterDayTotals; isToday: boolean }) => (
  <th scope="col" className={classNames('th text-center', isToday && 'bg-accent-light text-primary-ink')}>
    <span className="flex flex-wrap items-center justify-center gap-x-1">
      <span>{weekdayName(day.dow)}</span>
      <span className="num font-normal">{day.d.slice(5)}</span>
      {isToday && <Badge tone="primary">اليوم</Badge>}
    </span>
    <span className="block font-normal text-2xs">
      {`مكلّف ${day.assigned_count} • حضر ${day.present_count}`}
    </span>
  </th>
)

/**
 * The compliance badge is left out for somebody with no scheduled days, as there are no shifts
 * that a rate could be about. Otherwise its colour follows complianceTone: 85 is success, 84
 * warning and 59 danger.
 */
function PersonCell({ employee }: { employee: RosterEmployee }) {
  const { name, role, scheduled_hours, scheduled_days_count, compliance_rate } = employee
  return (
    <div className="flex min-w-0 flex-col items-start gap-1">
      <span className="flex w-full min-w-0 items-baseline gap-1.5">
        <Name className="font-bold text-sm">{name}</Name>
        <span className="shrink-0 text-2xs text-secondary max-md:hidden">{roleLabel(role)}</span>
      </span>
      <span className="text-2xs text-secondary">{`مجدول: ${scheduled_hours} س (${scheduled_days_count} يوم)`}</span>
      {scheduled_days_count > 0 && (
        <Badge tone={complianceTone(compliance_rate)}>{`التزام ${compliance_rate}%`}</Badge>
      )}
    </div>
  )
}

/**
 * Tones missing here fall back to the ordinary border in DayCell. Only working days use these
 * frames, so an absence marks its cell while a day off stays plain.
 */
const cellFrame: Partial<Record<StatusTone, string>> = {
  danger: 'border-danger/50',
  warning: 'border-warning/60',
}

/** Said by the frame and the words of a cell already. */
const withoutVerdict = ['upcoming', 'off', 'unconfigured']

/**
 * A cell has three looks: a working day with its hours, a configured day off, and an unconfigured
 * day with a dashed border. The verdict below them depends on the status alone, so somebody who
 * came on a day off still gets 'دوام إضافي' and their times under the word for the day off.
 */
function DayCell({ roster, day, onEdit }: { roster: WeekRoster; day: RosterDay; onEdit: () => void }) {
  const badge = complianceBadge(day.compliance_status, day.late_minutes, day.early_leave_minutes)
  // Both flags are needed: is_working on an unconfigured day doesn't count, and the cell then
  // offers to assign a shift or says that none is scheduled.
  const works = day.is_configured && day.is_working
  // Actual times are shown in the roster's time zone, whatever the zone of the device. After the
  // arrow, somebody still present has nothing, somebody who left has the time, and a missing
  // leaving time becomes '?': '09:05 → 17:00' or '09:05 → ?'. Without an arrival the whole line is
  // dropped, even if a leaving time exists.
  return (
    <button
      type="button"
      disabled={!roster.can_manage}
      onClick={onEdit}
      className={classNames(
        'flex size-full min-h-14 flex-col items-center justify-center gap-0.5 rounded-md border px-1 py-1.5 text-center text-xs transition-colors enabled:hover:border-accent-ink',
        !day.is_configured && 'border-border border-dashed text-hint',
        day.is_configured && !works && 'border-transparent bg-surface-variant text-secondary',
        works && 'bg-surface',
        works && (cellFrame[badge.tone] ?? 'border-border'),
      )}
    >
      {works ? (
        <>
          <span className="num font-bold text-sm">{`${day.start_time}–${day.end_time}`}</span>
          <span className="flex max-w-full items-center gap-1 text-2xs text-secondary">
            {day.is_override && <Badge tone="warning">خاص</Badge>}
            <Name written>{day.shift_label}</Name>
          </span>
        </>
      ) : day.is_configured ? (
        <span className="flex items-center gap-1">
          {day.is_override && <Badge tone="warning">خاص</Badge>}
          <span>إجازة</span>
        </span>
      ) : (
        <span>{roster.can_manage ? '+ تعيين دوام' : 'غير مجدول'}</span>
      )}
      {!withoutVerdict.includes(day.compliance_status) && (
        <span className={classNames('text-2xs', toneInk[badge.tone])}>
          <span className="block text-balance font-semibold">{badge.short}</span>
          {day.actual_in && (
            <span className="num">
              {`${timeInZone(day.actual_in, roster.timezone)} → ${
                day.is_present ? '' : timeInZone(day.actual_out, roster.timezone) || '?'
              }`}
            </span>
          )}
        </span>
      )}
    </button>
  )
}
