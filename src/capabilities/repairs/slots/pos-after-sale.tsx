import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { takeCompletedSale } from '#src/domain/sales/cart-handoff.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { toast } from '#src/ui/toast.tsx'
import { repairQueries } from '../use-repairs.ts'

/** The sale has closed its ticket already: this says so, and has the tickets read again. */
export default function RepairAfterSale({ ctx }: SlotProps<'pos.afterSale'>) {
  const queries = useQueryClient()
  const saleId = ctx.sale.id
  useEffect(() => {
    const sold = takeCompletedSale(saleId, 'repair')
    if (!sold) return
    toast.success(`تم تسليم التذكرة ${sold.refLabel ?? ''} وربطها بالفاتورة ${sold.invoiceNumber}`)
    for (const queryKey of repairQueries) void queries.invalidateQueries({ queryKey })
  }, [saleId, queries])
  return null
}
