/*
 * Sets how many days ahead the store is warned of expiry. `read` normalizes the stored text, so a
 * missing or unknown value such as `45` shows as 30, and saving then stores that. `check` finds
 * nothing to refuse, since the select offers the three valid values and no others.
 */
import { CapabilitySettings } from '#src/domain/settings/capability-settings.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { alertDays, normalizeAlertDays } from '../alert-days.ts'

export default function ExpirySettingsPanel() {
  return (
    <CapabilitySettings
      capability="expiry"
      icon="event_busy"
      title="الصلاحية والدفعات"
      tone="warning"
      read={(settings): { days: string } => ({ days: `${normalizeAlertDays(settings.expiry_alert_days)}` })}
      check={() => null}
      write={({ days }) => ({ expiry_alert_days: days })}
      saveLabel="حفظ"
      saved="تم حفظ إعداد الصلاحية"
    >
      {(form) => (
        <>
          <SelectField
            label="أيام التنبيه الافتراضية"
            options={alertDays}
            className="max-w-md"
            {...form.field('days')}
          />
          <p className="text-secondary text-sm">
            <b>حجب المنتهية في البيع:</b> مفعّل دائماً — الكاشير يرفض بيع صنف أو دفعة منتهية الصلاحية (FEFO
            يتخطّى المنتهية ويرفض إن لم يكفِ الباقي)، والمُرحَّل من وضع عدم الاتصال يُقبل بتحذير مسجَّل.
          </p>
        </>
      )}
    </CapabilitySettings>
  )
}
