import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { z } from 'zod'
import { toldTogether } from '#src/core/language/language.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { takeCompletedSale } from '#src/domain/sales/cart-handoff.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { toast } from '#src/ui/toast.tsx'
import { orderQueries } from '../dining-service.ts'

/** How far an order is paid. */
const orderProgress = rpcObject(
  'order_apply_sale',
  z.object({
    order_id: z.string(),
    closed: z.boolean(),
    items: z.number().default(0),
    covered_items: z.number().default(0),
    sales: z.number().default(0),
    parts: z.number().nullish(),
  }),
)

/** The sale has settled its order already: this says what is left to pay. */
export default function DineInAfterSale({ ctx }: SlotProps<'pos.afterSale'>) {
  const api = useApi()
  const queries = useQueryClient()
  const saleId = ctx.sale.id
  useEffect(() => {
    const sold = takeCompletedSale(saleId, 'order')
    if (!sold) return
    void orderProgress(api, { p_order_id: sold.refId, p_sale_id: saleId })
      .then(({ closed, parts, sales, items, covered_items: covered }) => {
        if (closed) return
        const rest = parts
          ? `بقي ${parts - sales} من ${parts} فواتير`
          : `بقي ${items - covered} بند غير مفوتر`
        toast.info(toldTogether(`فاتورة جزئية للطلب ${sold.refLabel ?? ''}`, rest))
      })
      // Nothing is lost: the page of the orders shows what is left.
      .catch(() => undefined)
    for (const queryKey of orderQueries) void queries.invalidateQueries({ queryKey })
  }, [saleId, api, queries])
  return null
}
