/*
 * Lets the store set the default base, scope and rate of commission, and whether the checkout
 * warns of a service without a doctor. `read` turns the stored settings into the values of the
 * form, `check` refuses a bad percentage, and `write` turns the values back into text settings.
 */
import { CapabilitySettings } from '#src/domain/settings/capability-settings.tsx'
import { SelectField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import {
  commissionBases,
  commissionScopes,
  normalizeCommissionBase,
  normalizeCommissionScope,
  readDoctorSettings,
  readPercent,
} from '../settings.ts'

export default function DoctorsSettingsPanel() {
  return (
    <CapabilitySettings
      capability="doctors"
      icon="medical_services"
      title="الأطباء والعمولات"
      read={(settings) => {
        // Goes through the same reader as `useDoctorSettings`, so the form starts from the values
        // that the rest of the capability works with.
        const {
          defaultBase: base,
          defaultScope: scope,
          defaultPct,
          warnAtCheckout,
        } = readDoctorSettings(settings)
        // The percentage is text while it is edited: 2.5 becomes `2.5`, and a half-typed number
        // can stand in the field. `check` compares with null, so that a rate of 0 is not taken for
        // an error.
        return { base, scope, percent: String(defaultPct), warnAtCheckout }
      }}
      check={({ percent }) => ({ percent: readPercent(percent) === null && 'النسبة بين 0 و100' })}
      write={({ base, scope, percent, warnAtCheckout }) => ({
        doctors_default_base: base,
        doctors_default_scope: scope,
        doctors_default_pct: String(readPercent(percent) ?? 0),
        doctors_require_at_checkout: warnAtCheckout ? '1' : '0',
      })}
      saveLabel="حفظ"
      saved="تم حفظ إعدادات الأطباء"
    >
      {({ set, values, field, toggle }) => (
        <>
          <div className="grid gap-4 sm:grid-cols-2">
            <SelectField
              label="أساس العمولة الافتراضي"
              options={commissionBases}
              value={values.base}
              onChange={({ target }) => set({ base: normalizeCommissionBase(target.value) })}
            />
            <SelectField
              label="نطاق العمولة الافتراضي"
              options={commissionScopes}
              value={values.scope}
              onChange={({ target }) => set({ scope: normalizeCommissionScope(target.value) })}
            />
            <TextField ltr inputMode="decimal" label="النسبة الافتراضية %" {...field('percent')} />
          </div>
          <ToggleSwitch
            label="تنبيه في حوار الدفع حين توجد خدمة بلا طبيب"
            hint="تنبيه فقط — لا يمنع البيع"
            {...toggle('warnAtCheckout')}
          />
        </>
      )}
    </CapabilitySettings>
  )
}
