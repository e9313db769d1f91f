/*
 * Shows the products that stand in for this one as removable chips, and adds to them through the
 * picker dialog. The form holds ids alone, so a query looks up the names to show; an id without a
 * known name is shown as it is. The picker is told to leave out the ids already chosen and, once
 * the product exists, the product itself. Adding and removing both write a new array into the
 * form.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { productsApi } from '#src/domain/catalogue/products.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Name } from '#src/ui/name.tsx'
import { AlternativePickerDialog } from './alternative-picker-dialog.tsx'
import { EditorPanel } from './editor-panel.tsx'
import type { ProductEditorState } from './use-product-editor.ts'

/** What the cashier offers when this product has run out. */
export function Alternatives({ editor: { form, product } }: { editor: ProductEditorState }) {
  const api = useApi()
  const { alternatives } = form.values
  const [picking, setPicking] = useState(false)
  const names = useQuery({
    queryKey: queryKeys.list('products', { namesOf: alternatives }),
    // Made a plain object, so that the chips can look a name up by its id.
    queryFn: async () => Object.fromEntries(await productsApi.namesOf(api, alternatives)),
    enabled: alternatives.length > 0,
    // Each change of the list is a new query key. The names known so far stay meanwhile, or the
    // chips would briefly fall back to bare ids.
    placeholderData: (known) => known,
  }).data
  return (
    <EditorPanel
      title="الأصناف البديلة"
      hint="تُقترح للكاشير عند نفاد هذا الصنف"
      action={
        <Button size="sm" icon="plus" onClick={() => setPicking(true)}>
          إضافة بديل
        </Button>
      }
    >
      {alternatives.length > 0 && (
        <ul className="flex flex-wrap gap-2">
          {alternatives.map((id) => (
            <li
              key={id}
              className="inline-flex max-w-full items-center rounded-full bg-surface-variant ps-3 text-sm"
            >
              <Name>{names?.[id] ?? id}</Name>
              <IconButton
                icon="close"
                title="إزالة"
                onClick={() => form.set({ alternatives: alternatives.filter((other) => other !== id) })}
              />
            </li>
          ))}
        </ul>
      )}
      {picking && (
        <AlternativePickerDialog
          excludeIds={product ? [product.id, ...alternatives] : alternatives}
          onClose={() => setPicking(false)}
          onPick={({ id }) => {
            setPicking(false)
            // A second pick of the same id must not get in: the id is also the React key of its
            // chip.
            if (!alternatives.includes(id)) form.set({ alternatives: [...alternatives, id] })
          }}
        />
      )}
    </EditorPanel>
  )
}
