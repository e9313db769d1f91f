/*
 * Shows one purchase order with its items, for reading only. The head comes from the order that is
 * passed in, while the items are fetched by its id and handed to the list together with their
 * query. The list gets the items both as table columns and as cards, and the cells for what was
 * received and for the amount are shared, so that both forms show the same figures.
 */
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import {
  type PurchaseOrder,
  type PurchaseOrderItem,
  purchaseOrderStatusLabel,
} from '#src/domain/purchasing/purchase-orders.ts'
import { usePurchaseOrderItems } from '#src/domain/purchasing/use-purchasing.ts'
import { Button } from '#src/ui/button.tsx'
import { InfoRow, SectionHeading } from '#src/ui/card.tsx'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { RowCard } from '#src/ui/row-card.tsx'

export interface PurchaseOrderDetailDialogProps {
  order: PurchaseOrder
  onClose: () => void
}

export function PurchaseOrderDetailDialog({ order, onClose }: PurchaseOrderDetailDialogProps) {
  const money = useMoney()
  const items = usePurchaseOrderItems(order.id)
  // Undefined until the items are there, which counts as no arrivals. One item with something
  // received is enough to show the figure for the whole order, so the others then read as 0 of
  // their quantity.
  const hasArrivals = items.data?.some((item) => item.received_qty > 0)
  // Received first, ordered second: 12 pieces out of 24 read 12/24.
  const received = (item: PurchaseOrderItem) => (
    <span className="num">{`${formatQtyCompact(item.received_qty)}/${formatQtyCompact(item.quantity)}`}</span>
  )
  // Kept apart from the other columns because it is put among them only when something has
  // arrived.
  const arrived: DataTableColumn<PurchaseOrderItem> = {
    key: 'received',
    header: 'مستلم',
    align: 'figure',
    cell: received,
  }
  // Worked out from the item, so 24 pieces at 2.5 show 60. The total in the head is the order's
  // own figure and is not summed from these amounts.
  const amount = (item: PurchaseOrderItem) => (
    <span className="num font-semibold">{money.number(item.quantity * item.unit_price)}</span>
  )
  return (
    <Modal
      open
      size="lg"
      onClose={onClose}
      title="تفاصيل أمر الشراء"
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
      <div className="grid grid-cols-1 gap-x-4 sm:grid-cols-2">
        <InfoRow
          label="المورد"
          value={
            order.supplier_name ? (
              <Name className="whitespace-normal">{order.supplier_name}</Name>
            ) : (
              'غير محدد'
            )
          }
        />
        <InfoRow label="الحالة" value={purchaseOrderStatusLabel(order.status)} />
        <InfoRow ltr label="التاريخ" value={formatDate(order.created_at)} />
        <InfoRow ltr label="الإجمالي" value={money.format(order.total)} />
        {order.po_number && <InfoRow ltr label="رقم الأمر" value={order.po_number} />}
        {order.notes && (
          <InfoRow label="ملاحظات" value={<Name className="whitespace-pre-line">{order.notes}</Name>} />
        )}
      </div>
      <SectionHeading>العناصر</SectionHeading>
      <ListBody
        dense
        query={items}
        rows={items.data}
        rowKey={(item) => item.id}
        columns={[
          { key: 'name', header: 'الصنف', cell: (item) => <Name>{item.product_name}</Name> },
          {
            key: 'quantity',
            header: 'الكمية',
            align: 'figure',
            // An item without a unit gets a multiplication sign before its quantity, so that the
            // number does not stand there bare.
            cell: ({ quantity, unit }) => (
              <>
                <span className="num">{`${unit ? '' : '× '}${formatQtyCompact(quantity)}`}</span> {unit}
              </>
            ),
          },
          ...(hasArrivals ? [arrived] : []),
          {
            key: 'price',
            header: 'السعر',
            align: 'figure',
            cell: (item) => <span className="num">{money.number(item.unit_price)}</span>,
          },
          {
            key: 'amount',
            header: 'المبلغ',
            align: 'figure',
            cell: amount,
          },
        ]}
        card={(item) => (
          <RowCard
            title={<Name>{item.product_name}</Name>}
            notes={
              <>
                <span className="num">
                  {formatQtyCompact(item.quantity)} × {money.number(item.unit_price)}
                </span>
                {hasArrivals && <span>مستلم {received(item)}</span>}
              </>
            }
            end={amount(item)}
          />
        )}
      />
    </Modal>
  )
}
