/*
 * Edits a tax template, or makes a new one, in a small form. The kind rules the rate: where
 * taxKindForcesZero holds, the rate counts as 0 whether it is shown, checked or sent, whatever was
 * typed before. The form keeps the rate as text, and rateOf turns it into a number for both the
 * check and the request, so the two agree.
 */
import { useCountry } from '#src/core/current-country.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  formatTaxRate,
  type TaxRate,
  type TaxTemplateInput,
  taxKindForcesZero,
  taxKinds,
  taxRateQueries,
  taxRatesApi,
} from '#src/domain/accounting/tax-rates.ts'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { CheckRow } from '#src/ui/tick-rows.tsx'
import { useAction } from '#src/ui/use-action.ts'

/** Without a template a new one is made. */
export const TaxTemplateDialog = openedAnew('template', taxRatesApi.get, TaxTemplateForm)

/**
 * Stays a function declaration: openedAnew takes it above while the module loads, when a const
 * defined here could not be read yet.
 */
function TaxTemplateForm({ template, onClose }: { template?: TaxRate; onClose: () => void }) {
  const api = useApi()
  const { isSaudi, defaultTaxRate } = useCountry()
  // A new template starts from the country's rate: a default of 0 proposes the kind 'zero',
  // anything else 'standard'. The fallbacks use ??, so an existing template with a rate of 0 keeps
  // its 0.
  const form = useForm(
    {
      name: template?.name ?? '',
      kind: template?.kind ?? (defaultTaxRate === 0 ? 'zero' : 'standard'),
      rate: formatTaxRate(template?.rate ?? defaultTaxRate),
      isActive: template?.is_active ?? true,
    },
    (typed) => ({ name: !typed.name.trim() && 'الاسم مطلوب', rate: rateFault(rateOf(typed)) }),
  )
  const { values } = form
  const isZero = taxKindForcesZero(values.kind)
  // The same template prop picks the call and the success text. The id handed in by useAction goes
  // to create alone; an update is tied to the template itself.
  const save = useAction({
    call: async (input: TaxTemplateInput, id) => {
      if (template) await taxRatesApi.update(api, template, input)
      else await taxRatesApi.create(api, input, id)
    },
    success: template ? 'تم حفظ القالب' : 'تم إنشاء القالب',
    failure: 'تعذّر حفظ القالب',
    refresh: taxRateQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={template ? 'تعديل قالب الضريبة' : 'قالب ضريبة جديد'}
      form={form}
      busy={save.busy}
      onSubmit={() => save.run({ ...values, rate: rateOf(values) ?? 0 })}
      onClose={onClose}
    >
      <TextField autoFocus label="اسم القالب" placeholder="مثال: قياسية 15%" {...form.field('name')} />
      <div className="flex flex-col gap-1.5">
        <SelectField
          label={isSaudi ? 'فئة زاتكا' : 'نوع القالب'}
          options={taxKinds.map(({ key, label, zatcaCode }) => ({
            value: key,
            label: isSaudi ? `${zatcaCode} — ${label}` : label,
          }))}
          {...form.field('kind')}
          onChange={({ target }) =>
            form.set({ kind: target.value, ...(taxKindForcesZero(target.value) && { rate: '0' }) })
          }
        />
        <p className="text-secondary text-xs">{taxKinds.find(({ key }) => key === values.kind)?.hint}</p>
      </div>
      <QuantityField
        label="النسبة %"
        unit="%"
        {...form.field('rate')}
        value={isZero ? '0' : values.rate}
        disabled={isZero}
        hint={isZero && 'هذه الفئة نسبتها صفر إلزاماً'}
      />
      <CheckRow label="فعّال" checked={values.isActive} onChange={(isActive) => form.set({ isActive })} />
    </FormDialog>
  )
}

const rateOf = ({ kind, rate }: { kind: string; rate: string }) =>
  taxKindForcesZero(kind) ? 0 : parseNumber(rate)

/**
 * Null means that the text is no number. Both ends are allowed: 0 and 100 pass, -1 and 100.5 do
 * not, and false stands for no fault.
 */
function rateFault(rate: number | null): string | false {
  if (rate === null) return 'أدخل رقماً صحيحاً'
  return (rate < 0 || rate > 100) && 'النسبة بين 0 و 100'
}
