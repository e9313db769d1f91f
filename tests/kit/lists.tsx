/*
 * Renders the shared list and form components over computed, repeatable data, so that browser
 * tests can work them without a server. The `show` parameter picks one part; when it names none,
 * all parts are drawn below each other. Orders and products are built from their index when the
 * module loads, and timers play the delays of a server. The orders part reads its array through
 * one query, keyed by filters, search and page, and its rows, menu and add button lead to the same
 * form dialog. Saving and deleting leave the arrays as they are.
 */
import { keepPreviousData, onlineManager, QueryClientProvider, useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import '#src/styles.css'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeLabel, inDateRange } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { LanguageRoot } from '#src/core/language/language-root.ts'
import { formatQty, parseNumber } from '#src/core/numbers.ts'
import { queryClient } from '#src/core/query-client.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Card, FilterBar, InfoRow, Page, PageHeader } from '#src/ui/card.tsx'
import { ScrollRow } from '#src/ui/chips.tsx'
import { Combobox } from '#src/ui/combobox.tsx'
import { ConfirmDialogHost } from '#src/ui/confirm.tsx'
import { DataTable, type DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { SelectField, TextAreaField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, StatPill } from '#src/ui/notice.tsx'
import { ActionsMenu } from '#src/ui/popover-menu.tsx'
import { type PickerProduct, ProductPickDialog, ProductSearchPicker } from '#src/ui/product-picker.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { statusTable } from '#src/ui/status-table.ts'
import { ToastHost, toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { useLines } from '#src/ui/use-lines.ts'

/**
 * The building blocks of lists and forms, put together as pages do. `?show=orders|long|pickers|dialog` shows one part,
 * `?face=loading|offline|failed|empty` the orders in that state, `?size=138` so many of them on a page.
 */
const address = new URLSearchParams(location.search)
const face = address.get('face')
// Has to run before the first render, so that the query of the orders part meets an offline state
// at its start and pauses there.
if (face === 'offline') onlineManager.setOnline(false)

/**
 * One table gives the labels, badges, filter chips and select options below. A status without a
 * tone, such as `closed`, is left to the default of the table.
 */
const statuses = statusTable([
  { key: 'open', label: 'مفتوحة', tone: 'success' },
  { key: 'pending', label: 'بانتظار المطابقة', tone: 'warning' },
  { key: 'closed', label: 'مغلقة' },
  { key: 'voided', label: 'ملغاة', tone: 'danger' },
])

/**
 * `status` holds a key of the table above, and `at` an ISO time in UTC.
 */
interface Order {
  id: string
  number: string
  customer: string
  status: string
  total: number
  at: string
}

const customers = [
  'أحمد عبد الرحمن السالم',
  'نقدي',
  'مؤسسة الواحة للتجارة والمقاولات العامة',
  'Sara Ali',
  'ليلى حسن',
]
/**
 * Months count from zero here, so 5 is June. A fixed starting point keeps the times the same on
 * every run.
 */
const moments = Date.UTC(2026, 5, 1)

/**
 * Computes each order from its index alone, so the numbers the tests look for stay put. Order 1 is
 * INV-100001 for the second customer, with a total of 7919 / 10 − 400 = 391.9 and a time 90
 * minutes before order 0. Order 0 comes out at −400, which gives the lists a negative amount to
 * show. The step of 7 over four statuses visits positions 0, 3, 2 and 1 in turn.
 */
function makeOrders(count: number): Order[] {
  return Array.from({ length: count }, (_, index) => ({
    id: `order-${index}`,
    number: `INV-${String(100_000 + index)}`,
    customer: customers[index % customers.length] ?? '',
    status: statuses.rows[(index * 7) % 4]?.key ?? 'open',
    total: ((index * 7919) % 250_000) / 10 - 400,
    at: new Date(moments - index * 5_400_000).toISOString(),
  }))
}

/**
 * At 25 a page this makes six pages, the last with 13 rows. The tests read the count in the pager,
 * so another number here changes what they must expect.
 */
const orders = makeOrders(138)
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * Two kinds of null: the outer one means that no dialog is open, while `order: null` inside the
 * object opens the form for a new order.
 */
type OpenDialog = { kind: 'edit'; order: Order | null } | null

/**
 * Shows the full list page: filters and search feed `list`, `list.params` feeds the query, and the
 * query feeds the table, the cards and the pager. The local `dialog` state decides whether the
 * form is open and for which order.
 */
function OrdersPage() {
  const money = useMoney()
  // The starting filters let everything through. The object returned holds filters, search text
  // and page together, and it is spread into the pager below, so the pager works on the same state
  // as the filters.
  const list = useListState<{ status: string; range: DateRange }>(
    { status: 'all', range: allDatesRange },
    { pageSize: Number(address.get('size') ?? 25) },
  )
  const [dialog, setDialog] = useState<OpenDialog>(null)

  // With `list.params` in the key, each mix of filters, search and page is a result of its own,
  // and changing one of them starts a fetch. The rows of the last result stay on view until the
  // new ones arrive. Network mode `always` lets the query run without a connection; only the
  // offline face uses `online`, where the query pauses. Without retries the failed face shows its
  // error at once.
  const page = useQuery({
    queryKey: ['orders', list.params],
    networkMode: face === 'offline' ? 'online' : 'always',
    retry: false,
    placeholderData: keepPreviousData,
    queryFn: async () => {
      // 1e8 ms is more than 27 hours, so for a test this answer never comes and the loading state
      // stays.
      if (face === 'loading') await wait(1e8)
      if (face === 'failed') throw new Error('تعذّر الوصول إلى الخادم — حاول مرة أخرى')
      await wait(250)
      // `page` is renamed because the query itself already has that name here. It counts from
      // zero.
      const { status, range, search, page: at, pageSize } = list.params
      const found = (face === 'empty' ? [] : orders).filter(
        (order) =>
          (status === 'all' || order.status === status) &&
          inDateRange(range, order.at) &&
          `${order.number} ${order.customer}`.includes(search),
      )
      // Cuts the page after filtering: page 1 at size 25 takes positions 25 to 49, shown as 26–50.
      // `total` is the number of hits before the cut, which the pager needs to know how many pages
      // there are.
      return { rows: found.slice(at * pageSize, (at + 1) * pageSize), total: found.length }
    },
  })

  // The call waits 400 ms and touches no data, so the row is still listed after the deletion is
  // reported. `refresh` names the first part of the query key, which the keys of all pages of
  // orders share.
  const remove = useAction({
    call: (_order: Order) => wait(400),
    confirm: (order) => ({
      title: 'تأكيد الحذف',
      body: `هل تريد حذف "${order.number}"؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم الحذف',
    refresh: [['orders']],
  })

  // Used twice, as the last column of the table and inside each card, so both views offer the same
  // entries for an order.
  const actions = (order: Order) => (
    <ActionsMenu
      actions={[
        { key: 'edit', label: 'تعديل' },
        { key: 'print', label: 'طباعة', disabled: order.status === 'voided' },
        { key: 'remove', label: 'حذف', danger: true, divider: true },
      ]}
      onSelect={(key) => {
        // Sets the same state as a click on the row, so the menu and the row open an identical
        // form.
        if (key === 'edit') setDialog({ kind: 'edit', order })
        if (key === 'remove') void remove.run(order)
      }}
    />
  )

  const columns: DataTableColumn<Order>[] = [
    { key: 'number', header: 'رقم الفاتورة', ltr: true, cell: (order) => order.number },
    { key: 'customer', header: 'العميل', cell: (order) => <Name>{order.customer}</Name> },
    { key: 'status', header: 'الحالة', cell: (order) => <Badge {...statuses.badge(order.status)} /> },
    {
      key: 'at',
      header: 'التاريخ',
      ltr: true,
      hideOnMobile: true,
      cell: (order) => formatDateTime(order.at),
    },
    {
      key: 'total',
      header: 'الإجمالي',
      align: 'figure',
      // `num` marks figures throughout this page, in the table, the cards and the order numbers.
      cell: (order) => <span className="num font-semibold">{money.format(order.total)}</span>,
    },
    { key: 'actions', align: 'end', width: 56, cell: actions },
  ]

  // The export takes the rows of the page now loaded, not all hits, and reads them when `payload`
  // is called. Before the first answer there are none, and it passes an empty list. The pager
  // likewise gets an undefined total until then. The empty text depends on `list.filtered`, so
  // that a search without hits does not claim that there are no sales at all.
  return (
    <Page>
      <PageHeader
        title="المبيعات"
        actions={
          <>
            <ExportButton
              payload={() => ({
                title: 'المبيعات',
                subtitle: `الفترة: ${dateRangeLabel(list.filters.range)}`,
                fileBaseName: 'sales',
                columns: ['رقم الفاتورة', 'العميل', 'الحالة', 'الإجمالي'],
                rows: (page.data?.rows ?? []).map((order) => [
                  order.number,
                  order.customer,
                  statuses.label(order.status),
                  money.format(order.total),
                ]),
              })}
            />
            <Button
              size="sm"
              variant="primary"
              icon="add"
              onClick={() => setDialog({ kind: 'edit', order: null })}
            >
              إضافة
            </Button>
          </>
        }
      />
      <ScrollRow>
        <StatPill label="الإجمالي" value={orders.length} />
        <StatPill
          label="ملغاة"
          value={34}
          tone="danger"
          selected={list.filters.status === 'voided'}
          onClick={() => list.toggleFilter('status', 'voided')}
        />
      </ScrollRow>
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="بحث برقم الفاتورة أو العميل"
          className="min-w-44 flex-1 md:max-w-72"
        />
        <DateRangePicker
          dense
          value={list.filters.range}
          onChange={(range) => list.setFilter('range', range)}
        />
        <FilterChips
          options={statuses.filters()}
          value={list.filters.status}
          onChange={(status) => list.setFilter('status', status)}
        />
      </FilterBar>
      <ListBody
        query={page}
        rows={page.data?.rows}
        rowKey={(order) => order.id}
        columns={columns}
        card={(order) => (
          <div className="flex items-center gap-3">
            <div className="min-w-0 flex-1">
              <Name className="font-bold">{order.customer}</Name>
              <p className="text-secondary text-xs">
                <span className="num">{order.number}</span> <Badge {...statuses.badge(order.status)} />
              </p>
            </div>
            <span className="num font-bold">{money.format(order.total)}</span>
            {actions(order)}
          </div>
        )}
        onRowClick={(order) => setDialog({ kind: 'edit', order })}
        pager={{ ...list, total: page.data?.total }}
        empty={{
          icon: 'receipt_long',
          title: list.filtered ? 'لا توجد نتائج' : 'لا توجد مبيعات',
          hint: 'ابدأ عمليات البيع من نقطة البيع',
        }}
      />
      {dialog?.kind === 'edit' && <OrderDialog order={dialog.order} onClose={() => setDialog(null)} />}
    </Page>
  )
}

/**
 * Mounted only while `dialog` is set, so each opening starts a new form: filled from the order, or
 * blank when `order` is null.
 */
function OrderDialog({ order, onClose }: { order: Order | null; onClose: () => void }) {
  // The second function checks the values and returns one entry per checked field: false when the
  // field is fine, otherwise the message to show. A customer of blanks only counts as empty. The
  // total stays text while it is typed and is valid once `parseNumber` can read it, so an empty
  // amount is refused as well, provided it reads as null.
  const form = useForm(
    {
      customer: order?.customer ?? '',
      total: order ? String(order.total) : '',
      status: 'open',
      notes: '',
      notify: false,
    },
    ({ customer, total }) => ({
      customer: !customer.trim() && 'هذا الحقل مطلوب',
      total: parseNumber(total) === null && 'أدخل مبلغ صحيح',
    }),
  )
  const save = useAction({
    call: async (values: typeof form.values) => {
      // Counts the saves on the body, before the wait and before a possible error, so that a test
      // can tell how many were started. The attribute does not exist until the first one.
      document.body.dataset.saves = String(Number(document.body.dataset.saves ?? 0) + 1)
      // Leaves 300 ms in which the form is busy; the tests press Escape and save again during that
      // time.
      await wait(300)
      // Lets a test choose the outcome: notes of exactly `fail` make the save throw, and any other
      // text lets it succeed. `onDone` then closes the dialog, while after an error the form stays
      // open with its values.
      if (values.notes === 'fail') throw new Error('تعذّر الحفظ — حاول مرة أخرى')
    },
    success: 'تم الحفظ',
    refresh: [['orders']],
    onDone: onClose,
  })
  // `form` carries values and errors, and `busy` tells the dialog that a save is running. The
  // account field keeps its choice to itself, so the choice is not among the values that are
  // saved, and the check above does not look at it.
  return (
    <FormDialog
      title={order ? 'تعديل' : 'إضافة'}
      form={form}
      onClose={onClose}
      onSubmit={() => save.run(form.values)}
      busy={save.busy}
    >
      <TextField label="العميل" {...form.field('customer')} />
      <AccountPicker />
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField label="المبلغ" hint="ر.س" ltr inputMode="decimal" {...form.field('total')} />
        <SelectField label="الحالة" options={statuses.options} {...form.field('status')} />
      </div>
      <TextAreaField label="ملاحظات" {...form.field('notes')} />
      <ToggleSwitch label="إشعار العميل" {...form.toggle('notify')} />
    </FormDialog>
  )
}

/**
 * Built once outside the component, so each render passes the same array and the table has no
 * reason to see new data.
 */
const manyOrders = makeOrders(5000)

/**
 * A table far longer than the screen, with eight columns: 5,000 rows make 40,000 cells if all are
 * laid out. A click on a row only marks it, by the same id that `rowKey` returns, and so redraws
 * the table with its data unchanged.
 */
function LongTable() {
  const money = useMoney()
  const [picked, setPicked] = useState<string | null>(null)
  return (
    <Card className="overflow-hidden">
      <DataTable
        dense
        rows={manyOrders}
        rowKey={(order) => order.id}
        selectedKey={picked}
        onRowClick={(order) => setPicked(order.id)}
        columns={[
          { key: 'n', header: '#', ltr: true, cell: (_order, index) => index + 1 },
          { key: 'number', header: 'رقم الفاتورة', ltr: true, cell: (order) => order.number },
          { key: 'customer', header: 'العميل', cell: (order) => <Name>{order.customer}</Name> },
          { key: 'status', header: 'الحالة', cell: (order) => <Badge {...statuses.badge(order.status)} /> },
          { key: 'at', header: 'التاريخ', ltr: true, cell: (order) => formatDateTime(order.at) },
          {
            key: 'total',
            header: 'الإجمالي',
            align: 'figure',
            ltr: true,
            cell: (order) => money.format(order.total),
          },
          {
            key: 'tax',
            header: 'الضريبة',
            align: 'figure',
            ltr: true,
            // Worked out while the cell is drawn and not stored: a total of 391.9 gives 58.785
            // before formatting.
            cell: (order) => money.format(order.total * 0.15),
          },
          {
            key: 'actions',
            align: 'end',
            width: 56,
            // Names the order in a toast, which makes it visible which row a press reached.
            cell: (order) => (
              <IconButton icon="print" title="طباعة" onClick={() => toast.info(order.number)} />
            ),
          },
        ]}
      />
    </Card>
  )
}

/**
 * The different divisors mix the cases, so that names, missing barcodes, services and empty stock
 * meet in changing pairs. Product 1 is "Sugar 1" with barcode 6281000000001, a stock of 1.25 and a
 * price of 3.25. Products 5 and 11 have no barcode, product 10 is a service, and products 0 and 8
 * are out of stock. The barcode ends in the index, so a test can work out the code of a product.
 */
const products: PickerProduct[] = Array.from({ length: 500 }, (_, index) => ({
  id: `product-${index}`,
  name:
    ['أرز بسمتي', 'Sugar', 'زيت دوار الشمس عبوة عائلية كبيرة', 'شاي أحمر', 'حليب طازج'][index % 5] +
    ` ${index}`,
  barcode: index % 6 === 5 ? null : String(6_281_000_000_000 + index),
  is_service: index % 11 === 10,
  stock_qty: index % 9 === 8 ? 0 : index * 1.25,
  unit: 'حبة',
  sell_price: 3 + index / 4,
}))

/**
 * The three lookups that the picker is given. All are asynchronous, and finding nothing is an
 * ordinary result: an empty array, undefined or null, and not an error.
 */
const source = {
  // The shorter the text, the later its answer: late answers of earlier texts are the rule here.
  search: async (term: string, limit: number) => {
    // One letter waits 480 ms, two 360, four 120, and from five on the floor of 20 ms applies.
    // Someone typing a letter each 250 ms therefore has a second letter in the box before the
    // first is answered.
    await wait(Math.max(20, 600 - term.length * 120))
    return products.filter((product) => product.name.includes(term)).slice(0, limit)
  },
  byBarcode: async (code: string) => {
    await wait(60)
    // A product whose barcode is null can never match, because the code is a string.
    return products.find((product) => product.barcode === code)
  },
  byUnitBarcode: async (code: string) => {
    const [product] = products
    // Only 999 is known, as a carton of 12 of the first product. No product has it as its own
    // barcode, so it can be found by this lookup alone. The check of `product` is for the type, as
    // the array is never empty.
    return code === '999' && product ? { product, unit: { name: 'كرتون', factor: 12 } } : null
  },
}

const accounts = [
  '1101 الصندوق',
  '1102 البنك',
  '1103 العملاء',
  '2101 الموردون',
  '4101 إيرادات المبيعات',
  '5102 الرواتب',
]

/**
 * Keeps the chosen account in its own state, which lets the order form and the picker page use it
 * without passing anything in. The accounts are plain strings that serve as value, key and text at
 * once, so they have to be unique.
 */
function AccountPicker() {
  const [account, setAccount] = useState<string | null>(null)
  // The search is synchronous and matches code or name, since both are in the one string: "الصند"
  // finds just "1101 الصندوق". Blanks around the text are ignored, and an empty text matches every
  // account.
  return (
    <Combobox
      listAll
      label="الحساب"
      placeholder="ابحث بالكود أو الاسم…"
      search={(text) => accounts.filter((name) => name.includes(text.trim()))}
      value={account}
      onPick={setAccount}
      onClear={() => setAccount(null)}
      itemKey={(name) => name}
      itemText={(name) => name}
    />
  )
}

/**
 * Quantity and price are kept as text, as they stand in the input, so that half-typed numbers are
 * not rewritten. They are parsed only where a sum is needed.
 */
interface Line {
  productId: string
  name: string
  qty: string
  price: string
}

/**
 * Puts products into lines in two ways, by search or scanner and by a dialog, and both go through
 * `add`. The lines live in `useLines`, which gives each one the `key` that later changes and
 * removals refer to.
 */
function Pickers() {
  const money = useMoney()
  const [choosing, setChoosing] = useState(false)
  const [range, setRange] = useState<DateRange>(allDatesRange)
  // The second argument decides whether an added line joins one that is present. For another
  // product it returns false; for the same one it returns the fields to change, here only the
  // quantity, so the present price stays. Scanning Sugar 1 twice joins "1" and "1" to "2". A
  // quantity that cannot be read counts as 0.
  const { lines, ...edit } = useLines<Line>(
    [],
    (present, added) =>
      present.productId === added.productId && {
        qty: String((parseNumber(present.qty) ?? 0) + (parseNumber(added.qty) ?? 0)),
      },
  )
  // `factor` is the number of pieces in the scanned unit. A pick without a unit passes undefined,
  // so the default of 1 applies. The price stays that of one piece: a carton of 12 of product 0
  // becomes quantity 12 at 3, which makes 36.
  const add = (product: PickerProduct, factor = 1) =>
    edit.add({
      productId: product.id,
      name: product.name,
      qty: String(factor),
      price: String(product.sell_price),
    })
  // Amounts are worked out from the text on each render, with unreadable text as 0, so clearing a
  // quantity shows zero and not NaN.
  return (
    <Card className="flex flex-col gap-4 p-4">
      <DateRangePicker value={range} onChange={setRange} />
      <p data-testid="range" className="text-secondary text-xs">
        {dateRangeLabel(range)}
      </p>
      <div className="grid gap-4 sm:grid-cols-2">
        <AccountPicker />
        <ProductSearchPicker<PickerProduct, { factor: number }>
          source={source}
          onPick={(product, unit) => add(product, unit?.factor)}
        />
      </div>
      <ul data-testid="lines" className="flex flex-col gap-2">
        {lines.map((line) => (
          <li key={line.key} className="flex items-center gap-3">
            <span className="min-w-0 flex-1 truncate">{line.name}</span>
            <input
              aria-label="الكمية"
              className="field num w-20"
              value={line.qty}
              onChange={(event) => edit.change(line.key, { qty: event.target.value })}
            />
            <span className="num w-28 text-end">
              {money.format((parseNumber(line.qty) ?? 0) * (parseNumber(line.price) ?? 0))}
            </span>
            <IconButton icon="delete" title="حذف" tone="danger" onClick={() => edit.remove(line.key)} />
          </li>
        ))}
      </ul>
      <div className="flex items-center gap-3">
        <Button icon="add" onClick={() => setChoosing(true)}>
          إضافة صنف
        </Button>
        <span className="text-secondary text-xs">{formatQty(lines.length)}</span>
      </div>
      <ProductPickDialog
        open={choosing}
        products={products}
        onClose={() => setChoosing(false)}
        onPick={(product) => {
          add(product)
          // Unlike the search box, which stays ready for the next product, the dialog closes after
          // one pick.
          setChoosing(false)
        }}
      />
    </Card>
  )
}

/** What a customer owes, as a dialog over a page shows it. */
function StatementDialog() {
  const money = useMoney()
  // Named in the address, this part starts with its dialog open, so a test needs no click. When
  // all parts are drawn together it starts closed and does not cover the others.
  const [open, setOpen] = useState(address.get('show') === 'dialog')
  // Adds up the same first 40 orders that the table lists; both slices have to change together or
  // the total no longer fits the rows.
  const total = orders.slice(0, 40).reduce((sum, order) => sum + order.total, 0)
  // The modal is in the tree only while open. In the footer, the label spans three columns and the
  // amount takes the fourth, so a column added above needs a wider `colSpan`.
  return (
    <Card className="p-4">
      <Button onClick={() => setOpen(true)}>كشف حساب</Button>
      {open && (
        <Modal open title="كشف حساب" size="lg" onClose={() => setOpen(false)}>
          <div className="pb-3">
            <InfoRow label="العميل" value={<Name>مؤسسة الواحة للتجارة والمقاولات العامة</Name>} />
            <InfoRow label="الجوال" value="+966 50 123 4567" ltr />
          </div>
          <DataTable
            rows={orders.slice(0, 40)}
            rowKey={(order) => order.id}
            columns={[
              { key: 'number', header: 'رقم الفاتورة', ltr: true, cell: (order) => order.number },
              { key: 'at', header: 'التاريخ', ltr: true, cell: (order) => formatDateTime(order.at) },
              {
                key: 'status',
                header: 'الحالة',
                cell: (order) => <Badge {...statuses.badge(order.status)} />,
              },
              {
                key: 'total',
                header: 'الإجمالي',
                align: 'figure',
                ltr: true,
                cell: (order) => money.format(order.total),
              },
            ]}
            footer={
              <tr>
                <td className="td" colSpan={3}>
                  الإجمالي
                </td>
                <td className="td text-right">
                  <span className="num">{money.format(total)}</span>
                </td>
              </tr>
            }
          />
        </Modal>
      )}
    </Card>
  )
}

/**
 * The keys are the values that `show` accepts, so a new entry here can be opened by its name at
 * once.
 */
const parts: Record<string, () => ReactNode> = {
  orders: OrdersPage,
  long: LongTable,
  pickers: Pickers,
  dialog: StatementDialog,
}

function ListsKit() {
  // The capital letter matters: JSX takes a lower-case name for an HTML tag. Without `show` the
  // lookup uses an empty key, finds nothing and leads to the branch that draws all parts.
  const Part = parts[address.get('show') ?? '']
  return (
    <main className="flex h-dvh flex-col overflow-y-auto">
      <div className="page-frame page-width p-4">
        {Part ? <Part /> : Object.entries(parts).map(([name, Each]) => <Each key={name} />)}
      </div>
    </main>
  )
}

const root = document.getElementById('root')
// On a page without this element nothing is rendered and no error is thrown.
if (root) {
  // The hosts for questions and toasts stand beside the kit and not inside a part, so a message
  // outlives the dialog that caused it. The query provider has to enclose the kit, because
  // `useQuery` in the orders part looks for its client there.
  createRoot(root).render(
    <QueryClientProvider client={queryClient}>
      <LanguageRoot>
        <ListsKit />
        <ConfirmDialogHost />
        <ToastHost />
      </LanguageRoot>
    </QueryClientProvider>,
  )
}
