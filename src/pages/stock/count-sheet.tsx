/*
 * Shows the items of one inventory count in a modal, takes the counted quantities and completes
 * the count. Typed searches and scans end in `goTo`, which opens the quantity dialog of an item;
 * in the table, quantities are also entered in the row itself. Both ways save through the entries
 * of `useCountEntries`, handed down in the lasting `calls` object. Completing and closing first
 * let these entries settle, and completing then asks about what is uncounted or was changed by
 * others before the server is called.
 */
import { useDeferredValue, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { formatDate } from '#src/core/dates.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useViewport } from '#src/core/use-viewport.ts'
import { cleanCode } from '#src/domain/catalogue/pos-catalogue.ts'
import {
  type InventoryCountItemRow,
  type InventoryCountRow,
  inventoryCountStatuses,
  inventoryCountsApi,
} from '#src/domain/stock/counts.ts'
import { stockQueries } from '#src/domain/stock/use-stock.ts'
import { useInventoryCountItems } from '#src/domain/stock/use-stock-documents.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { type ConfirmRequest, confirmDialog } from '#src/ui/confirm.tsx'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { useScansOfDialog } from '#src/ui/scan-guard.ts'
import { SearchBox } from '#src/ui/search-input.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  CountQuantityDialog,
  CountQuantityField,
  type CountSheetCalls,
  OtherCount,
} from './count-quantity.tsx'
import { countSheetParts, isCounted, itemsOfSheet, scannedCode } from './counted-items.ts'
import { type ReplacedCount, useCountEntries } from './use-count-entries.ts'

export interface CountSheetProps {
  /** As the list has it now: somebody else may complete it meanwhile. */
  count: InventoryCountRow
  /**
   * Reached only through `leave`, once nothing is unsaved or the user has agreed to lose it.
   */
  onClose: () => void
}

/** The items of a count and what was found of each. */
export function CountSheet({ count, onClose }: CountSheetProps) {
  const api = useApi()
  const { phone } = useViewport()
  // Makes the sheet read-only as soon as completing succeeds, without waiting for the `count` from
  // the list to change.
  const [completed, setCompleted] = useState(false)
  const status = completed ? 'completed' : count.status
  const isOpen = status !== 'completed'
  const query = useInventoryCountItems(count.id)
  const [search, setSearch] = useState('')
  const [part, setPart] = useState('all')
  // Only the id is kept; the item is looked up in the query's data at each drawing, so the dialog
  // gets the item as last loaded.
  const [editedId, setEditedId] = useState<string | null>(null)
  const [writtenIn, setWrittenIn] = useState<string | null>(null)
  const searchRef = useRef<HTMLInputElement>(null)

  // Focus moves only when it has fallen back to the body, so a field that somebody is using keeps
  // it. This also runs when the sheet first appears.
  useEffect(() => {
    // After several items, one scanned behind the other, no opener is left to take the next scan.
    if (editedId === null && document.activeElement === document.body) searchRef.current?.focus()
  }, [editedId])

  // A scanner writes faster than thousands of rows can follow.
  const settledSearch = useDeferredValue(search)
  // Stays undefined until the items are loaded. The item whose row field has the cursor is passed
  // along, so entering or leaving a field works the list out again.
  const shown = useMemo(
    () => query.data && itemsOfSheet(query.data, part, settledSearch, writtenIn),
    [query.data, part, settledSearch, writtenIn],
  )
  // Holds the barcodes of all items, whatever the search or part filter hides, so a scan also
  // finds an item that is not in view. Where two items share a code, the later one wins. Before
  // the items are loaded the map is empty and no code is known.
  const byCode = useMemo(
    () =>
      new Map(
        query.data?.flatMap((item) =>
          item.barcodes.map((code): [string, InventoryCountItemRow] => [code, item]),
        ),
      ),
    [query.data],
  )

  /** Opens the item; in a completed count it is only looked up. */
  function goTo(item: InventoryCountItemRow | undefined): void {
    // Selecting the text lets the next scan or key replace the failed search instead of adding to
    // it.
    if (!item) {
      toast.warning('لا يوجد صنف بهذا الاسم أو الباركود')
      searchRef.current?.select()
      return
    }
    // An open count goes back to the unsearched list behind the dialog; a completed one has no
    // dialog, so the name is put into the search to bring the item into view.
    setSearch(isOpen ? '' : item.product_name)
    if (isOpen) setEditedId(item.id)
  }

  useScansOfDialog(searchRef, (typed) => goTo(byCode.get(scannedCode(typed, (code) => byCode.has(code)))))

  const entries = useCountEntries(count.id)
  const latest = useRef({ byCode, goTo })
  // `calls` is made once, but `byCode` and `goTo` are new after a load or a drawing. The ref lets
  // the old object reach the current ones, and the layout effect sets it before the browser
  // paints.
  useLayoutEffect(() => {
    latest.current = { byCode, goTo }
  })
  // The initializer runs only for the first drawing, so the object keeps its identity and the
  // columns built from it last. It also means that the functions of `entries` are those from the
  // first drawing.
  const [calls] = useState(
    (): CountSheetCalls => ({
      ...entries,
      writeIn: setWrittenIn,
      isKnown: (code) => latest.current.byCode.has(code),
      scan: (code) => latest.current.goTo(latest.current.byCode.get(code)),
    }),
  )

  /** Others may be counting too, also while a question stands here. */
  async function mayComplete(): Promise<boolean> {
    // The counts are read again after each round of answers, since a question may stand open for
    // long. Uncounted items are asked about once; changes by others are asked about until a
    // reading brings none. With 5 uncounted and 2 changed, two questions follow; if the next
    // reading shows no changes, the count may be completed, even if the 5 are still uncounted.
    let isAsked = false
    for (;;) {
      const { items, replaced } = await entries.readAgain()
      const left = isAsked ? 0 : items.filter((item) => !isCounted(item)).length
      if (replaced.length === 0 && left === 0) return true
      const questions = [replaced.length > 0 && replacedQuestion(replaced), left > 0 && leftQuestion(left)]
      // Refusing either question ends it at once, and the second is then not asked.
      for (const question of questions) if (question && !(await confirmDialog(question))) return false
      isAsked = true
    }
  }

  /** What both places hold is asked before the end, item by item. */
  const isAsking = useRef(false)
  // Null as the result means not completed: no success message appears and the sheet stays open
  // for counting.
  const complete = useAction({
    async call(_: undefined, key) {
      // Must come first: the checks after it would otherwise judge a count whose last entries are
      // still on their way.
      const unsaved = await entries.settle()
      const shared = unsaved.find(({ other }) => other !== null)
      if (shared) setEditedId(shared.item.id)
      // Remembers that the dialog was opened by completing, so that answering it can take
      // completing up again.
      isAsking.current = shared !== undefined
      // An unsaved entry stops completing whether or not it is shared; `mayComplete` is then not
      // even asked.
      if (unsaved.length > 0 || !(await mayComplete())) return null
      return inventoryCountsApi.complete(api, count.id, key)
    },
    success: (result) =>
      result && `تم إتمام الجرد (مطابق: ${result.matched}، زيادة: ${result.over}، نقص: ${result.short})`,
    failure: 'حدث خطأ أثناء إتمام الجرد',
    refresh: stockQueries,
    onDone: (result) => setCompleted(result !== null),
  })

  // Closes the dialog only if this item is still the open one, so a late call for one item can't
  // close the next. Tells whether completing had opened it, and clears that mark, so it is
  // answered once.
  function closeItem(id: string): boolean {
    const wasAsking = isAsking.current
    isAsking.current = false
    setEditedId((now) => (now === id ? null : now))
    return wasAsking
  }

  const leave = useAction({
    async call() {
      const unsaved = (await entries.settle()).length
      const question = {
        title: 'كميات لم تُحفظ',
        body: `لم تُحفظ ${unsaved} كمية. إن أغلقت الجرد فستُفقد.`,
        confirmLabel: 'إغلاق بلا حفظ',
        cancelLabel: 'متابعة الجرد',
        danger: true,
      }
      // With nothing unsaved the question is skipped and the sheet closes directly.
      if (unsaved === 0 || (await confirmDialog(question))) onClose()
    },
  })

  // As `calls` never changes, the columns are rebuilt only when the count is completed, and the
  // entry fields then give way to plain figures.
  const columns = useMemo(() => columnsOf(isOpen ? calls : null), [isOpen, calls])
  // Searched in all loaded items, not in `shown`, so a filter that hides the row doesn't close its
  // dialog.
  const edited = query.data?.find((item) => item.id === editedId)

  // While the count is open, a click beside the modal doesn't close it. Tapping a row opens the
  // dialog only on a phone. The dialog is keyed by item, so going on to the next starts with fresh
  // state and no quantity carries over.
  return (
    <Modal
      open
      size="xl"
      busy={complete.busy}
      closeOnBackdrop={!isOpen}
      onClose={() => void leave.run()}
      title="تفاصيل الجرد"
      footer={
        <>
          {isOpen && (
            <Button
              variant="primary"
              icon="check"
              loading={complete.busy}
              disabled={!query.data}
              onClick={() => void complete.run(undefined)}
            >
              إتمام الجرد
            </Button>
          )}
          <Button disabled={complete.busy} onClick={() => void leave.run()}>
            إغلاق
          </Button>
        </>
      }
    >
      <div className="-mt-4 sticky -top-4 z-2 flex flex-col gap-2 bg-surface py-3">
        <p className="flex min-w-0 flex-wrap items-center gap-x-2 gap-y-1 text-sm">
          <b>
            جرد <span className="num">{formatDate(count.created_at)}</span>
          </b>
          {count.branch_name && (
            <>
              — <Name shipped>{count.branch_name}</Name>
            </>
          )}
          <Badge {...inventoryCountStatuses.badge(status)} />
          {count.notes && <Name className="text-secondary">· {count.notes}</Name>}
        </p>
        <div className="flex gap-2">
          <SearchBox
            ref={searchRef}
            data-takes-scans
            icon="barcode"
            value={search}
            onChange={(event) => setSearch(event.target.value)}
            onClear={search ? () => setSearch('') : undefined}
            onKeyDown={(event) => {
              // An Enter that only confirms composed text, as with an input method, is not a
              // search.
              if (event.key !== 'Enter' || event.nativeEvent.isComposing || !search.trim()) return
              event.preventDefault()
              // Uses the search as typed, not the deferred one, which may still lag behind when
              // Enter arrives.
              const named = itemsOfSheet(query.data ?? [], part, search)
              // A barcode comes before a name, and a name counts only if it leaves exactly one
              // item: with three matches nothing is opened and the warning appears.
              goTo(byCode.get(cleanCode(search)) ?? (named.length === 1 ? named[0] : undefined))
            }}
            placeholder="بحث بالاسم..."
            aria-label="بحث بالاسم أو مسح الباركود"
            className="flex-1"
          />
          <SelectField
            aria-label="تصفية"
            options={countSheetParts}
            value={part}
            onChange={(event) => setPart(event.target.value)}
            className="w-36 shrink-0"
          />
        </div>
      </div>
      <ListBody
        dense
        query={query}
        rows={shown}
        rowKey={(item) => item.id}
        isPending={(item) => !isCounted(item)}
        columns={columns}
        onRowClick={phone && isOpen ? (item) => setEditedId(item.id) : undefined}
        card={(item) => (
          <ItemCard item={item} calls={calls} onEdit={isOpen ? () => setEditedId(item.id) : undefined} />
        )}
        empty={{ title: 'لا توجد عناصر' }}
      />
      {edited && (
        <CountQuantityDialog
          key={edited.id}
          item={edited}
          calls={calls}
          onClose={() => closeItem(edited.id)}
          onDone={(code) => {
            // Without a scanned code, completing starts over and meets the next shared item, if
            // there is one: two shared items open one after the other, then the remaining
            // questions follow. A scanned code leads to its item instead, and closing the dialog
            // without an answer doesn't resume completing.
            const wasAsking = closeItem(edited.id)
            if (code) calls.scan(code)
            else if (wasAsking) void complete.run(undefined)
          }}
        />
      )}
    </Modal>
  )
}

const leftQuestion = (left: number): ConfirmRequest => ({
  title: 'تنبيه',
  body: `يوجد ${left} منتج لم يتم جرده. هل تريد إتمام الجرد؟`,
  confirmLabel: 'إتمام',
})

/** So many are named: a question that nobody can overlook is not read. */
const namedCounts = 6

/**
 * Eight changes give six named lines and one saying that 2 more follow; with six or fewer that
 * line is missing. A quantity that has been taken back to null is shown as a dash.
 */
const replacedQuestion = (replaced: readonly ReplacedCount[]): ConfirmRequest => ({
  title: 'تنبيه',
  body: [
    'غيّر شخص آخر كميات منذ ظهرت لك:',
    ...replaced
      .slice(0, namedCounts)
      .map(
        ({ item, before }) =>
          `«${item.product_name}» — كانت ${formatQty(before)} وصارت ${item.actual_qty === null ? '—' : formatQty(item.actual_qty)}`,
      ),
    ...(replaced.length > namedCounts ? [`و${replaced.length - namedCounts} كمية أخرى`] : []),
    'هل تريد إتمام الجرد؟',
  ].join('\n'),
  confirmLabel: 'إتمام',
})

/** Without `calls` the sheet is only read. */
const columnsOf = (calls: CountSheetCalls | null): DataTableColumn<InventoryCountItemRow>[] => [
  {
    key: 'product',
    header: 'الصنف',
    cell: (item) => (
      <span className="flex items-baseline gap-3">
        {/* Sizes and colours stand at its end. */}
        <Name className="max-w-none whitespace-normal">{item.product_name}</Name>
        {calls && <OtherCount item={item} calls={calls} />}
      </span>
    ),
  },
  {
    key: 'expected',
    header: 'المتوقع',
    align: 'figure',
    width: 110,
    cell: (item) => <span className="num">{formatQty(item.expected_qty)}</span>,
  },
  {
    key: 'actual',
    header: 'الفعلي',
    align: 'figure',
    width: 136,
    cell: (item) => (calls ? <CountQuantityField item={item} calls={calls} /> : <Actual item={item} />),
  },
  {
    key: 'difference',
    header: 'الفرق',
    align: 'figure',
    width: 110,
    cell: (item) => <Difference item={item} />,
  },
]

interface ItemCardProps {
  item: InventoryCountItemRow
  calls: CountSheetCalls
  /**
   * Left out in a completed count, and the edit button with it.
   */
  onEdit?: (() => void) | undefined
}

const ItemCard = ({ item, calls, onEdit }: ItemCardProps) => (
  <RowCard
    title={<Name>{item.product_name}</Name>}
    notes={
      <>
        المتوقع <span className="num">{formatQty(item.expected_qty)}</span> · الفعلي <Actual item={item} />
        <OtherCount item={item} calls={calls} />
      </>
    }
    end={<Difference item={item} />}
    actions={onEdit && <IconButton icon="edit" title="تعديل الكمية" onClick={onEdit} />}
  />
)

/**
 * Null is an item not counted yet; a counted 0 is shown as a figure.
 */
const Actual = ({ item }: { item: InventoryCountItemRow }) => (
  <span className="num">{item.actual_qty === null ? '—' : formatQty(item.actual_qty)}</span>
)

/**
 * An uncounted item gets a dash whatever its `difference` holds. Otherwise 3 is shown as +3 in
 * green, a shortage in red, and 0 in bold without a colour, since `tone` is applied only to a
 * difference other than 0.
 */
function Difference({ item: { actual_qty, difference } }: { item: InventoryCountItemRow }) {
  const tone = difference > 0 ? 'text-success' : 'text-danger'
  if (actual_qty === null) return '—'
  return (
    <span className={classNames('num font-bold', difference !== 0 && tone)}>
      {`${difference > 0 ? '+' : ''}${formatQty(difference)}`}
    </span>
  )
}
