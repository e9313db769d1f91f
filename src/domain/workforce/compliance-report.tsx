/*
 * Compares planned and actual working times over a period, as figures, a tile for each employee
 * and a list of days. The period and the employee are arguments of the query, while the status
 * group filters the loaded records in the browser. Those filtered records feed the heading's
 * count, the list and the export; the figures and tiles come straight from the report. The edit
 * button of a row copies its record into `target`, which opens the time dialog, and closing it
 * sets `target` back to null.
 */
import { useState } from 'react'
import { roleLabel } from '#src/access/roles.ts'
import { type DateRange, dateRangeLabel, dateRangePreset } from '#src/core/date-presets.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { IconButton } from '#src/ui/button.tsx'
import { Figures, FilterBar, StatCard } from '#src/ui/card.tsx'
import { ScrollRow } from '#src/ui/chips.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { AttendanceTimeDialog, type TimeEditTarget } from './attendance-time-dialog.tsx'
import {
  type ComplianceGroup,
  complianceBadge,
  complianceGroups,
  complianceTone,
  isInGroup,
} from './compliance.ts'
import { minutesText } from './minutes-text.ts'
import {
  type ComplianceEmployee,
  type ComplianceRecord,
  type ComplianceReportResult,
  useComplianceReport,
} from './week-roster.ts'
import { timeInZone, weekdayName } from './working-days.ts'

/** How the days of a period went against the rosters: lateness, early leave, absence and work on days off. */
export function ComplianceReport() {
  // The initial range is worked out in a function, so React calls it for the first render and not
  // for each later one.
  const [range, setRange] = useState<DateRange>(() => dateRangePreset('month'))
  // The select field needs a text, so an empty one stands for all employees and becomes null for
  // the query.
  const [employee, setEmployee] = useState('')
  const [group, setGroup] = useState<ComplianceGroup>('all')
  // Holds the day being edited and at the same time decides whether the dialog is there: null
  // means closed.
  const [target, setTarget] = useState<TimeEditTarget | null>(null)
  const query = useComplianceReport(range, employee || null)
  const report = query.data
  // Undefined until a report is there, which differs from an empty list: the heading stays away
  // and the export is disabled. Choosing a group makes no new request and leaves the figures and
  // tiles as they are.
  const records = report?.records.filter(({ compliance_status }) => isInGroup(group, compliance_status))

  // Shared by the table's last column and the cards of the narrow layout. The target is a copy of
  // the record's fields, so a reload of the report behind an open dialog doesn't shift the values
  // that the dialog compares against.
  const edit = (record: ComplianceRecord) => (
    <IconButton
      icon="edit"
      title="ضبط الوقت"
      onClick={() =>
        setTarget({
          userId: record.user_id,
          name: record.display_name,
          date: record.date,
          actualIn: record.actual_in,
          actualOut: record.actual_out,
          note: record.note,
        })
      }
    />
  )
  // The zone comes with the report and is undefined before it. The table, the cards, the export
  // and the dialog all use this one, so they show the same clock times for a record.
  const timeZone = report?.timezone
  // Built inside the component because the cells need `timeZone` and the last column needs `edit`,
  // which sets state.
  const columns: DataTableColumn<ComplianceRecord>[] = [
    {
      key: 'date',
      header: 'التاريخ واليوم',
      cell: (record) => <DayOf record={record} />,
    },
    {
      key: 'name',
      header: 'الموظف',
      cell: ({ display_name }) => <Name className="font-semibold">{display_name}</Name>,
    },
    { key: 'plan', header: 'الموعد المقرر', cell: (record) => <PlanOf record={record} /> },
    {
      key: 'in',
      header: withEnglish('الحضور الفعلي', 'Arrived'),
      ltr: true,
      // No arrival leaves nothing to format, and the dash takes its place.
      cell: ({ actual_in }) => timeInZone(actual_in, timeZone) || '—',
    },
    { key: 'out', header: 'الانصراف الفعلي', cell: (record) => departureText(record, timeZone) },
    {
      key: 'worked',
      header: 'المدة الفعلية',
      // Zero minutes show as a dash here, whereas the export passes them through `minutesText`
      // like any other number.
      cell: ({ worked_minutes }) => (
        <span className="whitespace-nowrap">{worked_minutes > 0 ? minutesText(worked_minutes) : '—'}</span>
      ),
    },
    { key: 'status', header: 'حالة الالتزام', cell: (record) => <Verdict record={record} /> },
    { key: 'edit', align: 'end', width: 56, cell: edit },
  ]

  // A row's key joins the person and the date, since neither is unique alone: a person has many
  // days and a day many people. It relies on the report holding one record for each person and
  // day. The cards reuse `DayOf`, `PlanOf`, `departureText` and `Verdict`, so a change to one of
  // them shows in both layouts. A card leaves out the times when there is no arrival.
  return (
    <>
      <div className="max-lg:hidden [@media(height<50rem)]:hidden">
        <SectionTitle>سجل وتقرير الالتزام بمواعيد العمل والورديات</SectionTitle>
        <p className="text-secondary text-xs">
          يقارن آلياً بين مواعيد الجدول الأسبوعي وأوقات الحضور والانصراف الفعلية لرصد التأخير والانصراف المبكر
          والغياب.
        </p>
      </div>
      <FilterBar>
        <SelectField
          aria-label="الموظف"
          names
          placeholder="كل الموظفين"
          options={(report?.by_employee ?? []).map(({ user_id, display_name }) => ({
            value: user_id,
            label: display_name,
          }))}
          value={employee}
          onChange={(event) => setEmployee(event.target.value)}
          className="w-44"
        />
        <FilterChips label="حالة الالتزام" options={complianceGroups} value={group} onChange={setGroup} />
        <DateRangePicker dense value={range} onChange={setRange} />
        <ExportButton
          disabled={!records || records.length === 0}
          payload={() => records && recordsTable(records, dateRangeLabel(range), timeZone)}
        />
      </FilterBar>
      {report && <ReportFigures summary={report.summary} />}
      {report && report.by_employee.length > 0 && (
        <section aria-label="ملخص التزام كل موظف خلال الفترة">
          <ScrollRow>
            {report.by_employee.map((person) => (
              <EmployeeTile key={person.user_id} person={person} />
            ))}
          </ScrollRow>
        </section>
      )}
      {records && (
        <h2 className="font-bold text-base text-primary-ink [@media(height<50rem)]:hidden">
          {`سجل مراجعة الالتزام اليومي (${records.length})`}
        </h2>
      )}
      <ListBody
        query={query}
        rows={records}
        rowKey={({ user_id, date }) => `${user_id} ${date}`}
        columns={columns}
        dense
        empty={{
          icon: 'fact_check',
          title: 'لا توجد سجلات مطابقة في هذه الفترة',
          hint: 'تأكّد من ضبط جدول الدوام الأسبوعي للفريق لتظهر مقارنات الالتزام والتأخير والغياب تلقائياً.',
        }}
        card={(record) => (
          <RowCard
            title={<Name>{record.display_name}</Name>}
            notes={
              <>
                <DayOf record={record} />
                <PlanOf record={record} />
                {record.actual_in && (
                  <span>
                    <span className="num">{timeInZone(record.actual_in, timeZone)}</span>
                    {' – '}
                    {departureText(record, timeZone)}
                  </span>
                )}
              </>
            }
            end={<Verdict record={record} isShort />}
            actions={edit(record)}
          />
        )}
      />
      {target && <AttendanceTimeDialog target={target} timeZone={timeZone} onClose={() => setTarget(null)} />}
    </>
  )
}

function ReportFigures({ summary }: { summary: ComplianceReportResult['summary'] }) {
  // From 85 upwards the rate is shown as a success, below it as a warning: 85 is still a success,
  // 84 isn't. The other tiles judge by their counts, where a zero is muted and anything above it
  // stands out.
  const rate = summary.overall_compliance_rate
  return (
    <Figures>
      <StatCard
        icon="verified"
        label="نسبة الالتزام العام"
        value={`${rate}%`}
        tone={rate >= 85 ? 'success' : 'warning'}
      />
      <StatCard
        icon="check_circle"
        label="ملتزم بالموعد"
        value={`${summary.on_time_count} / ${summary.total_scheduled_shifts}`}
        tone="success"
      />
      <StatCard
        icon="schedule"
        label="مرات التأخير"
        value={summary.late_count}
        sub={`${summary.late_minutes_total} دقيقة تأخير`}
        tone={summary.late_count > 0 ? 'warning' : 'muted'}
      />
      <StatCard
        icon="warning"
        label="حالات الغياب"
        value={summary.absent_count}
        tone={summary.absent_count > 0 ? 'danger' : 'muted'}
      />
      <StatCard
        icon="logout"
        label="انصراف مبكر"
        value={summary.early_leave_count}
        sub={`${summary.early_leave_minutes_total} دقيقة`}
        tone={summary.early_leave_count > 0 ? 'warning' : 'muted'}
      />
      <StatCard icon="bolt" label="أيام عمل إضافية" value={summary.overtime_days_count} tone="muted" />
    </Figures>
  )
}

function EmployeeTile({ person }: { person: ComplianceEmployee }) {
  // `look` is a class only if the count is above zero and `false` otherwise, so days without
  // lateness or absence stay in the normal colour. Two late days with 35 minutes together read as
  // 2, with 35 in brackets. Values may be texts, numbers or elements, as they are only rendered.
  const figures = [
    { label: 'مجدول', value: `${person.scheduled_days} يوم` },
    {
      label: 'تأخير',
      value: `${person.late_days} (${person.late_minutes} د)`,
      look: person.late_days > 0 && 'text-warning-ink',
    },
    { label: 'غياب', value: person.absent_days, look: person.absent_days > 0 && 'text-danger' },
    {
      label: 'الساعات',
      value: <span className="num">{`${person.worked_hours}/${person.scheduled_hours}h`}</span>,
    },
  ]
  // The badge takes its tone from `complianceTone`, not from the limit in `ReportFigures`, so
  // changing the limit there doesn't affect the tiles.
  return (
    <div className="card flex w-72 shrink-0 flex-col gap-1.5 p-2.5">
      <div className="flex min-w-0 items-center gap-1.5">
        <Name className="font-bold text-sm">{person.display_name}</Name>
        <span className="me-auto shrink-0 text-2xs text-secondary">{roleLabel(person.role)}</span>
        <Badge tone={complianceTone(person.compliance_rate)}>{`انضباط ${person.compliance_rate}%`}</Badge>
      </div>
      <dl className="grid grid-cols-4 gap-1 text-2xs">
        {figures.map(({ label, value, look }) => (
          <div key={label} className="min-w-0">
            <dt className="text-secondary">{label}</dt>
            <dd className={classNames('whitespace-nowrap font-bold', look)}>{value}</dd>
          </div>
        ))}
      </dl>
    </div>
  )
}

/**
 * The weekday comes from the record instead of being worked out from the date, which keeps the
 * browser's time zone out of it.
 */
const DayOf = ({ record }: { record: ComplianceRecord }) => (
  <span className="whitespace-nowrap">
    <span>{weekdayName(record.day_of_week)}</span> <span className="num">{record.date}</span>
  </span>
)

/**
 * Both flags are needed: a day without a roster and a rostered day off are equally unplanned.
 * `PlanOf` and the export share this test, and only when it holds do they show the start, the end
 * and the shift's label.
 */
const isPlanned = ({ is_configured, is_working }: ComplianceRecord) => is_configured && is_working

const PlanOf = ({ record }: { record: ComplianceRecord }) =>
  isPlanned(record) ? (
    <span className="flex min-w-0 gap-1.5">
      <span className="num">{`${record.start_time}–${record.end_time}`}</span>
      <Name written className="text-secondary md:max-xl:hidden">
        {record.shift_label}
      </Name>
    </span>
  ) : (
    <span className="text-secondary">خارج الجدول / يوم إجازة</span>
  )

function departureText(
  { actual_in, actual_out, is_present }: ComplianceRecord,
  timeZone: string | undefined,
) {
  // Comes first, because somebody who is still at work has no departure yet and would otherwise be
  // reported as one whose departure wasn't recorded.
  if (is_present) return 'حاضر الآن'
  // Three cases remain: a departure gives its clock time, an arrival without one gives the words
  // for a missing departure, and a day with neither gives a dash.
  return timeInZone(actual_out, timeZone) || (actual_in ? 'لم يُسجَّل الانصراف' : '—')
}

/**
 * The minutes go along with the status so that the badge can be chosen from all three. Cards have
 * little room and take the short wording; the table takes the full one, which the export writes as
 * well.
 */
function Verdict({ record, isShort = false }: { record: ComplianceRecord; isShort?: boolean }) {
  const { compliance_status, late_minutes, early_leave_minutes } = record
  const { label, short, tone } = complianceBadge(compliance_status, late_minutes, early_leave_minutes)
  return <Badge tone={tone}>{isShort ? short : label}</Badge>
}

/**
 * Gets the records already narrowed to the chosen group, so the file holds the same days as the
 * list on screen.
 */
function recordsTable(
  records: readonly ComplianceRecord[],
  period: string,
  timeZone: string | undefined,
): ExportTable {
  // Cells are matched to headings by position alone, ten of each. A column that is added, moved or
  // removed must change in both lists at the same place, or the values after it end up under the
  // wrong headings.
  return {
    title: 'تقرير وسجل الالتزام بمواعيد الدوام والورديات',
    fileBaseName: 'shift_compliance_report',
    subtitle: `الفترة: ${period}`,
    columns: [
      'التاريخ',
      'اليوم',
      'الموظف',
      'الوردية المقررة',
      'الحضور الفعلي',
      'الانصراف الفعلي',
      'مدة العمل',
      'حالة الالتزام',
      'التأخير (دقيقة)',
      'الانصراف المبكر (دقيقة)',
    ],
    rows: records.map((record) => [
      record.date,
      weekdayName(record.day_of_week),
      record.display_name,
      isPlanned(record)
        ? `${record.start_time}–${record.end_time} (${record.shift_label})`
        : 'خارج الجدول / إضافي',
      timeInZone(record.actual_in, timeZone) || '—',
      departureText(record, timeZone),
      minutesText(record.worked_minutes),
      complianceBadge(record.compliance_status, record.late_minutes, record.early_leave_minutes).label,
      String(record.late_minutes),
      String(record.early_leave_minutes),
    ]),
  }
}
