/*
 * Shows a product's recipe within the product form, with its cost and margin, and opens the recipe
 * editor over it. A recipe hangs on the product's id, so a product not yet saved gets a hint
 * instead. The section itself writes nothing into the form: it only takes the name and price from
 * there.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { toNumber } from '#src/core/numbers.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { marginOf, recipeCost } from '../costing.ts'
import { RecipeEditor } from '../recipe-editor.tsx'
import { useRecipeComponents } from '../recipes.ts'

/** The recipe of the product. It is saved by its own editor, apart from the form. */
export default function ProductRecipeSection({ ctx }: SlotProps<'product.formExtra'>) {
  const { productId, values } = ctx
  const money = useMoney()
  // Without an id the query does not run. The editor uses the same key, so what it reads on
  // opening reaches this section too.
  const query = useRecipeComponents(productId)
  const [open, setOpen] = useState(false)
  // Taken from the form's values, so the margin follows a price that is not saved yet. `??` passes
  // over null and undefined only: a `sell_price` of 0 stands and does not fall back to `sell`.
  const price = toNumber((values.sell_price ?? values.sell) as number | string | null | undefined)
  // False also while the recipe is being read; the button waits for the data, so it does not offer
  // to add a recipe that is already there.
  const isWritten = Boolean(query.data?.length)
  // The editor is mounted only while open, so each opening notes a new time and waits for a new
  // read. It gets the price from the form, and its margin therefore matches the one shown here.
  return (
    <section className="flex flex-col gap-2 border-border border-t pt-3">
      <div className="flex items-center gap-2">
        <Icon name="menu_book" size={16} className="text-accent-ink" />
        <h3 className="flex-1 font-bold text-sm">الوصفة (المكوّنات)</h3>
        {productId && query.data && (
          <Button size="sm" icon={isWritten ? 'edit' : 'add'} onClick={() => setOpen(true)}>
            {isWritten ? 'تحرير الوصفة' : withEnglish('إضافة وصفة', 'Add recipe')}
          </Button>
        )}
      </div>
      {productId ? (
        <QueryBody query={query}>
          {(rows) => {
            // The same functions as in the editor, so cost and percent do not differ between the
            // two.
            const cost = recipeCost(rows)
            if (rows.length === 0) {
              return (
                <p className="text-hint text-sm">لا وصفة لهذا الصنف — يُخصم من مخزونه مباشرة عند البيع.</p>
              )
            }
            // The percent is left out without a positive price: `marginOf` would answer 0, which
            // looks like a real margin of nothing.
            return (
              <p className="flex flex-wrap gap-x-1.5 text-secondary text-sm *:not-first:before:me-1.5 *:not-first:before:content-['·']">
                <span>{`${rows.length} مكوّن`}</span>
                <span>{`تكلفة الوحدة ${money.format(cost)}`}</span>
                {price > 0 && <span>{`الهامش ${marginOf(price, cost).pct}%`}</span>}
              </p>
            )
          }}
        </QueryBody>
      ) : (
        <p className="text-hint text-sm">
          احفظ الصنف أولاً ثم أضِف وصفته (المكوّنات التي تُخصم عند البيع وتُحسب منها التكلفة).
        </p>
      )}
      {open && productId && (
        <RecipeEditor
          parent={{ id: productId, name: String(values.name ?? ''), sell_price: price }}
          onClose={() => setOpen(false)}
        />
      )}
    </section>
  )
}
