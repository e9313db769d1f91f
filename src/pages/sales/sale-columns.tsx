/*
 * Describes how a sale looks in the register, as table columns and as a phone card, for posted
 * sales and queued ones alike. Both views are put together from the same small pieces for the
 * number, the customer and the state, so a change to one of these reaches both. What may be done
 * with a sale depends on two things: the caller passes a handler, and `isRefundable` accepts the
 * row.
 */
import { formatDateTime } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import {
  deviceCodeFromInvoice,
  OfflinePendingChip,
  PaymentMethodBadge,
  type SalesRegisterRow,
} from '#src/domain/sales/sales-register.tsx'
import { IconButton } from '#src/ui/button.tsx'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'

export type SaleActions = {
  /**
   * Printing and viewing are required and offered on every row, voided and queued ones included.
   */
  onPrint: (sale: SalesRegisterRow) => void
  onShow: (sale: SalesRegisterRow) => void
  /** Absent for those who may not. */
  onRefund?: (sale: SalesRegisterRow) => void
  onVoid?: (sale: SalesRegisterRow) => void
}

/**
 * A row made from the offline queue always carries `offline_pending`, so its absence marks a sale
 * that the server has.
 */
export const isPosted = (sale: SalesRegisterRow) => sale.offline_pending === undefined
/**
 * The status alone wouldn't do: a queued row also says 'completed', yet it can't be refunded or
 * voided before it is posted.
 */
export const isRefundable = (sale: SalesRegisterRow) => isPosted(sale) && sale.status === 'completed'

/** The last digits of the notice that the bank gave for a transfer. */
export const transferDigits = ({ meta }: SalesRegisterRow): string | null =>
  typeof meta?.trx_last4 === 'string' ? meta.trx_last4 : null

/** Where room is short, the way to the total is left to the details. */
export function saleColumns(
  money: MoneyFormatter,
  { onPrint, onShow, onRefund, onVoid }: SaleActions,
  isRoomy: boolean,
): DataTableColumn<SalesRegisterRow>[] {
  // Zero and negative values both show as a dash.
  const amount = (value: number) => <span className="num">{value > 0 ? money.number(value) : '-'}</span>
  // `isExtra` is read only by the filter at the end, which drops the marked columns where room is
  // short.
  const columns: (DataTableColumn<SalesRegisterRow> & { isExtra?: boolean })[] = [
    { key: 'invoice', header: 'رقم الفاتورة', cell: (sale) => <SaleNumber sale={sale} /> },
    { key: 'customer', header: 'العميل', cell: (sale) => <CustomerName sale={sale} /> },
    { key: 'seller', header: 'البائع', cell: (sale) => <Seller sale={sale} /> },
    {
      key: 'subtotal',
      header: withEnglish('المجموع', 'Subtotal'),
      align: 'figure',
      isExtra: true,
      // Adds the line discounts back, so that the discount column can take them off: a subtotal of
      // 90 with line discounts of 10 shows as 100.
      cell: (sale) => amount(sale.subtotal + sale.line_discount),
    },
    {
      key: 'discount',
      header: 'الخصم',
      align: 'figure',
      isExtra: true,
      // The discounts on the invoice and on its lines make one negative figure: 5 and 10 show as
      // -15.
      cell: ({ discount, line_discount }) => (
        <span className="num">
          {discount + line_discount > 0 ? money.number(-discount - line_discount) : '-'}
        </span>
      ),
    },
    { key: 'tax', header: 'الضريبة', align: 'figure', cell: (sale) => amount(sale.tax) },
    {
      key: 'total',
      header: 'الإجمالي',
      align: 'figure',
      // Doesn't go through `amount`, so a total of zero shows as a number and not as a dash.
      cell: (sale) => <b className="num">{money.number(sale.total)}</b>,
    },
    { key: 'payment', header: 'الدفع', cell: (sale) => <SaleState sale={sale} /> },
    { key: 'date', header: 'التاريخ', ltr: true, cell: (sale) => formatDateTime(sale.created_at) },
    {
      key: 'actions',
      align: 'end',
      width: 140,
      cell: (sale) => (
        <span className="inline-flex">
          <IconButton icon="print" title="طباعة الفاتورة" onClick={() => onPrint(sale)} />
          <IconButton icon="visibility" title="عرض التفاصيل" onClick={() => onShow(sale)} />
          {onRefund && isRefundable(sale) && (
            <IconButton icon="undo" title="مرتجع من الفاتورة" onClick={() => onRefund(sale)} />
          )}
          {onVoid && isRefundable(sale) && (
            <IconButton icon="block" title="إلغاء الفاتورة" onClick={() => onVoid(sale)} />
          )}
        </span>
      ),
    },
  ]
  // Without room the subtotal and the discount go, and the tax and the total stay.
  return columns.filter(({ isExtra }) => isRoomy || !isExtra)
}

/**
 * The card takes no `onVoid`, so a sale can't be voided from it.
 */
type SaleCardProps = Pick<SaleActions, 'onRefund'> & { sale: SalesRegisterRow; money: MoneyFormatter }

/** The same on a phone. */
export function SaleCard({ sale, money, onRefund }: SaleCardProps) {
  return (
    <div className="flex items-center gap-2">
      <div className="min-w-0 flex-1">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <SaleNumber sale={sale} />
          <SaleState sale={sale} />
        </div>
        <div className="mt-1 flex gap-2 text-secondary text-xs">
          <span className="inline-flex min-w-0 items-center gap-1">
            <Icon name="person" size={12} />
            <CustomerName sale={sale} />
          </span>
          <span className="num">{formatDateTime(sale.created_at)}</span>
        </div>
      </div>
      <b className="num">{money.number(sale.total)}</b>
      {onRefund && isRefundable(sale) && (
        <IconButton icon="undo" title="مرتجع من الفاتورة" onClick={() => onRefund(sale)} />
      )}
    </div>
  )
}

const SaleNumber = ({ sale }: { sale: SalesRegisterRow }) => (
  <span className="inline-flex flex-wrap items-center gap-x-2">
    <span className="num font-semibold">{sale.invoice_number}</span>
    {sale.offline_pending && <OfflinePendingChip status={sale.offline_pending.status} />}
  </span>
)

/**
 * An empty name counts as a missing one, so both show the walk-in label.
 */
export const CustomerName = ({ sale }: { sale: SalesRegisterRow }) =>
  sale.customer_name ? <Name>{sale.customer_name}</Name> : <span>{withEnglish('نقدي', 'Walk-in')}</span>

function Seller({ sale }: { sale: SalesRegisterRow }) {
  // The device is read from the invoice number itself; where no code is found, the seller's name
  // stands alone.
  const device = deviceCodeFromInvoice(sale.invoice_number)
  return (
    <>
      <Name>{sale.user_name ?? '-'}</Name>
      {device && <span className="block text-2xs text-hint">{`جهاز ${device}`}</span>}
    </>
  )
}

/** Elsewhere the same word is “Cancelled”. */
export const voidedText = (): string => withEnglish('ملغاة', 'Void')

/** How it was paid, unless it doesn't count. */
export function SaleState({ sale }: { sale: SalesRegisterRow }) {
  // Returns early, so a voided sale shows neither its payment method nor a wait for
  // reconciliation.
  if (sale.status === 'voided') return <Badge tone="danger">{voidedText()}</Badge>
  // The digits appear only while the sale is pending; if the notice gave none, the badge leaves
  // out the `#` as well.
  const digits = transferDigits(sale)
  return (
    <span className="inline-flex flex-wrap gap-1">
      <PaymentMethodBadge method={sale.payment_method} />
      {sale.status === 'pending' && (
        <Badge tone="warning">بانتظار المطابقة {digits && <span className="num">{`#${digits}`}</span>}</Badge>
      )}
    </span>
  )
}
