/*
 * Draws the settings form of the kitchen screen: two age limits, the refresh interval and the
 * sound. The values are read through `kitchenThresholds`, as the screen and the report do, edited
 * as text, checked as numbers and written back as strings.
 */
import { parseNumber } from '#src/core/numbers.ts'
import { CapabilitySettings } from '#src/domain/settings/capability-settings.tsx'
import { ToggleSwitch } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { kitchenThresholds } from '../thresholds.ts'

/**
 * Text that is no number counts as 0, which the lower bounds in `check` refuse for all three
 * fields.
 */
const figure = (text: string) => parseNumber(text) ?? 0

export default function KitchenSettingsPanel() {
  return (
    <CapabilitySettings
      capability="kitchen"
      icon="soup_kitchen"
      title="شاشة المطبخ"
      tone="warning"
      read={(settings) => {
        const { warnMin, lateMin, refreshSec, sound } = kitchenThresholds(settings)
        // The sound stays a boolean in the form and becomes '1' or '0' only on writing.
        return { warn: String(warnMin), late: String(lateMin), refresh: String(refreshSec), sound }
      }}
      check={({ warn, late, refresh }) => {
        // Equal limits pass: 10 and 10 are accepted, 10 and 5 are not.
        if (figure(warn) < 1 || figure(late) < figure(warn)) {
          return { warn: 'عتبة التنبيه ≥ 1 دقيقة، وعتبة التأخير ≥ عتبة التنبيه' }
        }
        // The screen would go by its usual figures instead.
        if (figure(warn) > 240) return { warn: 'عتبة التنبيه لا تتجاوز 240 دقيقة' }
        if (figure(late) > 480) return { late: 'عتبة التأخير لا تتجاوز 480 دقيقة' }
        const seconds = figure(refresh)
        // Both ends are allowed, and null means that nothing is wrong. The floor of 3 is also the
        // one that `useKitchenQueue` keeps.
        return seconds < 3 || seconds > 120 ? { refresh: 'فاصل التجديد بين 3 و120 ثانية' } : null
      }}
      write={({ warn, late, refresh, sound }) => ({
        kitchen_warn_min: String(figure(warn)),
        kitchen_late_min: String(figure(late)),
        kitchen_refresh_sec: String(figure(refresh)),
        kitchen_sound: sound ? '1' : '0',
      })}
      saveLabel="حفظ إعدادات المطبخ"
      saved="تم حفظ إعدادات المطبخ"
    >
      {(form) => (
        <>
          <div className="grid gap-4 sm:grid-cols-3">
            <QuantityField label="تنبيه بعد (دقائق)" hint="تتلوّن البطاقة" {...form.field('warn')} />
            <QuantityField
              label="متأخّر بعد (دقائق)"
              hint="تتلوّن بالأحمر وتُحسب متأخّرة في التقرير"
              {...form.field('late')}
            />
            <QuantityField label="فاصل التجديد (ثوانٍ)" {...form.field('refresh')} />
          </div>
          <ToggleSwitch icon="bell" label="صوت عند وصول طلب جديد" {...form.toggle('sound')} />
        </>
      )}
    </CapabilitySettings>
  )
}
