/*
 * Form for adding an appointment or changing an existing one. The fields live in one `useForm`
 * state, filled from `existing` or from defaults, and `submit` turns them into an
 * `AppointmentInput`: trimmed texts, `null` for what was left blank, the moment as an ISO time.
 * The save action hands that to `appointmentsService`, refreshes the appointment queries and
 * closes the dialog.
 */
import { useState } from 'react'
import { todayIso } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import { productsApi } from '#src/domain/catalogue/products.ts'
import { DoctorField } from '#src/domain/clinic/doctor-field.tsx'
import { PatientPicker } from '#src/domain/clinic/patient-picker.tsx'
import { patientCalled } from '#src/domain/clinic/patients.ts'
import { Combobox } from '#src/ui/combobox.tsx'
import { DateTimeField } from '#src/ui/date-time-field.tsx'
import { TextAreaField, TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { dateTimeText } from '#src/ui/read-time.ts'
import { useAction } from '#src/ui/use-action.ts'
import { type Appointment, type AppointmentInput, appointmentsService } from './appointments.ts'
import { appointmentQueries, usePatientSettings } from './use-patients.ts'

export interface AppointmentDialogProps {
  /**
   * Left out for a new appointment. It decides whether saving creates or updates, and locks the
   * patient.
   */
  existing?: Appointment | undefined
  onClose: () => void
}

const usualTime = '09:00'

export const AppointmentDialog = openedAnew('existing', appointmentsService.get, AppointmentForm)

function AppointmentForm({ existing, onClose }: AppointmentDialogProps) {
  const api = useApi()
  const { requireDoctor } = usePatientSettings()
  // Worked out on the first render and then kept, because `submit` compares the field with it to
  // see whether the time was changed. A new appointment starts with today's date followed by
  // `T09:00`.
  const [momentAtFirst] = useState(() =>
    existing ? dateTimeText(existing.scheduled_at) : `${todayIso()}T${usualTime}`,
  )
  // A rule gives its message, or something falsy when the field is fine. The doctor is checked by
  // name, so a name without an id is enough, and only when the clinic's settings ask for one.
  const form = useForm(
    {
      patientId: existing?.patient_id ?? '',
      patientName: existing?.patient_name ?? '',
      moment: momentAtFirst,
      doctorId: existing?.doctor_id ?? null,
      doctorName: existing?.doctor ?? '',
      service: existing?.service ?? '',
      productId: existing?.service_product_id ?? null,
      productName: existing?.products?.name ?? '',
      notes: existing?.notes ?? '',
    },
    ({ patientId, moment, doctorName }) => ({
      patientId: !patientId && 'الرجاء اختيار المريض',
      moment: !moment && 'اختر تاريخ الموعد',
      doctorName: requireDoctor && !doctorName.trim() && 'الطبيب مطلوب (إعداد العيادة)',
    }),
  )
  const save = useAction({
    // The update needs `existing` too, since it writes just what differs from it. `id` matters
    // only for a new appointment, whose row it names.
    call: (input: AppointmentInput, id) =>
      existing
        ? appointmentsService.update(api, existing, input)
        : appointmentsService.create(api, input, id),
    failure: 'تعذّر حفظ الموعد',
    refresh: appointmentQueries,
    onDone: onClose,
  })
  const { values, set, errors } = form
  // The combobox takes one object while the form keeps id and name apart. Without an id no product
  // is shown, whatever the name says.
  const product = values.productId ? { id: values.productId, name: values.productName } : null

  // A blank service takes the name of the chosen product, and is `null` when there is neither. An
  // untouched time goes back exactly as it was stored, so that a round trip through the field's
  // text can't pass for a change. Any other is read as local time and sent as UTC: 09:00 at UTC+3
  // becomes 06:00Z.
  const submit = () =>
    save.run({
      patient_id: values.patientId,
      patient_name: values.patientName,
      doctor: values.doctorName.trim() || null,
      doctor_id: values.doctorId,
      service: values.service.trim() || values.productName || null,
      service_product_id: values.productId,
      scheduled_at:
        existing && values.moment === momentAtFirst
          ? existing.scheduled_at
          : new Date(values.moment).toISOString(),
      notes: values.notes.trim() || null,
    })

  // Below, an id and its name are set or cleared together, so that they can't belong to different
  // records. Picking a product fills in the service only while that is blank; what was typed
  // stays.
  return (
    <FormDialog
      size="lg"
      title={existing ? 'تعديل الموعد' : 'إضافة موعد'}
      form={form}
      busy={save.busy}
      onClose={onClose}
      onSubmit={submit}
    >
      <PatientPicker
        listAll
        autoFocus={!existing}
        // Somebody else's visit is another appointment.
        disabled={Boolean(existing)}
        label="المريض *"
        placeholder="ابحث بالاسم أو الهاتف أو الكود"
        {...(errors.patientId && { error: errors.patientId })}
        value={values.patientId ? patientCalled(values.patientId, values.patientName) : null}
        onPick={({ id, name }) => set({ patientId: id, patientName: name })}
        onClear={() => set({ patientId: '', patientName: '' })}
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <DateTimeField
          label="تاريخ الموعد"
          usualTime={usualTime}
          error={errors.moment || undefined}
          value={values.moment}
          onChange={(moment) => set({ moment })}
        />
        <DoctorField
          label={requireDoctor ? 'الطبيب *' : 'الطبيب'}
          error={errors.doctorName || undefined}
          doctorId={values.doctorId}
          doctorName={values.doctorName}
          onChange={set}
        />
      </div>
      <TextField label="الخدمة" {...form.field('service')} />
      <Combobox
        listAll
        label="الصنف المفوتَر (اختياري — يُضاف إلى السلة عند «فوترة» بدل مطابقة الاسم)"
        placeholder="بلا صنف — تُطابَق الخدمة بالاسم"
        search={(text) => productsApi.search(api, text, 30)}
        itemKey={({ id }) => id}
        itemText={({ name }) => name}
        value={product}
        onPick={({ id, name }) =>
          set({ productId: id, productName: name, ...(!values.service.trim() && { service: name }) })
        }
        onClear={() => set({ productId: null, productName: '' })}
      />
      <TextAreaField rows={2} label="ملاحظات" {...form.field('notes')} />
    </FormDialog>
  )
}
