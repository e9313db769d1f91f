/*
 * Lets the cashier name the sales representative at checkout and shows the terms on which the
 * chosen customer may owe. One query reads the staff, another the customer's credit status. The
 * due day is derived from that status, and terms, day and hold go to the checkout through
 * `useCheckoutValues`, whereas the representative is passed to `onChange` when chosen.
 */
import { useQuery } from '@tanstack/react-query'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { presentTime } from '#src/core/server-clock.ts'
import type { CheckoutExtraContext } from '#src/extensions/slots.ts'
import { useCheckoutValues } from '#src/extensions/use-checkout-values.ts'
import { SelectField } from '#src/ui/fields.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import {
  type CustomerCreditStatus,
  creditHoldText,
  dueDateFromTerms,
  tradeCreditService,
} from './trade-credit.ts'

/** Who has made the sale, and the terms on which this customer may owe for it. */
export function TradeTerms({ ctx }: { ctx: CheckoutExtraContext }) {
  const api = useApi()
  const { customerId, values, onChange } = ctx
  // The list counts as fresh for five minutes, so mounting this again within that time does not
  // read it again.
  const reps = useQuery({
    queryKey: ['staff', 'sales_reps'],
    queryFn: () => tradeCreditService.reps(api),
    staleTime: 300_000,
  })
  // Does not run until a customer is chosen; the fallbacks for a null id are there for the types.
  // The status goes stale after 30 seconds, as the debt can change from one sale to the next.
  const credit = useQuery({
    queryKey: queryKeys.one('customer_credit_status', customerId ?? ''),
    queryFn: () => tradeCreditService.creditStatus(api, customerId ?? ''),
    enabled: customerId !== null,
    staleTime: 30_000,
  })
  // Null without a customer and also for a customer without a status, so the lines below have a
  // single case to test.
  const status = (customerId && credit.data) || null
  // Counts from `presentTime()` instead of a new Date of the device, so the due day rests on the
  // app's own clock.
  const day = status && dueDateFromTerms(presentTime(), status.terms_days)
  // Without a status the values become null, so the terms of a customer who was taken off do not
  // stay on the sale. The hold is true or null, not false. `loading` tells a null that is still
  // being read from one that is final.
  useCheckoutValues(
    ctx,
    () => ({
      terms_days: status?.terms_days ?? null,
      due_by_terms: day,
      credit_hold: status?.on_hold ? true : null,
    }),
    { loading: credit.isLoading },
  )

  // Empty until the list has arrived. A choice writes id and name together, so the two cannot
  // drift apart, and going back to no representative sets both to null.
  const people = reps.data ?? []
  return (
    <div className="flex flex-col gap-2">
      <SelectField
        names
        label="مندوب البيع"
        placeholder="بلا مندوب"
        options={people.map(({ user_id, display_name }) => ({
          value: user_id,
          label: display_name || user_id,
        }))}
        value={typeof values.rep_user_id === 'string' ? values.rep_user_id : ''}
        onChange={({ target: { value: id } }) =>
          onChange({
            rep_user_id: id || null,
            rep_name: people.find(({ user_id }) => user_id === id)?.display_name ?? null,
          })
        }
      />
      {status && day && <TermsBox status={status} day={day} />}
    </div>
  )
}

/**
 * The hold outranks the warning in choosing the tone: held is 'danger', merely late is 'warning',
 * anything else 'muted'. A limit of 0 means no limit and is therefore not printed, nor is a
 * balance that is zero or below.
 */
function TermsBox({ status, day }: { status: CustomerCreditStatus; day: string }) {
  const money = useMoney()
  const { on_hold, terms_days, credit_limit, balance } = status
  const warning = creditHoldText(status, money)
  return (
    <NoticeBox
      tone={on_hold ? 'danger' : warning ? 'warning' : 'muted'}
      icon={on_hold ? 'block' : 'schedule'}
    >
      <p>
        شروط الائتمان: <span className="num">{terms_days}</span> يوماً — يستحق{' '}
        <span className="num">{formatDate(day)}</span>
        {credit_limit > 0 && (
          <>
            {'\u00A0· '}
            <span className="whitespace-nowrap">
              سقف الدين <span className="num">{money.format(credit_limit)}</span>
            </span>
          </>
        )}
        {balance > 0 && (
          <>
            {'\u00A0· '}
            <span className="whitespace-nowrap">
              الرصيد <span className="num">{money.format(balance)}</span>
            </span>
          </>
        )}
      </p>
      {warning && <p className="font-bold">{warning}</p>}
    </NoticeBox>
  )
}
