/*
 * Dialog for assigning one tax template to many products at once. The full product list is loaded
 * once and narrowed in the browser by matching, while the ticked ids live in a separate set that
 * filtering does not touch. Submitting sends the whole set with the template id to
 * taxRatesApi.assign, so products ticked under an earlier search are included even when they are
 * not in view.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import {
  type TaxedProduct,
  type TaxRate,
  taxRateQueries,
  taxRatesApi,
} from '#src/domain/accounting/tax-rates.ts'
import { useActiveCategories } from '#src/domain/catalogue/categories.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar } from '#src/ui/card.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { FormDialog } from '#src/ui/form-dialog.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name, shippedName } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { DebouncedSearch } from '#src/ui/search-input.tsx'
import { useAction } from '#src/ui/use-action.ts'

/** Gives the template to products that are searched and ticked. */
export function ApplyTaxTemplateDialog({ template, onClose }: { template: TaxRate; onClose: () => void }) {
  const api = useApi()
  const products = useQuery({
    queryKey: queryKeys.list('products', 'tax_assign'),
    queryFn: () => taxRatesApi.products(api),
  })
  const categories = useActiveCategories().data ?? []
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState('')
  // Holds ids rather than products, so a tick survives a refetch that replaces the product
  // objects. The set is typed read-only because changes must go through a new set.
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())
  // Stays undefined until the products arrive, which differs from an empty array, meaning that
  // nothing matched. The select-visible button treats both as nothing to select.
  const shown = useMemo(
    () => products.data && matching(products.data, search, category),
    [products.data, search, category],
  )
  // Flips one product. Set.delete returns true when the id was there, so a ticked id is removed
  // and the add is skipped; otherwise it is added. With a and b ticked, toggling b leaves a, and
  // toggling c gives a, b and c.
  const toggle = ({ id }: TaxedProduct) =>
    setChosen((now) => {
      // Copied first because React skips the update when it gets the same set object back, even if
      // its contents changed.
      const next = new Set(now)
      if (!next.delete(id)) next.add(id)
      return next
    })
  const apply = useAction({
    // The ids come in as an argument and the template id from the props; the value that assign
    // resolves to is the count named in the success message.
    call: (ids: readonly string[]) => taxRatesApi.assign(api, ids, template.id),
    success: (count) => `طُبِّق القالب على ${count} صنف`,
    failure: 'تعذّر تطبيق القالب',
    refresh: taxRateQueries,
    onDone: onClose,
  })
  // There are no text fields to validate, so a small hand-made form object stands in for useForm:
  // its check passes, and it counts as changed once something is ticked. Submit is disabled while
  // the set is empty. Selecting the visible rows adds them to the earlier ticks, so 3 ticked plus
  // 5 visible, of which 1 is already ticked, gives 7; clearing drops hidden ticks too.
  return (
    <FormDialog
      size="lg"
      title={<RecordTitle what="تطبيق على أصناف" name={`«${shippedName(template.name)}»`} />}
      form={{ check: () => true, changed: chosen.size > 0 }}
      busy={apply.busy}
      disabled={chosen.size === 0}
      submitLabel={apply.busy ? 'جارٍ التطبيق…' : 'تطبيق'}
      onSubmit={() => apply.run([...chosen])}
      onClose={onClose}
      actions={<span className="me-auto self-center text-secondary text-sm">{`محدَّد: ${chosen.size}`}</span>}
    >
      <FilterBar>
        <DebouncedSearch
          autoFocus
          className="min-w-48 flex-1"
          delay={150}
          value={search}
          onChange={setSearch}
          placeholder="بحث بالاسم أو الباركود"
        />
        <SelectField
          names
          aria-label="القسم"
          placeholder="كل الأقسام"
          value={category}
          onChange={(event) => setCategory(event.target.value)}
          options={categories.map(({ id, name }) => ({ value: id, label: name }))}
        />
        <Button
          size="sm"
          disabled={!shown?.length}
          onClick={() => setChosen(new Set([...chosen, ...(shown ?? []).map(({ id }) => id)]))}
        >
          تحديد الظاهر
        </Button>
        <Button size="sm" disabled={chosen.size === 0} onClick={() => setChosen(new Set())}>
          إلغاء التحديد
        </Button>
      </FilterBar>
      <ListBody
        dense
        query={products}
        rows={shown}
        rowKey={({ id }) => id}
        onRowClick={toggle}
        columns={[
          {
            key: 'tick',
            width: 44,
            cell: (product) => (
              <input
                type="checkbox"
                aria-label={product.name}
                translate="no"
                checked={chosen.has(product.id)}
                onChange={() => toggle(product)}
                className="size-5 align-middle accent-primary"
              />
            ),
          },
          {
            key: 'name',
            header: 'الصنف',
            // The badge marks products that already carry this template. It is information only:
            // such products can still be ticked and are then sent with the rest.
            cell: ({ name, tax_rate_id }) => (
              <span className="flex min-w-0 items-center gap-2">
                <Name className="font-semibold">{name}</Name>
                {tax_rate_id === template.id && <ToneBadge tone="success">مُسنَد لهذا القالب</ToneBadge>}
              </span>
            ),
          },
          {
            key: 'barcode',
            header: 'الباركود',
            ltr: true,
            hideOnMobile: true,
            cell: ({ barcode }) => barcode,
          },
        ]}
        empty={{ title: 'لا توجد أصناف مطابقة' }}
      />
    </FormDialog>
  )
}

/**
 * An empty category lets every category through, and both conditions must hold otherwise. The
 * search text is prepared once by searched, and the resulting test is reused for the name and
 * barcode of each product.
 */
function matching(products: readonly TaxedProduct[], search: string, category: string): TaxedProduct[] {
  const isFound = searched(search)
  return products.filter(
    ({ category_id, name, barcode }) => (!category || category_id === category) && isFound(name, barcode),
  )
}
