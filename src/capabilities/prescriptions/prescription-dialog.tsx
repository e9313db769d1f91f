/*
 * Holds the form in which a prescription is written or changed. Stored nulls become empty strings
 * on the way in; submit turns blanks back into null, drops the keys of the lines, reads the
 * quantities as numbers and lets validatePrescription judge the result before anything is sent.
 * Patient, doctor and notes live in useForm but the medicines in useLines, so whether there are
 * unsaved changes has to be put together from both. Whether existing was given decides between
 * create and update, and also the title and the button.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useFeatures } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { parseNumber, parseQuantity, quantityText } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { readMedicalAttrs } from '#src/domain/catalogue/medical.ts'
import { ProductPickerField } from '#src/domain/catalogue/product-picker-field.tsx'
import { DoctorField } from '#src/domain/clinic/doctor-field.tsx'
import { PatientPicker } from '#src/domain/clinic/patient-picker.tsx'
import { patientCalled } from '#src/domain/clinic/patients.ts'
import { TextAreaField, TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { type LineColumn, LineTable } from '#src/ui/line-table.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, Notice } from '#src/ui/notice.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { useLines } from '#src/ui/use-lines.ts'
import {
  allergiesOf,
  type Prescription,
  type PrescriptionInput,
  type PrescriptionItem,
  prescriptionsService,
  validatePrescription,
} from './prescriptions.ts'
import { prescriptionQueries } from './use-prescriptions.ts'

/**
 * A medicine as the form edits it. The quantity is text here, so that an empty or half-typed field
 * can stand until submit reads it.
 */
type Medicine = Pick<PrescriptionItem, 'product_id' | 'product_name' | 'unit_price' | 'controlled'> & {
  qty: string
  dosage: string
  frequency: string
  duration: string
}

/**
 * The spread carries the product, unit_price and controlled through the form, so a draft that is
 * changed keeps the price it was prescribed at.
 */
const medicineOf = (item: PrescriptionItem): Medicine => ({
  ...item,
  qty: quantityText(item.qty),
  dosage: item.dosage ?? '',
  frequency: item.frequency ?? '',
  duration: item.duration ?? '',
})

/**
 * Blank text is stored as null: two spaces become null, and a dose with spaces around it loses
 * them.
 */
const orNull = (text: string) => text.trim() || null

export interface PrescriptionDialogProps {
  /**
   * Left out or undefined for a new prescription. Otherwise it fills the form and is handed to
   * update as the state that was opened.
   */
  existing?: Prescription | undefined
  onClose: () => void
}

/** Issues a prescription, or changes one that is still a draft. */
export const PrescriptionDialog = openedAnew('existing', prescriptionsService.byId, PrescriptionForm)

function PrescriptionForm({ existing, onClose }: PrescriptionDialogProps) {
  const api = useApi()
  // Without this feature the patient is a plain typed name and patientId stays null once that name
  // is edited.
  const { patients: keepsPatients = false } = useFeatures()
  // The check accepts either a patientId or a name that isn't blank, the same rule as in
  // validatePrescription. Its message belongs to patientName, which is why the picker shows that
  // error too.
  const form = useForm(
    {
      patientId: existing?.patient_id ?? null,
      patientName: existing?.patient_name ?? '',
      /** Chosen here, and not with the prescription. */
      isPicked: false,
      doctorId: existing?.doctor_id ?? null,
      doctorName: existing?.doctor_name ?? '',
      diagnosis: existing?.diagnosis ?? '',
      notes: existing?.notes ?? '',
    },
    ({ patientId, patientName }) => ({
      patientName: !patientId && !patientName.trim() && 'الرجاء اختيار المريض',
    }),
  )
  const { values } = form
  // Kept in state so that the lines are compared with the same starting list on every render, even
  // if existing is passed anew.
  const [before] = useState(() => (existing?.items ?? []).map(medicineOf))
  // A product that is already listed gets one more instead of a second line: '2' becomes '3'. A
  // quantity that can't be read counts as 0 and so becomes '1'.
  const { lines, add, change, remove } = useLines<Medicine>(
    before,
    (present, added) =>
      present.product_id === added.product_id && {
        qty: quantityText((parseQuantity(present.qty) ?? 0) + 1),
      },
  )
  // Compares the lines, without their keys, with the starting list as JSON text. A changed dose,
  // an added medicine and a removed one all count as a change, and undoing it by hand makes the
  // form unchanged again.
  const hasNewItems = JSON.stringify(lines.map(({ key: _, ...line }) => line)) !== JSON.stringify(before)
  // Asks only after a patient was picked in this form; opening an existing draft doesn't set
  // isPicked. The key holds the patient's id, so another patient never shows the allergies of the
  // one before, and it starts with 'patients', so invalidating that prefix reaches it as well.
  const { data: allergies } = useQuery({
    queryKey: ['patients', { allergiesOf: values.patientId }],
    // The empty string is there for the type alone: enabled keeps the query from running while
    // patientId is null.
    queryFn: () => allergiesOf(api, values.patientId ?? ''),
    enabled: values.isPicked && values.patientId !== null,
  })
  const save = useAction({
    async call(input: PrescriptionInput, id) {
      // Only creating uses the id. Updating returns null, which leaves the success text below
      // without a message.
      if (!existing) return prescriptionsService.create(api, input, id)
      await prescriptionsService.update(api, existing, input)
      return null
    },
    success: (created) => created && `صدرت الوصفة ${created.rx_number ?? ''}`,
    failure: 'تعذّر حفظ الوصفة',
    refresh: prescriptionQueries,
    onDone: onClose,
  })

  function submit(): void {
    // The key of each line belongs to the list on the screen and is taken off here, so that it
    // doesn't end up in the stored items.
    const input: PrescriptionInput = {
      patient_id: values.patientId,
      patient_name: orNull(values.patientName),
      doctor_id: values.doctorId,
      doctor_name: orNull(values.doctorName),
      diagnosis: orNull(values.diagnosis),
      notes: orNull(values.notes),
      items: lines.map(({ key: _, ...line }) => ({
        ...line,
        product_name: line.product_name.trim(),
        qty: parseNumber(line.qty) ?? 0,
        dosage: orNull(line.dosage),
        frequency: orNull(line.frequency),
        duration: orNull(line.duration),
      })),
    }
    // A quantity that can't be read has become 0 above, and this check refuses whatever isn't
    // greater than zero. An empty field thus ends in a warning, with the form still open and
    // nothing sent.
    const fault = validatePrescription(input)
    if (fault) toast.warning(fault)
    else void save.run(input)
  }

  return (
    <FormDialog
      size="xl"
      title={
        existing ? `تعديل الوصفة ${existing.rx_number ?? ''}` : withEnglish('وصفة جديدة', 'New prescription')
      }
      form={{ ...form, changed: form.changed || hasNewItems }}
      busy={save.busy}
      submitLabel={existing ? 'حفظ' : 'إصدار الوصفة'}
      onClose={onClose}
      onSubmit={submit}
    >
      <div className="grid gap-4 sm:grid-cols-3">
        {keepsPatients ? (
          <PatientPicker
            autoFocus={!existing}
            listAll
            label="المريض *"
            placeholder="ابحث بالاسم أو الهاتف أو الكود"
            error={form.errors.patientName || undefined}
            value={values.patientName ? patientCalled(values.patientId ?? '', values.patientName) : null}
            onPick={({ id, name }) => form.set({ patientId: id, patientName: name, isPicked: true })}
            onClear={() => form.set({ patientId: null, patientName: '', isPicked: false })}
          />
        ) : (
          <TextField
            autoFocus={!existing}
            label="المريض *"
            {...form.field('patientName')}
            onChange={({ target }) => form.set({ patientId: null, patientName: target.value })}
          />
        )}
        <DoctorField
          doctorId={values.doctorId}
          doctorName={values.doctorName}
          onChange={(doctor) => form.set(doctor)}
        />
        <TextField label="التشخيص" {...form.field('diagnosis')} />
      </div>
      {allergies && (
        <Notice kind="danger">
          <span>حساسية:</span> <Name className="font-bold">{allergies}</Name>
        </Notice>
      )}
      <SectionTitle>الأدوية *</SectionTitle>
      <ProductPickerField
        label="أضف دواءً — اكتب الاسم أو الاسم العلمي أو امسح الباركود"
        placeholder="الاسم أو الباركود"
        onPick={({ id, name, sell_price, attrs }) => {
          // The product's usual dose is only a suggestion for a new line. If the product is
          // already listed, the rule given to useLines raises its quantity and leaves the dose
          // that was typed there.
          const { default_dosage, controlled } = readMedicalAttrs(attrs)
          add({
            product_id: id,
            product_name: name,
            qty: '1',
            dosage: default_dosage ?? '',
            frequency: '',
            duration: '',
            unit_price: sell_price,
            controlled,
          })
        }}
      />
      <LineTable
        label="الأدوية"
        lines={lines}
        columns={columns}
        onChange={change}
        onRemove={remove}
        removeLabel="حذف الدواء"
        empty="لا أدوية بعد"
      />
      <TextAreaField rows={2} label="ملاحظات" {...form.field('notes')} />
    </FormDialog>
  )
}

/**
 * Columns with a field are edited in place, while the name is only shown, since the product is
 * settled by picking it. Defined below the component, which is fine because it is read on
 * rendering, after the module has loaded.
 */
const columns: readonly LineColumn<Medicine>[] = [
  {
    key: 'name',
    head: 'الدواء',
    width: 180,
    grow: 2,
    show: ({ product_name, controlled }) => (
      <span className="flex min-w-0 items-center gap-2">
        <Name className="font-semibold">{product_name}</Name>
        {controlled && <Badge tone="danger">مراقَب</Badge>}
      </span>
    ),
  },
  { key: 'qty', head: 'الكمية', width: 80, grow: 0, field: 'qty', kind: 'quantity' },
  { key: 'dosage', head: 'الجرعة', width: 120, field: 'dosage', placeholder: () => 'مثال: حبة' },
  {
    key: 'frequency',
    head: 'التكرار',
    width: 150,
    field: 'frequency',
    placeholder: () => 'مثال: 3 مرات يومياً',
  },
  { key: 'duration', head: 'المدة', width: 120, field: 'duration', placeholder: () => 'مثال: 5 أيام' },
]
