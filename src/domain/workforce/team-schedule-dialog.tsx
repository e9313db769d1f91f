/*
 * Shows a form that writes one weekly plan for all the given employees or for one of them. The
 * values pick the targets anew on each render; on submitting, `wholeWeek` spreads the shift over
 * seven days for each target, and one `upsertWeeklySchedule` sends them all. Until then the hours
 * are texts.
 */
import { formatDate } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { attendanceReports } from './attendance.ts'
import { graceMinutes, shiftPresets, upsertWeeklySchedule, wholeWeek } from './roster-writes.ts'
import { hoursFault, hoursOf, ShiftFields, type ShiftHours } from './shift-fields.tsx'
import type { RosterEmployee } from './week-roster.ts'
import { weekdayNames, weekdayOf } from './working-days.ts'

export interface TeamSchedule extends ShiftHours {
  /** Empty for everybody. */
  employee: string
  /**
   * A weekday's number as text, or `none`, which is saved as null.
   */
  dayOff: string
}

/**
 * The first template is the usual one, so reordering `shiftPresets` changes this default.
 */
const [fullDay] = shiftPresets
export const usualTeamSchedule: TeamSchedule = {
  employee: '',
  dayOff: '5',
  ...hoursOf(fullDay as NonNullable<typeof fullDay>),
}

const daysOff = [
  ...[5, 6, 0].map((day) => ({ value: String(day), label: weekdayNames[day] as string })),
  { value: 'none', label: 'بدون يوم إجازة ثابت' },
]

export interface TeamScheduleDialogProps {
  employees: readonly RosterEmployee[]
  /** What was chosen last. */
  start: TeamSchedule
  /**
   * Gets the values on cancelling as well as after saving, so the caller can hand them back as
   * `start`.
   */
  onClose: (chosen: TeamSchedule) => void
}

/** Gives everybody, or one person, the same week in one go. */
export function TeamScheduleDialog({ employees, start, onClose }: TeamScheduleDialogProps) {
  const api = useApi()
  const form = useForm(start, hoursFault)
  const { values } = form
  // An empty `employee` takes in everybody. An id that isn't among `employees` leaves no targets,
  // and submitting is then disabled.
  const targets = employees.filter(({ user_id }) => !values.employee || user_id === values.employee)
  const save = useAction({
    // `employee` is dropped because `targets` already holds that choice. Three targets make 21
    // entries in a single call. A blank label gets a fixed name, and an empty grace counts as 15.
    call: ({ employee: _, dayOff, ...hours }: TeamSchedule) =>
      upsertWeeklySchedule(
        api,
        targets.flatMap(({ user_id }) =>
          wholeWeek(user_id, dayOff === 'none' ? null : Number(dayOff), {
            isWorking: true,
            label: hours.label.trim() || 'دوام رئيسي',
            start: hours.start,
            end: hours.end,
            graceMinutes: graceMinutes(hours.grace, 15),
          }),
        ),
      ),
    // The day comes from the answer to the write, not from the clock here.
    success: (firstDay) =>
      `تم تطبيق جدول الدوام الأسبوعي بنجاح (${targets.length} موظف) — يسري من ${weekdayOf(firstDay)} ${formatDate(firstDay)}`,
    failure: 'تعذّر حفظ الجدول',
    refresh: attendanceReports,
    onDone: () => onClose(values),
  })
  return (
    <FormDialog
      title="تعبئة جدول الدوام الأسبوعي للفريق"
      submitLabel="اعتماد الجدول الأسبوعي"
      form={form}
      busy={save.busy}
      disabled={targets.length === 0}
      onSubmit={() => save.run(values)}
      onClose={() => onClose(values)}
    >
      <SelectField
        label="الموظفون المستهدفون"
        names
        placeholder={`كل الموظفين النشطين (${employees.length})`}
        options={employees.map(({ user_id, name }) => ({ value: user_id, label: name }))}
        {...form.field('employee')}
      />
      <ShiftFields
        title="اختر قالب الوردية:"
        labels={{ start: 'وقت البداية', end: 'وقت النهاية', grace: 'مهلة السماح للتأخير (دقيقة)' }}
        form={form}
      />
      <SelectField label="يوم الإجازة الأسبوعية" options={daysOff} {...form.field('dayOff')} />
    </FormDialog>
  )
}
