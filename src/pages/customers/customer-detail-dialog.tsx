/*
 * Shows one customer's contact data, balance, credit limit and payments, and gives way to the edit
 * form, statement, special prices or payment dialog when one is chosen. The outer component keeps
 * the current view in state and builds one customer record, with the payments from this device
 * taken off its balance, which it hands to whichever view is open. The other dialogs close back to
 * the main view, whereas closing the main view, or deleting the customer there, leaves the whole
 * dialog. The main view reads its payment list by the customer's id and passes the opener down to
 * the balance box, whose buttons switch views.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { leaveUntranslated } from '#src/core/language/translate.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { round4 } from '#src/core/rounding.ts'
import { useApi } from '#src/core/runtime.tsx'
import { defaultAccountCodes } from '#src/domain/accounting/account-codes.ts'
import { useHeldAdvances } from '#src/domain/accounting/payments.ts'
import { useProductFeatures } from '#src/domain/catalogue/product-features.ts'
import { type CustomerPayment, customerPaymentMethodLabel } from '#src/domain/customers/customer-payments.ts'
import { customersApi } from '#src/domain/customers/customers.ts'
import type { CustomerRecord } from '#src/domain/customers/records.ts'
import {
  customerQueries,
  useCustomer,
  useCustomerPayments,
  useCustomerStatement,
  usePaidOnThisDevice,
} from '#src/domain/customers/use-customers.ts'
import { StatementDialog } from '#src/domain/statements/statement-dialog.tsx'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import { Button } from '#src/ui/button.tsx'
import { InfoRow, SectionHeading } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { toneFrame, toneMark, toneTint } from '#src/ui/tones.ts'
import { useAction } from '#src/ui/use-action.ts'
import { CreditLimitMeter, UsedCreditText } from './credit-limit-meter.tsx'
import { CustomerFormDialog } from './customer-form-dialog.tsx'
import { CustomerPaymentDialog } from './customer-payment-dialog.tsx'
import { CustomerSpecialPricesDialog } from './customer-special-prices-dialog.tsx'

export interface CustomerDetailDialogProps {
  /** As the list knows the customer, until the newest record has come. */
  customer: CustomerRecord
  /**
   * Leaves the whole dialog when given to the main view. The statement component shares these
   * props, and there it is the way back.
   */
  onClose: () => void
}

/**
 * A new member needs its own case in the switch below, or it falls through to the main view.
 */
type View = 'main' | 'edit' | 'statement' | 'prices' | 'pay'

/** A customer with balance and payments. What is opened from here takes its place, and leads back to it. */
export function CustomerDetailDialog({ customer: listed, onClose }: CustomerDetailDialogProps) {
  // The listed record fills in until the query has data, so there is something to show from the
  // first render.
  const known = useCustomer(listed.id).data ?? listed
  const paidHere = usePaidOnThisDevice(listed.id)
  // Works on a copy, so neither the listed nor the loaded record is altered. A balance of 500 with
  // 120.5 paid here becomes 379.5. The rounding removes what binary subtraction leaves behind, as
  // in 0.3 - 0.1 giving 0.19999999999999998.
  const customer = { ...known, balance: round4(known.balance - paidHere) }
  const [view, setView] = useState<View>('main')
  const back = () => setView('main')
  // One view is mounted at a time. Opening another unmounts the main view, and coming back mounts
  // it anew, so local state inside a view does not survive the switch.
  switch (view) {
    case 'edit':
      return <CustomerFormDialog existing={customer} onClose={back} />
    case 'statement':
      return <CustomerStatementDialog customer={customer} onClose={back} />
    case 'prices':
      return <CustomerSpecialPricesDialog customer={customer} onClose={back} />
    case 'pay':
      return <CustomerPaymentDialog customer={customer} onClose={back} />
    default:
      return <CustomerOverview customer={customer} paidHere={paidHere} onOpen={setView} onClose={onClose} />
  }
}

/**
 * The lines are undefined until the statement has loaded; the query goes along with them, so the
 * shared dialog can tell that from an empty statement.
 */
function CustomerStatementDialog({ customer, onClose }: CustomerDetailDialogProps) {
  const query = useCustomerStatement(customer.id)
  return (
    <StatementDialog
      partyName={customer.name}
      query={query}
      lines={query.data}
      fileBaseName="customer_statement"
      debit="مدين"
      credit="دائن"
      debitTotal="إجمالي مدين"
      creditTotal="إجمالي دائن"
      onClose={onClose}
    />
  )
}

interface OverviewProps extends CustomerDetailDialogProps {
  /** Taken off the balance already. */
  paidHere: number
  /**
   * Receives the view to switch to; the outer component passes its state setter directly.
   */
  onOpen: (view: View) => void
}

function CustomerOverview({ customer, paidHere, onOpen, onClose }: OverviewProps) {
  const api = useApi()
  const payments = useCustomerPayments(customer.id)
  // Finishing a deletion closes the whole dialog and does not lead back to a view, as there is no
  // customer left to show.
  const remove = useAction({
    call: () => customersApi.remove(api, customer.id),
    confirm: () => ({
      title: 'تأكيد الحذف',
      body: `هل تريد حذف العميل "${customer.name}"؟\nلا يمكن التراجع عن هذا الإجراء.`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف العميل',
    refresh: customerQueries,
    onDone: onClose,
  })
  // Extensions in the footer are given just these three fields, not the balance or the other
  // contact data.
  const { id, name, phone } = customer
  // While the deletion runs, the edit button is disabled so that no form opens on a record that is
  // about to go.
  return (
    <Modal
      open
      size="lg"
      onClose={onClose}
      busy={remove.busy}
      title={<RecordTitle icon="user" name={name} />}
      footer={
        <>
          <Button onClick={onClose}>إغلاق</Button>
          <ExtensionSlot name="customer.detailActions" ctx={{ customer: { id, name, phone } }} />
          <Button variant="danger" icon="trash" loading={remove.busy} onClick={() => void remove.run()}>
            حذف
          </Button>
          <Button icon="edit" disabled={remove.busy} onClick={() => onOpen('edit')}>
            تعديل
          </Button>
        </>
      }
    >
      <ContactData customer={customer} />
      <BalanceBox customer={customer} paidHere={paidHere} onOpen={onOpen} />
      <SectionHeading>سجل السدادات</SectionHeading>
      <ListBody
        dense
        query={payments}
        rows={payments.data}
        rowKey={(payment) => payment.id}
        empty={{ icon: 'payments', title: 'لا توجد سدادات' }}
        columns={[
          {
            key: 'at',
            header: 'التاريخ',
            ltr: true,
            cell: (payment) => formatDateTime(payment.created_at),
          },
          {
            key: 'method',
            header: 'طريقة الدفع',
            cell: (payment) => <PaymentMethod payment={payment} />,
          },
          { key: 'notes', header: 'ملاحظات', cell: (payment) => <Name>{payment.notes}</Name> },
          { key: 'amount', header: 'المبلغ', align: 'figure', cell: (payment) => <Paid payment={payment} /> },
        ]}
        card={(payment) => (
          <div className="flex items-center gap-3 text-sm">
            <div className="min-w-0 flex-1">
              <PaymentMethod payment={payment} />
              <div className="flex min-w-0 gap-2 text-secondary text-xs">
                <span className="num">{formatDateTime(payment.created_at)}</span>
                <Name>{payment.notes}</Name>
              </div>
            </div>
            <Paid payment={payment} />
          </div>
        )}
      />
    </Modal>
  )
}

/**
 * Used by both the table column and the narrow card, so the two layouts name a payment alike. A
 * deposit gets a suffix after its method.
 */
const PaymentMethod = ({ payment }: { payment: CustomerPayment }) => (
  <span>
    {customerPaymentMethodLabel(payment.payment_method)}
    {payment.type === 'deposit' && <span className="text-secondary"> (أمانة)</span>}
  </span>
)

/**
 * A component and not a formatting function because it calls a hook. Called straight from the cell
 * callbacks, the hook would run once for each row, and the number of hook calls would change with
 * the list.
 */
const Paid = ({ payment }: { payment: CustomerPayment }) => (
  <span className="num font-semibold">{useMoney().format(payment.amount)}</span>
)

/** Only what is known of the customer. */
function ContactData({ customer }: { customer: CustomerRecord }) {
  const { wholesale } = useProductFeatures()
  // A customer without terms gives Number(undefined), which is NaN; NaN > 0 is false, so the row
  // is left out just as it is for 0. With the wholesale feature off, stored terms stay hidden too.
  const terms = wholesale ? Number(customer.attrs?.terms_days) : 0
  // A missing value leaves null, an empty string or false in the array, and the filter drops
  // these. What remains are elements, so the length tells whether anything is known. They are
  // rendered as an array, hence the keys.
  const rows = [
    customer.phone && <InfoRow key="phone" ltr label="الهاتف" value={customer.phone} />,
    customer.email && <InfoRow key="email" ltr label="البريد" value={customer.email} />,
    customer.address && <InfoRow key="address" label="العنوان" value={<Typed>{customer.address}</Typed>} />,
    customer.notes && <InfoRow key="notes" label="ملاحظات" value={<Typed>{customer.notes}</Typed>} />,
    customer.loyalty_points > 0 && (
      <InfoRow key="points" ltr label="نقاط الولاء" value={formatQtyCompact(customer.loyalty_points)} />
    ),
    customer.vat_number && <InfoRow key="vat" ltr label="الرقم الضريبي" value={customer.vat_number} />,
    terms > 0 && <InfoRow key="terms" label="شروط الائتمان" value={`${formatQtyCompact(terms)} يوماً`} />,
  ].filter(Boolean)
  if (rows.length === 0) return <p className="text-hint text-sm">لا توجد معلومات إضافية</p>
  return <div className="grid gap-x-6 sm:grid-cols-2">{rows}</div>
}

/** Whole, with its own line breaks: here is the place to read it. */
const Typed = ({ children }: { children: string }) => (
  <bdi translate="no" className="whitespace-pre-line">
    {children}
  </bdi>
)
// Has to run after the const above is set, so it cannot move higher. Addresses and notes are the
// user's own words, which the interface language must not change.
leaveUntranslated(Typed)

function BalanceBox({ customer, paidHere, onOpen }: Omit<OverviewProps, 'onClose'>) {
  const money = useMoney()
  const { wholesale } = useProductFeatures()
  // This balance is net of the payments from this device; paidHere is passed along for display and
  // must not be subtracted again.
  const { id, balance, credit_limit: limit } = customer
  // Invoices may be open beside a deposit that is larger.
  const open = balance + useHeldAdvances(defaultAccountCodes.receivables, id)
  // Colour and icon follow the net balance, but the payment button follows the open amount. With
  // invoices of 30 open and 80 held as a deposit, the balance is -50 and the box looks settled,
  // yet open is -50 + 80 = 30 and the button is there.
  const owes = balance > 0
  const tone = owes ? 'danger' : 'success'
  // The open amount is rounded before it is tested, so a remainder too small for the currency does
  // not bring up the payment button. The remaining credit is kept between 0 and the limit: with a
  // limit of 1000, a balance of 300 leaves 700, 1300 leaves 0, and -200 leaves 1000, not 1200. A
  // limit of 0 hides the whole credit part.
  return (
    <section className={classNames('my-4 rounded-xl border p-4', toneTint[tone], toneFrame[tone])}>
      <div className="flex flex-wrap items-center gap-x-4 gap-y-3">
        <Icon name={owes ? 'warning' : 'check_circle'} className={toneMark[tone]} />
        <div className="min-w-0 flex-1">
          <span className="block text-secondary text-xs">الرصيد المستحق</span>
          <b className={classNames('num text-xl', owes && 'text-danger')}>{money.format(balance)}</b>
          {paidHere > 0 && (
            <span className="block text-secondary text-xs">
              سداد بانتظار الإرسال: <b className="num">{money.format(paidHere)}</b>
            </span>
          )}
        </div>
        <div className="flex flex-wrap gap-2">
          <Button size="sm" icon="statement" onClick={() => onOpen('statement')}>
            كشف الحساب
          </Button>
          {wholesale && (
            <Button size="sm" icon="pricelist" onClick={() => onOpen('prices')}>
              أسعار خاصة
            </Button>
          )}
          {money.round(open) > 0 && (
            <Button size="sm" variant="primary" icon="payments" onClick={() => onOpen('pay')}>
              تسجيل سداد
            </Button>
          )}
        </div>
      </div>
      {limit > 0 && (
        <div className="mt-3 flex flex-col gap-1.5 text-xs">
          <span>
            سقف الدين: <b className="num">{money.number(limit)}</b>
          </span>
          <CreditLimitMeter balance={balance} limit={limit} />
          <span className="flex justify-between">
            <span>
              {withEnglish('المتبقي:', 'Available credit:')}{' '}
              <b className="num">{money.format(Math.min(limit, Math.max(0, limit - balance)))}</b>
            </span>
            <UsedCreditText balance={balance} limit={limit} />
          </span>
        </div>
      )}
    </section>
  )
}
