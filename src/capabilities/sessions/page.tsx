/*
 * Shows the tables with their running sessions, today's totals and the history of sessions. Tables
 * and active sessions are separate queries that are joined here by table id, and each card gets
 * its session or undefined. The clock is read once per render and handed down, so that all cards
 * count up to the same instant. Starting a session goes through `chosen`: a card sets it, the
 * dialog is mounted for that table, and closing sets it back to null.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useMoney } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { useNow } from '#src/core/use-now.ts'
import type { DiningTable } from '#src/domain/orders/records.ts'
import { Button } from '#src/ui/button.tsx'
import { Card, Page, PageHeader } from '#src/ui/card.tsx'
import { DataTable, type DataTableColumn } from '#src/ui/data-table.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, Notice } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import {
  sessionDurationText,
  sessionStates,
  sessionsSummary,
  type TableSession,
  useActiveSessions,
  useSessionDefaults,
  useSessionHistory,
  useSessionsEndedToday,
  useSessionTables,
} from './sessions.ts'
import { SessionStartDialog } from './start-dialog.tsx'
import { TableCard } from './table-card.tsx'

/** Tables that are paid by the hour: who plays since when, and what it has come to. */
export default function SessionsPage() {
  const money = useMoney()
  const navigate = useNavigate()
  const defaults = useSessionDefaults()
  const tables = useSessionTables()
  const active = useActiveSessions()
  const history = useSessionHistory()
  // Until the sessions that ended today have loaded, or if that read fails, the subtitle is worked
  // out from an empty list.
  const today = sessionsSummary(useSessionsEndedToday().data ?? [], money.decimals)
  const [chosen, setChosen] = useState<DiningTable | null>(null)
  // Draws the running times anew.
  useNow()
  // Must be read during render, after `useNow` has caused one: a value kept from an earlier render
  // would freeze the durations on the cards. It comes from `presentTime`, not from `Date`
  // directly.
  const now = presentTime().getTime()
  // Without data this is an empty map. It holds one session per table; if the list had two for the
  // same table, the later one would win.
  const running = new Map(active.data?.map((session) => [session.table_id, session]))
  // Presents two queries to the refresh button as one: it is busy while either is being re-read,
  // and a click re-reads both. The list of tables isn't part of it.
  const both = {
    isRefetching: active.isRefetching || history.isRefetching,
    refetch: () => [active, history].map((query) => query.refetch()),
  }
  // Tables are held back until the active sessions have either arrived or failed. After a failure
  // they are shown all the same, since waiting for data alone would leave the page loading; the
  // cards then have no session.
  const floor = {
    ...tables,
    // A table whose session is still on its way would look free.
    data: active.data || active.error ? tables.data : undefined,
  }
  return (
    <Page>
      <PageHeader
        title="الجلسات الزمنية"
        subtitle={`اليوم: ${today.count} جلسة · ${sessionDurationText(today.minutes)} · ${money.format(today.revenue)}`}
        actions={
          <>
            <RefreshButton query={both} />
            <Button size="sm" icon="table_restaurant" onClick={() => void navigate('/orders')}>
              الطلبات
            </Button>
          </>
        }
      />
      {!defaults.productId && (
        <Notice kind="warning">
          لم يُحدَّد «صنف بند الجلسة» في الإعدادات ⇒ لن يُضاف مبلغ الجلسة على الطلب عند الإيقاف. حدّده من الإعدادات
          ← بطاقة «الجلسات الزمنية».
        </Notice>
      )}
      <QueryBody
        query={floor}
        empty={(list) =>
          list.length === 0 && {
            icon: 'table_bar',
            title: 'لا توجد طاولات — أضِف طاولات من «الطلبات والطاولات» ← إدارة الطاولات',
          }
        }
      >
        {(list) => (
          <div className="grid grid-cols-2 gap-2 md:grid-cols-3 lg:grid-cols-4 xl:grid-cols-5">
            {list.map((table) => (
              <TableCard
                key={table.id}
                table={table}
                session={running.get(table.id)}
                now={now}
                productId={defaults.productId}
                onStart={() => setChosen(table)}
              />
            ))}
          </div>
        )}
      </QueryBody>
      <Card className="mt-2 flex flex-col gap-2 p-4">
        <SectionTitle>سجل الجلسات</SectionTitle>
        <QueryBody query={history}>{(sessions) => <History sessions={sessions} />}</QueryBody>
      </Card>
      {chosen && <SessionStartDialog table={chosen} defaults={defaults} onClose={() => setChosen(null)} />}
    </Page>
  )
}

function History({ sessions }: { sessions: readonly TableSession[] }) {
  const money = useMoney()
  // Built inside the component because the amount column needs `money` from a hook.
  const columns: DataTableColumn<TableSession>[] = [
    { key: 'number', header: 'الجلسة', ltr: true, cell: (session) => session.session_number },
    {
      key: 'table',
      header: 'الطاولة',
      // The table comes joined to the session and may be missing, in which case a dash stands in
      // for its name.
      cell: ({ dining_tables: table }) => (table ? <Name>{table.name}</Name> : '—'),
    },
    {
      key: 'from',
      header: 'من',
      ltr: true,
      hideOnMobile: true,
      cell: (session) => formatDateTime(session.started_at),
    },
    { key: 'duration', header: 'المدة', cell: (session) => sessionDurationText(session.minutes) },
    {
      key: 'amount',
      header: 'المبلغ',
      align: 'figure',
      cell: (session) => money.number(session.amount),
    },
    {
      key: 'status',
      header: 'الحالة',
      cell: ({ status }) => <Badge {...sessionStates.badge(status)} />,
    },
  ]
  return (
    <DataTable
      dense
      rows={sessions}
      columns={columns}
      rowKey={({ id }) => id}
      emptyTitle="لا جلسات منتهية بعد"
    />
  )
}
