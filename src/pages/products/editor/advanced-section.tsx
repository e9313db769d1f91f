/*
 * Gathers the optional details of a product in a folding section whose parts all work on the one
 * editor state passed down. The shop's features, the service switch and the business type decide
 * which parts appear, and for some parts a value that is already there keeps the field visible.
 * Most fields write straight to the form's values, while season, brand and the tester mark go
 * through the editor's apply. The section starts open only for an existing product that already
 * uses something in it.
 */
import { useBusinessType } from '#src/access/use-access.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { useProductTaxRates } from '#src/domain/catalogue/use-products.ts'
import { attrText } from '#src/domain/catalogue/variants.ts'
import { SectionHeading } from '#src/ui/card.tsx'
import { SelectField, TextAreaField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { PictureField } from '#src/ui/file-field.tsx'
import { FoldingSection } from '#src/ui/folding-section.tsx'
import { shippedName } from '#src/ui/name.tsx'
import { Alternatives } from './alternatives.tsx'
import { PackUnits } from './pack-units.tsx'
import { PriceTiers } from './price-tiers.tsx'
import { readProductImage } from './product-image.ts'
import type { ProductEditorState } from './use-product-editor.ts'

type SectionProps = { editor: ProductEditorState }

/** What most products do without. */
export function AdvancedSection({ editor }: SectionProps) {
  const { form, features, isService, product } = editor
  // Names the parts in the folded heading. The conditions repeat those that show the parts below,
  // so the two have to be changed together. Parts that are off are filtered out before the index
  // is taken; otherwise a separator could stand in front of the first name.
  const inside = [
    features.unitConversion && !isService && 'وحدات الكرتون والدرزن',
    features.tieredPricing && 'شرائح أسعار الكميات',
    'الصورة والوصف',
    isService ? 'الأصناف البديلة والضريبة' : 'الأصناف البديلة والتتبّع',
  ]
  // For a new product the test for null settles startOpen by itself, so the section starts folded
  // whatever the form was filled with.
  return (
    <FoldingSection
      icon="tune"
      title="خيارات متقدمة للصنف (اختياري)"
      hint={inside
        .filter((part) => part !== false)
        .map((part, index) => (
          <span key={part}>
            {index > 0 && ' · '}
            <span>{part}</span>
          </span>
        ))}
      startOpen={product !== null && hasAdvancedValues(editor)}
    >
      {!isService && (
        <QuantityField
          label="الحد الأعلى للمخزون (اختياري)"
          className="max-w-64"
          {...form.field('maxStock')}
        />
      )}
      <Alternatives editor={editor} />
      <SeasonAndBrand editor={editor} />
      {features.tieredPricing && <PriceTiers editor={editor} />}
      {features.unitConversion && !isService && <PackUnits editor={editor} />}
      <TaxTemplate editor={editor} />
      {!isService && <Tracking editor={editor} />}
      <SectionHeading>صورة ووصف</SectionHeading>
      <div className="grid gap-4 md:grid-cols-2">
        <PictureField
          label="الصورة"
          value={form.values.imagePath || null}
          onChange={(picture) => form.set({ imagePath: picture ?? '' })}
          read={readProductImage}
          icon="grid_view"
          hint="الحد الأقصى 100 ك.ب — تُصغَّر الصور الكبيرة تلقائياً"
        />
        <TextAreaField label="الوصف" {...form.field('description')} />
      </div>
    </FoldingSection>
  )
}

/**
 * Looks for one filled value among texts, switches and lists; a single pack unit is enough. The
 * tester mark is compared with true, so another truthy value stored under that name does not
 * count.
 */
function hasAdvancedValues({ form: { values }, features }: ProductEditorState): boolean {
  const { maxStock, color, size, taxRateId, trackSerial, trackBatch, imagePath, description } = values
  const { alternatives, tiers, units, extra } = values
  // With the variants feature off the second entry is false, so a stored colour or size does not
  // open the section.
  const texts = [maxStock, features.variants && (color || size), taxRateId, imagePath, description]
  return (
    [...texts, trackSerial, trackBatch, extra.season, extra.brand, extra.is_tester === true].some(Boolean) ||
    alternatives.length + tiers.length + units.length > 0
  )
}

/**
 * These types get the brand field even while it is empty; other types get it only once a brand or
 * season is stored.
 */
const brandedTypes = [
  'clothing',
  'fashion_abayas',
  'perfume',
  'cosmetics_care',
  'jewelry_gifts',
  'spare_parts',
  'electronics',
  'general',
]
/**
 * Both must also be in the list above, because the season field is drawn inside the brand block.
 */
const seasonalTypes = ['clothing', 'fashion_abayas']

function SeasonAndBrand({ editor: { form, features, isService, apply } }: SectionProps) {
  const { id: type } = useBusinessType()
  const { extra } = form.values
  const season = attrText(extra, 'season')
  // A stored season counts here too, or its field would vanish together with the brand block.
  // Example: a service with a season but no brand shows both fields, so the old season can still
  // be read and cleared.
  const hasBrand =
    (!isService && brandedTypes.includes(type)) || season !== '' || attrText(extra, 'brand') !== ''
  const hasSeason = (!isService && seasonalTypes.includes(type)) || season !== ''
  // Outside perfume shops the switch appears only for a product that is already marked, so the
  // mark can be taken off; once it is off, the switch goes away.
  const mayBeTester =
    features.unitConversion && !isService && (type === 'perfume' || extra.is_tester === true)
  // Anything stored under the key that is not text shows as an empty field.
  const field = (key: 'season' | 'brand') => ({
    value: typeof extra[key] === 'string' ? extra[key] : '',
    // The text is stored untrimmed, since trimming on each keystroke would swallow the space
    // between two words. Blank text becomes null, so spaces alone do not count as a value.
    onChange: ({ target: { value } }: { target: { value: string } }) =>
      apply({ [key]: value.trim() ? value : null }),
  })
  return (
    <>
      {hasBrand && (
        <div className="grid gap-3 sm:grid-cols-2">
          {hasSeason && <TextField label="الموسم / المجموعة" placeholder="شتاء 2026" {...field('season')} />}
          <TextField label="الماركة" placeholder="اسم الماركة" {...field('brand')} />
        </div>
      )}
      {mayBeTester && (
        <ToggleSwitch
          label="عيّنة عرض (تستر) — لا تُباع"
          hint="تظهر في الكاشير موسومة «تستر» ولا تُضاف إلى الفاتورة؛ لتسجيل استهلاك العيّنات استعمل «عيّنة/تستر» من قائمة المنتجات (تقرير كلفة العيّنات)."
          checked={extra.is_tester === true}
          onChange={(on) => apply({ is_tester: on || null })}
        />
      )}
    </>
  )
}

function TaxTemplate({ editor: { form } }: SectionProps) {
  const { data: rates = [] } = useProductTaxRates()
  // A rate that is no longer active stays on offer to the product that uses it, or the field would
  // have no option for its own value. Example: with A active and B inactive, a product on B sees
  // both and a product on A sees only A.
  const offered = rates.filter(({ id, is_active }) => is_active || id === form.values.taxRateId)
  // Also the case while the rates are loading, as they default to an empty list; the field then
  // appears once they arrive.
  if (offered.length === 0) return null
  return (
    <div className="max-w-96">
      <SelectField
        label="قالب الضريبة"
        placeholder="الافتراضي"
        names
        options={offered.map(({ id, name, rate }) => ({
          value: id,
          label: rate > 0 ? `${shippedName(name)} (${formatQtyCompact(rate)}%)` : shippedName(name),
        }))}
        {...form.field('taxRateId')}
      />
      <p className="mt-1 text-hint text-xs">يحدّد نسبة ضريبة هذا الصنف في الفاتورة</p>
    </div>
  )
}

function Tracking({ editor: { form, features } }: SectionProps) {
  // Both switches are made first and placed below, where only their order varies. The keys are
  // needed because they are rendered from an array, and they let React move a switch instead of
  // making it anew.
  const batches = (
    <ToggleSwitch
      key="batches"
      label="تتبّع بالدفعات وتاريخ الانتهاء"
      hint="صرف الأقرب انتهاءً أولاً (FEFO) عند البيع"
      {...form.toggle('trackBatch')}
    />
  )
  const serials = (
    <ToggleSwitch
      key="serials"
      label="تتبّع بالأرقام التسلسلية"
      hint="رقم IMEI/SN لكل قطعة — يُختار عند البيع"
      {...form.toggle('trackSerial')}
    />
  )
  // Batches come first where the shop works with expiry dates, serial numbers elsewhere; neither
  // switch is hidden by that feature.
  return (
    <div className="grid gap-x-8 gap-y-1 md:grid-cols-2">
      {features.expiry ? [batches, serials] : [serials, batches]}
    </div>
  )
}
