/*
 * Adds a button to a customer's details that opens the ticket list narrowed to that customer. Its
 * label starts without a number, gains the total when that arrives, and names the open tickets
 * only when there are some.
 */
import { useQuery } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'
import { repairsService } from '../tickets.ts'
import { useRepairOpenSummary } from '../use-repairs.ts'

/** Leads to the customer's tickets, and says how many there are. */
export default function CustomerRepairsAction(props: SlotProps<'customer.detailActions'>) {
  // The inner component is mounted only with access to the page, so its queries don't run for
  // others; hooks can't be called conditionally within one component.
  return useCanAccess('/repairs').allowed && <TicketsOfCustomer {...props} />
}

function TicketsOfCustomer({ ctx: { customer } }: SlotProps<'customer.detailActions'>) {
  const api = useApi()
  const navigate = useNavigate()
  const all = useQuery({
    queryKey: queryKeys.list('repair_orders', { countOf: customer.id }),
    queryFn: () => repairsService.countOf(api, customer.id),
  }).data
  const open = useRepairOpenSummary(customer.id).data?.open ?? 0
  return (
    <Button
      icon="build"
      onClick={() => void navigate(`/repairs?customer=${encodeURIComponent(customer.id)}`)}
    >
      {all === undefined
        ? 'تذاكر العميل'
        : open > 0
          ? `تذاكر العميل (${all} · ${open} مفتوحة)`
          : `تذاكر العميل (${all})`}
    </Button>
  )
}
