/*
 * Lets a manager correct the arrival, departure and note of one person's working day. The dialog
 * turns the recorded moments into clock times of the given zone and fills the form with them. On
 * submit, `typedTimes` compares the form with those first values, and only the differences go to
 * `recordAttendanceHm` together with the person and the day. `missingTimes` is the form's check.
 */
import { useApi } from '#src/core/runtime.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { TimeField } from '#src/ui/time-field.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { attendanceReports } from './attendance.ts'
import { type AttendanceHmInput, recordAttendanceHm } from './attendance-log.ts'
import { dayLabel, timeInZone } from './working-days.ts'

export interface TimeEditTarget {
  userId: string
  name: string
  /** The working day. */
  date: string
  /**
   * The recorded moments, not clock times: the dialog converts them with `timeInZone`.
   */
  actualIn?: string | null | undefined
  actualOut?: string | null | undefined
  note?: string | null | undefined
}

export interface AttendanceTimeDialogProps {
  target: TimeEditTarget
  timeZone: string | undefined
  onClose: () => void
}

/** When somebody really came and left on a day. */
export function AttendanceTimeDialog({ target, timeZone, onClose }: AttendanceTimeDialogProps) {
  const api = useApi()
  const { userId, name, date } = target
  // Serves twice: as the form's first values and as the baseline for `typedTimes`. Both must have
  // the same format, or an untouched field would count as changed.
  const known = {
    inHm: timeInZone(target.actualIn, timeZone),
    outHm: timeInZone(target.actualOut, timeZone),
    note: target.note ?? '',
  }
  const form = useForm(known, missingTimes)
  const save = useAction({
    call: (input: AttendanceHmInput, key) => recordAttendanceHm(api, input, key),
    success: `تم حفظ وقت دوام «${name}» بنجاح`,
    failure: 'تعذّر حفظ وقت الدوام',
    refresh: attendanceReports,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={<RecordTitle what="ضبط الحضور والانصراف:" name={name} />}
      submitLabel="حفظ الوقت"
      form={form}
      busy={save.busy}
      onSubmit={() => save.run({ userId, date, ...typedTimes(form.values, known) })}
      onClose={onClose}
    >
      <p className="text-secondary text-sm">{dayLabel(date)}</p>
      <div className="grid grid-cols-2 gap-4">
        <TimeField
          autoFocus
          label="وقت الحضور الفعلي"
          value={form.values.inHm}
          onChange={(inHm) => form.set({ inHm })}
        />
        <TimeField
          label="وقت الانصراف الفعلي"
          value={form.values.outHm}
          onChange={(outHm) => form.set({ outHm })}
        />
      </div>
      <TextField
        label="ملاحظة"
        placeholder="مثال: إذن تأخير / تبديل وردية..."
        maxLength={500}
        {...form.field('note')}
      />
    </FormDialog>
  )
}

interface TypedTimes {
  inHm: string
  outHm: string
  note: string
}

/**
 * One time is enough, but a note alone isn't. It looks at what the fields hold, not at what has
 * changed, so the note of a day with a recorded arrival can be corrected by itself.
 */
export const missingTimes = ({ inHm, outHm }: Pick<TypedTimes, 'inHm' | 'outHm'>) =>
  inHm || outHm ? null : 'أدخل وقت الحضور أو وقت الانصراف على الأقل'

/** Only what somebody has changed: the rest may have moved on since the dialog opened, and has its seconds. */
export function typedTimes(
  typed: TypedTimes,
  known: TypedTimes,
): Pick<AttendanceHmInput, 'inHm' | 'outHm' | 'note'> {
  // Undefined leaves a value alone, null empties it, and a text replaces it. With 09:00 and 17:00
  // known, typing 17:30 as the departure gives `inHm` undefined and `outHm` 17:30; clearing the
  // departure gives null. A note of nothing but spaces is emptied too.
  const changed = (key: keyof TypedTimes) =>
    typed[key] === known[key] ? undefined : typed[key].trim() || null
  return { inHm: changed('inHm'), outHm: changed('outHm'), note: changed('note') }
}
