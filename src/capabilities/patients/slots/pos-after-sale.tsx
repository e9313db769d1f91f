import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { takeCompletedSale } from '#src/domain/sales/cart-handoff.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { appointmentQueries } from '../use-patients.ts'

/** The sale has closed its appointment already, wherever the till had it from: the lists are read again. */
export default function AppointmentAfterSale({ ctx }: SlotProps<'pos.afterSale'>) {
  const queries = useQueryClient()
  const saleId = ctx.sale.id
  useEffect(() => {
    takeCompletedSale(saleId, 'appointment')
    for (const queryKey of appointmentQueries) void queries.invalidateQueries({ queryKey })
  }, [saleId, queries])
  return null
}
