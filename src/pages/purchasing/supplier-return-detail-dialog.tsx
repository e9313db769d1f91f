/*
 * Shows the items of one supplier return in a modal, with the return's notes below them. The
 * caller passes the return itself, while its items are loaded here by its id and handed to the
 * list together with their query. Two small renderers serve the table and the card alike, so both
 * layouts show the same figures.
 */
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import type { SupplierReturn, SupplierReturnItem } from '#src/domain/purchasing/supplier-returns.ts'
import { useSupplierReturnItems } from '#src/domain/purchasing/use-purchasing.ts'
import { Button } from '#src/ui/button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { RowCard } from '#src/ui/row-card.tsx'

export interface SupplierReturnDetailDialogProps {
  ret: SupplierReturn
  onClose: () => void
}

/**
 * The title and the notes come from `ret` and need no loading, so they do not wait for the items.
 * A missing supplier name is passed to the title as empty text.
 */
export function SupplierReturnDetailDialog({ ret, onClose }: SupplierReturnDetailDialogProps) {
  const money = useMoney()
  const items = useSupplierReturnItems(ret.id)
  // Quantity and unit price share one cell in the table and become the notes line on the card.
  const quantity = (item: SupplierReturnItem) => (
    <span className="num">
      {formatQtyCompact(item.quantity)} × {money.format(item.unit_price)}
    </span>
  )
  // Shows the `total` held by the item and does not multiply quantity by price, so a change to how
  // the two are displayed leaves this figure alone.
  const total = (item: SupplierReturnItem) => (
    <span className="num font-semibold">{money.format(item.total)}</span>
  )
  return (
    <Modal
      open
      onClose={onClose}
      title={<RecordTitle what={withEnglish('مرتجع:', 'Return:')} name={ret.supplier_name ?? ''} />}
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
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
            cell: quantity,
          },
          {
            key: 'total',
            header: 'المبلغ',
            align: 'figure',
            cell: total,
          },
        ]}
        card={(item) => (
          <RowCard title={<Name>{item.product_name}</Name>} notes={quantity(item)} end={total(item)} />
        )}
      />
      {ret.notes && (
        <p className="mt-3 text-sm">
          <span className="text-secondary">ملاحظات:</span>{' '}
          <Name className="whitespace-pre-line">{ret.notes}</Name>
        </p>
      )}
    </Modal>
  )
}
