/*
 * Shows the dialog in which a lead is added or changed and turns what was typed into the fields
 * that are stored. The given lead, if there is one, fills the form as text, and its presence
 * decides between an update and a creation. Texts are checked by the form's validator, then
 * trimmed and converted in submit, which hands them to the save action. A successful save
 * refreshes the lead queries and closes the dialog. The follow-up is edited as a day but stored as
 * an instant, so both directions of that conversion matter here.
 */
import { useState } from 'react'
import { localMidnight, todayIso } from '#src/core/dates.ts'
import { newId } from '#src/core/new-id.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextAreaField, TextField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { isLeadConverted, type Lead, type LeadFields, leadSources, leadStatuses, leadsApi } from './leads.ts'
import { failureText, leadQueries } from './use-leads.ts'

/**
 * Without a lead the dialog creates one. With a lead it edits that one, which also serves as the
 * state that changes are compared with on saving.
 */
export interface LeadFormDialogProps {
  existing?: Lead | undefined
  onClose: () => void
}

const emailPattern = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

export const LeadFormDialog = openedAnew('existing', leadsApi.get, LeadForm)

function LeadForm({ existing, onClose }: LeadFormDialogProps) {
  const api = useApi()
  // Passing the function itself makes one id on the first render and keeps it while the form is
  // mounted. A second press after a failed save therefore sends the same id, which lets the repeat
  // be recognised as the same lead.
  const [newLeadId] = useState(newId)
  // Empty when no follow-up is set. Submit compares the field with this starting value to learn
  // whether the day was changed.
  const followUpDay = existing?.next_follow_up ? todayIso(new Date(existing.next_follow_up)) : ''
  // Each check yields false when the field is fine and a message when it is not. An expected value
  // of 0 opens as an empty field. On the way back, unreadable text gives null, which becomes -1
  // and is refused, while an empty field skips the check.
  const form = useForm(
    {
      name: existing?.name ?? '',
      company: existing?.company ?? '',
      phone: existing?.phone ?? '',
      email: existing?.email ?? '',
      status: existing?.status ?? 'new',
      value: existing?.expected_value ? String(existing.expected_value) : '',
      source: existing?.source ?? '',
      assignedTo: existing?.assigned_to ?? '',
      followUpDay,
      notes: existing?.notes ?? '',
    },
    ({ name, phone, email, value }) => ({
      name: !name.trim() && 'أدخل الاسم',
      phone: phone.trim() !== '' && phone.trim().length < 6 && 'رقم هاتف غير صحيح',
      email: email.trim() !== '' && !emailPattern.test(email.trim()) && 'بريد إلكتروني غير صحيح',
      value: value.trim() !== '' && !((parseNumber(value) ?? -1) >= 0) && 'قيمة غير صحيحة',
    }),
  )
  // An edit passes the lead as it was opened, so that only the differences are written. A creation
  // adds the id made above, which the form's own fields do not contain.
  const save = useAction({
    call: (fields: LeadFields) =>
      existing ? leadsApi.save(api, existing, fields) : leadsApi.create(api, { id: newLeadId, ...fields }),
    success: existing ? 'تم التحديث' : 'تم إضافة العميل المحتمل',
    refresh: leadQueries,
    onDone: onClose,
    onError: failureText('تعذّر الحفظ'),
  })
  const { values } = form

  // Optional texts left blank are stored as null rather than as empty strings, and an empty value
  // as 0. An unchanged day keeps the exact stored time: a follow-up at 14:30 on the 5th stays at
  // 14:30 when only the name is edited, while choosing the 6th stores nine o'clock on the 6th.
  function submit(): void {
    void save.run({
      name: values.name.trim(),
      phone: values.phone.trim() || null,
      email: values.email.trim() || null,
      company: values.company.trim() || null,
      source: values.source.trim() || null,
      status: values.status,
      expected_value: parseNumber(values.value) ?? 0,
      notes: values.notes.trim() || null,
      assigned_to: values.assignedTo.trim() || null,
      next_follow_up:
        values.followUpDay === followUpDay
          ? (existing?.next_follow_up ?? null)
          : morningOf(values.followUpDay),
    })
  }

  // The proposed sources fill the same field as typing does, so any other word may be entered too.
  // Their buttons need type="button", since a plain button inside a form would submit it.
  return (
    <FormDialog
      title={existing ? 'تعديل عميل محتمل' : 'إضافة عميل محتمل'}
      form={form}
      busy={save.busy}
      onClose={onClose}
      onSubmit={submit}
    >
      {existing && isLeadConverted(existing) && (
        <NoticeBox tone="success">هذا العميل المحتمل محوَّل إلى عميل فعلي.</NoticeBox>
      )}
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField autoFocus label="الاسم" {...form.field('name')} />
        <TextField label="الشركة (اختياري)" {...form.field('company')} />
        <TextField ltr type="tel" label="الهاتف" {...form.field('phone')} />
        <TextField ltr type="email" label="البريد الإلكتروني (اختياري)" {...form.field('email')} />
        <SelectField label="الحالة" options={leadStatuses.options} {...form.field('status')} />
        <AmountField label="القيمة المتوقعة (اختياري)" {...form.field('value')} />
      </div>
      <div className="flex flex-col gap-2">
        <TextField list="lead-sources" label="المصدر (اختياري)" {...form.field('source')} />
        <datalist id="lead-sources">
          {leadSources.map((source) => (
            <option key={source} value={source} />
          ))}
        </datalist>
        <div className="flex flex-wrap gap-1.5">
          {leadSources.map((source) => (
            <button
              key={source}
              type="button"
              onClick={() => form.set({ source })}
              className="touch-target rounded-full border border-border px-2.5 py-1 text-2xs text-secondary hover:border-accent-ink hover:text-primary"
            >
              {source}
            </button>
          ))}
        </div>
      </div>
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField label="المسؤول عن المتابعة (اختياري)" {...form.field('assignedTo')} />
        <DateField
          label="المتابعة القادمة"
          hint={values.followUpDay ? undefined : 'بلا موعد'}
          value={values.followUpDay}
          onChange={(day) => form.set({ followUpDay: day })}
        />
      </div>
      <TextAreaField rows={2} label="ملاحظات" {...form.field('notes')} />
    </FormDialog>
  )
}

/** Nine o'clock on this device, when the shop's day begins. */
function morningOf(day: string): string | null {
  // A cleared day removes the follow-up.
  if (!day) return null
  // Hours are set on the device's clock and only then written in UTC: on a device three hours
  // ahead, 2027-01-05 becomes 2027-01-05T06:00:00.000Z.
  const morning = localMidnight(day)
  morning.setHours(9)
  return morning.toISOString()
}
