import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { takeCompletedSale } from '#src/domain/sales/cart-handoff.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { prescriptionQueries } from '../use-prescriptions.ts'

/** The sale has dispensed its prescription already, wherever the till had it from: the lists are read again. */
export default function RxAfterSale({ ctx }: SlotProps<'pos.afterSale'>) {
  const queries = useQueryClient()
  const saleId = ctx.sale.id
  useEffect(() => {
    takeCompletedSale(saleId, 'prescription')
    for (const queryKey of prescriptionQueries) void queries.invalidateQueries({ queryKey })
  }, [saleId, queries])
  return null
}
