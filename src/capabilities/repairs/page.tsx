/*
 * Lists repair tickets page by page, with search, status and date filters, counts as shortcuts, an
 * export, and the dialogs for taking in, viewing and editing a ticket. The list state and the
 * customer in the address make one filter, which the visible page and the export share, so the
 * exported file covers the same tickets over all pages. One state decides which dialog is open,
 * and the detail dialog is the hub: a newly created ticket and the edit form both lead to it.
 */
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDate, formatDateTime } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useNow } from '#src/core/use-now.ts'
import { useSoldHere } from '#src/domain/orders/paid-here.ts'
import { SoldHere } from '#src/domain/orders/sold-here.tsx'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { ScrollRow } from '#src/ui/chips.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, StatPill } from '#src/ui/notice.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { toast } from '#src/ui/toast.tsx'
import { type Tone, toneMark, toneTint } from '#src/ui/tones.ts'
import { isRepairOverdue, repairStatuses, repairStatusInfo } from './statuses.ts'
import { RepairDetailDialog } from './ticket-detail-dialog.tsx'
import { RepairTicketDialog } from './ticket-dialog.tsx'
import { type RepairFilter, type RepairTicket, repairsService } from './tickets.ts'
import { useRepairOpenSummary, useRepairSettings, useRepairTickets, useTechnicians } from './use-repairs.ts'

/**
 * At most one dialog is open, and null means none. Detail and edit carry the ticket itself, so an
 * open dialog doesn't depend on its row staying in the filtered list.
 */
type OpenDialog = { kind: 'new' } | { kind: 'detail' | 'edit'; ticket: RepairTicket } | null

/** The workshop's tickets: `?customer=<id>` shows one customer's, `?new=1` takes a device in at once. */
export default function RepairsPage() {
  const api = useApi()
  const money = useMoney()
  const [params, setParams] = useSearchParams()
  const customerId = params.get('customer')
  const list = useListState<Pick<RepairFilter, 'status' | 'date'>>({ status: 'open', date: allDatesRange })
  const { status, date } = list.filters
  // The search is trimmed here, so spaces around a ticket number change neither the list nor the
  // export.
  const filter: RepairFilter = { status, date, search: list.search.trim(), customerId }
  const query = useRepairTickets({ ...filter, page: list.page, pageSize: list.pageSize })
  // Given only the customer, so the pills keep their numbers while the status, date or search
  // changes.
  const counts = useRepairOpenSummary(customerId).data
  const { visibleStatuses } = useRepairSettings()
  const technicians = useTechnicianNames()
  const sold = useSoldHere()
  // Read from the address once, when the page mounts. A later change of `new` alone opens nothing.
  const [dialog, setDialog] = useState<OpenDialog>(() => (params.get('new') === '1' ? { kind: 'new' } : null))

  // Also takes `new` out of the address, or a reload would open the intake form again. Other
  // parameters, such as `customer`, stay. Replacing the history entry keeps the Back button from
  // returning to `?new=1`.
  function close(): void {
    setDialog(null)
    if (!params.has('new')) return
    const next = new URLSearchParams(params)
    next.delete('new')
    setParams(next, { replace: true })
  }

  // Reads the rows under the current filter, whichever page is on screen, and builds the table
  // only when all of them have arrived.
  const everything = async () =>
    ticketsExport(
      await allPages(
        async (page, pageSize) => (await repairsService.page(api, { ...filter, page, pageSize })).rows,
      ),
      { date, technicians, money },
    )
  // One key picks the count, marks the pill and sets the status filter, so the three can't drift
  // apart. An ellipsis stands in until the counts arrive; a count of 0 is shown as 0, since only
  // null and undefined fall through.
  const pill = (key: 'open' | 'overdue' | 'ready') => ({
    value: counts?.[key] ?? '…',
    selected: status === key,
    onClick: () => list.setFilter('status', key),
  })
  const total = query.data?.total
  return (
    <Page>
      <PageHeader
        title="تذاكر الصيانة"
        subtitle={customerId ? 'تذاكر عميل واحد' : undefined}
        actions={
          <>
            {typeof total === 'number' && <Badge title="المعروض">{total}</Badge>}
            <ExportButton disabled={!query.data} payload={everything} />
            <Button size="sm" variant="primary" icon="add" onClick={() => setDialog({ kind: 'new' })}>
              تذكرة جديدة
            </Button>
          </>
        }
      />
      <ScrollRow>
        <StatPill label="مفتوحة" {...pill('open')} />
        <StatPill
          label="متأخّرة عن الوعد"
          tone={counts && counts.overdue > 0 ? 'danger' : 'muted'}
          {...pill('overdue')}
        />
        <StatPill label="جاهزة للتسليم" tone="success" {...pill('ready')} />
      </ScrollRow>
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="ابحث برقم التذكرة أو العميل أو الجهاز أو السيريال..."
          aria-label="بحث"
          className="min-w-44 flex-1 md:max-w-96"
        />
        <DateRangePicker dense value={date} onChange={(next) => list.setFilter('date', next)} />
        <FilterChips
          label="فلتر الحالة"
          options={[
            { value: 'all' as const, label: 'الكل' },
            ...visibleStatuses.map(repairStatusInfo).map(({ key, label, icon }) => ({
              value: key,
              label,
              ...(icon && { icon }),
            })),
          ]}
          value={status as Exclude<RepairFilter['status'], 'open' | 'overdue'>}
          onChange={(next) => list.setFilter('status', next)}
        />
      </FilterBar>
      <ListBody
        query={query}
        rows={query.data?.rows}
        rowKey={({ id }) => id}
        cardsClassName="xl:grid-cols-2"
        card={(ticket) => (
          <TicketCard
            ticket={ticket}
            technician={technicians.get(ticket.technician_user_id)}
            isSoldHere={sold.includes(ticket.id)}
          />
        )}
        onRowClick={(ticket) => setDialog({ kind: 'detail', ticket })}
        pager={{ ...list, total: total ?? null }}
        empty={{
          icon: 'build',
          title: 'لا توجد تذاكر',
          hint:
            list.filtered || counts?.has_tickets
              ? 'غيّر الفلتر أو البحث'
              : 'ابدأ بـ «تذكرة جديدة» لاستلام أول جهاز',
        }}
      />
      {dialog?.kind === 'new' && (
        <RepairTicketDialog
          onClose={close}
          onSaved={(created) => {
            // Must come before the detail is opened: both set the same state and the last one
            // wins, so in the other order the new ticket's detail would never appear. It also
            // clears `new` from the address.
            close()
            if (!created) return
            toast.success(`تم استلام الجهاز — التذكرة ${created.ticket_number}`)
            setDialog({ kind: 'detail', ticket: created })
          }}
        />
      )}
      {dialog?.kind === 'edit' && (
        <RepairTicketDialog
          existing={dialog.ticket}
          onClose={() => setDialog({ ...dialog, kind: 'detail' })}
          onSaved={() => setDialog({ ...dialog, kind: 'detail' })}
        />
      )}
      {dialog?.kind === 'detail' && (
        <RepairDetailDialog
          ticket={dialog.ticket}
          onClose={close}
          onEdit={(ticket) => setDialog({ kind: 'edit', ticket })}
        />
      )}
    </Page>
  )
}

/**
 * Only the lookup is needed. The key may be null, so a ticket without a technician can be looked
 * up without a check first.
 */
type TechnicianNames = Pick<ReadonlyMap<string | null, string>, 'get'>

/**
 * Empty while the technicians load, so cards and export then leave the name out. A technician
 * whose display name is empty appears under the user id.
 */
function useTechnicianNames(): TechnicianNames {
  const { data = [] } = useTechnicians()
  return new Map(data.map(({ user_id, display_name }) => [user_id, display_name || user_id]))
}

interface TicketCardProps {
  ticket: RepairTicket
  technician: string | undefined
  /**
   * A ticket marked so is not shown as late, even if its status and promise still say that it is.
   */
  isSoldHere: boolean
}

/**
 * Draws one ticket of the list. Serial, technician and dates are hidden on small screens, and an
 * estimate of 0 is left out.
 */
function TicketCard({ ticket, technician, isSoldHere }: TicketCardProps) {
  const money = useMoney()
  // The time has to move on while the page stays open, so that a ticket turns late when its
  // promise passes, without new data.
  const now = useNow(60_000)
  const isOverdue = !isSoldHere && isRepairOverdue(ticket, now)
  const { key, label, tone, icon } = repairStatusInfo(ticket.status)
  // Lateness comes first: a ticket that is ready but past its promise looks like danger, not
  // success. Cancelled is muted, and whatever remains is primary.
  const look: Tone = isOverdue
    ? 'danger'
    : tone === 'success'
      ? 'success'
      : key === 'cancelled'
        ? 'muted'
        : 'primary'
  return (
    <div className="flex items-center gap-3">
      <span
        className={classNames(
          'flex size-10 shrink-0 items-center justify-center rounded-lg',
          toneTint[look],
          toneMark[look],
        )}
      >
        <Icon name={isOverdue ? 'warning_amber' : (icon ?? 'build')} size={20} />
      </span>
      <div className="min-w-0 flex-1">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <b className="num text-sm">{ticket.ticket_number}</b>
          <Badge {...repairStatuses.badge(key)}>{label}</Badge>
          {isSoldHere && <SoldHere />}
          {isOverdue && <Badge tone="danger">متأخّرة</Badge>}
          {ticket.is_warranty && <Badge>ضمان</Badge>}
        </div>
        <div className="flex min-w-0 text-secondary text-xs">
          <Name className="font-semibold text-ink">{ticket.device}</Name>
          {ticket.serial && (
            <span className="shrink-0 whitespace-pre max-sm:hidden">
              {' · '}
              <span className="num">{ticket.serial}</span>
            </span>
          )}
          <span className="whitespace-pre">{' · '}</span>
          {ticket.customer_name ? (
            <Name>{ticket.customer_name}</Name>
          ) : (
            <span className="truncate">عميل غير مسجَّل</span>
          )}
          {technician && (
            <span className="flex min-w-0 max-sm:hidden">
              <span className="whitespace-pre">{' · '}</span>
              <Name>{technician}</Name>
            </span>
          )}
        </div>
      </div>
      <div className="flex shrink-0 flex-col items-end text-2xs text-secondary">
        {ticket.estimate > 0 && <b className="num text-ink text-sm">{money.format(ticket.estimate)}</b>}
        <span className="num max-sm:hidden">{formatDate(ticket.created_at)}</span>
        {ticket.promised_at && (
          <span className={classNames('num max-sm:hidden', isOverdue && 'font-bold text-danger')}>
            {formatDateTime(ticket.promised_at)}
          </span>
        )}
      </div>
    </div>
  )
}

/**
 * Each row lists its cells in the order of the columns, nine of each, so a change to one needs the
 * same change to the other. A missing customer becomes a dash, while a missing serial, technician
 * or promise leaves an empty cell. Money is written as formatted text.
 */
const ticketsExport = (
  tickets: readonly RepairTicket[],
  { date, technicians, money }: { date: DateRange; technicians: TechnicianNames; money: MoneyFormatter },
): ExportTable => ({
  title: 'تقرير تذاكر الصيانة',
  fileBaseName: 'repair_orders',
  subtitle: dateRangeLabel(date),
  columns: ['رقم التذكرة', 'التاريخ', 'العميل', 'الجهاز', 'السيريال', 'الحالة', 'الفني', 'التقدير', 'الوعد'],
  rows: tickets.map((ticket) => [
    ticket.ticket_number,
    formatDate(ticket.created_at),
    ticket.customer_name ?? '—',
    ticket.device,
    ticket.serial ?? '',
    repairStatusInfo(ticket.status).label,
    technicians.get(ticket.technician_user_id) ?? '',
    money.format(ticket.estimate),
    ticket.promised_at ? formatDateTime(ticket.promised_at) : '',
  ]),
})
