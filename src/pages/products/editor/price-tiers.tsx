/*
 * Edits the prices that apply from a given quantity upwards, as lines of two texts in the form's
 * tiers. The table reports changes by row key, and each one writes a new array into the form.
 * Order doesn't matter while typing: saving sorts the lines by quantity and leaves out those
 * without a quantity or a price above 0.
 */
import { Button } from '#src/ui/button.tsx'
import { type LineColumn, LineTable } from '#src/ui/line-table.tsx'
import { EditorPanel } from './editor-panel.tsx'
import { keyed, priceFault, quantityFault, type TierLine } from './product-form.ts'
import type { ProductEditorState } from './use-product-editor.ts'

/**
 * Kept outside the component, as nothing here depends on the form: the table gets the same array
 * on each render.
 */
const columns: readonly LineColumn<TierLine>[] = [
  {
    key: 'qty',
    head: 'الكمية من',
    field: 'qty',
    kind: 'quantity',
    error: ({ qty }) => quantityFault(qty),
  },
  {
    key: 'price',
    head: 'سعر الوحدة',
    field: 'price',
    kind: 'amount',
    error: ({ price }) => priceFault(price),
  },
]

/** Lower prices for larger quantities. */
export function PriceTiers({ editor: { form } }: { editor: ProductEditorState }) {
  const { tiers } = form.values
  // The empty line gets its key here, and both add buttons share this function.
  const add = () => form.set({ tiers: [...tiers, keyed({ qty: '', price: '' })] })
  return (
    <EditorPanel
      title="التسعير المتدرّج حسب الكمية"
      hint="سعر أقل عند شراء كمية أكبر (مثال: من 10 قطع فأكثر بسعر خاص). يُطبَّق تلقائياً في نقطة البيع حسب الكمية."
      action={
        <Button size="sm" icon="plus" onClick={add}>
          إضافة شريحة
        </Button>
      }
    >
      <LineTable
        label="التسعير المتدرّج حسب الكمية"
        columns={columns}
        lines={tiers}
        onChange={(key, patch) =>
          form.set({ tiers: tiers.map((tier) => (tier.key === key ? { ...tier, ...patch } : tier)) })
        }
        onRemove={(key) => form.set({ tiers: tiers.filter((tier) => tier.key !== key) })}
        removeLabel="حذف الشريحة"
        onAdd={add}
        empty="لا شرائح — السعر ثابت لكل الكميات."
      />
    </EditorPanel>
  )
}
