/*
 * Lists the inventory counts and opens the dialogs that create one or fill one in. One `dialog`
 * state drives both: creating a count swaps the new-count dialog for the sheet of that count, and
 * clicking a row opens the sheet directly. The list query feeds the cards and the open sheet
 * alike, so refreshed figures reach both. Closing the sheet invalidates the query, as the
 * quantities entered there change the totals on the cards.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { formatDate } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  type InventoryCountRow,
  inventoryCountStatuses,
  inventoryCountStatusLabel,
  inventoryCountsApi,
} from '#src/domain/stock/counts.ts'
import { stockQueries } from '#src/domain/stock/use-stock.ts'
import { useInventoryCounts } from '#src/domain/stock/use-stock-documents.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { CountSheet } from './count-sheet.tsx'
import { NewCountDialog } from './new-count-dialog.tsx'

/**
 * A single union rather than two flags, so the two dialogs cannot be open together, and a sheet
 * cannot be open without its count.
 */
type OpenDialog = { kind: 'new' } | { kind: 'sheet'; count: InventoryCountRow } | null

/** What the shelves hold against what the books say. */
export default function InventoryCountPage() {
  const api = useApi()
  const queries = useQueryClient()
  const query = useInventoryCounts()
  const [dialog, setDialog] = useState<OpenDialog>(null)

  // `confirm` supplies the question for a deletion. `remove.busy` is one flag for the whole page,
  // so while one deletion runs the delete buttons of all the cards are disabled.
  const remove = useAction({
    call: ({ id }: InventoryCountRow) => inventoryCountsApi.remove(api, id),
    confirm: () => ({
      title: 'حذف الجرد',
      body: 'هل تريد حذف هذا الجرد؟',
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف الجرد',
    refresh: stockQueries,
  })

  // Used for the sheet alone. The new-count dialog closes with a plain `setDialog(null)`, as
  // cancelling it has changed no count.
  function closeSheet(): void {
    setDialog(null)
    // Each quantity that was entered moved the figures of its count.
    void queries.invalidateQueries({ queryKey: [inventoryCountsApi.table] })
  }

  // The sheet gets the row from the current query data, looked up by id, so that it follows a
  // refetch. A count that was just created may not be in the list yet; then the row kept in
  // `dialog` stands in for it.
  return (
    <Page>
      <PageHeader
        title="جرد المخزون"
        actions={
          <Button size="sm" variant="primary" icon="add" onClick={() => setDialog({ kind: 'new' })}>
            جرد جديد
          </Button>
        }
      />
      <ListBody
        query={query}
        rows={query.data}
        rowKey={(count) => count.id}
        onRowClick={(count) => setDialog({ kind: 'sheet', count })}
        card={(count) => (
          <CountCard count={count} removing={remove.busy} onRemove={() => void remove.run(count)} />
        )}
        empty={{
          icon: 'checklist',
          title: 'لا توجد عمليات جرد',
          hint: 'أنشئ جرد جديد لبدء مطابقة المخزون',
        }}
      />
      {dialog?.kind === 'new' && (
        <NewCountDialog
          onClose={() => setDialog(null)}
          onCreated={(count) => setDialog({ kind: 'sheet', count })}
        />
      )}
      {dialog?.kind === 'sheet' && (
        <CountSheet
          count={query.data?.find(({ id }) => id === dialog.count.id) ?? dialog.count}
          onClose={closeSheet}
        />
      )}
    </Page>
  )
}

interface CountCardProps {
  count: InventoryCountRow
  removing: boolean
  onRemove: () => void
}

function CountCard({ count, removing, onRemove }: CountCardProps) {
  const { total_items: total, matched, over, short } = count
  // A completed count loses both its progress line and its delete button.
  const isDone = count.status === 'completed'
  // An item that has been counted is in exactly one of the three results, so their sum is the
  // progress. Rounding down keeps 100% for a sheet with nothing left: 199 of 200 is 99.5 and shows
  // 99. An empty count gives 0 instead of dividing by zero.
  const percent = total > 0 ? Math.floor(((matched + over + short) / total) * 100) : 0
  return (
    <div className="flex items-center gap-3">
      <span
        className={classNames(
          'flex size-10 shrink-0 items-center justify-center rounded-lg',
          isDone ? 'bg-success-light text-success' : 'bg-warning-light text-warning-ink',
        )}
      >
        <Icon name="fact_check" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex min-w-0 flex-wrap gap-x-1 font-bold">
          <span className="shrink-0">
            جرد <span className="num">{formatDate(count.created_at)}</span>
          </span>
          {count.branch_name && (
            <>
              — <Name shipped>{count.branch_name}</Name>
            </>
          )}
        </p>
        <p className="text-secondary text-xs">
          المنتجات: <span className="num">{total}</span> | مطابق: <span className="num">{matched}</span> |
          زيادة: <span className="num">{over}</span> | نقص: <span className="num">{short}</span>
        </p>
        {!isDone && (
          <p className="font-semibold text-warning-ink text-xs">
            <span className="num">{percent}%</span> مكتمل
          </p>
        )}
      </div>
      <Badge tone={inventoryCountStatuses.tone(count.status)}>
        {inventoryCountStatusLabel(count.status)}
      </Badge>
      {!isDone && (
        <IconButton icon="delete" tone="danger" title="حذف" disabled={removing} onClick={onRemove} />
      )}
    </div>
  )
}
