/*
 * Lets somebody search the products by name and hands the chosen one to the caller. The typed text
 * is both the key of the query and the argument of the search, so a new text starts a new search
 * or takes a cached answer. What comes back is filtered against the ids that the caller rules out,
 * then listed as buttons with the stock beside the name. A pick only calls onPick: closing the
 * dialog is up to the caller.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { productsApi } from '#src/domain/catalogue/products.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { EmptyState, ErrorState, LoadingBlock } from '#src/ui/states.tsx'

export interface AlternativePickerDialogProps {
  excludeIds: readonly string[]
  onClose: () => void
  onPick: (product: ProductRecord) => void
}

export function AlternativePickerDialog({ excludeIds, onClose, onPick }: AlternativePickerDialogProps) {
  const api = useApi()
  const [search, setSearch] = useState('')
  // The previous results stay on screen while those for a new text load. Without that the list
  // would give way to the loading block whenever the text changes.
  const query = useQuery({
    queryKey: queryKeys.list('products', { found: search }),
    queryFn: () => productsApi.search(api, search, 20),
    placeholderData: keepPreviousData,
  })
  // Undefined while there is no answer, an empty array when nothing is left after the filter: the
  // markup below tells loading and failure from "no results" by this difference.
  const products = query.data?.filter(({ id }) => !excludeIds.includes(id))
  return (
    <Modal open title="اختيار صنف بديل" onClose={onClose} footer={<Button onClick={onClose}>إلغاء</Button>}>
      <SearchInput
        autoFocus
        delay={250}
        value={search}
        onChange={setSearch}
        placeholder="ابحث باسم الصنف..."
      />
      <div className="-mx-2 mt-3 h-[50dvh] overflow-y-auto">
        {products?.map((product) => (
          <button
            key={product.id}
            type="button"
            onClick={() => onPick(product)}
            className="flex min-h-11 w-full items-center justify-between gap-3 rounded-lg px-2 text-start text-sm -outline-offset-2 hover:bg-surface-variant"
          >
            <Name className="font-semibold">{product.name}</Name>
            <span className="num text-secondary text-xs">{formatQtyCompact(product.stock_qty)}</span>
          </button>
        ))}
        {products?.length === 0 && <EmptyState title="لا توجد نتائج" />}
        {!products &&
          (query.error ? (
            <ErrorState error={query.error} onRetry={() => void query.refetch()} />
          ) : (
            <LoadingBlock label="جارٍ البحث…" />
          ))}
      </div>
    </Modal>
  )
}
