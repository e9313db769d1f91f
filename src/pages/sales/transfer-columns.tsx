/*
 * Lays out bank transfers for the reconciliation list, once as table columns and once as a card
 * for a single transfer. Both are put together from the same small pieces for digits, invoice
 * link, amount, state and buttons, so a change to one piece shows in both. Nothing is decided
 * here: the buttons pass the transfer and the wanted decision up through a callback, and only a
 * pending transfer has them.
 */
import { Link } from 'react-router'
import { formatDateTime } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { Button } from '#src/ui/button.tsx'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { type Decision, type TransferRow, transferStates } from './transfers.ts'

type OnDecide = (decision: Decision) => void

/** Where room is short, the buttons stand in place of the state that they end. */
export const transferColumns = (
  money: MoneyFormatter,
  onDecide: OnDecide,
  isRoomy: boolean,
): DataTableColumn<TransferRow>[] => [
  {
    key: 'notice',
    header: 'رقم الإشعار (آخر 4)',
    cell: (transfer) => <Digits transfer={transfer} />,
  },
  { key: 'invoice', header: 'رقم الفاتورة', cell: (transfer) => <InvoiceLink transfer={transfer} /> },
  {
    key: 'amount',
    header: 'مبلغ التحويل',
    align: 'figure',
    cell: (transfer) => <Amount transfer={transfer} money={money} />,
  },
  {
    key: 'seller',
    header: 'البائع / الفرع',
    cell: ({ cashier_name: cashier, branch_name: branch }) => (
      <>
        <Name>{cashier ?? '—'}</Name>
        {branch && (
          <span className="block text-2xs text-hint">
            <Name shipped>{branch}</Name>
          </span>
        )}
      </>
    ),
  },
  {
    key: 'customer',
    header: 'العميل',
    // A missing or empty name reads as a cash customer. The phone is tested apart from it, so it
    // can stand under that label too.
    cell: ({ customer_name: name, customer_phone: phone }) => (
      <>
        {name ? <Name>{name}</Name> : <span>عميل نقدي</span>}
        {phone && <span className="num block text-2xs text-hint">{phone}</span>}
      </>
    ),
  },
  {
    key: 'date',
    header: 'تاريخ العملية',
    ltr: true,
    cell: (transfer) => formatDateTime(transfer.created_at),
  },
  ...(isRoomy
    ? [
        {
          key: 'state',
          header: 'الحالة والاعتماد',
          cell: (transfer: TransferRow) => <DecidedBy transfer={transfer} />,
        },
      ]
    : []),
  {
    key: 'action',
    header: isRoomy ? 'الإجراء' : 'الحالة والاعتماد',
    align: isRoomy ? 'end' : 'start',
    // With room, a pending transfer has its badge in the state column and its buttons here, and a
    // decided one has a plain word for done. Without room the state column is gone, so a decided
    // transfer shows its badge, name and time here, and a pending one shows the buttons alone.
    cell: (transfer) => {
      if (transfer.status === 'pending') return <DecisionButtons transfer={transfer} onDecide={onDecide} />
      return isRoomy ? <span className="text-hint text-xs">مكتملة</span> : <DecidedBy transfer={transfer} />
    },
  },
]

type TransferCardProps = { transfer: TransferRow; money: MoneyFormatter; onDecide: OnDecide }

/**
 * Unlike the table without room, the card keeps the state in view while the transfer is pending
 * and adds the buttons below it.
 */
export function TransferCard({ transfer, money, onDecide }: TransferCardProps) {
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center justify-between gap-2">
        <Digits transfer={transfer} />
        <Amount transfer={transfer} money={money} />
      </div>
      <div className="flex items-center justify-between gap-2 text-xs">
        <InvoiceLink transfer={transfer} />
        <span className="num text-secondary">{formatDateTime(transfer.created_at)}</span>
      </div>
      <div className="flex items-start justify-between gap-2 text-xs">
        <span className="shrink-0">
          البائع: <Name>{transfer.cashier_name ?? '—'}</Name>
        </span>
        <DecidedBy transfer={transfer} />
      </div>
      {transfer.status === 'pending' && <DecisionButtons transfer={transfer} onDecide={onDecide} />}
    </div>
  )
}

const Digits = ({ transfer }: { transfer: TransferRow }) => (
  <span className="num rounded-md bg-surface-variant px-2 py-0.5 font-bold font-mono">{`#${transfer.trx_last4}`}</span>
)

/**
 * The invoice number is encoded because it becomes part of a query string: A&1 turns into A%261,
 * where a bare & would end the parameter after the A.
 */
const InvoiceLink = ({ transfer: { invoice_number: number } }: { transfer: TransferRow }) => (
  <Link to={`/sales?invoice=${encodeURIComponent(number)}`} className="num font-semibold underline">
    {number}
  </Link>
)

/**
 * The large figure is what the bank should show, not what the sale cost. For a split sale of 100
 * with 60 sent by transfer it reads 60, with the 100 named in small print below; other methods
 * show the amount alone.
 */
const Amount = ({ transfer, money }: { transfer: TransferRow; money: MoneyFormatter }) => (
  <span>
    <b className="num">{money.format(transfer.amount)}</b>
    {transfer.payment_method === 'split_bankak' && (
      <span className="block text-2xs text-hint">
        جزء بنكك من <span className="num">{money.format(transfer.sale_total)}</span>
      </span>
    )}
  </span>
)

/** The state, and who decided so, when and why. */
function DecidedBy({ transfer }: { transfer: TransferRow }) {
  // The matched_ fields serve both outcomes: after a rejection they name who rejected and when.
  // Name and time stay hidden while the transfer is pending, but a note is shown in any state. A
  // decision without a name is put down to the system's administrator.
  const { status, matched_by_name: by, matched_at: at, decision_note: note } = transfer
  const isRejected = status === 'rejected'
  return (
    <span className="inline-flex flex-wrap items-center gap-x-1.5 text-2xs text-secondary">
      <Badge {...transferStates.badge(status)} />
      {status !== 'pending' && (
        <span>
          {isRejected ? 'بواسطة:' : 'الموظف:'} {by ? <Name>{by}</Name> : <span>مسؤول النظام</span>}
          {at && ' · '}
          {at && <span className="num">{formatDateTime(at)}</span>}
        </span>
      )}
      {note && (
        <span className={isRejected ? 'basis-full text-danger' : 'basis-full'}>
          {isRejected ? 'السبب:' : 'ملاحظة:'} <Name>{note}</Name>
        </span>
      )}
    </span>
  )
}

/**
 * A click settles nothing yet. It hands over the transfer with its kind, and the page answers by
 * opening the dialog that asks for confirmation.
 */
const DecisionButtons = ({ transfer, onDecide }: Omit<TransferCardProps, 'money'>) => (
  <span className="inline-flex gap-2 max-md:w-full max-md:*:flex-1">
    <Button size="sm" variant="primary" onClick={() => onDecide({ transfer, kind: 'match' })}>
      تأكيد المطابقة
    </Button>
    <Button size="sm" variant="danger" onClick={() => onDecide({ transfer, kind: 'reject' })}>
      رفض
    </Button>
  </span>
)
