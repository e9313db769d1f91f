/*
 * Puts a card on the dashboard with the insurers' combined debt and the number of pending claims.
 * The two figures come from separate queries: the card's own loading follows the insurers, and the
 * claims tile shows its own placeholder until its count arrives.
 */
import { Link } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { QueryCard } from '#src/ui/query-card.tsx'
import { insuranceReceivables } from '../insurers.ts'
import { useClaimTotals, useInsurers } from '../use-insurance.ts'

export default function InsuranceDashboardCard({ ctx: { compact } }: SlotProps<'dashboard.cards'>) {
  // The access check sits outside the card, so neither query is started for someone who may not
  // open the insurers page.
  return useCanAccess('/insurers').allowed && <ReceivablesCard compact={compact} />
}

/**
 * Null days leave the period open, so pending claims are asked for whatever their age.
 */
const waiting = { p_from: null, p_to: null, p_status: 'pending' } as const

/** What insurers owe now, and the claims that nobody has sent yet. */
function ReceivablesCard({ compact }: { compact: boolean }) {
  const money = useMoney()
  const pending = useClaimTotals(waiting)
  return (
    <QueryCard
      title="ذمم التأمين"
      action={
        <Link to="/insurers" className="touch-target font-bold text-accent-ink text-sm hover:underline">
          المطالبات
        </Link>
      }
      query={useInsurers('', { renewed: true })}
      failure="تعذّر تحميل ذمم التأمين"
      className={classNames(compact && 'gap-1.5! p-3!')}
    >
      {(rows) => {
        // With two decimals, balances of 100, 0.004 and -20 give 3 insurers, 1 debtor and a total
        // shown as 80.00: the negative balance lowers the sum.
        const { insurers, debtors, balance } = insuranceReceivables(rows, (owed) => money.round(owed) > 0)
        return (
          <div className="grid grid-cols-2 gap-2">
            <StatTile
              icon="verified_user"
              tone={money.round(balance) > 0 ? 'danger' : 'success'}
              label={debtors > 0 ? `${debtors} من ${insurers} شركة مدينة` : `${insurers} شركة`}
              value={money.format(balance)}
            />
            <StatTile
              icon="pending"
              label="مطالبة بانتظار الإرسال"
              value={pending.isLoading ? '…' : (pending.data?.claims ?? 0)}
            />
          </div>
        )
      }}
    </QueryCard>
  )
}
