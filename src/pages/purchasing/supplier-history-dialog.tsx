/*
 * Shows a supplier's history in a modal: three figures on top, then a tab with either his purchase
 * orders or his payments. Both lists and the first two figures come from one `useSupplierHistory`
 * result, so switching tabs changes only local state and the list drawn. The third figure is the
 * balance of the supplier passed in, not the difference of the other two. Each list is described
 * twice, as table columns and as a card, and the two forms share the helpers for amounts, order
 * state and payment method.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import {
  type Supplier,
  type SupplierOrderSummary,
  type SupplierPayment,
  supplierPaymentMethodLabels,
} from '#src/domain/purchasing/suppliers.ts'
import { useSupplierHistory } from '#src/domain/purchasing/use-purchasing.ts'
import { Button } from '#src/ui/button.tsx'
import { Figures, KpiCard } from '#src/ui/card.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { Tabs } from '#src/ui/segmented.tsx'
import { sumOf } from './sums.ts'

export interface SupplierHistoryDialogProps {
  supplier: Supplier
  onClose: () => void
}

/**
 * Decides an order's icon and wording, and whether its total counts as purchased. With one
 * received order of 300 and one pending of 200, the purchases figure is 300 while the orders tab
 * still counts 2. Any status other than `received` is shown as pending.
 */
const isReceived = ({ status }: SupplierOrderSummary) => status === 'received'

/**
 * A method without a label is shown by its raw code, so the cell does not go blank.
 */
const methodOf = ({ payment_method: method }: SupplierPayment) =>
  supplierPaymentMethodLabels[method] ?? method

const OrderState = ({ order }: { order: SupplierOrderSummary }) => (
  <span className="inline-flex items-center gap-1.5">
    <Icon name={isReceived(order) ? 'check' : 'clock'} size={14} />
    {isReceived(order) ? 'مستلم' : 'معلّق'}
  </span>
)

/** What was bought from a supplier, and what he was paid. */
export function SupplierHistoryDialog({ supplier, onClose }: SupplierHistoryDialogProps) {
  const money = useMoney()
  // The single source for both tabs; it is handed to each list along with that list's rows.
  const query = useSupplierHistory(supplier.id)
  // The type argument is needed: from the literal alone the state would be inferred as `string`,
  // and the tab values would no longer be checked.
  const [tab, setTab] = useState<'orders' | 'payments'>('orders')
  // Empty lists stand in until data arrives, so the sums below can run at once and give zero. The
  // tab counts and list rows read `query.data` directly and stay undefined meanwhile, which keeps
  // "not loaded" apart from "none".
  const { orders = [], payments = [] } = query.data ?? {}
  // Used for the figure column and the card end of both lists, so a change here shows in all four
  // places.
  const amount = (value: number) => <span className="num font-semibold">{money.format(value)}</span>
  // The part of the date column that both lists share. Each spreads it and adds its own `cell`,
  // since orders and payments are different row types.
  const date = { key: 'date', header: 'التاريخ', ltr: true }
  return (
    <Modal
      open
      size="lg"
      onClose={onClose}
      title={<RecordTitle what="سجل —" name={supplier.name} />}
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
      <Figures className="mb-3">
        <KpiCard
          label="إجمالي المشتريات"
          value={money.format(sumOf(orders.filter(isReceived), ({ total }) => total))}
        />
        <KpiCard
          tone="success"
          label="إجمالي المدفوع"
          value={money.format(sumOf(payments, ({ amount: paid }) => paid))}
        />
        <KpiCard tone="danger" label="المتبقي" value={money.format(supplier.balance)} />
      </Figures>
      <Tabs
        label="السجل"
        value={tab}
        onChange={setTab}
        tabs={[
          { value: 'orders', label: 'أوامر الشراء', count: query.data?.orders.length },
          { value: 'payments', label: 'الدفعات', count: query.data?.payments.length },
        ]}
      />
      {tab === 'orders' ? (
        <ListBody<SupplierOrderSummary>
          dense
          query={query}
          rows={query.data?.orders}
          rowKey={({ id }) => id}
          empty={{ icon: 'cart', title: 'لا توجد أوامر شراء' }}
          columns={[
            { key: 'number', header: 'رقم الأمر', ltr: true, cell: (order) => order.po_number },
            { ...date, cell: (order) => formatDate(order.created_at) },
            {
              key: 'status',
              header: 'الحالة',
              cell: (order) => <OrderState order={order} />,
            },
            { key: 'total', header: 'الإجمالي', align: 'figure', cell: (order) => amount(order.total) },
          ]}
          card={(order) => (
            <RowCard
              title={<span className="num">{order.po_number}</span>}
              notes={
                <>
                  <OrderState order={order} /> <span className="num">{formatDate(order.created_at)}</span>
                </>
              }
              end={amount(order.total)}
            />
          )}
        />
      ) : (
        <ListBody<SupplierPayment>
          dense
          query={query}
          rows={query.data?.payments}
          rowKey={({ id }) => id}
          empty={{ icon: 'payments', title: withEnglish('لا توجد دفعات', 'No payments') }}
          columns={[
            { ...date, cell: (payment) => formatDate(payment.created_at) },
            {
              key: 'method',
              header: 'طريقة الدفع',
              cell: methodOf,
            },
            { key: 'notes', header: 'ملاحظات', cell: (payment) => <Name>{payment.notes}</Name> },
            { key: 'amount', header: 'المبلغ', align: 'figure', cell: (payment) => amount(payment.amount) },
          ]}
          card={(payment) => (
            <RowCard
              title={methodOf(payment)}
              notes={
                <>
                  <span className="num">{formatDate(payment.created_at)}</span> <Name>{payment.notes}</Name>
                </>
              }
              end={amount(payment.amount)}
            />
          )}
        />
      )}
    </Modal>
  )
}
