/*
 * Offers the cashier a split of the bill when the chosen customer has a policy with a known
 * insurer. The policy and the insurer are read together, the copay percentage divides the total,
 * and the resulting claim is handed to the checkout along with the insurer as the party that owes
 * the share. The claim is derived anew on each render from the total, the percentage and the
 * switch, so it follows changes to the bill.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { ApiClient } from '#src/core/api-client.ts'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  buildInsuranceClaim,
  isPolicyActive,
  parseInsurancePolicy,
  splitCopay,
} from '#src/domain/customers/insurance-policy.ts'
import { readCustomer } from '#src/domain/customers/read-customer.ts'
import type { CheckoutExtraContext, SlotProps } from '#src/extensions/slots.ts'
import { useCheckoutValues } from '#src/extensions/use-checkout-values.ts'
import { DotLine } from '#src/ui/dot-line.tsx'
import { ToggleSwitch } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryLoadState } from '#src/ui/query-state.tsx'

/** What the cashier has chosen holds for one customer. */
export default function InsuranceCheckoutExtra({ ctx }: SlotProps<'pos.checkoutExtra'>) {
  // The key remounts the component when the customer changes, which drops a typed percentage and a
  // switched-off share.
  return <InsurerShare key={ctx.customerId} ctx={ctx} />
}

/** Without a connection both come from what this device knows of the customers. */
async function readPolicy(api: ApiClient, customerId: string) {
  const policy = parseInsurancePolicy((await readCustomer(api, customerId))?.attrs)
  const insurer = policy && (await readCustomer(api, policy.insurer_id))
  // The policy keeps just an id, so the record behind it is checked to be an insurer still. If it
  // isn't, the policy comes back without an insurer, and neither panel nor claim follows.
  return { policy, insurer: insurer?.customer_type === 'insurer' ? insurer : null }
}

/** Splits the bill between the patient and their insurer. */
function InsurerShare({ ctx }: { ctx: CheckoutExtraContext }) {
  const api = useApi()
  const money = useMoney()
  const { customerId, total } = ctx
  const [isBilled, setBilled] = useState(true)
  // null means untouched, so the policy's percentage applies. An emptied field is '' and doesn't
  // fall back to it. With 20 in the policy, typing '15' splits at 15 for this sale; the policy
  // itself isn't changed.
  const [typed, setTyped] = useState<string | null>(null)
  // The key begins with 'customers', so invalidating that prefix renews the policy too.
  // `networkMode: 'always'` lets the read run without a connection, where the default would pause
  // it.
  const query = useQuery({
    queryKey: ['customers', 'insurance-policy', customerId],
    // The query is disabled while there is no customer; the '' is there to satisfy the type.
    queryFn: () => readPolicy(api, customerId ?? ''),
    enabled: customerId !== null,
    staleTime: 30_000,
    networkMode: 'always',
  })
  const { policy = null, insurer = null } = query.data ?? {}
  const percent = typed === null ? (policy?.copay_pct ?? 0) : (parseNumber(typed) ?? 0)
  const split = splitCopay(total, percent, money.decimals)
  const isActive = isPolicyActive(policy)
  // A claim needs an active policy, a known insurer, the switch on and a share above zero. If one
  // of them is missing, the claim is null.
  const claim =
    isActive && insurer && isBilled && split.share > 0 ? buildInsuranceClaim(insurer, policy, split) : null
  // This has to run before the early returns below, so that the checkout is told even when nothing
  // is drawn. Loading and failure are passed on because the claim is null then too, just as for a
  // customer without insurance.
  useCheckoutValues(ctx, () => ({ claim }), {
    loading: query.isLoading,
    failed: query.isError,
    // Only with a claim that comes, changes or goes: the share of another party is not ours to take away.
    alongside: () => ctx.setCreditParty(claim?.insurer_id ?? null, claim?.share ?? 0),
  })

  if (query.isLoading) {
    return (
      <div className="rounded-xl border border-border px-4 py-2">
        <QueryLoadState q={query} />
      </div>
    )
  }
  // An expired policy doesn't end here: its panel stays, with a notice in place of the switch and
  // the split.
  if (!policy || !insurer) return null
  return (
    <div className="flex flex-col gap-2 rounded-xl border border-border px-4 py-2.5 text-sm">
      <div className="flex min-w-0 flex-wrap items-center gap-x-2">
        <Icon name="verified_user" size={18} className="text-accent-ink" />
        <Name className="font-bold">{insurer.name}</Name>
        <DotLine>
          {policy.policy_no && (
            <span>
              بوليصة <span className="num">{policy.policy_no}</span>
            </span>
          )}
          {policy.member_no && (
            <span>
              عضوية <span className="num">{policy.member_no}</span>
            </span>
          )}
        </DotLine>
      </div>
      {isActive ? (
        <ToggleSwitch label="تحميل حصة التأمين على الشركة" checked={isBilled} onChange={setBilled} />
      ) : (
        <p role="status" className="font-bold text-danger">
          {`البوليصة منتهية (${formatDate(policy.expires_on?.slice(0, 10))}) — تُفوتَر كاملةً على المريض`}
        </p>
      )}
      {isActive && isBilled && (
        <div className="grid grid-cols-3 items-end gap-3">
          <QuantityField
            label="التحمّل %"
            aria-label="نسبة التحمّل"
            value={typed ?? String(policy.copay_pct)}
            onChange={({ target: { value } }) => setTyped(value)}
          />
          <Part label="حصة المريض" amount={money.format(split.copay)} />
          <Part label="حصة الشركة (ذمة)" amount={money.format(split.share)} />
        </div>
      )}
    </div>
  )
}

const Part = ({ label, amount }: { label: string; amount: string }) => (
  <span className="flex min-w-0 flex-col gap-1">
    <span className="text-secondary text-xs">{label}</span>
    <span className="flex h-10 items-center text-base">
      <b className="num">{amount}</b>
    </span>
  </span>
)
