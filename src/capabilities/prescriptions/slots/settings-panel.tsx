/*
 * Offers one switch for whether a sale without a prescription is blocked or only warned about, and
 * saves it to `require_rx` as soon as it is turned.
 */
import { useAppStore } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { rxRequirementMode } from '#src/domain/catalogue/medical.ts'
import { storeSettings } from '#src/domain/settings/store-settings.ts'
import { SectionCard } from '#src/ui/card.tsx'
import { ToggleSwitch } from '#src/ui/fields.tsx'
import { useAction } from '#src/ui/use-action.ts'

/** Takes effect with its switch: there is nothing else to save. */
export default function PrescriptionsSettingsPanel() {
  const api = useApi()
  // The switch keeps no state of its own: it shows what the store's settings say and moves when
  // those change, not by the click itself.
  const isRequired = useAppStore(({ settings }) => rxRequirementMode(settings) === 'block')
  // Settings are written as text, '1' or '0'. The switch is disabled while this is busy, so two
  // saves from it cannot overlap.
  const save = useAction({
    call: (on: boolean) => storeSettings.set(api, 'require_rx', on ? '1' : '0'),
    success: (_done, on) => (on ? 'لن تُصرف أصناف «تحتاج وصفة» بلا وصفة مرتبطة' : 'الصرف بلا وصفة يُنبّه فقط'),
  })
  return (
    <SectionCard icon="medication" title="الوصفات الطبية" tone="warning" id="settings-prescriptions">
      <ToggleSwitch
        label="اشتراط الوصفة للأصناف الموسومة «يحتاج وصفة»"
        hint={
          isRequired
            ? 'حوار الدفع يعرض تنبيهاً أحمر حين يُباع الصنف بلا وصفة مرتبطة'
            : 'حوار الدفع يحذّر فقط ويتيح ربط وصفة مسودة'
        }
        checked={isRequired}
        disabled={save.busy}
        onChange={(on) => void save.run(on)}
      />
      <p className="text-secondary text-xs">
        حقول الدواء (يحتاج وصفة، مراقَب، الشكل، التركيز، الجرعة الافتراضية) في نموذج المنتج ⇒ قسم «بيانات
        الدواء».
      </p>
    </SectionCard>
  )
}
