/*
 * Shows the insurance claim of one sale among the sale's detail actions: the insurer, the share it
 * owes, the claim's status and a menu for that status.
 */
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { claimStatuses } from '#src/domain/customers/claim-statuses.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { ClaimStatusMenu } from '../claim-status-menu.tsx'
import { useClaimOfSale } from '../use-insurance.ts'

/** What an insurer owes of this sale, and how far the claim has come. */
export default function SaleClaimAction({ ctx: { sale } }: SlotProps<'sale.detailActions'>) {
  const money = useMoney()
  // The permission serves as the hook's `enabled` flag, so without it no request is sent.
  const { data: claim } = useClaimOfSale(sale.id, useHasPermission('customers'))
  // Nothing is drawn while the claim loads, either.
  if (!claim) return null
  return (
    <span className="inline-flex min-w-0 flex-wrap items-center gap-x-2 text-sm">
      <span>مطالبة</span>
      <Name>{claim.insurer_name ?? 'شركة التأمين'}</Name>
      <b className="num">{money.format(claim.share)}</b>
      <Badge {...claimStatuses.badge(claim.status)} />
      <ClaimStatusMenu claim={claim} />
    </span>
  )
}
