/*
 * Lets the cashier build the list of goods taken in an exchange. A picked or scanned product is
 * checked against the stock and then added, or its quantity is raised by one; products tracked by
 * serial also get a choice of the numbers that go out. The list belongs to the parent and changes
 * only through onChange, while a ref holds the newest version so that quick scans build on each
 * other. Whether the serials match the quantity is not enforced here but checked when the dialog
 * is confirmed.
 */
import { useQuery } from '@tanstack/react-query'
import { useLayoutEffect, useRef, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatQty } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import { IconButton } from '#src/ui/button.tsx'
import { ChipPicker } from '#src/ui/chip-picker.tsx'
import { Name } from '#src/ui/name.tsx'
import { ProductSearchPicker } from '#src/ui/product-picker.tsx'
import { SearchBox } from '#src/ui/search-input.tsx'
import { SectionTitle, SummaryRow } from '#src/ui/summary.tsx'
import { toast } from '#src/ui/toast.tsx'
import { startingPrice } from '../../cart/unit-price.ts'
import { serialAvailabilityApi } from '../../catalogue/availability.ts'
import { posProductsApi } from '../../catalogue/pos-catalogue.ts'
import type { PosProduct } from '../../catalogue/records.ts'
import { usePosFeatures } from '../../settings/pos-settings.ts'
import { availableStock, type Replacement } from './give-back.ts'

interface ReplacementsProps {
  replacements: readonly Replacement[]
  total: number
  onChange: (replacements: readonly Replacement[]) => void
}

/** The goods that the customer takes instead. */
export function Replacements({ replacements, total, onChange }: ReplacementsProps) {
  const api = useApi()
  const money = useMoney()
  const { wholesale } = usePosFeatures()

  // The next code may be scanned before the last one is drawn.
  const latest = useRef(replacements)
  // Takes over changes made by the parent, such as corrected prices after a failed sale. As a
  // layout effect it runs right after the new list is drawn, before the browser paints.
  useLayoutEffect(() => {
    latest.current = replacements
  }, [replacements])
  // Writes the ref before telling the parent, so a second change in the same moment starts from
  // this one and does not undo it.
  const set = (next: readonly Replacement[]) => {
    latest.current = next
    onChange(next)
  }
  // Finds the row by product id, so a product has at most one row; if it was removed in the
  // meantime, nothing changes.
  const patch = (product: PosProduct, change: Partial<Replacement>) =>
    set(latest.current.map((one) => (one.product.id === product.id ? { ...one, ...change } : one)))

  // Adds one piece per call. With a stock of 2, the first scan makes a row, the second raises it
  // to 2, and the third only brings the warning.
  async function add(product: PosProduct): Promise<void> {
    const stock = await availableStock(api, product)
    // Read after the wait for the stock, not before: two fast scans would otherwise both start
    // from the old quantity and one piece would be lost.
    const quantity = (latest.current.find((one) => one.product.id === product.id)?.quantity ?? 0) + 1
    if (quantity > stock) {
      toast.warning(`المخزون غير كافٍ (متاح: ${stock.toFixed(0)})`)
    } else if (quantity > 1) {
      // Price and chosen serials stay as they are; one more serial then has to be picked.
      patch(product, { quantity })
    } else {
      const unitPrice = startingPrice(product, wholesale)
      set([...latest.current, { product, quantity, unitPrice, serials: [] }])
    }
  }

  return (
    <section className="rounded-lg border border-accent/35 bg-accent-light/40 p-3">
      <SectionTitle>المنتجات البديلة</SectionTitle>
      <ProductSearchPicker
        label="ابحث عن منتج بديل"
        placeholder="اسم أو باركود"
        takesDialogScans
        source={{
          // At most 20 hits are asked for.
          search: (text) => posProductsApi.search(api, text, 20),
          byBarcode: (code) => posProductsApi.byBarcode(api, code),
          byUnitBarcode: async () => null,
        }}
        onPick={(product) => void add(product).catch(toast.error)}
      />
      {replacements.length > 0 && (
        <ul className="mt-2 divide-y divide-border">
          {replacements.map((replacement) => (
            <li key={replacement.product.id} className="py-1.5">
              <div className="flex flex-wrap items-center gap-x-3">
                <span className="min-w-40 flex-1 font-bold">
                  <Name className="name-lines whitespace-normal">{replacement.product.name}</Name>
                </span>
                <span className="num text-secondary text-sm">
                  {formatQty(replacement.quantity)} × {money.format(replacement.unitPrice)}
                </span>
                <span className="num w-24 text-end font-bold">
                  {money.format(replacement.quantity * replacement.unitPrice)}
                </span>
                <IconButton
                  icon="close"
                  title="حذف"
                  tone="danger"
                  onClick={() => set(replacements.filter((one) => one !== replacement))}
                  className="size-10"
                />
              </div>
              {replacement.product.track_serial && (
                <SerialsGoingOut
                  replacement={replacement}
                  onChange={(serials) => patch(replacement.product, { serials })}
                />
              )}
            </li>
          ))}
          <li className="pt-1.5">
            <SummaryRow label="إجمالي البديل" value={money.format(total)} bold />
          </li>
        </ul>
      )}
    </section>
  )
}

/** Chips in view at a time; a shop with hundreds of phones types or scans the number. */
const shownSerials = 8

/**
 * Offers the available serials of one product and reports the chosen ones as full records. The
 * search box appears only when there are more numbers than fit as chips, so from the ninth on.
 */
function SerialsGoingOut({
  replacement: { product, quantity, serials },
  onChange,
}: {
  replacement: Replacement
  onChange: (serials: Replacement['serials']) => void
}) {
  const api = useApi()
  const [text, setText] = useState('')
  // Empty until the answer arrives, so no chips are offered before that.
  const { data: inStock = [] } = useQuery({
    queryKey: queryKeys.list('serial_numbers', { available: product.id }),
    queryFn: () => serialAvailabilityApi.available(api, product.id),
  })
  const isFound = searched(text)
  const matching = inStock.filter(({ serial }) => isFound(serial))
  // Rebuilds the choice from the stock list, whatever the search hides. A number chosen twice
  // counts once, the order follows the stock, and a number that has left the stock drops out.
  const choose = (chosen: readonly string[]) =>
    onChange(inStock.filter(({ serial }) => chosen.includes(serial)))
  const chosen = serials.map(({ serial }) => serial)
  return (
    <div className="flex flex-col gap-1.5 pb-1">
      {inStock.length > shownSerials && (
        <SearchBox
          data-takes-scans
          aria-label="بحث في الأرقام التسلسلية"
          placeholder="امسح الرقم التسلسلي أو اكتب جزءاً منه"
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => {
            const [only] = matching
            // Enter takes a serial only if the text leaves exactly one. With several matches or
            // none, the cashier has to type more or tap a chip.
            if (event.key !== 'Enter' || matching.length !== 1 || !only) return
            event.preventDefault()
            choose([...chosen, only.serial])
            // Empties the box for the next scan.
            setText('')
          }}
        />
      )}
      <ChipPicker
        label={`أي الأرقام التسلسلية تخرج؟ (${serials.length} من ${formatQty(quantity)})`}
        options={matching.slice(0, shownSerials).map(({ serial }) => serial)}
        value={chosen}
        onChange={choose}
      />
    </div>
  )
}
