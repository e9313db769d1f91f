/*
 * Shows recent security events for a chosen period, with an export and, for those who may open it,
 * a link to the full activity log. The period becomes part of the search, which serves as both the
 * query key and the request, so picking other dates starts another read. Each returned row is
 * drawn with an icon and a tone that depend on whether its action counts as alarming.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Link } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import { allDatesRange, dateFilterBounds } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { securityEventActions, shownActivityAction } from '#src/domain/activity/activity-actions.ts'
import { activityDetails } from '#src/domain/activity/activity-details.ts'
import { activityExport } from '#src/domain/activity/activity-export.ts'
import { type ActivityEntry, activityLogApi } from '#src/domain/activity/activity-log.ts'
import { SectionCard } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { InOrder, Name, readingTitle } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { QueryLoadState } from '#src/ui/query-state.tsx'
import { ErrorState } from '#src/ui/states.tsx'

/**
 * Limits only what is drawn; the export takes every row that was read.
 */
const shownEvents = 15

/** The latest of what concerns who may get in: the owner's whole shop, everybody else's own. */
export function SecurityEvents() {
  const api = useApi()
  const mayReadLog = useCanAccess('/activity-log').allowed
  const [period, setPeriod] = useState(allDatesRange)
  // Up to 300 rows are asked for though 15 are drawn: with 120 events the list shows 15 and the
  // export holds 120.
  const search = { ...dateFilterBounds(period), actions: securityEventActions, limit: 300 }
  // The rows of the previous period stay on screen while those of the new one load, so the list
  // doesn't collapse at each change of dates.
  const query = useQuery({
    queryKey: queryKeys.rpc('activity_search', search),
    queryFn: () => activityLogApi.search(api, search),
    placeholderData: keepPreviousData,
  })
  const events = query.data?.rows
  // The error takes the place of the list only when there are no rows to show; after a failed
  // re-read the rows already held remain. The empty text needs an answer with no rows, so it
  // doesn't flash up during the first load.
  return (
    <SectionCard icon="warning" title="أحداث الأمان الأخيرة">
      <div className="flex flex-wrap items-center gap-2">
        <DateRangePicker dense value={period} onChange={setPeriod} />
        <span className="flex-1" />
        <ExportButton
          payload={() =>
            events &&
            activityExport(events, { title: 'أحداث الأمان', fileBaseName: 'security_events', period })
          }
        />
        {mayReadLog && (
          <Link to="/activity-log" className="btn btn-ghost btn-sm touch-target">
            <Icon name="history" size={16} />
            السجل الكامل
          </Link>
        )}
      </div>
      <QueryLoadState q={query} />
      {query.error && !events && <ErrorState error={query.error} onRetry={() => void query.refetch()} />}
      {events?.length === 0 && <p className="text-hint text-sm">لا أحداث أمان ضمن الفترة المحددة</p>}
      {events && events.length > 0 && (
        <ul className="divide-y divide-border">
          {events.slice(0, shownEvents).map((event) => (
            <SecurityEvent key={event.id} event={event} />
          ))}
        </ul>
      )}
    </SectionCard>
  )
}

/**
 * Decides the red tone and, apart from delete, the warning icon. An action that isn't listed is
 * drawn in the ordinary tone.
 */
const alarming = new Set([
  'delete',
  'login_failed',
  'device_revoked',
  'session_revoked',
  'supervisor_pin_failed',
])

function iconOf(action: string): IconName {
  // Must be tested before the set, which holds delete too and would give it the warning icon.
  if (action === 'delete') return 'trash'
  // Likewise ahead of the prefix test: device_revoked gets the warning, while an unlisted action
  // that starts with device_ gets the devices icon. Whatever is left gets logout.
  if (alarming.has(action)) return 'warning'
  return action.startsWith('device_') ? 'devices' : 'logout'
}

function SecurityEvent({ event }: { event: ActivityEntry }) {
  const { action, user_name, created_at } = event
  const tone = alarming.has(action) ? 'danger' : 'primary'
  // The details are cut to one line, with the title there for the full reading. When an event has
  // none, the name of its action stands in. The bullet is drawn only along with a user name, so
  // the date never starts with a stray one.
  return (
    <li className="flex flex-wrap items-center gap-x-3 gap-y-0.5 py-2 text-sm">
      <Icon
        name={iconOf(action)}
        size={16}
        className={classNames('shrink-0', tone === 'danger' ? 'text-danger' : 'text-accent-ink')}
      />
      <Badge tone={tone}>{shownActivityAction(action)}</Badge>
      <span
        translate="no"
        title={readingTitle(activityDetails(event))}
        className="min-w-0 flex-1 basis-40 truncate"
      >
        <InOrder>{activityDetails(event) || shownActivityAction(action)}</InOrder>
      </span>
      <span className="flex min-w-0 items-center gap-1.5 text-secondary text-xs">
        {user_name && <Name className="max-w-40">{user_name}</Name>}
        {user_name && '•'}
        <span className="num">{formatDateTime(created_at)}</span>
      </span>
    </li>
  )
}
