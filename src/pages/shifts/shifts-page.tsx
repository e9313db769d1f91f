/*
 * Puts the shifts page together: it loads the shifts and the week's roster, filters the shifts,
 * and decides which tab and which dialog are shown. The tab lives in the address, the filters in
 * the list state and the dialog in one local value. `filtered` is the common path for list and
 * export, so both follow the same rules. Children report back through callbacks, and a shift moves
 * from detail to closing to its result by replacing the dialog value.
 */
import { Suspense, useCallback, useMemo, useState } from 'react'
import { useSearchParams } from 'react-router'
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { allDatesRange, inDateRange } from '#src/core/date-presets.ts'
import { searched } from '#src/core/search-filter.ts'
import { sessionRole } from '#src/core/session.ts'
import type { Shift } from '#src/domain/shifts/shift.ts'
import { useShiftsOf } from '#src/domain/shifts/use-shifts.ts'
import { useWeekRoster } from '#src/domain/workforce/week-roster.ts'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { useListState } from '#src/ui/list-body.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { LoadingBlock } from '#src/ui/states.tsx'
import { CloseShiftDialog } from './close-shift-dialog.tsx'
import { OpenShiftDialog } from './open-shift-dialog.tsx'
import { RosterView } from './roster-view.ts'
import { ShiftClosedDialog } from './shift-closed-dialog.tsx'
import { ShiftDetailDialog } from './shift-detail-dialog.tsx'
import { shiftExport } from './shift-export.ts'
import { type ShiftFilters, ShiftRegisters } from './shift-registers.tsx'
import { type ShiftTab, ShiftTabs, TodayStrip } from './shift-tabs.tsx'

/**
 * One value for all dialogs means that two cannot be open at once, and each kind carries exactly
 * the data its dialog needs. Null means none.
 */
type OpenDialog =
  | { kind: 'open' }
  | { kind: 'close'; shift: Shift }
  | { kind: 'closed'; shift: Shift; counted: number | null }
  | { kind: 'detail'; shift: Shift }
  | null

/**
 * These roles see everybody's shifts and the compliance tab; other roles see their own shifts.
 */
const managers = ['owner', 'admin', 'manager']

/** The drawers of the cashiers: opened, counted and closed; beside them the staff's week. */
export default function ShiftRegistersScreen() {
  const money = useMoney()
  const session = useAppStore((state) => state.session)
  // Without a session the role counts as cashier, which gives the narrower view.
  const isManager = managers.includes(session ? sessionRole(session) : 'cashier')
  const [tab, setTab] = useShiftTab(isManager)
  // The hook is called even where `RosterView` is undefined, because React needs the same hooks in
  // the same order on each render; the second argument tells it whether the staff screens are
  // there.
  const roster = useWeekRoster(null, RosterView !== undefined).data
  // Stays undefined until the roster is loaded, or when none of its days matches `roster.today`.
  // The strip and the badges are then left out.
  const today = roster?.days.find((day) => day.d === roster.today)

  const list = useListState<ShiftFilters>({ status: 'all', range: allDatesRange })
  // The filtering reads `list.params`, while the search box and the filter controls show
  // `list.search` and `list.filters`.
  const { search, status, range } = list.params
  const known = useShiftsOf(range)
  const { newest, older } = known
  const userId = session?.user.id
  // Memoised so that the list is not filtered again on renders that change none of the
  // dependencies, such as opening a dialog. The export runs it over the result of `readAll()`,
  // since the shifts loaded for the screen may be just a part. A new condition that reads another
  // value must add it to the dependencies, or the list would go on using the old one.
  const filtered = useCallback(
    (shifts: readonly Shift[]) => {
      // The matcher is made once for each pass over the list, not once for each shift.
      const isFound = searched(search)
      return shifts.filter(
        (shift) =>
          (isManager || shift.user_id === userId) &&
          inDateRange(range, shift.opened_at) &&
          (status === 'all' || shift.status === status) &&
          isFound(shift.user_name),
      )
    },
    [isManager, userId, range, status, search],
  )
  // Undefined passes through, so that "nothing loaded yet" stays distinct from an empty result.
  const shifts = useMemo(() => known.shifts && filtered(known.shifts), [known.shifts, filtered])

  // `CloseShiftDialog` hands back the closed shift, which leads on to the "closed" dialog, or
  // null, which by way of `shift &&` leaves no dialog at all.
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  return (
    <Page>
      <PageHeader
        title="الورديات وجدول الدوام والالتزام"
        subtitle="إدارة صناديق الورديات، جدول تكليف الموظفين الأسبوعي، ومتابعة الحضور والالتزام بالمواعيد"
        actions={
          <>
            {tab === 'registers' && (
              <>
                <RefreshButton
                  query={{
                    isRefetching: newest.isRefetching || older?.isRefetching === true,
                    // `older` may be absent. `Promise.all` accepts the undefined in its place and
                    // then waits for `newest` alone.
                    refetch: () => Promise.all([newest.refetch(), older?.refetch()]),
                  }}
                />
                <ExportButton
                  payload={async () => shiftExport(filtered(await known.readAll()), range, money)}
                />
              </>
            )}
            <Button size="sm" variant="primary" icon="play" onClick={() => setDialog({ kind: 'open' })}>
              فتح وردية
            </Button>
          </>
        }
      />
      {RosterView && <ShiftTabs tab={tab} onTab={setTab} today={today} isManager={isManager} />}
      {RosterView && tab !== 'registers' ? (
        <Suspense fallback={<LoadingBlock />}>
          <RosterView view={tab === 'compliance' ? 'compliance' : 'roster'} />
        </Suspense>
      ) : (
        <>
          {today && (today.assigned_count > 0 || isManager) && (
            <TodayStrip today={today} onSchedule={() => setTab('schedule')} />
          )}
          <ShiftRegisters
            newest={newest}
            older={older}
            shifts={shifts}
            isComplete={known.isComplete}
            list={list}
            onShow={(shift) => setDialog({ kind: 'detail', shift })}
            onClose={(shift) => setDialog({ kind: 'close', shift })}
          />
        </>
      )}
      {dialog?.kind === 'open' && <OpenShiftDialog onClose={close} />}
      {dialog?.kind === 'close' && (
        <CloseShiftDialog
          shift={dialog.shift}
          onClose={close}
          onClosed={(shift, counted) => setDialog(shift && { kind: 'closed', shift, counted })}
        />
      )}
      {dialog?.kind === 'closed' && <ShiftClosedDialog {...dialog} onClose={close} />}
      {dialog?.kind === 'detail' && (
        <ShiftDetailDialog
          shift={dialog.shift}
          onClose={close}
          onRequestClose={() => setDialog({ kind: 'close', shift: dialog.shift })}
        />
      )}
    </Page>
  )
}

/** The tab stands in the address, so that a menu entry can lead to it. */
function useShiftTab(isManager: boolean): [ShiftTab, (tab: ShiftTab) => void] {
  const [params, setParams] = useSearchParams()
  const wanted = params.get('tab')
  // The address is no more than a wish. An unknown name, a staff tab without `RosterView`, or
  // compliance asked for by someone who is not a manager falls back to the registers:
  // `?tab=compliance` opened by a cashier gives 'registers'.
  const isKnown = RosterView && (wanted === 'schedule' || (wanted === 'compliance' && isManager))
  // The registers are the default and stand without a parameter. Each call writes the whole query
  // anew, so other parameters are dropped; `replace` keeps tab changes out of the browser history,
  // and the back button leaves the page.
  const setTab = (tab: ShiftTab) => setParams(tab === 'registers' ? {} : { tab }, { replace: true })
  return [isKnown ? wanted : 'registers', setTab]
}
