/*
 * Puts one button on a sale: it shows the number and status of the sale's note and leads to the
 * list, or, if there is no note, opens the delivery page with an address that begins one for this
 * sale.
 */
import { useQuery } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { useHasPermission } from '#src/access/use-access.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { deliveryNotesService, deliveryStatuses, deliveryStatusInfo } from '../delivery-notes.ts'

/** Leads to the delivery note of this sale, or begins one. */
export default function SaleDeliveryNoteAction({ ctx: { sale } }: SlotProps<'sale.detailActions'>) {
  const api = useApi()
  const navigate = useNavigate()
  const isAllowed = useHasPermission('delivery_notes')
  // Without the permission the query stays off and `notes` stays undefined.
  const notes = useQuery({
    queryKey: queryKeys.list('delivery_notes', { saleId: sale.id }),
    queryFn: () => deliveryNotesService.bySale(api, sale.id),
    enabled: isAllowed,
  }).data
  // Takes the first row as the newest, so this relies on the order in which `bySale` answers.
  const newest = notes?.[0]
  // A voided sale gets no button to begin a note, but a note it already has stays reachable.
  if (!isAllowed || (!newest && sale.isVoided)) return null
  if (!newest) {
    return (
      <Button
        size="sm"
        icon="local_shipping"
        onClick={() => void navigate(`/delivery-notes?new=1&sale=${encodeURIComponent(sale.id)}`)}
      >
        سند توصيل لهذه الفاتورة
      </Button>
    )
  }
  return (
    <Button size="sm" icon="local_shipping" onClick={() => void navigate('/delivery-notes')}>
      <span className="num">{newest.note_number}</span>
      <Badge {...deliveryStatuses.badge(deliveryStatusInfo(newest.status).key)} />
    </Button>
  )
}
