/*
 * Edits the larger units a product is sold in, each with a factor that says how many base units it
 * holds. Lines come from the add buttons, from presets or from the perfume bottle template, and
 * they all end up in the form's units. Edits and removals find their line by its key, not by its
 * position. An empty price is allowed: the table then shows the price worked out from the sell
 * price as a placeholder.
 */
import { useMemo } from 'react'
import { useBusinessType } from '#src/access/use-access.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterChip } from '#src/ui/chips.tsx'
import { type LineColumn, LineTable } from '#src/ui/line-table.tsx'
import { EditorPanel } from './editor-panel.tsx'
import { keyed, numberOrZero, type PackLine, priceFault, quantityFault } from './product-form.ts'
import type { ProductEditorState } from './use-product-editor.ts'

/**
 * Factors are texts, as the form keeps typed numbers until it is saved. Labels serve as React keys
 * and must differ; the names may repeat.
 */
const packUnitPresets = [
  { label: 'كرتون ×6', name: 'كرتون', factor: '6' },
  { label: 'كرتون ×12', name: 'كرتون', factor: '12' },
  { label: 'كرتون ×24', name: 'كرتون', factor: '24' },
  { label: 'درزن ×12', name: 'درزن', factor: '12' },
  { label: 'شد ×10', name: 'شد', factor: '10' },
]

/**
 * Compared with the form's unit and with the ends of unit names, so the template and the hint
 * below depend on this exact spelling.
 */
const millilitre = 'مل'

/**
 * Each call makes a new line with a row key of its own, so adding the same preset twice gives two
 * independent lines.
 */
const pack = (name = '', factor = '') => keyed<PackLine>({ name, factor, price: '', barcode: '' })

/** Larger units that the product is also sold in. */
export function PackUnits({ editor: { form } }: { editor: ProductEditorState }) {
  const { id: type } = useBusinessType()
  const { unit, units, sell } = form.values
  // The default makes an empty line. The buttons call this from an arrow function, or their click
  // event would be taken for the line.
  const add = (line = pack()) => form.set({ units: [...units, line] })

  // The columns are rebuilt when the unit or the sell price changes, because the heading and the
  // price placeholder show them.
  const columns = useMemo((): LineColumn<PackLine>[] => {
    const price = numberOrZero(sell)
    // With a sell price of 1.5 and a factor of 24 the placeholder offers 36. It is a hint alone:
    // nothing is written to the form, and the price is saved as null. Without a price or a factor
    // above 0, the word for "automatic" stands by itself.
    const automatic = ({ factor }: PackLine) =>
      price > 0 && numberOrZero(factor) > 0
        ? `تلقائي ${formatQtyCompact(price * numberOrZero(factor))}`
        : 'تلقائي'
    return [
      { key: 'name', head: 'اسم الوحدة', field: 'name', width: 110, placeholder: () => 'كرتون' },
      {
        key: 'factor',
        head: `كم ${unit} فيها؟`,
        field: 'factor',
        kind: 'quantity',
        width: 100,
        placeholder: () => '24',
        // An empty factor is no fault while typing; a line without a name or with a factor of 0 is
        // left out on saving.
        error: (line) => quantityFault(line.factor),
      },
      {
        key: 'price',
        head: 'سعر بيعها',
        field: 'price',
        kind: 'amount',
        width: 110,
        placeholder: automatic,
        error: (line) => priceFault(line.price),
      },
      {
        key: 'barcode',
        head: 'باركود الوحدة (اختياري)',
        field: 'barcode',
        kind: 'code',
        width: 180,
        placeholder: () => 'امسح باركود الكرتون هنا',
      },
    ]
  }, [unit, sell])

  // Unit and lines change in one step, as the factors 100 and 50 count millilitres. Lines whose
  // name ends in the millilitre unit are dropped first, so using the template twice doesn't double
  // them; others, such as a carton, stay with their factor.
  const asBottle = () =>
    form.set({
      unit: millilitre,
      units: [
        ...units.filter(({ name }) => !name.trim().endsWith(millilitre)),
        pack('100 مل', '100'),
        pack('50 مل', '50'),
      ],
    })

  return (
    <EditorPanel
      title="وحدات البيع (كرتون / درزن / شد)"
      hint={`الوحدة الأساسية: ${unit}. مثال: كرتون ×24 يعني أن الكرتون يحتوي 24 ${unit} — البيع بالكرتون يخصم 24 من المخزون تلقائياً. حدّد سعراً للكرتون أو اتركه ليُحسب تلقائياً، وأضف باركوداً للكرتون ليُمسح في الكاشير مباشرة.`}
      action={
        <Button size="sm" icon="plus" onClick={() => add()}>
          إضافة وحدة
        </Button>
      }
    >
      <div className="flex flex-wrap gap-1.5">
        {packUnitPresets.map(({ label, name, factor }) => (
          <FilterChip
            key={label}
            icon="bolt"
            label={label}
            active={false}
            onClick={() => add(pack(name, factor))}
          />
        ))}
        {(type === 'perfume' || unit === millilitre) && (
          <span title="الوحدة الأساسية مل — الكمية = حجم الزجاجة بالمل، وسعر البيع = سعر المل الواحد؛ البيع بـ100 مل يخصم 100 من الرصيد">
            <FilterChip
              icon="local_drink"
              label="قالب: زجاجة عطر (بيع بالمل)"
              active={false}
              onClick={asBottle}
            />
          </span>
        )}
      </div>
      {unit === millilitre && (
        <p className="text-secondary text-xs">
          زجاجة بالمل: أدخل حجم الزجاجة في «الكمية» (مثلاً 100) وسعر المل الواحد في «سعر البيع»؛ الكاشير يبيع
          بالمل أو بالوحدات (100/50 مل) ويخصم من رصيد الزجاجة.
        </p>
      )}
      <LineTable
        label="وحدات البيع"
        columns={columns}
        lines={units}
        onChange={(key, patch) =>
          form.set({ units: units.map((line) => (line.key === key ? { ...line, ...patch } : line)) })
        }
        onRemove={(key) => form.set({ units: units.filter((line) => line.key !== key) })}
        removeLabel="حذف الوحدة"
        onAdd={() => add()}
        empty="لا توجد وحدات بديلة — البيع بالوحدة الأساسية فقط."
      />
    </EditorPanel>
  )
}
