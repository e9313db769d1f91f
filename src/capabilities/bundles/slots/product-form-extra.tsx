/*
 * Lets the product form turn a product into a kit and edit its parts. The form's values own the
 * list of parts: it is parsed from them on each render, and each edit goes back through onChange
 * as a complete patch from kitPatch. Names, prices and stock come from a separate query and are
 * joined to the parts by product id, for display and for the two totals. The local state is just
 * whether the section is open and what is being typed in a quantity field.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatQty, parseQuantity, quantityText } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type BundleComponent, parseBundleComponents } from '#src/domain/catalogue/bundles.ts'
import { ProductPickerField } from '#src/domain/catalogue/product-picker-field.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { IconButton } from '#src/ui/button.tsx'
import { ToggleSwitch } from '#src/ui/fields.tsx'
import { FigureInput } from '#src/ui/figure-field.tsx'
import { Name } from '#src/ui/name.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { bundleComponentsService, type KitComponentView, kitPatch, kitTotals } from '../kit.ts'

/** Makes a kit of the product, and says what is in it. */
export default function KitFormExtra({ ctx }: SlotProps<'product.formExtra'>) {
  const { productId, values, onChange } = ctx
  const money = useMoney()
  // Parsed anew on each render instead of being copied into state, so the list cannot drift from
  // what the form will save.
  const components = parseBundleComponents(values)
  // The parts decide this at the first render only. Switching on writes nothing yet: the product
  // becomes a kit when its first part is picked.
  const [open, setOpen] = useState(components.length > 0)
  const views = useKitComponents(components)
  const write = (next: readonly BundleComponent[]) => onChange(kitPatch(next))
  // Matching by product id is enough because the picker leaves out products that are already
  // parts. It also leaves out the product itself, so a kit cannot be picked into itself.
  const change = (id: string, patch: Partial<BundleComponent>) =>
    write(components.map((part) => (part.product_id === id ? { ...part, ...patch } : part)))

  // Until the figures arrive both sums are 0; the summary below waits for `views`, so those zeros
  // are not shown.
  const { cost, retail } = kitTotals(views ?? [])
  return (
    <section className="flex flex-col gap-2 border-border border-t pt-3">
      <ToggleSwitch
        icon="inventory_2"
        label="طقم / حزمة — يُباع كصنف واحد وتُخصم مكوّناته من المخزون"
        hint="الطقم بلا رصيد خاص به: عند البيع يخصم النظام كل مكوّن بكميته، وتكلفة البند = مجموع تكلفة المكوّنات."
        checked={open}
        onChange={(on) => {
          // Switching off clears the parts in the form at once, and switching on again starts from
          // an empty list. With no parts there is nothing to write, so the form isn't touched.
          setOpen(on)
          if (!on && components.length > 0) write([])
        }}
      />
      {open && (
        <>
          <ProductPickerField
            label="أضف مكوّناً — اكتب الاسم أو امسح الباركود"
            placeholder="بحث بالاسم أو الباركود"
            excludeIds={[...components.map((part) => part.product_id), ...(productId ? [productId] : [])]}
            onPick={({ id, name }) => write([...components, { product_id: id, qty: 1, name }])}
          />
          {components.length === 0 && (
            <p className="py-3 text-center text-hint text-sm">
              لا مكوّنات بعد — أضف صنفَين أو أكثر (زجاجة + علبة هدايا…)
            </p>
          )}
          {components.length > 0 && (
            <ul className="divide-y divide-border rounded-lg border border-border">
              {components.map((part) => (
                <KitRow
                  key={part.product_id}
                  part={part}
                  view={views?.find((view) => view.product_id === part.product_id)}
                  onQuantity={(qty) => change(part.product_id, { qty })}
                  onRemove={() => write(components.filter((other) => other !== part))}
                />
              ))}
            </ul>
          )}
          {components.length > 0 && views && (
            <div className="rounded-lg bg-surface-variant px-3 py-1.5">
              <SummaryRow bold label="تكلفة الطقم" value={money.format(cost)} />
              <SummaryRow label="مجموع الأسعار المفردة" value={money.format(retail)} />
              <p className="text-secondary text-xs">ضع سعر بيع الطقم في «الأسعار» أعلاه</p>
            </div>
          )}
        </>
      )}
    </section>
  )
}

interface KitRowProps {
  part: BundleComponent
  /**
   * Undefined until the figures of this part have arrived; the row then shows the part's own name
   * and no figures.
   */
  view: KitComponentView | undefined
  onQuantity: (quantity: number) => void
  onRemove: () => void
}

function KitRow({ part, view, onQuantity, onRemove }: KitRowProps) {
  const money = useMoney()
  // Null means nobody is typing and the field shows the part's quantity. A string is the
  // unfinished text, which reaches the form on blur or Enter.
  const [typed, setTyped] = useState<string | null>(null)
  const name = view?.name || part.name

  /** What is no quantity leaves the one that was there. */
  function take(): void {
    // With 2 in the form, typing 0 or a word writes nothing, and clearing `typed` brings the 2
    // back. Typing 3 calls onQuantity(3).
    const quantity = parseQuantity(typed ?? '')
    if (quantity !== null && quantity > 0) onQuantity(quantity)
    setTyped(null)
  }

  return (
    <li className="flex items-center gap-2 px-3 py-1.5">
      <div className="min-w-0 flex-1">
        <div className="flex min-w-0 font-semibold text-sm">{name ? <Name>{name}</Name> : 'صنف'}</div>
        {view && (
          <p className="flex flex-wrap gap-x-1.5 text-secondary text-xs *:not-first:before:me-1.5 *:not-first:before:content-['·']">
            {view.is_service ? (
              <span>خدمة</span>
            ) : (
              <span>
                <span>متاح</span> <span className="num">{formatQty(view.stock_qty)}</span>{' '}
                <Name written>{view.unit}</Name>
              </span>
            )}
            <span>
              <span>تكلفة</span> <span className="num">{money.format(view.cost_price)}</span>
            </span>
            <span>
              <span>بيع</span> <span className="num">{money.format(view.sell_price)}</span>
            </span>
          </p>
        )}
      </div>
      <FigureInput
        className="w-20"
        aria-label={`كمية ${name ?? 'صنف'}`}
        value={typed ?? quantityText(part.qty)}
        onChange={(event) => setTyped(event.target.value)}
        onBlur={() => typed !== null && take()}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return
          // The product isn't complete by that.
          event.preventDefault()
          // take() also resets `typed` to null, so the blur that follows later does not write the
          // same quantity a second time.
          if (typed !== null) take()
        }}
      />
      <IconButton icon="delete" tone="danger" title="إزالة المكوّن" onClick={onRemove} />
    </li>
  )
}

/**
 * Gives the present figures of the parts with the quantities of the form. Undefined while nothing
 * has been loaded, which is also the case for an empty list, as the query is then disabled.
 */
function useKitComponents(components: readonly BundleComponent[]): KitComponentView[] | undefined {
  const api = useApi()
  // The ids alone form the query key, so changing a quantity asks the server nothing, while adding
  // or removing a part does.
  const ids = components.map((part) => part.product_id)
  const { data } = useQuery({
    queryKey: queryKeys.list('products', { bundleOf: ids }),
    // The answer also carries the quantities of the moment it was asked for. They go stale in the
    // cache and are replaced below.
    queryFn: () => bundleComponentsService.enrich(api, components),
    enabled: ids.length > 0,
    staleTime: 60_000,
    placeholderData: keepPreviousData,
  })
  // The quantities are those of the form, which may have changed since.
  return data?.flatMap((view) => {
    // A part loaded with quantity 1 and since changed to 3 gets 3 here, so a cost of 4 counts as
    // 12 in the total. While the previous answer stands in for a new one, it may still hold a
    // removed part, which is dropped.
    const part = components.find(({ product_id }) => product_id === view.product_id)
    return part ? { ...view, qty: part.qty } : []
  })
}
