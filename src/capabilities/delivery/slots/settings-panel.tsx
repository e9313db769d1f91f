/*
 * Edits the list of drivers, which is stored as one setting joined by commas but shown with one
 * name per line. Reading and writing both pass through `parseDriverList`, so a stored "A,B"
 * appears as two lines and is saved as "A,B" again.
 */
import { CapabilitySettings } from '#src/domain/settings/capability-settings.tsx'
import { TextAreaField } from '#src/ui/fields.tsx'
import { parseDriverList } from '../delivery-notes.ts'

export default function DeliverySettingsPanel() {
  return (
    <CapabilitySettings
      capability="delivery"
      icon="local_shipping"
      title="سندات التوصيل"
      tone="warning"
      read={({ delivery_drivers }) => ({ drivers: parseDriverList(delivery_drivers).join('\n') })}
      check={() => null}
      write={({ drivers }) => ({ delivery_drivers: parseDriverList(drivers).join(',') })}
      saveLabel="حفظ السائقين"
      saved="تم حفظ قائمة السائقين"
    >
      {(form) => (
        <TextAreaField
          rows={3}
          label="السائقون (اسم في كل سطر) — يُقترحون في حوار السند"
          {...form.field('drivers')}
        />
      )}
    </CapabilitySettings>
  )
}
