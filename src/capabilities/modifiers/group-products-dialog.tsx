/*
 * Ticks the products that a group is offered with and saves just the difference. The stored links
 * are the starting point, and the user's ticks replace them as a whole set once the first tick is
 * made. Added and removed products are worked out on each render from those two sets, and they
 * decide both whether the form counts as changed and what is sent. The search narrows the rows on
 * screen but leaves the ticks alone.
 */
import { useState } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import type { ModifierGroup } from '#src/domain/catalogue/modifiers.ts'
import type { PickerProduct } from '#src/domain/catalogue/records.ts'
import { usePickerProducts } from '#src/domain/catalogue/use-products.ts'
import { FormDialog } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { TickList } from '#src/ui/tick-rows.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { modifierGroupsService, modifierQueries, useGroupProductLinks } from './groups.ts'

/** Drawing more than this helps nobody to find a product. */
const shownAtOnce = 300

export interface GroupProductsDialogProps {
  group: ModifierGroup
  onClose: () => void
}

/** Says which products a group is offered with. */
export function GroupProductsDialog({ group, onClose }: GroupProductsDialogProps) {
  const api = useApi()
  const products = usePickerProducts()
  const links = useGroupProductLinks(group.id)
  // Empty while the links are still being read, since a Set made from undefined has no members.
  // The form stays disabled until then, so this empty set is not taken for a group without
  // products.
  const before = new Set(links.data)
  // Null until the first tick, so the list follows the stored links for as long as the user has
  // touched nothing.
  const [changed, setChanged] = useState<ReadonlySet<string> | null>(null)
  const chosen = changed ?? before
  const [search, setSearch] = useState('')
  // With a and b stored and b and c ticked, c is added and a removed. Ticking a product and
  // unticking it again leaves both lists empty, and the form unchanged.
  const added = [...chosen].filter((id) => !before.has(id))
  const removed = [...before].filter((id) => !chosen.has(id))

  const save = useAction({
    // Both lists travel in one call, each product id paired with this group's id.
    call: (change: { added: string[]; removed: string[] }) => {
      const linkOf = (product_id: string) => ({ product_id, group_id: group.id })
      return modifierGroupsService.changeLinks(api, {
        added: change.added.map(linkOf),
        removed: change.removed.map(linkOf),
      })
    },
    success: 'تم حفظ ربط الأصناف',
    refresh: modifierQueries,
    onDone: onClose,
  })

  // The count covers the ticks in the whole set, including products that the search or the row
  // limit keeps off the screen. The limit is applied after the search, so a product beyond the
  // first 300 can still be reached by typing.
  return (
    <FormDialog
      title={<RecordTitle what="أصناف مجموعة" name={`«${group.name}»`} />}
      form={{ check: () => true, changed: added.length + removed.length > 0 }}
      busy={save.busy}
      disabled={!links.data}
      onClose={onClose}
      onSubmit={() => save.run({ added, removed })}
      actions={
        <span className="me-auto self-center text-secondary text-sm">{`${chosen.size} صنف مرتبط`}</span>
      }
    >
      <SearchInput
        value={search}
        onChange={setSearch}
        placeholder="ابحث بالاسم أو الباركود"
        aria-label="بحث"
      />
      <QueryBody query={links}>
        {() => (
          <QueryBody query={products}>
            {(all) => (
              <TickList
                label="الأصناف"
                rows={matching(all, search).slice(0, shownAtOnce)}
                rowKey={({ id }) => id}
                value={chosen}
                onChange={setChanged}
                empty="لا أصناف مطابقة"
              >
                {(product) => (
                  <span className="flex min-w-0 items-baseline gap-3">
                    <span className="flex min-w-0 flex-1">
                      <Name>{product.name}</Name>
                    </span>
                    <span className="num text-secondary text-xs">{product.barcode}</span>
                  </span>
                )}
              </TickList>
            )}
          </QueryBody>
        )}
      </QueryBody>
    </FormDialog>
  )
}

/**
 * A product is matched on its name and its barcode together, with the matcher built once for the
 * whole list.
 */
function matching(products: readonly PickerProduct[], search: string): readonly PickerProduct[] {
  const isFound = searched(search)
  return products.filter(({ name, barcode }) => isFound(name, barcode))
}
