/*
 * Shows the number of pending delivery notes on the dashboard, with a link to the list. The outer
 * component only checks the permission; the query lives in the inner one, which is mounted after
 * that check, so a user without the permission sends no request.
 */
import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { useHasPermission } from '#src/access/use-access.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { deliveryNotesService } from '../delivery-notes.ts'

/** What is on its way now, whatever period the dashboard shows. */
export default function DeliveryPendingCard({ ctx }: SlotProps<'dashboard.cards'>) {
  // Without the permission this is false, which React renders as nothing.
  return useHasPermission('delivery_notes') && <PendingNotes compact={ctx.compact} />
}

function PendingNotes({ compact }: { compact: boolean }) {
  const api = useApi()
  // Asked again each minute, so the figure follows changes made on other devices. The dashboard's
  // period is not part of the key, as the count does not depend on it.
  const query = useQuery({
    queryKey: queryKeys.list('delivery_notes', 'pending-count'),
    queryFn: () => deliveryNotesService.pendingCount(api),
    refetchInterval: 60_000,
  })
  return (
    <QueryCard
      title="سندات التوصيل"
      action={
        <Link to="/delivery-notes" className="touch-target font-bold text-accent-ink text-sm hover:underline">
          السندات
        </Link>
      }
      query={query}
      failure="تعذّر تحميل السندات"
      className={classNames(compact && 'gap-1.5! p-3!')}
    >
      {(count) => (
        <div className="flex items-center gap-3">
          <Icon
            name="local_shipping"
            size={28}
            className={count > 0 ? 'text-accent-ink' : 'text-secondary'}
          />
          <b className="num text-2xl">{count}</b>
          <span className="text-secondary text-sm">توصيلات قيد التنفيذ</span>
        </div>
      )}
    </QueryCard>
  )
}
