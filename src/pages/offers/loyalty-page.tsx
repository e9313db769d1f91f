/*
 * Shows the programme's settings, the points ledger and a ranking of customers, and lets one
 * customer be picked to narrow the ledger. The pick may come from the search box or from the
 * ranking; both go through choose, which also resets the list. The picked id drives the ledger
 * query, the export and the highlight in the ranking. A manual adjustment needs a picked customer,
 * and its dialog gets the freshest record at hand.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { customersApi } from '#src/domain/customers/customers.ts'
import { loyaltySettings } from '#src/domain/customers/loyalty.ts'
import type { CustomerRecord } from '#src/domain/customers/records.ts'
import { useCustomer } from '#src/domain/customers/use-customers.ts'
import { Button } from '#src/ui/button.tsx'
import { Card, Figures, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Combobox } from '#src/ui/combobox.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, NoticeBox } from '#src/ui/notice.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { LoyaltyAdjustDialog } from './loyalty-adjust-dialog.tsx'
import { type LoyaltyEntry, loyaltyApi, loyaltyKindLabel, shownLoyaltyKind } from './loyalty-ledger.ts'

/** The points that customers collect and spend: of one of them, or the newest of all. */
export default function LoyaltyPage() {
  const api = useApi()
  const money = useMoney()
  // Supplies the three figures at the top and the money value of a balance: 20 points at a point
  // value of 0.5 show as worth 10. Switching the programme off brings up a notice but leaves the
  // ledger and the manual adjustment in reach.
  const programme = loyaltySettings(useAppStore((state) => state.settings))
  // Holds the record as it was when picked. Its id is what counts later; its balance may grow old.
  const [chosen, setChosen] = useState<CustomerRecord | null>(null)
  // Prefers the queried record, so the balance on the card and in the dialog can follow an
  // adjustment. Until that query answers, the picked record stands in and the card can be shown at
  // once.
  const customer = useCustomer(chosen?.id).data ?? chosen
  // Null means all customers. It comes from the pick itself and not from the queried record, so
  // the ledger query need not wait for that one.
  const customerId = chosen?.id ?? null
  const list = useListState()
  const [isAdjusting, setAdjusting] = useState(false)
  const { page, pageSize } = list
  // The customer, the page and the page size are all in the key, so a change to one of them is a
  // query of its own. The word 'recent' stands in the key for the ledger of all customers.
  const entries = useQuery({
    queryKey: queryKeys.list('loyalty_point_entries', { customer: customerId ?? 'recent', page, pageSize }),
    // While another page or customer loads, keepPreviousData leaves the former rows in place, so
    // the list does not go blank in between.
    queryFn: () => loyaltyApi.page(api, customerId, { page, pageSize }),
    placeholderData: keepPreviousData,
  })
  // Undefined until the first answer. The pager and the customer card both use it, and the card
  // shows an ellipsis in the meantime.
  const total = entries.data?.total

  // The page number belongs to the ledger being left: page 5 of all entries may not exist for a
  // customer with three. Hence the pick and the reset go together. Null goes back to the entries
  // of everyone.
  function choose(next: CustomerRecord | null): void {
    setChosen(next)
    list.reset()
  }

  // The export fetches all entries of the current choice when it is asked for, not just the page
  // on screen. The dialog is mounted while it is open and a customer is there, so its form starts
  // empty each time.
  return (
    <Page>
      <PageHeader
        title="نقاط الولاء"
        subtitle="هذه القيم تُعدَّل من الإعدادات ← تبويب «الفواتير»"
        actions={
          <>
            <ExportButton
              disabled={!entries.data}
              payload={async () => ledgerExport(await loyaltyApi.all(api, customerId), customer)}
            />
            <Button
              size="sm"
              variant="primary"
              icon="edit"
              disabled={!customer}
              onClick={() => setAdjusting(true)}
            >
              تعديل يدوي
            </Button>
          </>
        }
      />
      <Figures>
        <StatCard
          icon="loyalty"
          tone={programme.enabled ? 'success' : 'muted'}
          label="حالة البرنامج"
          value={programme.enabled ? 'مفعّل' : 'معطّل'}
        />
        <StatCard
          icon="plus"
          label="الكسب"
          value={<span dir="auto">{formatQtyCompact(programme.earnRate)} نقطة لكل 100</span>}
        />
        <StatCard icon="payments" label="قيمة النقطة" value={money.format(programme.pointValue)} />
      </Figures>
      {!programme.enabled && (
        <NoticeBox tone="warning">
          البرنامج معطّل: لن تُمنح نقاط عند البيع، والسجل هنا يبقى متاحاً للتعديل اليدوي والمراجعة.
        </NoticeBox>
      )}
      {customer ? (
        <Card className="flex flex-wrap items-center gap-3 px-4 py-2">
          <Icon name="loyalty" className="text-accent-ink" />
          <span className="min-w-0 flex-1">
            <span className="flex min-w-0">
              <Name className="font-bold">{customer.name}</Name>
            </span>
            <span className="text-secondary text-xs">
              الرصيد {formatQtyCompact(customer.loyalty_points)} نقطة (قيمتها{' '}
              {money.format(customer.loyalty_points * programme.pointValue)}) · {total ?? '…'} حركة
            </span>
          </span>
          <Button size="sm" variant="ghost" onClick={() => choose(null)}>
            تغيير العميل
          </Button>
        </Card>
      ) : (
        <div className="flex flex-wrap items-center gap-x-4 gap-y-1">
          <Combobox<CustomerRecord>
            className="w-full md:w-96"
            aria-label="ابحث عن عميل بالاسم أو الهاتف"
            placeholder="ابحث عن عميل بالاسم أو الهاتف"
            maxHeight={320}
            search={(text) => customersApi.search(api, text, 8)}
            onPick={choose}
            itemKey={({ id }) => id}
            itemText={({ name }) => name}
          >
            {(hit) => (
              <>
                <span className="flex min-w-0 flex-1 flex-col">
                  <span className="flex min-w-0">
                    <Name className="font-semibold">{hit.name}</Name>
                  </span>
                  <span className="num w-fit text-secondary text-xs">{hit.phone ?? 'بلا هاتف'}</span>
                </span>
                <span className="shrink-0 text-xs">{formatQtyCompact(hit.loyalty_points)} نقطة</span>
              </>
            )}
          </Combobox>
          <p className="text-hint text-xs">ابحث عن عميل لعرض سجل نقاطه — أدناه آخر الحركات لكل العملاء</p>
        </div>
      )}
      <div className="fills grid min-h-0 gap-3 md:grid-cols-[minmax(0,1fr)_15rem] md:grid-rows-[minmax(0,1fr)]">
        <ListBody
          dense
          query={entries}
          rows={entries.data?.rows}
          rowKey={({ id }) => id}
          columns={columnsFor(customer)}
          pager={{ ...list, total }}
          empty={{
            icon: 'loyalty',
            title: customer ? 'لا توجد حركات نقاط لهذا العميل' : 'لا توجد حركات نقاط بعد',
          }}
          card={(entry) => <EntryCard entry={entry} withName={!customer} />}
        />
        <TopCustomers chosenId={customerId} onChoose={choose} />
      </div>
      {isAdjusting && customer && (
        <LoyaltyAdjustDialog customer={customer} onClose={() => setAdjusting(false)} />
      )}
    </Page>
  )
}

/**
 * Stands apart from the column list because it depends on neither the customer nor the page.
 */
const kind: DataTableColumn<LoyaltyEntry> = {
  key: 'kind',
  header: 'النوع',
  cell: (entry) => <Badge>{shownLoyaltyKind(entry.kind)}</Badge>,
}

/**
 * With a customer picked, the name would be the same in each row, so that column is left out; the
 * card above the list already carries the name.
 */
const columnsFor = (customer: CustomerRecord | null): DataTableColumn<LoyaltyEntry>[] => [
  { key: 'at', header: 'التاريخ', ltr: true, cell: (entry) => formatDateTime(entry.created_at) },
  ...(customer
    ? []
    : [
        {
          key: 'customer',
          header: 'العميل',
          // The name is null when the entry came without a customer, and a dash takes its place.
          cell: (entry: LoyaltyEntry) => <Name>{entry.customer_name ?? '—'}</Name>,
        },
      ]),
  kind,
  { key: 'points', header: 'النقاط', align: 'figure', cell: (entry) => <Points entry={entry} /> },
  {
    key: 'balance',
    header: 'الرصيد بعدها',
    align: 'figure',
    cell: (entry) => <span className="num">{formatQtyCompact(entry.balance_after)}</span>,
  },
  {
    key: 'source',
    header: 'الفاتورة / ملاحظة',
    // The list shares the page's width with the card beside it.
    cell: (entry) => (
      <div className="max-w-[max(5.5rem,30vw-13rem)]">
        <Source entry={entry} />
      </div>
    ),
  },
]

/**
 * Zero and above get a plus sign, so +30.5 is told from a deduction at a glance. Below zero no
 * sign is added here and the colour changes instead.
 */
const Points = ({ entry: { points } }: { entry: LoyaltyEntry }) => (
  <b className={classNames('num', points < 0 && 'text-danger')}>
    {points >= 0 && '+'}
    {formatQtyCompact(points)}
  </b>
)

/**
 * Says where an entry came from: a sale, a note, or both with a dot between them. It serves the
 * table as well as the phone card.
 */
function Source({ entry }: { entry: LoyaltyEntry }) {
  const { sale_id, invoice_number, note } = entry
  // A manual adjustment has a note and no sale, so it passes this check and shows the note alone.
  // The dash is left for entries with neither.
  if (!sale_id && !note) return '—'
  return (
    <span className="flex min-w-0 gap-1">
      {sale_id &&
        (invoice_number ? (
          <span className="shrink-0">
            فاتورة <span className="num">{invoice_number}</span>
          </span>
        ) : (
          <span className="shrink-0">فاتورة مرتبطة</span>
        ))}
      {sale_id && note && <span>·</span>}
      {note && <Name written>{note}</Name>}
    </span>
  )
}

/**
 * The phone form of a ledger row. The name is shown while no customer is picked, by the same rule
 * as the table column. The figure without a label under the points is the balance after the entry.
 */
const EntryCard = ({ entry, withName }: { entry: LoyaltyEntry; withName: boolean }) => (
  <div className="flex items-center gap-3 text-sm">
    <div className="min-w-0 flex-1">
      <div className="flex min-w-0 items-center gap-2">
        {withName && <Name className="font-semibold">{entry.customer_name}</Name>}
        <Badge>{shownLoyaltyKind(entry.kind)}</Badge>
      </div>
      <div className="flex min-w-0 gap-2 text-secondary text-xs">
        <span className="num">{formatDateTime(entry.created_at)}</span>
        <Source entry={entry} />
      </div>
    </div>
    <span className="text-end">
      <Points entry={entry} />
      <span className="num block text-secondary text-xs">{formatQtyCompact(entry.balance_after)}</span>
    </span>
  </div>
)

/**
 * The parent owns the choice, so this card keeps no state of its own and its highlight also
 * follows a pick from the search box.
 */
interface TopCustomersProps {
  chosenId: string | null
  onChoose: (customer: CustomerRecord) => void
}

/**
 * Clicking a name hands over the whole customer record, which lets the page show that customer
 * before its own query has answered. Clicking the chosen one again picks it anew and does not
 * clear it.
 */
function TopCustomers({ chosenId, onChoose }: TopCustomersProps) {
  const api = useApi()
  // The 'top' mark in the key keeps this short ranking apart from other customer lists in the
  // cache.
  const query = useQuery({
    queryKey: queryKeys.list('customers', { top: true }),
    queryFn: () => loyaltyApi.topCustomers(api),
  })
  // The number in front is the position in the list, so two customers with 50 points each still
  // read 1 and 2. The highlight compares ids and not records, because the picked record may be an
  // older copy.
  return (
    <QueryCard
      title="أعلى العملاء بالنقاط"
      query={query}
      empty={({ length }) => length === 0 && 'لا يوجد عملاء لديهم نقاط بعد'}
      className="self-start overflow-y-auto md:max-h-full"
    >
      {(customers) => (
        <ol className="-mx-2 flex flex-col">
          {customers.map((customer, index) => (
            <li key={customer.id}>
              <button
                type="button"
                aria-pressed={customer.id === chosenId}
                onClick={() => onChoose(customer)}
                className={classNames(
                  'flex min-h-9 w-full min-w-0 items-center gap-2 rounded-md px-2 text-start text-sm',
                  customer.id === chosenId ? 'bg-accent-light font-bold' : 'hover:bg-surface-variant',
                )}
              >
                <span className="num w-5 shrink-0 text-hint text-xs">{index + 1}</span>
                <span className="flex min-w-0 flex-1">
                  <Name>{customer.name}</Name>
                </span>
                <b className="num shrink-0">{formatQtyCompact(customer.loyalty_points)}</b>
              </button>
            </li>
          ))}
        </ol>
      )}
    </QueryCard>
  )
}

/**
 * With a picked customer, the name goes into the subtitle and also fills rows that came without
 * one; otherwise such a cell stays empty. Labels use the plain wording, not the screen form with
 * English. Invoice number and note get a column each, where the screen joins them. Cells must keep
 * the order of the seven columns.
 */
const ledgerExport = (entries: readonly LoyaltyEntry[], customer: CustomerRecord | null): ExportTable => ({
  title: 'سجل نقاط الولاء',
  fileBaseName: 'loyalty_ledger',
  ...(customer && { subtitle: customer.name }),
  columns: ['التاريخ', 'العميل', 'النوع', 'النقاط', 'الرصيد بعدها', 'الفاتورة', 'ملاحظة'],
  rows: entries.map((entry) => [
    formatDateTime(entry.created_at),
    entry.customer_name ?? customer?.name ?? '',
    loyaltyKindLabel(entry.kind),
    formatQtyCompact(entry.points),
    formatQtyCompact(entry.balance_after),
    entry.invoice_number ?? '',
    entry.note ?? '',
  ]),
})
