/*
 * Draws the card of the product form for the unit, the stock, the expiry day and, on an existing
 * product, its colour and size. Nothing is kept here: each field reads the editor's form and
 * writes back to it. The total quantity and the choice between service and stocked item go through
 * editor.setVariants, because the split over the combinations may follow from both; the other
 * fields write to the form alone. Which parts appear depends on the business type, the editor's
 * features and options, and whether the item is a service.
 */
import { useBusinessType } from '#src/access/use-access.ts'
import { addDays } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { productFormAdjustReason } from '#src/domain/catalogue/product-stock.ts'
import { Card, SectionHeading } from '#src/ui/card.tsx'
import { FilterChip } from '#src/ui/chips.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { RadioRows } from '#src/ui/tick-rows.tsx'
import type { ProductEditorState } from './use-product-editor.ts'

/**
 * Fixed counts of days, not calendar months: '+ شهر' is 30 days whatever the month, and '+ سنة' is
 * 365 in a leap year too. The count is also the React key of its chip, so no two entries may share
 * one.
 */
const expiryPresets = [
  { label: '+ شهر', days: 30 },
  { label: '+ 3 أشهر', days: 90 },
  { label: '+ 6 أشهر', days: 180 },
  { label: '+ سنة', days: 365 },
  { label: '+ سنتان', days: 730 },
]

/** One size of one product, where the store's word is for several. */
const singularSize: Readonly<Record<string, string>> = {
  المقاسات: 'المقاس',
  الأحجام: 'الحجم',
  الأنواع: 'النوع',
  الأوزان: 'الوزن',
  الألوان: 'اللون',
}

export function StockSection({ editor }: { editor: ProductEditorState }) {
  const { form, features, options, product, isService, hasVariants } = editor
  const { group, id: type } = useBusinessType()
  // Decides both the heading of the card and the control in ServiceChoice: radio rows when true, a
  // switch otherwise.
  const asksKind = group === 'food' || type === 'hospital'
  const { unit } = form.values
  // The form's unit is appended when the options lack it, since a select cannot show a value
  // outside its list. Options [a, b] with unit c become [a, b, c]; with unit b they stay as they
  // are.
  const units = options.units.includes(unit) ? options.units : [...options.units, unit]
  const unitField = (
    <SelectField
      label="الوحدة"
      options={units.map((name) => ({ value: name, label: name }))}
      {...form.field('unit')}
    />
  )
  // Spread before onChange on the quantity field, so that the handler given there wins: typing
  // must reach setVariants, which shares a new total among the combinations unless quantities were
  // typed by hand. In the other order the total could change without the split.
  const stock = form.field('stock')
  return (
    <Card className="flex flex-col gap-3 p-4">
      <SectionHeading level={2}>{asksKind ? 'طبيعة الصنف والمخزون' : 'المخزون'}</SectionHeading>
      {options.serviceItems && (
        <ServiceChoice editor={editor} asksKind={asksKind} isFood={group === 'food'} />
      )}
      {isService ? (
        unitField
      ) : (
        <div className="grid grid-cols-2 gap-3 sm:grid-cols-3">
          <QuantityField
            label={hasVariants ? 'الكمية الإجمالية' : 'الكمية'}
            {...stock}
            onChange={(event) => editor.setVariants({ stock: event.target.value })}
          />
          <QuantityField label={withEnglish('الحد الأدنى', 'Low-stock level')} {...form.field('minStock')} />
          {unitField}
        </div>
      )}
      {product && !isService && (
        <p className="text-hint text-xs">
          {`الرصيد الحالي ${product.stock_qty} — أي فرق يُسجَّل تلقائياً كتعديل مخزون بسبب «${productFormAdjustReason}» (يظهر في تعديلات المخزون ودفتر الحركات)`}
        </p>
      )}
      {features.expiry && !isService && <Expiry editor={editor} />}
      {product && features.variants && (
        <div className="grid grid-cols-2 gap-3">
          {options.variantColors && <TextField label="اللون" {...form.field('color')} />}
          <TextField
            label={singularSize[options.variantSizeLabel] ?? options.variantSizeLabel}
            {...form.field('size')}
          />
        </div>
      )}
    </Card>
  )
}

type ServiceChoiceProps = { editor: ProductEditorState; asksKind: boolean; isFood: boolean }

function ServiceChoice({ editor, asksKind, isFood }: ServiceChoiceProps) {
  const { options, isService, setVariants } = editor
  // What this hides stays in the form: pressed by mistake and taken back, it has changed nothing.
  const choose = (service: boolean) => setVariants({ isService: service })
  const { serviceLabel, serviceHint } = options
  if (!asksKind) {
    return <ToggleSwitch label={serviceLabel} hint={serviceHint} checked={isService} onChange={choose} />
  }
  // RadioRows works with strings, so the flag is turned into 'service' or 'stocked' and back. Food
  // changes wording and icons only; both 'stocked' rows must keep the same value or the selected
  // row would not be found.
  return (
    <RadioRows
      label="نوع الصنف"
      value={isService ? 'service' : 'stocked'}
      onChange={(kind) => choose(kind === 'service')}
      className="sm:grid-cols-2"
      options={[
        isFood
          ? {
              value: 'stocked',
              icon: 'inventory_2',
              label: 'صنف جاهز بمخزون يُجرد',
              hint: 'مثل المشروبات المعلّبة والمياه والمواد الخام',
            }
          : {
              value: 'stocked',
              icon: 'inventory_2',
              label: 'صنف مخزوني يُجرد',
              hint: 'له رصيد وكمية وتنبيه نفاد',
            },
        {
          value: 'service',
          icon: isFood ? 'restaurant' : 'check_circle',
          label: serviceLabel,
          hint: serviceHint,
        },
      ]}
    />
  )
}

function Expiry({ editor: { form } }: { editor: ProductEditorState }) {
  // An empty string stands for no date: it hides the clearing chip, and it is what that chip
  // writes.
  const { expiry } = form.values
  return (
    <div className="flex flex-wrap items-end gap-x-3 gap-y-2">
      <DateField
        label="تاريخ الانتهاء"
        value={expiry}
        onChange={(day) => form.set({ expiry: day })}
        className="w-40"
      />
      <div className="flex flex-wrap gap-1.5 pb-1">
        {expiryPresets.map(({ label, days }) => {
          // Worked out again on each drawing, from the current day. The chip lights up when the
          // two day strings are equal, so a date picked by hand that falls on a preset lights it
          // as well, while a date set by '+ شهر' yesterday lights none today.
          const day = todayIso(addDays(todayIso(), days))
          return (
            <FilterChip
              key={days}
              label={label}
              active={expiry === day}
              onClick={() => form.set({ expiry: day })}
            />
          )
        })}
        {expiry && <FilterChip label="مسح" active={false} onClick={() => form.set({ expiry: '' })} />}
      </div>
    </div>
  )
}
