import type { RefundListRow } from '#src/domain/sales/refunds.ts'
import { Badge } from '#src/ui/notice.tsx'

/** An exchange is a refund that a sale of other goods followed. */
export const RefundKind = ({ refund }: { refund: Pick<RefundListRow, 'exchange_sale_id'> }) =>
  refund.exchange_sale_id ? <Badge tone="primary">استبدال</Badge> : <Badge>مرتجع نقدي</Badge>
