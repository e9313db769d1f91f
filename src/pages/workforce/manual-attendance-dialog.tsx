/*
 * Adds a period of attendance by hand or corrects a recorded one, with the same form for both.
 * Stored times are turned into clock times of the given zone before they fill the form. On saving,
 * the typed values are combined with those known at the start by `typedTimes`, and the result is
 * written under the record's id, or under null for a new one. A successful save refreshes the
 * attendance reports and closes the dialog.
 */
import { useApi } from '#src/core/runtime.tsx'
import { presentTime } from '#src/core/server-clock.ts'
import { attendanceReports } from '#src/domain/workforce/attendance.ts'
import {
  type AttendanceHmInput,
  type AttendanceRecord,
  upsertAttendanceHm,
} from '#src/domain/workforce/attendance-log.ts'
import { missingTimes, typedTimes } from '#src/domain/workforce/attendance-time-dialog.tsx'
import type { StaffMember } from '#src/domain/workforce/staff.ts'
import { timeInZone } from '#src/domain/workforce/working-days.ts'
import { Button } from '#src/ui/button.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { TimeField } from '#src/ui/time-field.tsx'
import { useAction } from '#src/ui/use-action.ts'

/**
 * With a `record`, employee and date are locked and only times and note can change. A `userId`
 * merely preselects somebody; the choice stays open.
 */
export interface ManualAttendanceDialogProps {
  /** The record that is corrected; without one a period is added. */
  record: AttendanceRecord | null
  /** Chosen already. */
  userId?: string | undefined
  /**
   * Offers the choices and, if neither record nor `userId` names anybody, the first of them is
   * selected. An empty list leaves the employee blank, which disables saving.
   */
  staff: readonly StaffMember[]
  /**
   * Both the date a new period starts with and the latest one that can be picked.
   */
  today: string
  timeZone: string | null | undefined
  onClose: () => void
}

/** When somebody came and left, written down by who manages. */
export function ManualAttendanceDialog(props: ManualAttendanceDialogProps) {
  const { record, userId, staff, today, timeZone, onClose } = props
  const api = useApi()
  // The values before any typing. They fill the form and are handed to `typedTimes` again on
  // saving, so both must come from the same zone.
  const known = {
    inHm: timeInZone(record?.check_in, timeZone),
    outHm: timeInZone(record?.check_out, timeZone),
    note: record?.note ?? '',
  }
  // The date is checked first, and without one it is the only error reported. The times are judged
  // by `missingTimes` once there is a date.
  const form = useForm(
    { ...known, employee: record?.user_id ?? userId ?? staff[0]?.id ?? '', date: record?.date ?? today },
    (typed) => (typed.date ? missingTimes(typed) : { date: 'أدخل التاريخ' }),
  )
  const { values } = form
  const save = useAction({
    // The record's id decides between correcting and adding: null means a new record. `key` comes
    // from the action and is passed on unchanged to the call.
    call: (input: AttendanceHmInput, key) => upsertAttendanceHm(api, record?.id ?? null, input, key),
    success: 'تم حفظ سجل الدوام بنجاح',
    failure: 'تعذّر حفظ سجل الدوام',
    refresh: attendanceReports,
    onDone: onClose,
  })
  // A function, so the time is read at the click and not when the dialog was drawn. It uses the
  // same zone as the stored times; otherwise "now" would not fit beside them. For the leaving time
  // an empty string stands for somebody who is still there, which is what the clearing button
  // sets.
  const now = () => timeInZone(presentTime(), timeZone)
  return (
    <FormDialog
      size="sm"
      title={record ? 'تعديل سجل الدوام' : 'تسجيل دوام يدوي'}
      form={form}
      busy={save.busy}
      disabled={!values.employee}
      onSubmit={() => save.run({ userId: values.employee, date: values.date, ...typedTimes(values, known) })}
      onClose={onClose}
    >
      <SelectField
        label="الموظف"
        names
        disabled={record !== null}
        options={staff.map(({ id, displayName }) => ({ value: id, label: displayName }))}
        {...form.field('employee')}
      />
      <DateField
        label="التاريخ"
        disabled={record !== null}
        max={today}
        value={values.date}
        error={form.errors.date}
        onChange={(date) => form.set({ date })}
      />
      <div className="grid grid-cols-2 items-start gap-4">
        <div className="flex flex-col items-start gap-1">
          <TimeField
            label="وقت الحضور"
            className="w-full"
            value={values.inHm}
            onChange={(inHm) => form.set({ inHm })}
          />
          <Button size="sm" variant="ghost" onClick={() => form.set({ inHm: now() })}>
            ضبط على الآن
          </Button>
        </div>
        <div className="flex flex-col items-start gap-1">
          <TimeField
            label="وقت الانصراف"
            className="w-full"
            value={values.outHm}
            onChange={(outHm) => form.set({ outHm })}
          />
          {values.outHm ? (
            <Button size="sm" variant="ghost" onClick={() => form.set({ outHm: '' })}>
              مسح (لا يزال حاضراً)
            </Button>
          ) : (
            <Button size="sm" variant="ghost" onClick={() => form.set({ outHm: now() })}>
              ضبط على الآن
            </Button>
          )}
        </div>
      </div>
      <p className="text-secondary text-xs">
        يدعم النظام تلقائياً الورديات المسائية الممتدة لبعد منتصف الليل (مثل 20:00 مساءً حتى 02:00 فجراً).
      </p>
      <TextField
        label="ملاحظة (اختياري)"
        placeholder="مثال: دوام إضافي / استئذان…"
        maxLength={500}
        {...form.field('note')}
      />
    </FormDialog>
  )
}
