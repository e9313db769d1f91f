/*
 * Edits the medical attributes of a product as a section of the product form. It holds no state:
 * what is shown comes from the form's `values`, and a change goes back through `onChange` as a
 * patch of one key.
 */
import { readMedicalAttrs } from '#src/domain/catalogue/medical.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { SelectField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'

// Kept with the product in the words that are chosen here.
const dosageForms = [
  'أقراص',
  'كبسولات',
  'شراب',
  'حقن',
  'مرهم',
  'كريم',
  'قطرة',
  'بخاخ',
  'تحاميل',
  'أكياس',
  'أخرى',
]

/** What the product is as a medicine. */
export default function MedicalProductFields({ ctx: { values, onChange } }: SlotProps<'product.formExtra'>) {
  const { rx_required, controlled, dosage_form } = readMedicalAttrs(values)
  // Builds the props shared by the two text fields. A value that is not a string shows as empty
  // text, which keeps the input controlled.
  const text = (key: 'strength' | 'default_dosage') => ({
    value: typeof values[key] === 'string' ? values[key] : '',
    // An emptied field is handed on as null; other text goes as typed, with its spaces.
    onChange: ({ target }: { target: { value: string } }) => onChange({ [key]: target.value || null }),
  })
  // A stored form outside the list, such as 'جل', is added as one more option, so the select can
  // still show it. Once another form is chosen it drops out of the options.
  const isOther = dosage_form !== null && !dosageForms.includes(dosage_form)
  return (
    <section className="flex flex-col gap-3">
      <SectionTitle>بيانات الدواء</SectionTitle>
      <div className="flex flex-col gap-1">
        <ToggleSwitch
          icon="medication"
          label="يحتاج وصفة طبية"
          hint="ينبّه الكاشير حين يُباع بلا وصفة مرتبطة"
          checked={rx_required}
          onChange={(on) => onChange({ rx_required: on })}
        />
        <ToggleSwitch
          icon="warning_amber"
          label="دواء مراقَب"
          hint="يُسجَّل كل صرف له في سجل الأدوية المراقبة"
          checked={controlled}
          onChange={(on) => onChange({ controlled: on })}
        />
      </div>
      <div className="grid grid-cols-[repeat(auto-fit,minmax(11rem,1fr))] gap-4">
        <SelectField
          label="الشكل الدوائي"
          placeholder="اختر"
          options={[...dosageForms, ...(isOther ? [dosage_form] : [])].map((form) => ({
            value: form,
            label: form,
          }))}
          value={dosage_form ?? ''}
          onChange={({ target }) => onChange({ dosage_form: target.value || null })}
        />
        <TextField ltr label="التركيز" placeholder="مثال: 500mg" {...text('strength')} />
        <TextField label="الجرعة الافتراضية" placeholder="مثال: حبة كل 8 ساعات" {...text('default_dosage')} />
      </div>
    </section>
  )
}
