import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { takeCompletedSale } from '#src/domain/sales/cart-handoff.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { preorderQueries } from '../preorders.ts'

/** The sale has delivered its preorder already: this has the lists read again. */
export default function PreorderAfterSale({ ctx }: SlotProps<'pos.afterSale'>) {
  const queries = useQueryClient()
  const saleId = ctx.sale.id
  useEffect(() => {
    if (!takeCompletedSale(saleId, 'preorder')) return
    for (const queryKey of preorderQueries) void queries.invalidateQueries({ queryKey })
  }, [saleId, queries])
  return null
}
