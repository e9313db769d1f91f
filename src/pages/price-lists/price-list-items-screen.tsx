/*
 * Shows the lines of one price list, each with the product's card price, the list's price and the
 * difference. A query keyed by the list loads the lines, and the search box filters them in memory
 * into the rows that the table, the cards and the export share. One dialog state decides whether
 * the form for a single price or the one for filling the list is open. Adding, changing, filling
 * and deleting name the price list queries for refresh, so the rows come back through the query
 * rather than being edited here.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import { priceListsApi } from '#src/domain/catalogue/price-lists.ts'
import type { PriceList, PriceListItem } from '#src/domain/catalogue/records.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { PriceListFillDialog } from './price-list-fill-dialog.tsx'
import { PriceListPriceDialog } from './price-list-price-dialog.tsx'

/**
 * One value for both dialogs, so they can't be open together. Null means closed, and a 'price'
 * with a null item means a new line.
 */
type OpenDialog = { kind: 'price'; item: PriceListItem | null } | { kind: 'fill' } | null

export interface PriceListItemsScreenProps {
  list: PriceList
  /** How many are linked to the list. */
  customers: number
  /**
   * Leaves the screen; which list is open is the parent's state, not this component's.
   */
  onBack: () => void
}

/** The prices of one list beside those of the products. */
export function PriceListItemsScreen({ list, customers, onBack }: PriceListItemsScreenProps) {
  const api = useApi()
  const money = useMoney()
  // The list's id is part of the key, so the cached lines of one list are never shown for another.
  const query = useQuery({
    queryKey: queryKeys.list('price_lists', { items: list.id }),
    queryFn: () => priceListsApi.items(api, list.id),
  })
  const [search, setSearch] = useState('')
  // Stays undefined until the lines have loaded, which keeps "not loaded" apart from "nothing
  // found", an empty array.
  const shown = useMemo(() => {
    // Built once for the search text, then asked for each line with its name and barcode.
    const isFound = searched(search)
    return query.data?.filter(({ product_name, barcode }) => isFound(product_name, barcode))
  }, [query.data, search])
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  const remove = useAction({
    // Deletes by the line's id, but takes the whole line because the confirmation needs the
    // product's name.
    call: ({ id }: PriceListItem) => priceListsApi.removeItem(api, id),
    confirm: (item) => ({
      title: 'حذف السطر',
      body: `حذف سعر "${nameOf(item)}" من هذه القائمة؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف السطر',
    refresh: [['price_lists']],
  })

  // Shared by the table's last column and the card, so both layouts offer the same two buttons.
  const actions = (item: PriceListItem) => (
    <span className="inline-flex">
      <IconButton icon="edit" title="تعديل" onClick={() => setDialog({ kind: 'price', item })} />
      <IconButton icon="trash" title="حذف السطر" tone="danger" onClick={() => void remove.run(item)} />
    </span>
  )

  // The export gets the filtered rows, so a search narrows the file too. The price dialog instead
  // gets product ids from all loaded lines: a product hidden by the search still counts as priced.
  // The empty state also depends on the search: with more than blanks in the box it says that
  // nothing matches, otherwise that the list has no prices yet.
  return (
    <Page>
      <PageHeader
        title={
          <>
            قائمة أسعار: <Name className="inline">{list.name}</Name>
          </>
        }
        onBack={onBack}
        backLabel="رجوع للقوائم"
        subtitle={
          <>
            {list.is_default && <Badge tone="primary">افتراضية</Badge>}
            <Badge>{`العملاء المرتبطون: ${customers}`}</Badge>
          </>
        }
      />
      <FilterBar>
        <SearchInput
          value={search}
          onChange={setSearch}
          placeholder="بحث في أصناف القائمة"
          className="min-w-44 flex-1 md:max-w-96"
        />
        <Button variant="primary" icon="plus" onClick={() => setDialog({ kind: 'price', item: null })}>
          إضافة صنف
        </Button>
        <Button icon="layers" onClick={() => setDialog({ kind: 'fill' })}>
          تعبئة من الأصناف
        </Button>
        <ExportButton disabled={!query.data} payload={() => shown && priceListTable(list, shown, money)} />
      </FilterBar>
      <ListBody
        dense
        query={query}
        rows={shown}
        rowKey={({ id }) => id}
        columns={[
          {
            key: 'name',
            header: 'الصنف',
            cell: shownName,
          },
          {
            key: 'card',
            header: 'سعر البطاقة',
            align: 'figure',
            // The product's own selling price as it came with the line, for comparison; it isn't
            // changed from here.
            cell: ({ sell_price }) => <span className="num">{money.number(sell_price)}</span>,
          },
          {
            key: 'price',
            header: 'سعر القائمة',
            align: 'figure',
            // Takes its colour from the difference, as the difference column does, so the two
            // can't disagree.
            cell: (item) => <b className={priceLook(item)}>{money.number(item.price)}</b>,
          },
          {
            key: 'from',
            header: 'من كمية',
            align: 'figure',
            hideOnMobile: true,
            // The quantity from which the price holds; a dash where the line sets none.
            cell: ({ min_qty }) => <span className="num">{fromQuantity(min_qty)}</span>,
          },
          {
            key: 'difference',
            header: 'الفرق',
            align: 'figure',
            hideOnMobile: true,
            // With a list price of 90 and a card price of 100 this shows -10, in the accent
            // colour.
            cell: (item) => <span className={priceLook(item)}>{money.number(difference(item))}</span>,
          },
          {
            key: 'actions',
            align: 'end',
            width: 88,
            cell: actions,
          },
        ]}
        card={(item) => (
          <div className="flex items-center gap-3">
            <div className="min-w-0 flex-1">
              <p className="font-semibold">{shownName(item)}</p>
              <p className="text-secondary text-xs">
                سعر البطاقة: <span className="num">{money.number(item.sell_price)}</span>
              </p>
            </div>
            <b className={priceLook(item)}>{money.number(item.price)}</b>
            {actions(item)}
          </div>
        )}
        empty={
          search.trim()
            ? { icon: 'pricelist', title: 'لا توجد أصناف مطابقة للبحث' }
            : {
                icon: 'pricelist',
                title: 'لا توجد أصناف مسعّرة في هذه القائمة',
                hint: 'أضف صنفاً يدوياً أو عبّئ القائمة من أسعار الأصناف ± نسبة',
              }
        }
      />
      {dialog?.kind === 'price' && (
        <PriceListPriceDialog
          listId={list.id}
          item={dialog.item}
          priced={query.data?.map(({ product_id }) => product_id) ?? []}
          onClose={close}
        />
      )}
      {dialog?.kind === 'fill' && <PriceListFillDialog listId={list.id} onClose={close} />}
    </Page>
  )
}

/**
 * The plain text form, for the confirmation and the export, which take strings. An empty name
 * falls back as a missing one does.
 */
const nameOf = ({ product_name }: PriceListItem) => product_name || '(صنف محذوف)'
/**
 * The same fallback for the screen, with the name wrapped in its own element.
 */
const shownName = ({ product_name }: PriceListItem) =>
  product_name ? <Name>{product_name}</Name> : '(صنف محذوف)'
/**
 * Below zero when the list is cheaper than the card, zero when they are equal; the colour relies
 * on this sign.
 */
const difference = ({ price, sell_price }: PriceListItem) => price - sell_price
/** Stands out where the list is cheaper. */
const priceLook = (item: PriceListItem) => (difference(item) < 0 ? 'num text-accent-ink' : 'num')
/**
 * Zero and below give the dash. The export doesn't use this and writes the quantity itself, so a 0
 * stays a figure there.
 */
const fromQuantity = (quantity: number) => (quantity > 0 ? formatQtyCompact(quantity) : '—')

/**
 * Builds the exported table from the lines it is given. The cells of each row must keep the order
 * of the columns, and the footer has five cells to match them. Its last cell holds the number of
 * lines, not a sum of the differences.
 */
const priceListTable = (
  list: PriceList,
  items: readonly PriceListItem[],
  money: MoneyFormatter,
): ExportTable => ({
  title: `قائمة أسعار: ${list.name}`,
  fileBaseName: 'price_list',
  columns: ['الصنف', 'سعر البطاقة', 'سعر القائمة', 'من كمية', 'الفرق'],
  rows: items.map((item) => [
    nameOf(item),
    money.format(item.sell_price),
    money.format(item.price),
    formatQtyCompact(item.min_qty),
    money.format(difference(item)),
  ]),
  footerTotals: ['الإجمالي', '', '', '', `${items.length} سطر`],
})
