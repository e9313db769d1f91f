import { useState } from 'react'
import { usePriceLists } from '#src/domain/catalogue/price-lists.ts'
import { PriceListItemsScreen } from './price-list-items-screen.tsx'
import { PriceListsScreen } from './price-lists-screen.tsx'
import { useCustomerCounts } from './use-price-list-figures.ts'

/** The store's price lists, or the lines of the one that is open. */
export default function PriceListsPage() {
  const query = usePriceLists()
  const customers = useCustomerCounts()
  const [openId, setOpenId] = useState<string | null>(null)
  // Somebody else may have deleted it: then the lists show.
  const open = query.data?.find(({ id }) => id === openId)
  if (open) {
    return (
      <PriceListItemsScreen
        list={open}
        customers={customers?.get(open.id) ?? 0}
        onBack={() => setOpenId(null)}
      />
    )
  }
  return <PriceListsScreen query={query} customers={customers} onOpen={({ id }) => setOpenId(id)} />
}
