/*
 * Edits the plan of one employee's day in a dialog and writes it either as an override of that
 * date or into the weekly roster. The form starts from the day as it stands, submit turns its text
 * into a planned shift, and save picks the write by the chosen scope. Clearing an override is an
 * action of its own that ignores what was typed. Both actions name the attendance reports for
 * refreshing and the closing of the dialog as their end. Actual arrival and leaving times are not
 * edited here but handed to another dialog through onOpenTimeEdit.
 */
import { formatDate } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { attendanceReports } from './attendance.ts'
import type { TimeEditTarget } from './attendance-time-dialog.tsx'
import {
  clearDateOverride,
  graceMinutes,
  type PlannedShift,
  upsertDateOverride,
  upsertWeeklySchedule,
  weeklyEntry,
  wholeWeek,
} from './roster-writes.ts'
import { hoursFault, ShiftFields } from './shift-fields.tsx'
import type { RosterDay, RosterEmployee } from './week-roster.ts'
import { dayLabel, weekdayName, weekdayOf } from './working-days.ts'

/**
 * Types the options of the select only. The save action takes the scope as a plain string and
 * treats whatever is neither 'date_only' nor 'all_workdays' as a single weekday, so a new scope
 * needs its own branch there and in the success message.
 */
type Scope = 'weekly_day' | 'date_only' | 'all_workdays'

export interface RosterDayEditorProps {
  employee: RosterEmployee
  day: RosterDay
  /**
   * Compared with the day's date as text, so both must be ISO dates, whose alphabetical order is
   * their order in time.
   */
  today: string
  onClose: () => void
  onOpenTimeEdit: (target: TimeEditTarget) => void
}

/**
 * Goes to wholeWeek, while the label of the 'all_workdays' option promises Friday off in words:
 * number and label have to change together.
 */
const friday = 5

/** Plans one day of somebody's: on every such weekday, on this date alone, or as the whole week. */
export function RosterDayEditor({ employee, day, today, onClose, onOpenTimeEdit }: RosterDayEditorProps) {
  const api = useApi()
  const { user_id: userId, name } = employee
  const { date } = day
  const weekday = weekdayName(day.day_of_week)
  // A weekly roster holds for shifts that haven't begun: any other day is changed by its date.
  const isSettled = date < today || day.has_begun

  // An unconfigured day opens as a working one with a stock label, and missing hours become 09:00
  // to 17:00. The label 'غير محدد' counts as no label on a configured day too, so it isn't saved
  // back as a shift's name. An overridden or settled day starts on 'date_only', since a weekly
  // change would not show on it. Hours are checked only for a working day, because the fields for
  // them are hidden on a day off.
  const form = useForm(
    {
      scope: day.is_override || isSettled ? 'date_only' : 'weekly_day',
      isWorking: !day.is_configured || day.is_working,
      label: day.is_configured && day.shift_label !== 'غير محدد' ? day.shift_label : 'وردية رئيسية',
      start: day.start_time || '09:00',
      end: day.end_time || '17:00',
      grace: String(day.grace_minutes),
      note: day.schedule_note ?? '',
    },
    (typed) => (typed.isWorking ? hoursFault(typed) : null),
  )
  const { values } = form

  // Resolves to the first day on which the new plan holds, which the success message names. For a
  // single date that is the date itself; for the weekly roster it is what upsertWeeklySchedule
  // returns, which need not be the day that was opened.
  const save = useAction({
    call: async ({ scope, shift }: { scope: string; shift: PlannedShift }) => {
      if (scope === 'date_only') {
        await upsertDateOverride(api, userId, date, shift)
        return date
      }
      // Both weekly scopes share one write and differ only in the entries: the whole week built
      // from this shift, or the one weekday of the opened day.
      return upsertWeeklySchedule(
        api,
        scope === 'all_workdays'
          ? wholeWeek(userId, friday, shift)
          : [weeklyEntry(userId, day.day_of_week, shift)],
      )
    },
    // The scope is taken from the arguments of the run, so the message tells what was written.
    success: (firstDay, { scope }) =>
      scope === 'date_only'
        ? `تم حفظ تكليف تاريخ ${formatDate(date)} للموظف ${name}`
        : scope === 'all_workdays'
          ? `تم تعميم الجدول الأسبوعي للموظف ${name} — يسري من ${weekdayOf(firstDay)} ${formatDate(firstDay)}`
          : `تم حفظ دوام يوم ${weekday} للموظف ${name} — يسري من ${weekdayOf(firstDay)} ${formatDate(firstDay)}`,
    failure: values.scope === 'date_only' ? 'تعذّر حفظ التكليف' : 'تعذّر حفظ الجدول',
    refresh: attendanceReports,
    onDone: onClose,
  })
  // Concerns this date alone and sends nothing from the form.
  const clear = useAction({
    call: () => clearDateOverride(api, userId, date),
    success: 'تم إلغاء الاستثناء والعودة للجدول الأسبوعي الثابت',
    failure: 'تعذّر إلغاء الاستثناء',
    refresh: attendanceReports,
    onDone: onClose,
  })
  // Either action blocks both buttons, so that a save and a clearing of the same date can't be
  // started side by side.
  const busy = save.busy || clear.busy

  // Blank text is replaced before it is sent: a label of spaces becomes 'وردية رئيسية' on a
  // working day and 'إجازة' on a day off, and an empty note becomes null.
  const submit = () =>
    save.run({
      scope: values.scope,
      shift: {
        isWorking: values.isWorking,
        label: values.label.trim() || (values.isWorking ? 'وردية رئيسية' : 'إجازة'),
        // A day off keeps its hours for when it is one no longer.
        start: values.start || day.start_time,
        end: values.end || day.end_time,
        graceMinutes: graceMinutes(values.grace, 0),
        note: values.note.trim() || null,
      },
    })

  const scopes: { value: Scope; label: string }[] = [
    { value: 'weekly_day', label: `كل يوم ${weekday} أسبوعياً (جدول ثابت متكرر)` },
    { value: 'date_only', label: `لهذا التاريخ فقط (${formatDate(date)} — استثناء / مناوبة خاصة)` },
    {
      value: 'all_workdays',
      label: 'تعميم على كامل الأسبوع لهذا الموظف (السبت–الخميس عمل والجمعة إجازة)',
    },
  ]
  // The button for actual attendance appears for today and earlier dates only, and passes on the
  // recorded times, not the planned hours typed here. A weekly scope stays selectable on a settled
  // day; the muted notice then says that this day itself won't change.
  return (
    <FormDialog
      title={<RecordTitle what="تنظيم دوام:" name={name} />}
      submitLabel="حفظ الدوام"
      form={form}
      busy={busy}
      onSubmit={submit}
      onClose={onClose}
      actions={
        date <= today && (
          <Button
            variant="ghost"
            icon="edit"
            className="me-auto"
            disabled={busy}
            onClick={() =>
              onOpenTimeEdit({
                userId,
                name,
                date,
                actualIn: day.actual_in,
                actualOut: day.actual_out,
                note: day.attendance_note,
              })
            }
          >
            تسجيل/تعديل الحضور الفعلي
          </Button>
        )
      }
    >
      <p className="text-secondary text-sm">{dayLabel(date)}</p>
      {day.is_override && (
        <NoticeBox tone="warning">
          <div className="flex flex-wrap items-center justify-between gap-2">
            <span>هذا اليوم يحمل استثناءً خاصاً فوق الجدول الأسبوعي.</span>
            <Button size="sm" loading={clear.busy} disabled={busy} onClick={() => void clear.run()}>
              إلغاء الاستثناء
            </Button>
          </div>
        </NoticeBox>
      )}
      <SelectField label="نطاق التطبيق" options={scopes} {...form.field('scope')} />
      {isSettled && values.scope !== 'date_only' && (
        <NoticeBox tone="muted">
          الجدول الأسبوعي يسري على الورديات التي لم تبدأ بعد، ولا يغيّر هذا اليوم.
        </NoticeBox>
      )}
      <div className="grid gap-2 sm:grid-cols-2">
        <DayKind chosen={values.isWorking} onChoose={() => form.set({ isWorking: true })}>
          مكلّف بالعمل في هذا اليوم ✓
        </DayKind>
        <DayKind
          isOff
          chosen={!values.isWorking}
          onChoose={() => form.set({ isWorking: false, label: 'إجازة' })}
        >
          إجازة / راحة أسبوعية
        </DayKind>
      </div>
      {values.isWorking && (
        <ShiftFields
          title="قوالب ورديات سريعة بضغطة واحدة:"
          labels={{
            start: 'وقت بداية الدوام',
            end: 'وقت نهاية الدوام',
            grace: 'مهلة السماح للتأخير (بالدقائق)',
          }}
          form={form}
          withLabel
        />
      )}
      <TextField
        label="ملاحظة (اختياري)"
        placeholder="مثال: مناوبة الصندوق الرئيسي..."
        maxLength={500}
        {...form.field('note')}
      />
    </FormDialog>
  )
}

interface DayKindProps {
  chosen: boolean
  /**
   * Affects the colour of the chosen state only: red for a day off, green for work.
   */
  isOff?: boolean
  onChoose: () => void
  children: string
}

/**
 * type="button" matters inside a form, where a plain button would submit it on click. aria-pressed
 * tells assistive technology which of the two is chosen, which is otherwise shown by colour alone.
 */
const DayKind = ({ chosen, isOff = false, onChoose, children }: DayKindProps) => (
  <button
    type="button"
    aria-pressed={chosen}
    onClick={onChoose}
    className={classNames(
      'min-h-11 rounded-lg border px-3 font-bold text-sm transition-colors',
      !chosen && 'border-border text-secondary hover:border-accent-ink',
      chosen && (isOff ? 'border-danger bg-danger-light text-danger' : 'border-success bg-success-light'),
    )}
  >
    {children}
  </button>
)
