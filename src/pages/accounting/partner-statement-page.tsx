/*
 * Lets the user pick a side, a party and a period, and shows that party's account with buttons to
 * print and export it. The state holds the party's id; the party itself is looked up in the
 * current side's list on each render, and the query, the buttons and the layout follow from that
 * lookup. On a phone the list and the statement take turns, on wider screens they stand side by
 * side. Screen, print and export all draw on the same query result.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'
import { searched } from '#src/core/search-filter.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import { defaultAccountCodes } from '#src/domain/accounting/account-codes.ts'
import type { PartyListRow } from '#src/domain/accounting/accounts.ts'
import type { PartyStatement } from '#src/domain/accounting/statements.ts'
import { useCustomerNames, useSupplierNames } from '#src/domain/accounting/use-accounts.ts'
import { usePartyStatement } from '#src/domain/accounting/use-statements.ts'
import { useDocumentContext } from '#src/print/document-context.ts'
import { statementHtml } from '#src/print/statement-document.ts'
import { Button } from '#src/ui/button.tsx'
import { Card, FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { printDocumentHtml } from '#src/ui/report-print.ts'
import { SearchInput } from '#src/ui/search-input.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { EmptyState } from '#src/ui/states.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { PartyStatementView, partyStatementTable } from './party-statement-view.tsx'

const sides = [
  { value: 'customer', label: 'عملاء', icon: 'people' },
  { value: 'supplier', label: 'موردون', icon: 'truck' },
] as const
/**
 * Derived from the options above, which is why they are declared as const: a new side there widens
 * this type and then needs its entry in the words below.
 */
export type PartySide = (typeof sides)[number]['value']

/**
 * The code is the account that the statement query is asked for, so it decides whose ledger is
 * read; the other texts only change the wording.
 */
const words = {
  customer: {
    code: defaultAccountCodes.receivables,
    find: 'ابحث عن عميل...',
    choose: 'اختر العميل',
    none: 'اختر عميلاً لعرض كشف حسابه',
  },
  supplier: {
    code: defaultAccountCodes.payables,
    find: 'ابحث عن مورد...',
    choose: 'اختر المورد',
    none: 'اختر مورداً لعرض كشف حسابه',
  },
} as const

/** What one customer or supplier bought, paid and still owes, line by line. */
export default function PartnerStatementPage() {
  const money = useMoney()
  const { phone } = useViewport()
  // Hides the browser's global document within this component: here the name means the context
  // handed to the printed statement.
  const document = useDocumentContext()
  const [side, setSide] = useState<PartySide>('customer')
  // Null shows the list on a phone, and the back button returns there by setting it to null again.
  const [partyId, setPartyId] = useState<string | null>(null)
  const [range, setRange] = useState(allDatesRange)
  const { p_from: from, p_to: to } = dateRangeParams(range)
  // Both lists are requested whichever side is shown, since hooks can't be called conditionally;
  // the side only selects which result is used.
  const customers = useCustomerNames()
  const suppliers = useSupplierNames()
  const parties = side === 'customer' ? customers : suppliers
  // Looked up instead of stored, so a refreshed list brings its current name and balance along. It
  // is undefined while the list loads or when the id isn't in it, and the page then behaves as if
  // nobody was chosen.
  const party = parties.data?.find(({ id }) => id === partyId)
  const query = usePartyStatement({ accountCode: words[side].code, partyId: party?.id ?? '', from, to })
  // Undefined without a party, whatever the query holds, so print and export stay disabled until
  // both the party and its data are there.
  const statement = party && query.data

  // The name and the statement come in as arguments because the click handler has already checked
  // that they exist. Each line's entry_number is renamed to reference for the printed document;
  // its other fields pass through unchanged.
  const print = useAction({
    call: ({ name, shown }: { name: string; shown: PartyStatement }) =>
      printDocumentHtml(
        statementHtml(
          {
            partyName: name,
            opening: shown.opening,
            periodLabel: `الفترة: ${dateRangeLabel(range)}`,
            entries: shown.lines.map(({ entry_number: reference, ...line }) => ({ ...line, reference })),
          },
          document,
        ),
      ),
    failure: 'فشلت الطباعة',
  })

  return (
    <Page>
      <PageHeader
        title="كشف حساب طرف"
        {...(phone && party && { onBack: () => setPartyId(null) })}
        actions={
          <>
            <Button
              size="sm"
              icon="print"
              disabled={!statement}
              loading={print.busy}
              onClick={() => statement && void print.run({ name: party.name, shown: statement })}
            >
              طباعة كشف الحساب
            </Button>
            <ExportButton
              disabled={!statement}
              payload={() => statement && partyStatementTable({ side, party, statement, range, money })}
            />
          </>
        }
      />
      <FilterBar>
        <SegmentedControl
          label="الطرف"
          value={side}
          options={sides}
          onChange={(next) => {
            setSide(next)
            // An id belongs to the list it was picked from. If it were kept, returning to that
            // side would bring the earlier party back unasked.
            setPartyId(null)
          }}
        />
        <DateRangePicker dense value={range} onChange={setRange} />
      </FilterBar>
      <div className="fills grid gap-3 md:grid-cols-[17rem_minmax(0,1fr)] md:grid-rows-[minmax(0,1fr)]">
        {!(phone && party) && (
          <PartyList key={side} side={side} query={parties} chosen={partyId} onChoose={setPartyId} />
        )}
        {party && <PartyStatementView key={party.id} party={party} query={query} />}
        {!party && !phone && (
          <Card className="self-start">
            <EmptyState icon="statement" title={words[side].none} />
          </Card>
        )}
      </div>
    </Page>
  )
}

interface PartyListProps {
  side: PartySide
  /**
   * Typed after the customers' hook, but the suppliers' result is passed here too, so both hooks
   * must keep the same shape.
   */
  query: ReturnType<typeof useCustomerNames>
  chosen: string | null
  onChoose: (id: string) => void
}

/** Everybody with whom the store has an account, also who is stopped: what they owe remains. */
function PartyList({ side, query, chosen, onChoose }: PartyListProps) {
  const money = useMoney()
  // The parent gives this list the side as its key, so changing sides mounts a new one and the
  // search starts empty.
  const [search, setSearch] = useState('')
  const { find, choose } = words[side]
  // Built once per render and then applied to each name. The filter works on the rows already
  // loaded, so a search sends no request.
  const isFound = searched(search)
  const balance = (party: PartyListRow) => <span className="num">{money.number(party.balance)}</span>
  return (
    <section
      aria-label={choose}
      className="flex min-h-0 min-w-0 flex-col gap-2 print:hidden [&>.fills]:min-h-0"
    >
      <SearchInput delay={150} value={search} onChange={setSearch} placeholder={find} />
      <ListBody
        dense
        query={query}
        rows={query.data?.filter(({ name }) => isFound(name))}
        rowKey={({ id }) => id}
        selectedKey={chosen}
        onRowClick={({ id }) => onChoose(id)}
        columns={[
          { key: 'name', header: choose, cell: ({ name }) => <Name>{name}</Name> },
          { key: 'balance', header: 'الرصيد', align: 'figure', cell: balance },
        ]}
        empty={{ icon: 'people', title: search ? 'لا توجد نتائج مطابقة' : 'لا توجد بيانات' }}
      />
    </section>
  )
}
