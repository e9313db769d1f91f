/*
 * Shows the activity log as a searchable, paged list that can be exported. The filters, the search
 * text and the page come from one useListState; they are gathered into a single search object that
 * serves as both the request and its query key, so a change in any of them fetches anew. A second
 * query supplies the actions seen in the store, which fill the action select and help to turn a
 * category into action names. Columns and cards draw the same entries through shared helpers for
 * badge and user.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { allDatesRange, dateFilterBounds } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  type ActivityGroup,
  activityActionLabel,
  activityGroupActions,
  authActionSet,
  deleteActionSet,
  salesActionSet,
  shownActivityAction,
} from '#src/domain/activity/activity-actions.ts'
import { activityDetails, namelessActor } from '#src/domain/activity/activity-details.ts'
import { activityExport } from '#src/domain/activity/activity-export.ts'
import { type ActivityEntry, activityLogApi } from '#src/domain/activity/activity-log.ts'
import { shownDeviceName } from '#src/domain/devices/this-device.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { InOrder, Name, readingTitle } from '#src/ui/name.tsx'
import { ToneBadge, type WidgetTone } from '#src/ui/notice.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { ActivityFilters, type ActivityLogFilters } from './activity-filters.tsx'

/**
 * Shown in this order. The label of the chosen chip also names the category in the export.
 */
const activityCategoryChips: readonly { value: ActivityGroup; label: string; icon: IconName }[] = [
  { value: 'all', label: 'الكل', icon: 'checklist' },
  { value: 'delete', label: 'الحذف', icon: 'trash' },
  { value: 'sales', label: 'المبيعات', icon: 'pos' },
  { value: 'finance', label: 'المالية', icon: 'payments' },
  { value: 'auth', label: 'الدخول', icon: 'logout' },
]

/**
 * The first size is the one the list starts with, and the pager offers all of them.
 */
const activityPageSizes = [50, 100, 300] as const

const startFilters: ActivityLogFilters = {
  group: 'all',
  range: allDatesRange,
  userId: '',
  action: '',
  deviceId: '',
}

/** Who did what, when and from where: what an owner opens when money is missing. */
export default function ActivityLogPage() {
  const api = useApi()
  const list = useListState(startFilters, { pageSize: activityPageSizes[0] })
  const { group, range, userId, action, deviceId } = list.filters
  // Governs only whether the panel is visible. Its filters live in the list state and go on
  // narrowing the log while the panel is closed.
  const [showsFilters, setShowsFilters] = useState(false)

  const actions = useQuery({
    queryKey: ['rpc', 'activity_actions'],
    queryFn: () => activityLogApi.actions(api),
    staleTime: 60_000,
  }).data
  // The action names without their counts, empty until the query has answered.
  // activityGroupActions receives them to work out what a category covers, so the search below may
  // change, and run again, once they arrive.
  const known = actions?.map((counted) => counted.action) ?? []
  // A single chosen action takes the place of the category: actions is then null and only action
  // narrows the search. The offset counts rows, so page 2 at a size of 50 starts at 100.
  const search = {
    limit: list.pageSize,
    offset: list.page * list.pageSize,
    userId,
    action,
    actions: action ? null : activityGroupActions(group, known),
    deviceId,
    search: list.search,
    ...dateFilterBounds(range),
  }
  // The log is read again each minute, so new entries turn up without a reload. keepPreviousData
  // leaves the old rows in place while another page or filter loads; without it the list would
  // have no rows between two answers.
  const query = useQuery({
    queryKey: queryKeys.rpc('activity_search', search),
    queryFn: () => activityLogApi.search(api, search),
    refetchInterval: 60_000,
    placeholderData: keepPreviousData,
  })
  const entries = query.data?.rows
  // Null while there is no answer, and the header then leaves out its counts.
  const total = query.data?.total ?? null
  // Counts deletions among the rows of the current page, not among the total: with 50 rows shown
  // out of 900, at most 50. It is undefined until there are rows.
  const deleted = entries?.filter((entry) => deleteActionSet.has(entry.action)).length
  // Goes into the export as the description of what was chosen, unless a single action is set,
  // which is named instead.
  const category = activityCategoryChips.find(({ value }) => value === group)?.label ?? ''

  return (
    <Page>
      <PageHeader
        title="سجل النشاط"
        subtitle="كل ما يحدث في النظام يُسجَّل هنا تلقائياً مع الجهاز وعنوان IP — الحذف يُلتقط من قاعدة البيانات نفسها ولا يمكن تجاوزه، ويبقى الأثر حتى لو حُذفت البيانات من الجهاز."
        actions={
          <>
            {total !== null && (
              <span className="text-secondary text-xs max-md:hidden">
                <span className="num">{total}</span> حدثاً — في هذه الصفحة{' '}
                <span className="num">{deleted}</span>{' '}
                {withEnglish('حذف', deleted === 1 ? 'deletion' : 'deletions')}
              </span>
            )}
            <RefreshButton query={query} />
            <ExportButton
              payload={() =>
                entries &&
                activityExport(entries, {
                  title: 'سجل النشاط',
                  fileBaseName: 'activity_log',
                  period: range,
                  chosenBy: [
                    action ? activityActionLabel(action) : category,
                    list.search && `بحث: ${list.search}`,
                  ],
                  total: total ?? entries.length,
                })
              }
            />
          </>
        }
      />
      <FilterBar>
        <SearchInput
          trim
          delay={300}
          value={list.search}
          onChange={list.setSearch}
          placeholder="بحث في السجل (التفاصيل، المستخدم، IP)…"
          aria-label="بحث في السجل"
          className="min-w-44 flex-1 md:max-w-80"
        />
        <FilterChips<ActivityGroup | ''>
          label="التصنيف"
          options={activityCategoryChips}
          value={action ? '' : group}
          onChange={(chosen) => {
            // A chosen action overrides the category in the search, so it must be cleared, or
            // picking a chip would change nothing in the result. While an action is set, no
            // category is passed to the chips as their value.
            list.setFilter('action', '')
            // The chips may report an empty choice, which is not an ActivityGroup, so it falls
            // back to 'all'.
            list.setFilter('group', chosen || 'all')
          }}
        />
        <DateRangePicker dense value={range} onChange={(chosen) => list.setFilter('range', chosen)} />
        <Button
          icon="tune"
          variant={showsFilters ? 'primary' : 'outline'}
          aria-expanded={showsFilters}
          onClick={() => setShowsFilters(!showsFilters)}
        >
          فلاتر
        </Button>
      </FilterBar>
      {showsFilters && (
        <ActivityFilters filters={list.filters} onFilter={list.setFilter} actions={actions ?? []} />
      )}
      <ListBody
        query={query}
        rows={entries}
        rowKey={(entry) => entry.id}
        columns={columns}
        dense
        card={(entry) => <EntryCard entry={entry} />}
        empty={{ icon: 'history', title: 'لا أحداث مطابقة' }}
        pager={{ ...list, total, sizes: activityPageSizes }}
      />
    </Page>
  )
}

/** How an entry is marked: the first rule that holds. */
function activityTone({ action }: Pick<ActivityEntry, 'action'>): { icon: IconName; tone: WidgetTone } {
  // Tested first, so that a deletion keeps its mark even if its action also belongs to a later set
  // or has 'payment' in its name.
  if (deleteActionSet.has(action)) return { icon: 'trash', tone: 'danger' }
  // These come before the sign-in set, so they stand out as warnings: 'login_failed' gets the
  // danger tone here and never reaches the ordinary sign-in mark.
  if (['login_failed', 'device_revoked', 'session_revoked'].includes(action)) {
    return { icon: 'warning', tone: 'danger' }
  }
  if (authActionSet.has(action)) return { icon: 'logout', tone: 'primary' }
  if (salesActionSet.has(action)) return { icon: 'pos', tone: 'success' }
  // Goes by part of the name, so it catches whatever contains 'payment' and was not claimed by a
  // rule above. Moving it up would take such actions away from the sales set.
  if (action.includes('payment')) return { icon: 'payments', tone: 'warning' }
  return { icon: 'info', tone: 'muted' }
}

/**
 * Used by both the table and the card, so an action has the same icon, tone and wording in each.
 */
function ActionBadge({ entry }: { entry: ActivityEntry }) {
  const { icon, tone } = activityTone(entry)
  return (
    <ToneBadge tone={tone}>
      <Icon name={icon} size={12} />
      {shownActivityAction(entry.action)}
    </ToneBadge>
  )
}

/**
 * An entry without a user name still gets a text, which namelessActor derives from the entry
 * itself.
 */
const User = ({ entry }: { entry: ActivityEntry }) =>
  entry.user_name ? <Name>{entry.user_name}</Name> : <span>{namelessActor(entry)}</span>

/**
 * Defined outside the page, so the array stays the same from one render to the next. It may stand
 * below the page because it is read only when the page renders, after the whole module has run.
 */
const columns: DataTableColumn<ActivityEntry>[] = [
  {
    key: 'time',
    header: 'التاريخ/الوقت',
    width: 136,
    ltr: true,
    cell: (entry) => formatDateTime(entry.created_at),
  },
  { key: 'action', header: 'العملية', width: 112, cell: (entry) => <ActionBadge entry={entry} /> },
  { key: 'user', header: 'المستخدم', width: 112, cell: (entry) => <User entry={entry} /> },
  {
    key: 'details',
    header: 'التفاصيل',
    width: '50%',
    minWidth: '14rem',
    // The cell is cut off after three lines, so the title carries the details as well. Entries
    // without details show a hyphen.
    cell: (entry) => (
      <span translate="no" title={readingTitle(activityDetails(entry))} className="line-clamp-3">
        <InOrder>{activityDetails(entry) || '-'}</InOrder>
      </span>
    ),
  },
  {
    key: 'device',
    header: 'الجهاز',
    width: 140,
    hideOnMobile: true,
    cell: (entry) => <Name className="text-secondary">{shownDeviceName(entry.device_name || '—')}</Name>,
  },
  {
    key: 'address',
    header: 'IP',
    width: 96,
    ltr: true,
    hideOnMobile: true,
    cell: (entry) => entry.ip || '—',
  },
]

/**
 * The card form of an entry. Where the table puts a dash for missing details or a missing device,
 * the card leaves that part out, and it does not show the IP at all.
 */
function EntryCard({ entry }: { entry: ActivityEntry }) {
  return (
    <div className="flex flex-col gap-1 text-sm">
      <p className="flex items-center justify-between gap-2">
        <ActionBadge entry={entry} />
        <span className="num text-secondary text-xs">{formatDateTime(entry.created_at)}</span>
      </p>
      {entry.details && (
        <p translate="no">
          <InOrder>{activityDetails(entry)}</InOrder>
        </p>
      )}
      <p className="flex gap-1.5 text-secondary text-xs">
        <User entry={entry} />
        {entry.device_name && (
          <>
            · <Name>{shownDeviceName(entry.device_name)}</Name>
          </>
        )}
      </p>
    </div>
  )
}
