/*
 * Lists the leads with a status filter, search, export and a notice of follow-ups that have come
 * due. The filter and search text in the list state feed the query, while the status counts and
 * the due leads are read by queries of their own. Rows, cards and the due notice open the same
 * form dialog through one piece of state. Changes of status, conversion and deletion are gathered
 * in one hook, and each refreshes the shared set of lead queries so that list, counts and notice
 * follow.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { round4 } from '#src/core/rounding.ts'
import { useApi } from '#src/core/runtime.tsx'
import { presentTime } from '#src/core/server-clock.ts'
import { useNow } from '#src/core/use-now.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { ScrollRow } from '#src/ui/chips.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { confirmDialog } from '#src/ui/confirm.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, NoticeBox } from '#src/ui/notice.tsx'
import { ActionsMenu } from '#src/ui/popover-menu.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { LeadFormDialog } from './lead-form-dialog.tsx'
import { isLeadConverted, isLeadOverdue, type Lead, leadSources, leadStatuses, leadsApi } from './leads.ts'
import { failureText, leadQueries, useDueLeads, useLeadStatusCounts, useLeads } from './use-leads.ts'

/** Chances of a sale, followed up until they are customers or lost. */
export default function LeadsPage() {
  const money = useMoney()
  // The status 'all' stands for no status filter. The same word is recognised by the counts, the
  // export and the query in leadsApi.list, so it has to stay the same in all of them.
  const list = useListState({ status: 'all' })
  const { status, search } = list.params
  const query = useLeads({ status, search })
  // Undefined until the counts arrive. The chips then show their labels without a number, rather
  // than a misleading 0.
  const counts = useLeadStatusCounts().data
  const due = useDueLeads().data ?? []
  // Null means closed, an empty object a new lead, and an object with a lead the editing of that
  // lead.
  const [dialog, setDialog] = useState<{ lead?: Lead } | null>(null)
  const edit = (lead: Lead) => setDialog({ lead })
  // The hook gets the page's own edit function, so the menu's edit entry opens the same dialog as
  // a click on the row.
  const { actions, convertButton } = useLeadActions(edit)

  // The total is summed from the separate statuses. With new 3 and lost 1, 'all' gives 4, and
  // 'won', which has no entry in the map, gives 0.
  const countOf = (key: string) =>
    key === 'all'
      ? [...(counts?.values() ?? [])].reduce((sum, count) => sum + count, 0)
      : (counts?.get(key) ?? 0)
  const chips = leadStatuses.filters().map(({ value, label }) => ({
    value: value as string,
    label: (
      <>
        {label} {counts && <span className="num">({countOf(value)})</span>}
      </>
    ),
  }))

  // These columns serve the table. The card passed to ListBody further down shows the same lead in
  // a narrower form, so a field added here does not appear there by itself.
  const columns: DataTableColumn<Lead>[] = [
    { key: 'name', header: 'الاسم', cell: ({ name }) => <Name className="font-semibold">{name}</Name> },
    { key: 'company', header: 'الشركة', cell: ({ company }) => <Name>{company}</Name> },
    { key: 'phone', header: 'الهاتف', ltr: true, cell: ({ phone }) => phone },
    { key: 'source', header: 'المصدر', cell: sourceOf },
    { key: 'status', header: 'الحالة', cell: (lead) => <Badge {...leadStatuses.badge(lead.status)} /> },
    { key: 'followUp', header: 'المتابعة القادمة', cell: (lead) => <FollowUp lead={lead} /> },
    {
      key: 'value',
      header: 'القيمة المتوقعة',
      align: 'figure',
      // A value of 0 means that none was given: the expression is then false, which React renders
      // as nothing.
      cell: ({ expected_value }) => (
        <span className="num font-semibold">{expected_value > 0 && money.format(expected_value)}</span>
      ),
    },
    {
      key: 'actions',
      align: 'end',
      width: 190,
      // The convert button is hidden by its class below the xl width. The menu beside it offers
      // the same step, so it stays reachable there.
      cell: (lead) => (
        <span className="inline-flex items-center gap-1">
          {convertButton(lead)}
          {actions(lead)}
        </span>
      ),
    },
  ]

  // The export is built from the rows already loaded, so its button stays disabled until there are
  // some. The dialog is mounted only while its state is set, which gives every opening a fresh
  // form instead of what was typed the last time.
  return (
    <Page>
      <PageHeader
        title="العملاء المحتملون"
        actions={
          <>
            <ExportButton
              disabled={!query.data}
              payload={() => query.data && leadsExport(query.data, status, money)}
            />
            <Button size="sm" variant="primary" icon="leads" onClick={() => setDialog({})}>
              {withEnglish('عميل محتمل', 'New lead')}
            </Button>
          </>
        }
      />
      {due.length > 0 && <DueLeads leads={due} onOpen={edit} />}
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="بحث بالاسم أو الهاتف أو الشركة"
          aria-label="بحث"
          className="min-w-44 flex-1 md:max-w-72"
        />
        <FilterChips
          label="الحالة"
          options={chips}
          value={status}
          onChange={(next) => list.setFilter('status', next)}
        />
      </FilterBar>
      <ListBody
        query={query}
        rows={query.data}
        rowKey={({ id }) => id}
        columns={columns}
        onRowClick={edit}
        empty={{
          icon: 'leads',
          title: list.filtered ? 'لا توجد نتائج مطابقة' : 'لا يوجد عملاء محتملون بعد',
          hint: 'سجّل كل فرصة بيع هنا وتابعها حتى تتحوّل إلى عميل فعلي',
        }}
        card={(lead) => (
          <div className="flex items-start gap-2">
            <div className="min-w-0 flex-1">
              <div className="flex min-w-0 items-center gap-2">
                <Name className="font-semibold">{lead.name}</Name>
                <Badge {...leadStatuses.badge(lead.status)} />
              </div>
              <div className="flex min-w-0 gap-2 text-secondary text-xs">
                {lead.company && <Name>{lead.company}</Name>}
                {lead.phone && <span className="num">{lead.phone}</span>}
                {lead.source && <span className="truncate">مصدر: {sourceOf(lead)}</span>}
              </div>
              <div className="flex flex-wrap gap-x-3 text-xs">
                {lead.expected_value > 0 && (
                  <span>
                    قيمة متوقعة <b className="num">{money.format(lead.expected_value)}</b>
                  </span>
                )}
                <FollowUp lead={lead} />
              </div>
            </div>
            {actions(lead)}
          </div>
        )}
      />
      {dialog && <LeadFormDialog existing={dialog.lead} onClose={() => setDialog(null)} />}
    </Page>
  )
}

/** What can be done with a lead beside changing its fields. */
function useLeadActions(edit: (lead: Lead) => void) {
  const api = useApi()
  // Sends the status alone, so the lead's other fields are not part of the write.
  const setStatus = useAction({
    call: ({ lead, status }: { lead: Lead; status: string }) => leadsApi.save(api, lead, { status }),
    success: (_lead, { status }) => `الحالة الآن: ${leadStatuses.label(status)}`,
    refresh: leadQueries,
  })
  // Conversion has its own server call instead of a change of status, because it also creates a
  // customer and links the lead to it. It asks for confirmation first.
  const convert = useAction({
    call: (lead: Lead) => leadsApi.convert(api, lead.id),
    confirm: ({ name }) => ({
      title: 'تحويل إلى عميل',
      body: `سيُنشأ عميل جديد باسم "${name}" وتُنقل بياناته (الهاتف والبريد والملاحظات)، ثم تصبح حالته «تم التحويل».`,
      confirmLabel: withEnglish('تحويل', 'Convert'),
    }),
    refresh: leadQueries,
    // The name shown comes from the answer of the call, not from the row that was pressed. The
    // dialog only informs, so its promise is not awaited.
    onDone: ({ name }) =>
      void confirmDialog({
        title: 'تم التحويل',
        body: `أُنشئ العميل "${name}" ويمكن الآن البيع له من نقطة البيع وشاشة العملاء.`,
        confirmLabel: 'حسناً',
        notice: true,
      }),
    onError: failureText('تعذّر التحويل'),
  })
  // Only the id is sent, while the name serves the question asked beforehand.
  const remove = useAction({
    call: ({ id }: Lead) => leadsApi.remove(api, id),
    confirm: ({ name }) => ({
      title: 'حذف عميل محتمل',
      body: `هل تريد حذف "${name}"؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم الحذف',
    refresh: leadQueries,
  })

  // One menu carries both commands and statuses, told apart by key alone. The three commands are
  // tested first and whatever remains is taken as a status, so no status may be given the key
  // edit, convert or delete.
  function choose(key: string, lead: Lead): void {
    if (key === 'edit') edit(lead)
    else if (key === 'convert') void convert.run(lead)
    else if (key === 'delete') void remove.run(lead)
    else if (isLeadConverted(lead) && key !== 'won') {
      // A converted lead has a customer, so moving it to 'lost', for example, stops here with a
      // message and sends nothing. Only 'won' agrees with its state and is let through.
      toast.error('العميل المحتمل محوَّل — لا يمكن تغيير حالته')
    } else void setStatus.run({ lead, status: key })
  }

  return {
    // Gives false for a converted lead, so nothing is drawn. All rows share one convert action, so
    // while one conversion is running the button is disabled in every row.
    convertButton: (lead: Lead) =>
      !isLeadConverted(lead) && (
        <Button
          size="sm"
          icon="check"
          disabled={convert.busy}
          className="max-xl:hidden"
          onClick={() => void convert.run(lead)}
        >
          تحويل إلى عميل
        </Button>
      ),
    // A converted lead has no convert entry. The status the lead already has is listed but
    // disabled, which keeps the entries in the same places for every lead. The first status
    // carries the divider that parts the statuses from the commands above.
    actions: (lead: Lead) => (
      <ActionsMenu
        actions={[
          { key: 'edit', label: 'تعديل' },
          ...(isLeadConverted(lead) ? [] : [{ key: 'convert', label: 'تحويل إلى عميل' }]),
          ...leadStatuses.rows.map(({ key, label }, index) => ({
            key,
            label: `الحالة: ${label}`,
            disabled: key === lead.status,
            divider: index === 0,
          })),
          { key: 'delete', label: 'حذف', danger: true, divider: true },
        ]}
        onSelect={(key) => choose(key, lead)}
      />
    ),
  }
}

/**
 * Shows when a lead is to be followed up, in the table as well as on the card, and marks it with a
 * warning once that time has passed on an open lead.
 */
function FollowUp({ lead }: { lead: Lead }) {
  // Called for the repeated rendering, not for its result: a follow-up can become overdue while
  // the page stands open and no data changes. As a hook it must stay above the early return.
  useNow(60_000)
  if (!lead.next_follow_up) return <span className="text-hint">بلا متابعة</span>
  const isOverdue = isLeadOverdue(lead, presentTime().getTime())
  return (
    <span className={classNames('inline-flex items-center gap-1', isOverdue && 'font-bold text-danger')}>
      {isOverdue && <Icon name="warning" size={14} />}
      <span className="num">{formatDate(lead.next_follow_up)}</span>
    </span>
  )
}

/**
 * The number counts all due leads, but only the first eight get a button: with 12 due it reads 12
 * and offers eight. As the query sorts the earliest follow-up first, those eight have waited
 * longest.
 */
function DueLeads({ leads, onOpen }: { leads: readonly Lead[]; onOpen: (lead: Lead) => void }) {
  return (
    <NoticeBox tone="warning" icon="bell">
      <div className="flex items-center gap-x-3 gap-y-1.5 max-sm:flex-col max-sm:items-start">
        <b className="shrink-0">
          متابعات اليوم <span className="num">({leads.length})</span>
        </b>
        <div className="min-w-0 max-w-full flex-1">
          <ScrollRow>
            {leads.slice(0, 8).map((lead) => (
              <Button
                key={lead.id}
                size="sm"
                icon="user"
                className="max-w-64 shrink-0"
                onClick={() => onOpen(lead)}
              >
                <Name>{lead.name}</Name> · <span className="num">{formatDate(lead.next_follow_up)}</span>
              </Button>
            ))}
          </ScrollRow>
        </div>
      </div>
    </NoticeBox>
  )
}

/**
 * Headings, rows and footer must keep the same seven positions, which is why the footer has empty
 * cells. The number of leads stands under the status and the sum under the expected value. The sum
 * is rounded before it is formatted, since adding decimals leaves traces such as 0.1 + 0.2 =
 * 0.30000000000000004. A subtitle is added only when a status is chosen.
 */
const leadsExport = (leads: readonly Lead[], status: string, money: MoneyFormatter): ExportTable => ({
  title: 'العملاء المحتملون',
  fileBaseName: 'leads',
  ...(status !== 'all' && { subtitle: `الحالة: ${leadStatuses.label(status)}` }),
  columns: ['الاسم', 'الشركة', 'الهاتف', 'المصدر', 'الحالة', 'القيمة المتوقعة', 'المتابعة القادمة'],
  rows: leads.map((lead) => [
    lead.name,
    lead.company ?? '—',
    lead.phone ?? '—',
    lead.source ?? '—',
    leadStatuses.label(lead.status),
    money.format(lead.expected_value),
    formatDate(lead.next_follow_up),
  ]),
  footerTotals: [
    'الإجمالي',
    '',
    '',
    '',
    String(leads.length),
    money.format(round4(leads.reduce((sum, { expected_value }) => sum + expected_value, 0))),
    '',
  ],
})

/** One that the form proposes has its English; any other is somebody's own word. */
const sourceOf = ({ source }: Lead) =>
  leadSources.some((proposed) => proposed === source) ? source : source && <Name>{source}</Name>
