import { useMutation } from '@tanstack/react-query'
import { getBusinessName } from '#src/core/brand/business-name.ts'
import { shouldRetryQuery } from '#src/core/query-client.ts'
import { useApi } from '#src/core/runtime.tsx'
import { printDocumentHtml } from '#src/ui/report-print.ts'
import { toast } from '#src/ui/toast.tsx'
import { kitchenTicketHtml, type TicketOrder } from './kitchen-ticket.ts'

type PrintedTicket = { orderId: string; printed: { id: string; pieces: number }[] }

/**
 * Tells the server which dishes of an order stand on a ticket: the kitchen cooks from paper, too, and what it has cooked for
 * nobody has to be explained. The paper waits for no line, and the server hears of it when there is one again.
 */
export function useNoteTicket(): (ticket: PrintedTicket) => void {
  const api = useApi()
  const { mutate } = useMutation({
    mutationFn: ({ orderId, printed }: PrintedTicket) =>
      api.rpc('order_change', { p_order_id: orderId, p_changes: { printed } }),
    networkMode: 'online',
    retry: shouldRetryQuery,
  })
  return (ticket) => {
    if (ticket.printed.length > 0) mutate(ticket)
  }
}

/** Prints what the kitchen cooks from. It sends nothing, or all courses would begin at once. */
export function usePrintTicket(): (order: TicketOrder & { id: string }, course?: number) => void {
  const note = useNoteTicket()
  return (order, course) => {
    const waiting = order.order_items.filter((item) => item.status === 'pending')
    const printed = waiting.map(({ id, quantity }) => ({ id, pieces: quantity }))
    const html = kitchenTicketHtml(order, { businessName: getBusinessName(), course: course ?? null })
    void printDocumentHtml(html).then(() => note({ orderId: order.id, printed }), toast.error)
  }
}
