/*
 * Records a payment from a customer or to a supplier, starting from one open item, and settles it
 * on that item or leaves it to the oldest ones. On each render the typed amount is checked against
 * what is open for the chosen target, and the resulting fault both blocks the submit and shows at
 * the amount. Submitting posts the payment first and then, when the item is the target, allocates
 * it in a second call. The outcome records which way that went, and a message is chosen from it
 * before the dialog closes.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { newId } from '#src/core/new-id.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { defaultAccountCodes } from '#src/domain/accounting/account-codes.ts'
import { validatePaymentAmount } from '#src/domain/accounting/payment-amount.ts'
import {
  type OpenItem,
  type PartyAccountCode,
  type PartyPaymentInput,
  type PaymentMethod,
  paymentMethodOptions,
  paymentsService,
  type RecordedPayment,
  residualOf,
} from '#src/domain/accounting/payments.ts'
import { bookingDateFault, journalQueries, useIsDateLocked } from '#src/domain/accounting/use-journal.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { FigurePair, SummaryRow } from '#src/ui/summary.tsx'
import { CheckRow } from '#src/ui/tick-rows.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'

interface PartyPaymentDialogProps {
  item: OpenItem
  accountCode: PartyAccountCode
  /** All that is open of the same customer or supplier, whatever the list is filtered by. */
  ofParty: readonly OpenItem[]
  onClose: () => void
}

/**
 * `targetThisItem` steers this dialog alone; `record` takes it off before the rest is posted as
 * the payment.
 */
interface Submitted extends PartyPaymentInput {
  targetThisItem: boolean
}

/** What became of a payment: settled with the item, with the oldest by itself, or so because the item took none. */
type Outcome = RecordedPayment & { settled: 'item' | 'oldest' | 'item_failed' }

export function PartyPaymentDialog({ item, accountCode, ofParty, onClose }: PartyPaymentDialogProps) {
  const api = useApi()
  const money = useMoney()
  // The account code decides the side: the receivables code means a customer, any other a
  // supplier.
  const isCustomer = accountCode === defaultAccountCodes.receivables
  // The dialog expects an item that has a party, and the payments page opens it for no other. The
  // empty text satisfies the type.
  const partyId = item.party_id ?? ''
  const note = `تسوية فاتورة ${item.entry_number}`
  // What the party owes or is owed in all, used as the limit when the payment goes to the oldest
  // items.
  const partyTotal = residualOf(ofParty)
  // Made once a dialog: an answer that was lost must not lead to a second payment, whatever is typed meanwhile.
  const [paymentId] = useState(newId)
  // The amount starts as the item's whole residual, written with the currency's decimals: 12.5
  // becomes 12.50 where there are two. The check returns the `fault` worked out during the render
  // instead of judging the amount a second time.
  const form = useForm(
    {
      amount: item.residual.toFixed(money.decimals),
      method: 'cash' as PaymentMethod,
      date: todayIso(),
      note,
      target: 'item' as 'item' | 'oldest',
      mayExceed: false,
    },
    ({ date }) => ({ amount: fault, date: bookingDateFault(date, isLocked) }),
  )
  const { values } = form
  // This and `fault` below depend on the form's values, so they follow `useForm`, while its check
  // refers to both. The check must therefore not be called before the render has passed these
  // lines.
  const isLocked = useIsDateLocked(values.date)
  const amount = parseNumber(values.amount) ?? 0
  // With 40 left on the item and 100 on the party, a payment of 70 is above the limit for this
  // item but within the one for the oldest.
  const open = values.target === 'item' ? item.residual : partyTotal
  const fault = validatePaymentAmount(amount, open, values.mayExceed, money.format)

  async function record({ targetThisItem, ...input }: Submitted): Promise<Outcome> {
    // The function is taken off the service and called on its own, so neither of the two may rely
    // on `this`.
    const post = isCustomer ? paymentsService.recordCustomerPayment : paymentsService.recordSupplierPayment
    // Stands outside the `try` on purpose of meaning: if posting fails, nothing is allocated and
    // the action reports its failure. Only what follows a recorded payment is caught.
    const paid = await post(api, input, paymentId)
    if (!targetThisItem) return { ...paid, settled: 'oldest' }
    try {
      // The answer may lack the entry, which is then looked up by the payment's id. If there is
      // still none, the allocation is skipped, as it needs an entry to draw from.
      const paymentEntryId = paid.entryId ?? (await paymentsService.paymentEntryId(api, paid.id))
      if (!paymentEntryId) return { ...paid, settled: 'oldest' }
      // Allocates the amount that was recorded, not the one typed. The two can differ when a
      // repeated send is answered with the earlier payment.
      await paymentsService.allocate(api, {
        invoiceEntryId: item.entry_id,
        accountCode,
        amount: paid.amount,
        paymentEntryId,
        partyId,
        partyType: isCustomer ? 'customer' : 'supplier',
        mayExceed: input.isAdvance,
      })
      return { ...paid, settled: 'item' }
    } catch {
      // The money is on record, and pressing again would change nothing about that.
      return { ...paid, settled: 'item_failed' }
    }
  }

  // A failed allocation does not count as a failure here, because `record` turns it into an
  // outcome. The lists are refreshed and the dialog closes in that case too.
  const pay = useAction({
    call: record,
    refresh: [
      ...journalQueries,
      ['customers'],
      ['suppliers'],
      ['customer_payments'],
      ['supplier_payments'],
      ['payments_register'],
    ],
    failure: 'تعذّر تسجيل الدفعة',
    onDone: (paid, input) => {
      tell(paid, input)
      onClose()
    },
  })

  function tell({ amount: recorded, settled }: Outcome, input: Submitted): void {
    const sum = money.format(recorded)
    // Asked first, since it matters more than how the money was settled. If 100 was recorded but
    // the answer got lost, and 80 is then sent under the same id, an answer of 100 differs from 80
    // and brings this warning. The typed amount is rounded because it was sent as parsed.
    if (recorded !== money.round(input.amount)) {
      toast.warning(`سُجّلت هذه الدفعة من قبل بمبلغ ${sum} — لم يُسجَّل غيرها`)
    } else if (settled === 'item_failed') {
      toast.warning(`سُجّلت دفعة ${sum} وسُوّيت تلقائياً — تعذّرت تسويتها على ${item.entry_number}`)
    } else if (settled === 'item') {
      toast.success(`سُجّلت دفعة ${sum} وسُوّيت على ${item.entry_number}`)
    } else {
      toast.success(`سُجّلت دفعة ${sum} وسُوّيت على أقدم البنود المفتوحة`)
    }
  }

  // The live fault is shown at the amount unless the field is empty, so clearing it to type anew
  // brings no immediate complaint, though a fault still disables the button. A note left blank is
  // replaced by the default one that names the item.
  return (
    <FormDialog
      title={
        <RecordTitle
          what={isCustomer ? withEnglish('تحصيل من', 'Collect from') : 'دفع إلى'}
          name={item.party_name ?? partyId}
        />
      }
      form={form}
      busy={pay.busy}
      disabled={fault !== null}
      submitLabel="تسجيل التسوية"
      onClose={onClose}
      onSubmit={() =>
        pay.run({
          partyId,
          amount,
          method: values.method,
          date: values.date,
          notes: values.note.trim() || note,
          isAdvance: values.mayExceed,
          targetThisItem: values.target === 'item',
        })
      }
    >
      <div>
        <p className="mb-1 flex text-secondary text-xs">
          <Name written>{item.description}</Name>
        </p>
        <div className="gap-x-10 sm:columns-2 *:break-inside-avoid">
          <SummaryRow label="البند" value={item.entry_number} />
          <SummaryRow label="تاريخ البند" value={formatDate(item.entry_date)} />
          <SummaryRow label="أصل المبلغ" value={money.format(item.amount)} />
          <SummaryRow bold label="المتبقّي على البند" value={money.format(item.residual)} />
        </div>
        <SummaryRow
          label="إجمالي المتبقّي على الطرف"
          value={<FigurePair>{`${money.format(partyTotal)} (${ofParty.length} بند)`}</FigurePair>}
        />
      </div>
      <div className="grid gap-4 sm:grid-cols-3">
        <AmountField
          autoFocus
          label="مبلغ الدفعة *"
          {...form.field('amount')}
          error={form.errors.amount || (values.amount !== '' && fault)}
        />
        <SelectField
          label="طريقة الدفع"
          options={paymentMethodOptions}
          value={values.method}
          onChange={(event) => form.set({ method: event.target.value as PaymentMethod })}
        />
        <DateField
          label="تاريخ الدفعة"
          max={todayIso()}
          value={values.date}
          onChange={(date) => form.set({ date })}
          error={form.errors.date}
        />
      </div>
      <TextField label="البيان" {...form.field('note')} />
      <SegmentedControl
        label="تسوية الدفعة"
        className="w-full"
        value={values.target}
        onChange={(target) => form.set({ target })}
        options={[
          { value: 'item', label: 'على هذا البند' },
          { value: 'oldest', label: 'تسوية FIFO تلقائية' },
        ]}
      />
      <CheckRow
        label="السماح بتجاوز المتبقّي (دفعة مقدمة)"
        checked={values.mayExceed}
        onChange={(mayExceed) => form.set({ mayExceed })}
      />
    </FormDialog>
  )
}
