/*
 * Edits the promise days, the receipt terms and the visible statuses of repairs as one form of
 * strings. CapabilitySettings is given read to fill the form from the stored settings, check to
 * refuse bad values and write to turn the form back into settings. The chosen statuses travel as
 * one comma-separated string all the way.
 */
import { parseNumber } from '#src/core/numbers.ts'
import { CapabilitySettings } from '#src/domain/settings/capability-settings.tsx'
import { TextAreaField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { defaultRepairTerms } from '../settings.ts'
import { parseVisibleStatuses, type RepairStatus, repairStatuses } from '../statuses.ts'

export default function RepairsSettingsPanel() {
  // Days fall back to 3 when missing or blank, the terms only when missing, so terms that were
  // cleared stay cleared. With all statuses chosen, write stores no names, which
  // parseVisibleStatuses reads as all, in the order of the status table.
  return (
    <CapabilitySettings
      capability="repairs"
      icon="build"
      title="تذاكر الصيانة"
      tone="info"
      read={(settings) => ({
        days: settings.repairs_promise_days || '3',
        terms: settings.repairs_terms_text ?? defaultRepairTerms,
        // In the order in which the list offers them.
        statuses: parseVisibleStatuses(settings.repairs_visible_statuses).join(','),
      })}
      check={({ days, statuses }) => {
        const number = parseNumber(days)
        // 0 passes, while -1, 2.5 and text that gives no number are refused.
        if (number === null || number < 0 || !Number.isInteger(number)) {
          return { days: 'أدخل عدد أيام صحيحاً' }
        }
        // Without this check, switching off the last status would store no names and so bring all
        // of them back.
        return statuses ? null : 'اختر حالة واحدة على الأقل'
      }}
      write={({ days, terms, statuses }) => ({
        repairs_promise_days: String(parseNumber(days) ?? 3),
        repairs_terms_text: terms.trim(),
        repairs_visible_statuses: statuses.split(',').length === repairStatuses.rows.length ? '' : statuses,
      })}
      saveLabel="حفظ إعدادات الصيانة"
      saved="تم حفظ إعدادات الصيانة"
    >
      {(form) => {
        // Splitting a blank string gives one blank name, which the filter drops.
        const chosen = form.values.statuses.split(',').filter(Boolean)
        // Takes the status out before adding it, so none is named twice and the count in write
        // holds. One switched back on goes last: "received,ready" with received turned off and on
        // becomes "ready,received".
        const choose = (status: RepairStatus, isOn: boolean) =>
          form.set({
            statuses: [...chosen.filter((other) => other !== status), ...(isOn ? [status] : [])].join(','),
          })
        return (
          <>
            <TextField
              ltr
              inputMode="numeric"
              className="max-w-60"
              label="مدة الوعد الافتراضية (أيام)"
              {...form.field('days')}
            />
            <TextAreaField rows={3} label="نصّ الشروط على إيصال الاستلام" {...form.field('terms')} />
            <fieldset>
              <legend className="field-label mb-1">الحالات المعروضة كفلاتر في شاشة التذاكر</legend>
              <div className="grid gap-x-8 sm:grid-cols-2">
                {repairStatuses.rows.map(({ key, label, icon }) => (
                  <ToggleSwitch
                    key={key}
                    label={label}
                    {...(icon && { icon })}
                    checked={chosen.includes(key)}
                    onChange={(isOn) => choose(key, isOn)}
                  />
                ))}
              </div>
            </fieldset>
          </>
        )
      }}
    </CapabilitySettings>
  )
}
