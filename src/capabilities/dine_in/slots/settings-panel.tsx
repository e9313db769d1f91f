/*
 * Provides the settings form for the service charge and the default order type. CapabilitySettings
 * gets three functions: read turns stored settings into form strings, check validates the
 * percentage, and write turns the form back into settings keys. All three and the form.field calls
 * must agree on the names pct, scope and type.
 */
import { parseNumber } from '#src/core/numbers.ts'
import { serviceChargeConfig } from '#src/domain/orders/service-charge.ts'
import { CapabilitySettings } from '#src/domain/settings/capability-settings.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'

export default function DineInSettingsPanel() {
  return (
    <CapabilitySettings
      capability="dine-in"
      icon="table_restaurant"
      title="الطلبات والطاولات"
      tone="info"
      read={(settings) => {
        // A percentage of 0 becomes an empty field instead of the text "0".
        const { pct, scope } = serviceChargeConfig(settings as Record<string, string>)
        // Only the two other known types are kept. A missing or unknown value falls back to
        // dine_in, so the select has a matching option.
        const type = settings.orders_default_type
        return {
          pct: pct > 0 ? String(pct) : '',
          scope: scope as string,
          type: type === 'takeaway' || type === 'delivery' ? (type as string) : 'dine_in',
        }
      }}
      check={({ pct }) => {
        // Text that parses to null counts as 0, here and in write, so what is checked is what gets
        // stored. Both limits are allowed: 0 and 100 pass, while 100.5 is refused.
        const number = parseNumber(pct) ?? 0
        return number < 0 || number > 100 ? { pct: 'نسبة رسوم الخدمة بين 0 و100' } : null
      }}
      write={({ pct, scope, type }) => ({
        service_charge_pct: String(parseNumber(pct) ?? 0),
        service_charge_scope: scope,
        orders_default_type: type,
      })}
      saveLabel="حفظ إعدادات الطلبات"
      saved="تم حفظ إعدادات الطلبات"
    >
      {(form) => (
        <>
          <QuantityField
            label="رسوم الخدمة %"
            hint="0 = بلا رسوم؛ تُضاف تلقائياً في حوار الدفع مع إمكان الإعفاء"
            className="max-w-lg"
            {...form.field('pct')}
          />
          <div className="grid gap-4 sm:grid-cols-2">
            <SelectField
              label="نطاق رسوم الخدمة"
              options={[
                { value: 'dine_in', label: 'طلبات الصالة فقط' },
                { value: 'all', label: 'كل الفواتير' },
              ]}
              {...form.field('scope')}
            />
            <SelectField
              label="نوع الطلب الافتراضي"
              options={[
                { value: 'dine_in', label: 'صالة' },
                { value: 'takeaway', label: 'سفري' },
                { value: 'delivery', label: 'توصيل' },
              ]}
              {...form.field('type')}
            />
          </div>
        </>
      )}
    </CapabilitySettings>
  )
}
