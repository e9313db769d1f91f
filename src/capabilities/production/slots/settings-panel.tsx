/*
 * Edits the store's waste reasons as text with one reason a line: the stored list is joined into
 * lines, checked to hold at least one reason, and written back as a JSON array, the form that
 * productionWasteReasons reads.
 */
import { CapabilitySettings } from '#src/domain/settings/capability-settings.tsx'
import { Button } from '#src/ui/button.tsx'
import { TextAreaField } from '#src/ui/fields.tsx'
import { defaultWasteReasons, productionWasteReasons, reasonsOfText } from '../waste.ts'

const usual = defaultWasteReasons.join('\n')

/**
 * A store without usable reasons opens with the usual ones filled in, since read goes through the
 * same fallback. Blank and repeated lines are dropped by reasonsOfText on writing.
 */
export default function WasteReasonsPanel() {
  return (
    <CapabilitySettings
      capability="production"
      icon="bakery_dining"
      title="الإنتاج والهالك"
      tone="warning"
      read={(settings) => ({ reasons: productionWasteReasons(settings).join('\n') })}
      check={({ reasons }) => ({
        reasons: reasonsOfText(reasons).length === 0 && 'أضِف سبباً واحداً على الأقل',
      })}
      write={({ reasons }) => ({ production_waste_reasons: JSON.stringify(reasonsOfText(reasons)) })}
      saveLabel="حفظ أسباب الهالك"
      saved="تم حفظ أسباب الهالك"
    >
      {(form) => (
        <>
          <TextAreaField
            rows={4}
            label="أسباب الهالك (سبب في كل سطر)"
            placeholder={usual}
            {...form.field('reasons')}
          />
          <Button size="sm" className="self-start" onClick={() => form.set({ reasons: usual })}>
            الافتراضي
          </Button>
        </>
      )}
    </CapabilitySettings>
  )
}
