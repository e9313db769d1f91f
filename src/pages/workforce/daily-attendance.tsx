/*
 * Shows who is at work today and, beneath, the attendance records of a chosen period. The two
 * halves use different data: the team cards and first three figures come from the recent records,
 * matched to active staff, while the last two figures and the table come from rows, which follow
 * the period and employee filters. Arrivals and departures go through one shared presence action,
 * and edits are passed up to the parent. The present time comes in as a prop, so running durations
 * agree all over the screen and in the export.
 */
import { useStore } from 'zustand'
import { roleLabel } from '#src/access/roles.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import { attendanceReports } from '#src/domain/workforce/attendance.ts'
import {
  type AttendanceRecord,
  attendanceMinutes,
  attendanceSourceLabel,
  deleteAttendance,
  isOpenAttendance,
  type useHrAttendance,
} from '#src/domain/workforce/attendance-log.ts'
import { hrFilterStore } from '#src/domain/workforce/hr-period.ts'
import { minutesText } from '#src/domain/workforce/minutes-text.ts'
import { PresenceCard, PresenceCards } from '#src/domain/workforce/presence-card.tsx'
import type { StaffMember, useStaff } from '#src/domain/workforce/staff.ts'
import { PresenceText } from '#src/domain/workforce/today-board.tsx'
import { usePresence } from '#src/domain/workforce/use-presence.ts'
import type { WeekRoster } from '#src/domain/workforce/week-roster.ts'
import { dayLabel, timeInZone } from '#src/domain/workforce/working-days.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Figures, FilterBar, StatCard } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { FigurePair, SectionTitle } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface DailyAttendanceProps {
  staff: ReturnType<typeof useStaff>
  /** The period's records, and those that the employee filter leaves. */
  log: ReturnType<typeof useHrAttendance>
  rows: readonly AttendanceRecord[] | undefined
  /** Of yesterday, today and tomorrow. */
  recent: readonly AttendanceRecord[] | undefined
  /** Of this week: it knows which day somebody is in. */
  roster: WeekRoster | undefined
  /**
   * Milliseconds since the epoch; a shift still under way is measured up to this instant.
   */
  now: number
  /**
   * An ISO day, compared as text with the date of a record.
   */
  today: string
  timeZone: string | null | undefined
  /**
   * Empty when all employees are shown.
   */
  employee: string
  onEmployee: (userId: string) => void
  /**
   * A null record asks for a new entry for that employee.
   */
  onEdit: (record: AttendanceRecord | null, userId: string) => void
}

/** Who is here now, and the record of a period. */
export function DailyAttendance(props: DailyAttendanceProps) {
  const { staff, log, rows, recent, roster, now, today, timeZone, employee, onEmployee, onEdit } = props
  const api = useApi()
  const { filter, setFilter } = useStore(hrFilterStore)

  // One instance for the table and all team cards: while one arrival or departure is under way,
  // busy reaches all of their buttons.
  const presence = usePresence()
  // Deletes after a confirmation that names the employee and the day. The refresh covers the
  // attendance reports, so the cards and figures follow as well as the table.
  const remove = useAction({
    call: ({ id }: AttendanceRecord) => deleteAttendance(api, id),
    confirm: ({ display_name, date }) => ({
      title: 'حذف سجل الدوام',
      body: `هل تريد حذف سجل دوام «${display_name ?? '؟'}» ليوم ${date}؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    failure: 'تعذّر حذف سجل الدوام',
    refresh: attendanceReports,
  })

  // Pairs each active employee with the record that tells where they are now; someone without a
  // record stays in the list, so that absence shows too. Inactive staff get no card, though the
  // employee filter below still offers them for older records.
  const team = (staff.data ?? [])
    .filter(({ isActive }) => isActive)
    .map((member) => {
      // The roster may put somebody in a working day other than the calendar's, as after midnight
      // in a night shift. Without a roster, or without that employee in it, the calendar day
      // serves.
      const day = roster?.employees.find(({ user_id }) => user_id === member.id)?.working_day
      return { member, record: presentRecord(recent, member.id, day ?? today) }
    })
  // Counts team members whose record meets the condition. Until the recent records are there it
  // gives an ellipsis instead of a number, since a 0 would read as a real result.
  const count = (is: (record: AttendanceRecord | undefined) => boolean) =>
    recent ? team.filter(({ record }) => is(record)).length : '…'
  // Takes in both those without a record and those whose record has no arrival time.
  const missing = count((record) => !record?.check_in)

  const columns: DataTableColumn<AttendanceRecord>[] = [
    { key: 'date', header: 'التاريخ', cell: ({ date }) => <Day date={date} /> },
    {
      key: 'name',
      header: 'الموظف',
      cell: ({ display_name }) => <Name className="font-semibold">{display_name ?? '؟'}</Name>,
    },
    {
      key: 'in',
      header: withEnglish('الحضور', 'Arrived'),
      // An absent time leaves an empty text, which || turns into a dash; ?? would let it through.
      cell: ({ check_in }) => <span className="num">{timeInZone(check_in, timeZone) || '—'}</span>,
    },
    { key: 'out', header: 'الانصراف', cell: (record) => <Departure record={record} timeZone={timeZone} /> },
    { key: 'worked', header: 'المدة', cell: (record) => durationText(record, now) },
    {
      key: 'source',
      header: 'طريقة التسجيل',
      hideOnMobile: true,
      cell: ({ source, note }) => (
        <span className="flex min-w-0 gap-1 text-secondary text-xs">
          <span className="shrink-0">{attendanceSourceLabel(source)}</span>
          {note && (
            <>
              • <Name>{note}</Name>
            </>
          )}
        </span>
      ),
    },
    { key: 'actions', align: 'end', cell: (record) => actions(record) },
  ]
  // Used by the table and the phone cards. The column above reaches it through an arrow function,
  // because naming the constant directly there would read it before this declaration has run. An
  // open record can be closed from here, and a forgotten departure gets a button that opens the
  // same dialog as the edit icon.
  const actions = (record: AttendanceRecord) => (
    <span className="inline-flex items-center justify-end gap-1">
      {isOpenAttendance(record) && (
        <Button
          size="sm"
          variant="ghost"
          disabled={presence.busy}
          onClick={() => presence.leave({ userId: record.user_id, name: record.display_name ?? 'الموظف' })}
        >
          انصراف
        </Button>
      )}
      {record.is_forgotten && (
        <Button size="sm" variant="ghost" onClick={() => onEdit(record, record.user_id)}>
          تصحيح
        </Button>
      )}
      <IconButton icon="edit" title="تعديل" onClick={() => onEdit(record, record.user_id)} />
      <IconButton icon="delete" title="حذف" tone="danger" onClick={() => void remove.run(record)} />
    </span>
  )

  // The figure of recorded days counts distinct dates, not records: three people on the same day
  // make one day. The period's time, unlike the export's total, includes shifts still under way,
  // so it grows as now moves on.
  return (
    <>
      <Figures>
        <StatCard icon="fingerprint" tone="success" label="حاضر الآن" value={count(isPresent)} />
        <StatCard
          icon="check_circle"
          label="انصرف اليوم"
          value={count((record) => Boolean(record?.check_in && record.check_out))}
        />
        <StatCard
          icon="schedule"
          tone={missing === 0 ? 'muted' : 'danger'}
          label="لم يسجّل اليوم"
          value={missing}
        />
        <StatCard
          icon="calendar"
          label="أيام مسجّلة"
          value={rows ? new Set(rows.map(({ date }) => date)).size : '…'}
        />
        <StatCard
          icon="clock"
          label="إجمالي وقت الفترة"
          value={
            rows ? (
              <FigurePair>
                {minutesText(rows.reduce((sum, record) => sum + attendanceMinutes(record, now), 0))}
              </FigurePair>
            ) : (
              '…'
            )
          }
        />
      </Figures>
      {team.length > 0 && (
        <section className="flex flex-col gap-2">
          <div>
            <SectionTitle action={<Badge>{`${team.length} موظف نشط`}</Badge>}>
              {`دوام الفريق اليوم (${dayLabel(today)})`}
            </SectionTitle>
            <p className="text-secondary text-xs max-md:hidden [@media(height<50rem)]:hidden">
              اضغط «حضور الآن» أو «انصراف الآن» لتثبيت الوقت الفعلي فوراً، أو عدّل الوقت يدوياً عند الحاجة.
            </p>
          </div>
          <PresenceCards>
            {team.map(({ member, record }) => (
              <TeamCard
                key={member.id}
                {...{ member, record, now, timeZone, presence }}
                onEdit={() => onEdit(record ?? null, member.id)}
              />
            ))}
          </PresenceCards>
        </section>
      )}
      <FilterBar>
        <h2 className="me-auto font-bold text-base text-primary-ink">سجل الحضور والانصراف التفصيلي</h2>
        <SelectField
          aria-label="الموظف"
          names
          placeholder="كل الموظفين"
          options={(staff.data ?? []).map(({ id, displayName }) => ({ value: id, label: displayName }))}
          value={employee}
          onChange={(event) => onEmployee(event.target.value)}
          className="w-44"
        />
        <DateRangePicker dense value={filter} onChange={setFilter} />
      </FilterBar>
      <ListBody
        query={log}
        rows={rows}
        rowKey={({ id }) => id}
        columns={columns}
        empty={{
          icon: 'calendar',
          title: 'لا توجد سجلات دوام ضمن الفترة المحددة',
          hint: 'اضغط «حضور الآن» من لوحة الفريق أعلاه أو من شريط الكاشير العلوي، أو يُسجَّل تلقائياً عند فتح الوردية.',
        }}
        card={(record) => (
          <RowCard
            title={<Name>{record.display_name ?? '؟'}</Name>}
            notes={
              <>
                <Day date={record.date} />
                <span>
                  <span className="num">{timeInZone(record.check_in, timeZone) || '—'}</span>
                  {' – '}
                  <Departure record={record} timeZone={timeZone} />
                </span>
                <span>{durationText(record, now)}</span>
              </>
            }
            actions={actions(record)}
          />
        )}
      />
    </>
  )
}

/**
 * Somebody without a record is not present, so the check accepts undefined and can be passed to
 * count as it is.
 */
const isPresent = (record: AttendanceRecord | undefined) => record !== undefined && isOpenAttendance(record)

/** Where somebody is now: in a shift that is under way, whatever day it began on, or after the last one of their day. */
const presentRecord = (recent: readonly AttendanceRecord[] | undefined, userId: string, day: string) => {
  // Stays undefined while the recent records load, and so does the result.
  const own = recent?.filter(({ user_id }) => user_id === userId)
  // The open record is looked for first and without regard to its date: a shift begun on 9 March
  // at 22:00 still counts at 01:00 on 10 March. Only if none is open does the day decide. When a
  // day has several records, the first in the list wins, so the order of recent matters.
  return own?.find(isOpenAttendance) ?? own?.find(({ date }) => date === day)
}

/**
 * A record without any time, or one that gives a negative span, shows a dash instead of zero
 * minutes.
 */
const durationText = (record: AttendanceRecord, now: number) => {
  const minutes = attendanceMinutes(record, now)
  return minutes > 0 ? minutesText(minutes) : '—'
}

/**
 * Kept on one line, so that a narrow column can't break the date.
 */
const Day = ({ date }: { date: string }) => <span className="whitespace-nowrap">{dayLabel(date)}</span>

interface DepartureProps {
  record: AttendanceRecord
  timeZone: string | null | undefined
}

/**
 * The order of the checks matters: an open record has no departure to show, and a forgotten one
 * gets a warning before the plain time is tried. The dash is left for records that are neither and
 * have no time.
 */
const Departure = ({ record, timeZone }: DepartureProps) =>
  isOpenAttendance(record) ? (
    <Badge tone="success">حاضر الآن</Badge>
  ) : record.is_forgotten ? (
    <Badge tone="warning">لم يُسجَّل الانصراف</Badge>
  ) : (
    <span className="num">{timeInZone(record.check_out, timeZone) || '—'}</span>
  )

/**
 * The record is undefined for somebody who has none in the recent days; the card then offers an
 * arrival and says that nothing was recorded.
 */
interface TeamCardProps {
  member: StaffMember
  record: AttendanceRecord | undefined
  now: number
  timeZone: string | null | undefined
  presence: ReturnType<typeof usePresence>
  onEdit: () => void
}

/**
 * Draws one employee's card from the record chosen by presentRecord. The state picks the badge and
 * the presence shown, while the line of times depends on check_in alone.
 */
function TeamCard({ member, record, now, timeZone, presence, onEdit }: TeamCardProps) {
  const person = { userId: member.id, name: member.displayName }
  // Being open is tested before check_out. A record that is not open and has no check_out counts
  // as away, yet its arrival time is still shown below.
  const state = isPresent(record) ? 'present' : record?.check_out ? 'left' : 'away'
  return (
    <PresenceCard
      name={member.displayName}
      aside={
        state === 'away' ? (
          <span className="text-secondary text-xs">{roleLabel(member.role)}</span>
        ) : state === 'present' ? (
          <Badge tone="success">حاضر الآن</Badge>
        ) : (
          <Badge tone="primary">انصرف</Badge>
        )
      }
      presence={state}
      actions={{
        busy: presence.busy,
        // Both actions take the same person: the id says whose record it is, and the name goes
        // along with it.
        onArrive: () => presence.arrive(person),
        onLeave: () => presence.leave(person),
        editTitle: 'ضبط يدوي للوقت',
        onEdit,
      }}
    >
      {record?.check_in ? (
        <PresenceText
          from={timeInZone(record.check_in, timeZone)}
          to={state === 'present' ? null : timeInZone(record.check_out, timeZone)}
          minutes={attendanceMinutes(record, now)}
        />
      ) : (
        <span className="text-secondary">لم يسجّل حضور اليوم بعد</span>
      )}
    </PresenceCard>
  )
}

/** What is saved or printed of the record. */
export function attendanceTable(
  rows: readonly AttendanceRecord[],
  period: string,
  now: number,
  timeZone: string | null | undefined,
): ExportTable {
  // Adds up finished shifts only, as the footer's label says, although a running shift shows its
  // minutes in its own row. One finished shift of 480 minutes and one running for 120 give 480 /
  // 60, printed as 8.0.
  const completed = rows.reduce(
    (sum, record) => sum + (record.check_out ? attendanceMinutes(record, now) : 0),
    0,
  )
  // The date goes out in its ISO form, unlike the label on screen. Rows and footer have seven
  // cells like the columns, with the footer's label under the departure and its sum under the
  // duration.
  return {
    title: 'الحضور والانصراف',
    fileBaseName: 'attendance',
    subtitle: period,
    columns: ['الموظف', 'التاريخ', 'الحضور', 'الانصراف', 'المدة', 'طريقة التسجيل', 'ملاحظة'],
    rows: rows.map((record) => [
      record.display_name ?? '؟',
      record.date,
      timeInZone(record.check_in, timeZone) || '—',
      isOpenAttendance(record) ? 'داخل الدوام' : timeInZone(record.check_out, timeZone) || 'لم يُسجَّل الانصراف',
      minutesText(attendanceMinutes(record, now)),
      attendanceSourceLabel(record.source),
      record.note ?? '',
    ]),
    footerTotals: ['', '', '', 'إجمالي الساعات المكتملة', `${(completed / 60).toFixed(1)} ساعة`, '', ''],
  }
}
