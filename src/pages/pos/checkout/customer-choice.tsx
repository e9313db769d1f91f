/*
 * Attaches a customer to the sale and shows what follows from the choice: terms for a credit sale
 * and points to redeem. CustomerChoice alternates between a card for the chosen customer and
 * CustomerSearch; a pick goes straight to the checkout's choose, and clearing the card passes
 * null, which brings the search back. CreditTerms and LoyaltyPoints take their numbers from the
 * same checkout state and write back through change, so no part of the sale itself is held in this
 * component state.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import { searched } from '#src/core/search-filter.ts'
import type { Customer } from '#src/domain/customers/records.ts'
import { usePosCustomers } from '#src/domain/customers/use-pos-customers.ts'
import { IconButton } from '#src/ui/button.tsx'
import { Combobox } from '#src/ui/combobox.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { TillButton } from '#src/ui/till-button.tsx'
import { dueDate, dueDayLabel } from './due-date.ts'
import type { CheckoutState } from './use-checkout.ts'

type Part = { checkout: CheckoutState }

export function CustomerChoice({ checkout }: Part) {
  const { customer, form, items, choose } = checkout
  const money = useMoney()
  const isCredit = form.method === 'credit'
  // Counts lines, not quantities. A line whose price was set by hand is left out even if the
  // customer has a special price for it.
  const special = items.filter((line) => (line.customerPrice ?? 0) > 0 && !line.manualPrice).length
  return (
    <div className="flex flex-col gap-1">
      {isCredit && <span className="field-label">العميل (مطلوب للآجل)</span>}
      {customer ? (
        <div className="flex min-h-14 items-center gap-3 rounded-xl border border-accent/35 bg-accent-light px-4 py-2">
          <Icon name="person" className="text-accent-ink" />
          <div className="min-w-0 flex-1">
            <Name className="font-bold">{customer.name}</Name>
            {customer.balance > 0 && (
              <p className="text-secondary text-xs">
                رصيد سابق: <span className="num">{money.format(customer.balance)}</span>
              </p>
            )}
          </div>
          <IconButton icon="close" title="إلغاء اختيار العميل" onClick={() => choose(null)} />
        </div>
      ) : (
        <CustomerSearch isCredit={isCredit} onPick={choose} />
      )}
      {customer && special > 0 && (
        <p className="text-accent-ink text-xs">{`طُبّقت أسعار خاصة للعميل على ${special} صنف`}</p>
      )}
    </div>
  )
}

/** More than anybody reads; the next letter narrows them. */
const mostShown = 100

function CustomerSearch({ isCredit, onPick }: { isCredit: boolean; onPick: (customer: Customer) => void }) {
  const money = useMoney()
  // Hardly any cash sale has a customer, and reading them all costs a slow till a moment.
  const [isWanted, setWanted] = useState(isCredit)
  // The initial state is read just once, at mount, so isCredit is tested again here: switching an
  // open search to credit must load the list without waiting for focus. isWanted is never set back
  // to false, so going back to cash keeps the list. Until the data arrives the search runs over an
  // empty list.
  const { data: customers = [] } = usePosCustomers(isWanted || isCredit)
  // The key makes React discard the Combobox and mount a new one when isCredit flips, so whatever
  // is read at mount, as autoFocus usually is, follows the new payment method. The value stays
  // null because a picked customer replaces this whole search with the card.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears that the field inside is entered
    <div onFocus={() => setWanted(true)}>
      <Combobox<Customer>
        key={String(isCredit)}
        label={isCredit ? undefined : 'العميل (اختياري)'}
        aria-label="العميل"
        placeholder="ابحث بالاسم أو رقم الهاتف..."
        icon="person"
        autoFocus={isCredit}
        listAll={isCredit}
        maxHeight={160}
        emptyText="لا يوجد عميل بهذا الاسم"
        value={null}
        search={(text) => matching(customers, text)}
        itemKey={({ id }) => id}
        itemText={({ name }) => name}
        onPick={onPick}
      >
        {({ name, phone, balance }) => (
          <>
            <Name className="min-w-0 flex-1">{name}</Name>
            {phone && (
              <span dir="ltr" className="num text-secondary text-xs">
                {phone}
              </span>
            )}
            {balance > 0 && <span className="num text-warning-ink text-xs">{money.format(balance)}</span>}
          </>
        )}
      </Combobox>
    </div>
  )
}

function matching(customers: readonly Customer[], text: string): Customer[] {
  // The test is built once for the text and then reused for each customer.
  const isFound = searched(text)
  // The cut comes after the filter, so the limit counts matches: of 250 matching customers the
  // first 100 in list order are shown.
  return customers.filter(({ name, phone }) => isFound(name, phone)).slice(0, mostShown)
}

/** When a sale on account is due, and what the customer owes with it. */
export function CreditTerms({ checkout, customer }: Part & { customer: Customer }) {
  const { form, figures, rules, change } = checkout
  const money = useMoney()
  // Holds a day even when the cashier wrote none: a written date wins, then one from an extension,
  // then today plus the customer's terms. With nothing written and terms of 30 days, that is 30
  // days from today.
  const day = dueDate({ ...rules, written: form.dueDate, values: form.values, customer })
  const { balance, credit_limit: limit } = customer
  // The same sum that AmountDue adds to the balance, so the two must change together or the new
  // balance will differ between them.
  const invoice = figures.due + figures.advance
  // A limit of 0 means there is none. The small margin absorbs floating-point error: 0.1 + 0.2
  // comes out slightly above 0.3 and would otherwise count as over. With a limit of 500 and a
  // balance of 450, an invoice of 50 passes and 50.01 is over. This affects just the tone of the
  // row.
  const isOver = limit > 0 && balance + invoice > limit + 0.0001
  // A day before today is raised to today. Comparing as text works because YYYY-MM-DD sorts in
  // date order. An emptied field is passed on as it is, and dueDate then falls back to its
  // defaults.
  return (
    <div className="grid items-start gap-4 sm:grid-cols-2">
      <DateField
        label={`تاريخ الاستحقاق: ${formatDate(day)} ${dueDayLabel(day)}`}
        min={todayIso()}
        value={day}
        onChange={(written) => change({ dueDate: written && written < todayIso() ? todayIso() : written })}
      />
      <div className="rounded-xl border border-border px-4 py-2">
        <SummaryRow label="الرصيد السابق" value={money.format(balance)} />
        <SummaryRow label="هذه الفاتورة" value={money.format(invoice)} />
        <hr className="my-1 border-border" />
        <SummaryRow
          bold
          label="الرصيد الجديد"
          value={money.format(balance + invoice)}
          {...(isOver && { tone: 'danger' })}
        />
        {limit > 0 && <SummaryRow sub label="سقف الدين" value={money.format(limit)} />}
      </div>
    </div>
  )
}

export function LoyaltyPoints({ checkout: { customer, figures, rules, change } }: Part) {
  const money = useMoney()
  // With loyalty switched off the rules give a point value of 0, which hides this too.
  if (!customer || rules.pointValue <= 0 || customer.loyalty_points < 1) return null
  // The button takes all or nothing: it sets redeemPoints to the full redeemable number or back to
  // 0. When less than one point is redeemable, the balance is shown without a button.
  const { redeemable, redeemPoints } = figures
  // Values the whole balance, not just the redeemable part: 120 points at 0.05 are worth 6.
  const worth = money.format(customer.loyalty_points * rules.pointValue)
  return (
    <div className="flex flex-wrap items-center justify-between gap-3 rounded-xl border border-border px-4 py-2">
      <span>{`نقاط العميل: ${customer.loyalty_points.toFixed(0)} (قيمتها ${worth})`}</span>
      {redeemable >= 1 && (
        <TillButton
          selected={redeemPoints > 0}
          onClick={() => change({ redeemPoints: redeemPoints > 0 ? 0 : redeemable })}
        >
          {redeemPoints > 0 ? 'إلغاء الاستبدال' : `استبدال ${redeemable} نقطة`}
        </TillButton>
      )}
    </div>
  )
}
