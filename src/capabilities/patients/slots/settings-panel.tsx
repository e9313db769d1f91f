/*
 * Builds the settings form for patients and appointments out of three conversions: `read` turns
 * the stored settings into the texts and the switch of the form, `check` gives a message for each
 * text that can't be used, and `write` turns the form back into stored strings. `check` and
 * `write` share their parsers, so the fallbacks 'P' and 30 in `write` stand in only for values
 * that `check` reports.
 */
import { CapabilitySettings } from '#src/domain/settings/capability-settings.tsx'
import { TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { cleanCodePrefix, readPatientSettings } from '../settings.ts'

/**
 * `parseInt` reads leading digits only, so '45 min' gives 45 and '12.9' gives 12. Empty text gives
 * NaN, which fails both comparisons and so ends as null, like 4 or 481.
 */
const minutesIn = (text: string): number | null => {
  const minutes = Number.parseInt(text, 10)
  return minutes >= 5 && minutes <= 480 ? minutes : null
}

export default function PatientsSettingsPanel() {
  return (
    <CapabilitySettings
      capability="patients"
      icon="medical_information"
      title="المرضى والمواعيد"
      tone="info"
      read={(settings) => {
        const { codePrefix, defaultMinutes, requireDoctor } = readPatientSettings(settings)
        return { prefix: codePrefix, minutes: String(defaultMinutes), requireDoctor }
      }}
      check={({ prefix, minutes }) => ({
        prefix: cleanCodePrefix(prefix) === null && 'البادئة من 1 إلى 4 أحرف',
        minutes: minutesIn(minutes) === null && 'مدة الموعد بين 5 و480 دقيقة',
      })}
      write={({ prefix, minutes, requireDoctor }) => ({
        patient_code_prefix: cleanCodePrefix(prefix) ?? 'P',
        appointment_default_minutes: String(minutesIn(minutes) ?? 30),
        appointment_require_doctor: requireDoctor ? '1' : '0',
      })}
      saveLabel="حفظ"
      saved="تم حفظ إعدادات المرضى والمواعيد"
    >
      {({ values, field, toggle }) => (
        <>
          <div className="grid gap-4 sm:grid-cols-2">
            <TextField
              ltr
              maxLength={4}
              label="بادئة كود المريض"
              hint={`مثال: ${values.prefix.trim() || 'P'}-000001`}
              {...field('prefix')}
            />
            <TextField ltr inputMode="numeric" label="مدة الموعد الافتراضية (دقيقة)" {...field('minutes')} />
          </div>
          <ToggleSwitch
            label="اشتراط تحديد الطبيب عند إنشاء الموعد"
            hint="لا يُحفظ موعد بلا طبيب"
            {...toggle('requireDoctor')}
          />
        </>
      )}
    </CapabilitySettings>
  )
}
