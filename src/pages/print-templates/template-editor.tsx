/*
 * Draws the controls for one template's base, paper, texts and visible parts. It keeps no copy of
 * the template: every control shows the value from the props and sends a patch through onChange,
 * so the parent has to apply the patch and pass the result back for the control to move. Saving is
 * left to the parent too, through onSave.
 */
import { useId } from 'react'
import { useCountry } from '#src/core/current-country.ts'
import type { ReceiptOptions } from '#src/domain/sales/receipt-options.ts'
import { Button } from '#src/ui/button.tsx'
import { Card, SectionHeading } from '#src/ui/card.tsx'
import { SelectField, TextAreaField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { isTemplateBase, type PrintTemplate, templateBaseLabels } from './print-templates.ts'

interface TemplateEditorProps {
  template: PrintTemplate
  /**
   * The patch replaces whole fields of the template, so options_json has to be complete whenever
   * it is in there.
   */
  onChange: (patch: Partial<PrintTemplate>) => void
  canSave: boolean
  onSave: () => void
}

/**
 * An option's key with its label. The mapped type drops the keys whose option is not a boolean, so
 * showQr is accepted and footerText is a type error; without that, `options[key]` could not serve
 * as a checked state.
 */
type Switch = [
  keyof { [Key in keyof ReceiptOptions as ReceiptOptions[Key] extends boolean ? Key : never]: 1 },
  string,
]

const columnSwitches: Switch[] = [
  ['colName', 'الصنف'],
  ['colQty', 'الكمية'],
  ['colPrice', 'السعر'],
  ['colTotal', 'الإجمالي'],
]

export function TemplateEditor({ template, onChange, canSave, onSave }: TemplateEditorProps) {
  const { isSaudi } = useCountry()
  // Ties the label to the slider with an id that stays unique if several editors are on the page.
  const scaleId = useId()
  const options = template.options_json
  // Copies all the options before changing one, because a patch holding just { showQr: false }
  // would drop the others. The copy is taken from the present render, so two calls in the same
  // event would lose the first change; put both options in one patch.
  const set = (patch: Partial<ReceiptOptions>) => onChange({ options_json: { ...options, ...patch } })
  // Gives the value and handler that a text field needs, ready to be spread into it.
  const text = (key: 'headerText' | 'footerText' | 'thankYouLine') => ({
    value: options[key],
    // Asks for no more of the event than target.value, so one handler fits both single-line fields
    // and text areas.
    onChange: (event: { target: { value: string } }) => set({ [key]: event.target.value }),
  })
  // Called as a plain function. As a component declared in here it would be a new type on each
  // render, and React would remount the switches.
  const switches = (list: Switch[]) => (
    <div className="grid gap-x-8 sm:grid-cols-2">
      {list.map(([key, label]) => (
        <ToggleSwitch key={key} label={label} checked={options[key]} onChange={(on) => set({ [key]: on })} />
      ))}
    </div>
  )

  // The slider's limits of 0.8 and 1.4 are those of the schema that reads templates; a scale
  // outside them would be saved and then read back as 1. The base is passed on after
  // isTemplateBase has narrowed the select's plain string. Of the labels, the one for the QR
  // switch depends on the country, which is why that list is written here and the columns' list
  // stands outside.
  return (
    <Card className="flex flex-col gap-4 p-4 sm:p-5">
      <SectionHeading>التصميم الأساسي</SectionHeading>
      <div className="grid gap-4 sm:grid-cols-2">
        <SelectField
          label="القالب"
          value={template.base}
          options={Object.entries(templateBaseLabels).map(([value, label]) => ({ value, label }))}
          onChange={({ target }) => isTemplateBase(target.value) && onChange({ base: target.value })}
        />
        <div className="flex flex-col gap-1">
          <span className="field-label">عرض الورق</span>
          <SegmentedControl
            label="عرض الورق"
            value={options.paperWidth}
            onChange={(paperWidth) => set({ paperWidth })}
            options={[
              { value: '58', label: '58 مم' },
              { value: '80', label: '80 مم' },
            ]}
          />
        </div>
      </div>
      <label htmlFor={scaleId} className="flex flex-col gap-1">
        <span className="field-label">
          حجم الخط: <span className="num">{options.fontScale.toFixed(2)}×</span>
        </span>
        <input
          id={scaleId}
          type="range"
          aria-label="حجم الخط"
          min={0.8}
          max={1.4}
          step={0.05}
          value={options.fontScale}
          onChange={({ target }) => set({ fontScale: target.valueAsNumber })}
          className="h-10 w-full cursor-pointer accent-primary"
        />
      </label>

      <SectionHeading>النصوص</SectionHeading>
      <TextAreaField
        label="ترويسة الإيصال"
        rows={2}
        placeholder="العنوان أو رقم الهاتف"
        {...text('headerText')}
      />
      <TextAreaField label="تذييل الإيصال" rows={2} {...text('footerText')} />
      <TextField label="سطر الشكر" placeholder="نسعد بخدمتكم دائماً" {...text('thankYouLine')} />

      <SectionHeading>العناصر الظاهرة</SectionHeading>
      {switches([
        ['showLogo', 'شعار المتجر'],
        ['showTaxBreakdown', 'تفصيل الضريبة'],
        ['showQr', isSaudi ? 'رمز QR (زاتكا)' : 'رمز QR للفاتورة'],
        ['showCustomer', 'بيانات العميل'],
        ['showCashier', 'اسم الكاشير'],
        ['showBarcode', 'باركود الفاتورة'],
        ['showItemDiscounts', 'خصومات البنود'],
      ])}

      <SectionHeading>أعمدة جدول الأصناف</SectionHeading>
      {switches(columnSwitches)}

      <Button variant="primary" icon="save" className="w-full" disabled={!canSave} onClick={onSave}>
        حفظ القالب
      </Button>
      {isSaudi && (
        <p className="text-hint text-xs">
          ملاحظة: رمز QR يظهر فعلياً فقط للفواتير الخاضعة لزاتكا، وتعطيله هنا لا يُعفيك من الالتزام النظامي.
        </p>
      )}
    </Card>
  )
}
