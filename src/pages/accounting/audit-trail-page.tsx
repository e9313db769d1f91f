/*
 * Lists the recorded events of the books page by page, with filters for period, user, action and
 * text, and opens the details of one event in a dialog. useListState holds the filters, the search
 * text and the page, from which the query key and the request are both built. The choices offered
 * for user and action come from two further queries that depend on whether just accounting events
 * are wanted. A click on a row opens EventDialog, which can hand over to the dialog of the journal
 * entry concerned. The export walks through the pages again with the same filter.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { type DateRange, dateRangeLabel, dateRangeParams, dateRangePreset } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  type AuditTrailEvent,
  auditActionLabel,
  auditEntityLabel,
  auditPageSize,
  auditTrailService,
  shownAuditAction,
} from '#src/domain/accounting/audit-trail.ts'
import { JournalEntryDialog } from '#src/domain/accounting/journal-entry-dialog.tsx'
import { activityDetails } from '#src/domain/activity/activity-details.ts'
import { isUuid } from '#src/domain/is-uuid.ts'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar, InfoRow, Page, PageHeader } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { InOrder, Name } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { CheckRow } from '#src/ui/tick-rows.tsx'

/**
 * One state for both dialogs, so they cannot be open together: going from an event to its entry
 * replaces the first with the second.
 */
type OpenDialog = { kind: 'event'; event: AuditTrailEvent } | { kind: 'entry'; id: string } | null

/** Who changed the books, what and when: for the accountant and the auditor. */
export default function AuditTrailPage() {
  const api = useApi()
  // Starts with this month and with accounting events only. An empty userId or action stands for
  // no restriction, matching the placeholder of its field.
  const list = useListState(
    { range: dateRangePreset('month'), userId: '', action: '', accountingOnly: true },
    { pageSize: auditPageSize },
  )
  const { range, userId, action, accountingOnly } = list.filters
  const { p_from: from, p_to: to } = dateRangeParams(range)
  // One object serves the list and the export, so the file follows the choices made on the screen.
  const filter = { from, to, userId, action, accountingOnly, search: list.search }
  // The key holds the filter and the page, so each combination is cached by itself. While another
  // one loads, the previous rows stay in place instead of the list going blank, which means the
  // rows can for a moment still belong to the earlier choice.
  const query = useQuery({
    queryKey: queryKeys.rpc('audit_trail', { filter, page: list.page }),
    queryFn: () => auditTrailService.page(api, filter, list.page),
    placeholderData: keepPreviousData,
  })
  // Before the first answer rows is undefined, which keeps the export disabled, and the pager
  // counts from 0.
  const { rows, total = 0 } = query.data ?? {}
  // Keyed by accountingOnly, so switching it fetches other choices. An answer counts as fresh for
  // a minute, which spares a request when the user switches back and forth.
  const actions = useQuery({
    queryKey: queryKeys.rpc('audit_trail_actions', accountingOnly),
    queryFn: () => auditTrailService.actions(api, accountingOnly),
    staleTime: 60_000,
  }).data
  // Follows the same switch as the actions. Until it arrives the field has no users to offer
  // beyond its placeholder.
  const users = useQuery({
    queryKey: queryKeys.rpc('audit_trail_users', accountingOnly),
    queryFn: () => auditTrailService.users(api, accountingOnly),
    staleTime: 60_000,
  }).data
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  return (
    <Page>
      <PageHeader
        title="سجل التدقيق المحاسبي"
        actions={
          <ExportButton
            disabled={!rows?.length}
            payload={async () => {
              // The screen holds one page, so the export fetches the events anew. allPages decides
              // the page number and the limit of each request, and the callback passes on the rows
              // without the total.
              const all = await allPages(
                async (page, limit) => (await auditTrailService.page(api, filter, page, limit)).rows,
              )
              return auditExport(all, range)
            }}
          />
        }
      />
      <FilterBar>
        <SearchInput
          delay={300}
          value={list.search}
          onChange={list.setSearch}
          placeholder="بحث في التفاصيل"
          className="min-w-44 flex-1 md:max-w-72"
        />
        <SelectField
          aria-label="المستخدم"
          names
          placeholder="المستخدم: الكل"
          value={userId}
          options={(users ?? []).map(({ id, name }) => ({ value: id, label: name }))}
          onChange={(event) => list.setFilter('userId', event.target.value)}
        />
        <SelectField
          aria-label="الإجراء"
          placeholder="الإجراء: الكل"
          value={action}
          options={(actions ?? []).map((key) => ({ value: key, label: shownAuditAction(key) }))}
          onChange={(event) => list.setFilter('action', event.target.value)}
        />
        <DateRangePicker dense value={range} onChange={(next) => list.setFilter('range', next)} />
        <CheckRow
          label="المحاسبة فقط"
          checked={accountingOnly}
          onChange={(only) => {
            // What is chosen here may not be among the others.
            list.setFilter('userId', '')
            list.setFilter('action', '')
            // Set together with the two resets, so the list is not asked for a user or an action
            // that the new set of choices lacks.
            list.setFilter('accountingOnly', only)
          }}
        />
      </FilterBar>
      <ListBody
        dense
        query={query}
        rows={rows}
        rowKey={({ id }) => id}
        onRowClick={(event) => setDialog({ kind: 'event', event })}
        columns={[
          {
            key: 'time',
            header: 'الوقت',
            width: 136,
            ltr: true,
            cell: (event) => formatDateTime(event.created_at),
          },
          { key: 'user', header: 'المستخدم', width: 140, cell: (event) => <User event={event} /> },
          { key: 'action', header: 'الإجراء', width: 150, cell: (event) => <Action event={event} /> },
          {
            key: 'entity',
            header: 'نوع السجل',
            width: 120,
            cell: (event) => auditEntityLabel(event.entity_type),
          },
          {
            key: 'details',
            header: 'التفاصيل',
            minWidth: '14rem',
            // Details can come out empty, in which case the column shows a dash. The card for
            // narrow screens leaves the place empty.
            cell: (event) => (
              <span translate="no" className="line-clamp-1">
                <InOrder>{activityDetails(event) || '—'}</InOrder>
              </span>
            ),
          },
        ]}
        card={(event) => (
          <RowCard
            title={<Action event={event} />}
            notes={
              <>
                <User event={event} />
                <span className="num">{formatDateTime(event.created_at)}</span>
                <span translate="no" className="line-clamp-1 basis-full">
                  <InOrder>{activityDetails(event)}</InOrder>
                </span>
              </>
            }
          />
        )}
        pager={{ ...list, total }}
        empty={{ icon: 'audit', title: 'لا توجد أحداث في هذه الفترة' }}
      />
      {dialog?.kind === 'event' && (
        <EventDialog
          event={dialog.event}
          onClose={close}
          onEntry={(id) => setDialog({ kind: 'entry', id })}
        />
      )}
      {dialog?.kind === 'entry' && <JournalEntryDialog entryId={dialog.id} onClose={close} />}
    </Page>
  )
}

/**
 * An event without a user name, be it null or empty, shows a dash.
 */
const User = ({ event }: { event: AuditTrailEvent }) => <Name>{event.user_name || '—'}</Name>

const Action = ({ event }: { event: AuditTrailEvent }) => (
  <ToneBadge tone="primary">{shownAuditAction(event.action)}</ToneBadge>
)

interface EventDialogProps {
  event: AuditTrailEvent
  onClose: () => void
  /**
   * Gets the id of the journal entry, not that of the event.
   */
  onEntry: (id: string) => void
}

function EventDialog({ event, onClose, onEntry }: EventDialogProps) {
  const label = shownAuditAction(event.action)
  // Both conditions are needed: the record must be a journal entry and its id a well-formed uuid,
  // since that id is what JournalEntryDialog receives. Otherwise this is null and the button is
  // left out.
  const entryId = event.entity_type === 'journal_entry' && isUuid(event.entity_id) ? event.entity_id : null
  return (
    <Modal
      open
      size="md"
      title={label}
      onClose={onClose}
      footer={
        <>
          {entryId && (
            <Button variant="primary" onClick={() => onEntry(entryId)}>
              عرض القيد
            </Button>
          )}
          <Button onClick={onClose}>إغلاق</Button>
        </>
      }
    >
      <InfoRow ltr label="الوقت" value={formatDateTime(event.created_at)} />
      <InfoRow label="المستخدم" value={<User event={event} />} />
      <InfoRow
        label="الإجراء"
        value={
          <>
            <span>{label}</span> <bdi translate="no">({event.action})</bdi>
          </>
        }
      />
      <InfoRow label="نوع السجل" value={auditEntityLabel(event.entity_type)} />
      <InfoRow
        ltr
        label="معرّف السجل"
        value={<span className="font-mono text-xs">{event.entity_id || '—'}</span>}
      />
      <p
        translate="no"
        className="mt-3 whitespace-pre-line break-words rounded-lg bg-surface-variant p-3 text-sm"
      >
        <InOrder>{activityDetails(event) || '—'}</InOrder>
      </p>
    </Modal>
  )
}

/**
 * The count in the subtitle is that of the events passed in, so it agrees with the lines of the
 * file. A null user name gives an empty cell here, where the screen has a dash, and the action is
 * worded by auditActionLabel instead of shownAuditAction.
 */
function auditExport(events: readonly AuditTrailEvent[], range: DateRange): ExportTable {
  return {
    title: 'سجل التدقيق المحاسبي',
    fileBaseName: 'audit_trail',
    subtitle: `${dateRangeLabel(range)} · عدد الأحداث: ${events.length}`,
    columns: ['الوقت', 'المستخدم', 'الإجراء', 'نوع السجل', 'التفاصيل'],
    rows: events.map((event) => [
      formatDateTime(event.created_at),
      event.user_name ?? '',
      auditActionLabel(event.action),
      auditEntityLabel(event.entity_type),
      activityDetails(event),
    ]),
  }
}
