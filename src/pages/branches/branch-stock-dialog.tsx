/*
 * Shows what one branch holds, with a search over the product rows. The whole stock of the branch
 * is fetched once, and each search then filters the rows in memory through stockFound. The dialog
 * only reads; nothing in it changes stock.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { Branch } from '#src/domain/catalogue/stock-records.ts'
import { branchesApi, stockFound } from '#src/domain/stock/branches.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { ListBody } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'

export function BranchStockDialog({ branch, onClose }: { branch: Branch; onClose: () => void }) {
  const api = useApi()
  // Not part of the query key, so typing sends no request and only changes which rows are shown.
  const [search, setSearch] = useState('')
  // Read once: a place may hold twenty thousand products.
  const query = useQuery({
    queryKey: queryKeys.list('branch_stock', { branch: branch.id }),
    queryFn: () => branchesApi.stock(api, branch.id),
  })
  // Memoised because the filter may run over a very long list: it works again only when the rows
  // or the text change, not on other renders. It stays undefined until the stock has arrived, so
  // the list is not handed an empty result too early.
  const shown = useMemo(() => query.data && stockFound(query.data, search), [query.data, search])
  return (
    <Modal
      open
      size="lg"
      title={
        <>
          أرصدة <Name shipped>{branch.name}</Name>
        </>
      }
      onClose={onClose}
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
      <SearchInput value={search} onChange={setSearch} placeholder="ابحث عن صنف" className="mb-3" />
      <ListBody
        dense
        query={query}
        rows={shown}
        rowKey={({ id }) => id}
        columns={[
          { key: 'name', header: 'الصنف', cell: ({ product_name }) => <Name>{product_name}</Name> },
          {
            key: 'barcode',
            header: 'الباركود',
            ltr: true,
            hideOnMobile: true,
            cell: ({ barcode }) => barcode || '—',
          },
          {
            key: 'qty',
            header: withEnglish('الرصيد', 'Stock'),
            align: 'figure',
            // Stock below zero is allowed for and stands out: -2 takes the danger colour, 0 the
            // faint one, and 5 the normal text colour. The test uses the exact quantity, not the
            // shortened text that is displayed.
            cell: ({ qty, unit }) => (
              <b
                className={classNames(
                  'whitespace-nowrap',
                  qty < 0 && 'text-danger',
                  qty === 0 && 'text-hint',
                )}
              >
                <span className="num">{formatQtyCompact(qty)}</span> {unit}
              </b>
            ),
          },
        ]}
        empty={{ icon: 'inventory', title: 'لا أرصدة في هذا الفرع' }}
      />
    </Modal>
  )
}
