/*
 * Edits the default deposit percentage and the number of alert days for preorders. The stored
 * settings are read into text fields, checked as numbers and written back as strings under their
 * setting keys.
 */
import { parseNumber } from '#src/core/numbers.ts'
import { CapabilitySettings } from '#src/domain/settings/capability-settings.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { preorderSettings } from '../preorders.ts'

/**
 * Text that gives no number becomes -1, which the check turns down along with real negatives.
 */
const figure = (text: string) => parseNumber(text) ?? -1

/**
 * The write step doesn't check again, so it relies on the check having passed; otherwise -1 could
 * be stored. The percentage may have decimals, while days are rounded: 2.5 is stored as 3.
 */
export default function PreorderSettingsPanel() {
  return (
    <CapabilitySettings
      capability="preorders"
      icon="cake"
      title="الطلبات المسبقة"
      tone="violet"
      read={(settings) => {
        // Numbers become text here because the form's fields hold what is typed.
        const { depositPct, alertDays } = preorderSettings(settings)
        return { percent: String(depositPct), days: String(alertDays) }
      }}
      check={({ percent, days }) =>
        figure(percent) < 0 || figure(percent) > 100 || figure(days) < 0
          ? 'نسبة العربون بين 0 و100، وأيام التنبيه ≥ 0'
          : null
      }
      write={({ percent, days }) => ({
        preorder_deposit_pct: String(figure(percent)),
        preorder_alert_days: String(Math.round(figure(days))),
      })}
      saveLabel="حفظ إعدادات الطلبات المسبقة"
      saved="تم حفظ إعدادات الطلبات المسبقة"
    >
      {(form) => (
        <div className="grid items-start gap-4 sm:grid-cols-2">
          <QuantityField
            label="نسبة العربون الافتراضية %"
            hint="تُقترح عند إنشاء الطلب ويمكن تعديلها"
            {...form.field('percent')}
          />
          <QuantityField
            label="أيام التنبيه قبل الموعد"
            hint="للتمييز في القائمة والمطبخ"
            inputMode="numeric"
            {...form.field('days')}
          />
        </div>
      )}
    </CapabilitySettings>
  )
}
