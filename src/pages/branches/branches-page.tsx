/*
 * Lists the branches and warehouses with their stock totals and the actions on each. The branches
 * and the stock summary come from two queries and are joined by branch id while the cards are
 * drawn. Making a branch the main one and removing one run as actions that refresh both queries
 * afterwards. Editing, creating and viewing stock happen in dialogs, and a single state value says
 * which one is open and for which branch.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useIsAdmin } from '#src/access/use-access.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type Branch, branchKindLabels } from '#src/domain/catalogue/stock-records.ts'
import { type BranchStockSummary, branchesApi } from '#src/domain/stock/branches.ts'
import { useBranches } from '#src/domain/stock/use-stock.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { BranchFormDialog } from './branch-form-dialog.tsx'
import { BranchStockDialog } from './branch-stock-dialog.tsx'

/**
 * One value for both dialogs, so they cannot be open together. A form with a null branch creates a
 * new one, while the stock view needs a branch that exists; null as a whole means that nothing is
 * open.
 */
type OpenDialog = { kind: 'form'; branch: Branch | null } | { kind: 'stock'; branch: Branch } | null

/**
 * Used by both actions below, so that the list and the stock totals are renewed together and do
 * not disagree after a change. The form dialog refreshes the same two keys.
 */
const refresh = [['branches'], ['rpc', 'branch_stock_summary']]

/** The places that hold stock: shops and warehouses. */
export default function BranchesPage() {
  const api = useApi()
  const isAdmin = useIsAdmin()
  const query = useBranches(false)
  const summary = useQuery({
    queryKey: queryKeys.rpc('branch_stock_summary', {}),
    // Gives a map from branch id to totals. It loads apart from the branches, so the cards do not
    // wait for it.
    queryFn: () => branchesApi.summary(api),
  }).data
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  // Runs at once, without a question, unlike removal. The message takes the name from the branch
  // that was passed to run.
  const makeMain = useAction({
    call: ({ id }: Branch) => branchesApi.setMain(api, id),
    success: (_done, { name }) => `تعيين «${name}» فرعاً رئيسياً`,
    refresh,
  })
  // Deletion is final, so it asks first and names the branch in the question.
  const remove = useAction({
    call: ({ id }: Branch) => branchesApi.remove(api, id),
    confirm: ({ name }) => ({
      title: 'حذف الفرع',
      body: `حذف «${name}» نهائياً؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف الفرع',
    refresh,
  })

  // The buttons depend on the branch. Making it the main one is offered to an admin alone, and
  // only for an active branch that is not the main one yet. The main branch has no delete button,
  // so another must be made main before it can be removed here. Stock and editing are offered for
  // every branch.
  return (
    <Page>
      <PageHeader
        title="الفروع والمستودعات"
        actions={
          <Button
            size="sm"
            variant="primary"
            icon="plus"
            onClick={() => setDialog({ kind: 'form', branch: null })}
          >
            فرع جديد
          </Button>
        }
      />
      <ListBody
        query={query}
        rows={query.data}
        rowKey={({ id }) => id}
        cardsClassName="lg:grid-cols-2"
        card={(branch) => (
          <div className="flex items-center gap-3">
            <BranchMark branch={branch} />
            <BranchText branch={branch} stock={summary?.get(branch.id)} />
            <span className="flex shrink-0">
              <IconButton
                icon="inventory"
                title="أرصدة الفرع"
                tone="primary"
                onClick={() => setDialog({ kind: 'stock', branch })}
              />
              {isAdmin && branch.is_active && !branch.is_main && (
                <IconButton
                  icon="check"
                  title="تعيين رئيسياً"
                  tone="success"
                  disabled={makeMain.busy}
                  onClick={() => void makeMain.run(branch)}
                />
              )}
              <IconButton icon="edit" title="تعديل" onClick={() => setDialog({ kind: 'form', branch })} />
              {!branch.is_main && (
                <IconButton icon="trash" title="حذف" tone="danger" onClick={() => void remove.run(branch)} />
              )}
            </span>
          </div>
        )}
        empty={{ icon: 'branches', title: 'لا توجد فروع بعد', hint: 'أضف فرعاً أو مستودعاً للبدء' }}
      />
      {dialog?.kind === 'form' && <BranchFormDialog branch={dialog.branch} onClose={close} />}
      {dialog?.kind === 'stock' && <BranchStockDialog branch={dialog.branch} onClose={close} />}
    </Page>
  )
}

/**
 * Being the main branch decides the colours first: it gets the filled mark whether active or not.
 * Only the others differ by state, with a faint icon when stopped. The icon separates warehouses
 * from every other kind.
 */
const BranchMark = ({ branch: { kind, is_main, is_active } }: { branch: Branch }) => (
  <span
    className={classNames(
      'flex size-10 shrink-0 items-center justify-center rounded-lg',
      is_main ? 'bg-primary text-on-primary' : 'bg-surface-variant',
      !is_main && (is_active ? 'text-primary' : 'text-hint'),
    )}
  >
    <Icon name={kind === 'warehouse' ? 'inventory' : 'storefront'} />
  </span>
)

/**
 * Writes the name, kind, state and stock of a branch on its card. A kind without a label is shown
 * as it is stored. Code and address bring their own separators, so leaving one out leaves no stray
 * dot. Without a summary entry the text says there is no stock, while an entry is written out even
 * when its numbers are zero.
 */
function BranchText({ branch, stock }: { branch: Branch; stock: BranchStockSummary | undefined }) {
  const { name, kind, code, address, is_main, is_active } = branch
  return (
    <div className={classNames('min-w-0 flex-1', !is_active && 'text-hint')}>
      <p className="flex flex-wrap items-center gap-x-2">
        <Name shipped className="font-bold">
          {name}
        </Name>
        <span className="shrink-0 text-secondary text-xs">{branchKindLabels[kind] ?? kind}</span>
        {is_main && <Badge tone="primary">رئيسي</Badge>}
        {!is_active && <Badge>موقوف</Badge>}
      </p>
      <p className="truncate text-secondary text-xs">
        {code && (
          <>
            <span className="num">{code}</span>
            {' · '}
          </>
        )}
        <span>{stock ? `${stock.products} صنف · الكمية ${formatQtyCompact(stock.qty)}` : 'بلا أرصدة'}</span>
        {address && (
          <>
            {' · '}
            <Name className="inline">{address}</Name>
          </>
        )}
      </p>
    </div>
  )
}
