/*
 * Shows one transfer in a modal: its branches, status and date, its items with quantities, and its
 * notes. The heading is drawn from the row that the caller already has, while the items are read
 * separately by the transfer's id, so the heading is there before they arrive.
 */
import { formatDate } from '#src/core/dates.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { type StockTransferRow, transferStatuses } from '#src/domain/stock/transfers.ts'
import { useStockTransferItems } from '#src/domain/stock/use-stock-documents.ts'
import { Button } from '#src/ui/button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'

export interface TransferDetailDialogProps {
  transfer: StockTransferRow
  onClose: () => void
}

/**
 * Holds no open state of its own: the modal is open as long as the caller mounts it, and onClose
 * has to make the caller take it away.
 */
export function TransferDetailDialog({ transfer, onClose }: TransferDetailDialogProps) {
  const query = useStockTransferItems(transfer.id)
  // Notes that are null or empty leave out the whole paragraph, label included. Line breaks in
  // them are kept by the whitespace class.
  return (
    <Modal
      open
      onClose={onClose}
      title={`تفاصيل ${transfer.transfer_number ?? 'التحويل'}`}
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
      <p className="mb-3 flex flex-wrap items-center gap-x-1.5 gap-y-1 text-sm">
        <span className="text-secondary">من</span>
        <Name shipped className="font-bold">
          {transfer.from_branch_name ?? '—'}
        </Name>
        <span className="text-secondary">إلى</span>
        <Name shipped className="font-bold">
          {transfer.to_branch_name ?? '—'}
        </Name>
        <Badge {...transferStatuses.badge(transfer.status)} className="ms-1" />
        <span className="ms-auto text-secondary text-xs">
          <span className="num">{formatDate(transfer.created_at)}</span>
        </span>
      </p>
      <ListBody
        dense
        query={query}
        rows={query.data}
        rowKey={(item) => item.id}
        columns={[
          { key: 'product', header: 'الصنف', cell: (item) => <Name>{item.product_name || '—'}</Name> },
          {
            key: 'qty',
            header: 'الكمية',
            align: 'figure',
            // The unit stands outside the bold number, with an explicit space, because JSX drops
            // the line break between the two.
            cell: (item) => (
              <>
                <span className="num font-bold">{formatQtyCompact(item.qty)}</span>{' '}
                <span className="text-2xs text-secondary">{item.unit}</span>
              </>
            ),
          },
        ]}
      />
      {transfer.notes && (
        <p className="mt-3 text-sm">
          <span className="text-secondary">ملاحظات:</span>{' '}
          <Name className="whitespace-pre-line">{transfer.notes}</Name>
        </p>
      )}
    </Modal>
  )
}
