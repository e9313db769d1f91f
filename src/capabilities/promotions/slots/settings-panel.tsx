/*
 * Lets the shop choose how several promotions that fit one cart combine. `CapabilitySettings` gets
 * a `read` and a `write` that translate between the stored settings and a form with one field.
 */
import { normalizeStacking } from '#src/domain/promotions/promotion.ts'
import { CapabilitySettings } from '#src/domain/settings/capability-settings.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { promotionStackingOptions } from '../promotion-words.ts'

export default function PromotionsSettingsPanel() {
  // The stored value passes through `normalizeStacking`, as it does in the till's pricing slot, so
  // the form opens on the same choice that the till works with. `write` returns the single key
  // `promotions_stacking`.
  return (
    <CapabilitySettings
      capability="promotions"
      icon="local_offer"
      title="العروض الترويجية"
      tone="success"
      read={(settings): { stacking: string } => ({
        stacking: normalizeStacking(settings.promotions_stacking),
      })}
      check={() => null}
      write={({ stacking }) => ({ promotions_stacking: stacking })}
      saveLabel="حفظ"
      saved="تم حفظ إعداد العروض"
    >
      {(form) => (
        <>
          <p className="text-secondary text-sm">
            حين ينطبق أكثر من عرض على السلة نفسها: تُجمع كلها (كما كان) أو يُطبَّق الأقوى وحده. الخصم يظهر سطراً
            «عرض: …» في حوار الدفع وعلى الإيصال «وفّرت».
          </p>
          <SelectField
            label="تراكب العروض"
            options={promotionStackingOptions}
            className="max-w-md"
            {...form.field('stacking')}
          />
        </>
      )}
    </CapabilitySettings>
  )
}
