/*
 * Offers the known claim statuses as a menu and saves the one picked for the claim's sale. The
 * present status can't be picked again, and while a change is running all entries are disabled, so
 * a second one can't start from this menu.
 */
import { type ClaimStatus, claimStatuses } from '#src/domain/customers/claim-statuses.ts'
import { ActionsMenu } from '#src/ui/popover-menu.tsx'
import type { InsuranceClaimRow } from './claims.ts'
import { useSetClaimStatus } from './use-insurance.ts'

/** Says how far a claim has come. */
export function ClaimStatusMenu({ claim: { sale_id: saleId, status } }: { claim: InsuranceClaimRow }) {
  const change = useSetClaimStatus()
  return (
    <ActionsMenu
      title="حالة المطالبة"
      icon="verified_user"
      actions={claimStatuses.rows.map(({ key, label }) => ({
        key,
        label: `الحالة: ${label}`,
        disabled: key === status || change.busy,
      }))}
      onSelect={(key) => void change.run({ saleId, status: key as ClaimStatus })}
    />
  )
}
