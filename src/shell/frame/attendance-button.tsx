/*
 * Shows the person's attendance today as a single toolbar button and turns a press into a check-in
 * or check-out. The day's record and the current time go through attendanceView, whose form then
 * picks both the look and the action. Resuming and leaving ask for confirmation first, while the
 * first arrival does not. All three actions name the same attendance reports to refresh.
 */
import { useAppStore, useOnline } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useNow } from '#src/core/use-now.ts'
import {
  attendanceReports,
  checkIn,
  checkOut,
  useMyTodayAttendance,
} from '#src/domain/workforce/attendance.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { toolbarItemClass } from '#src/ui/toolbar-button.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { attendanceView } from './attendance-view.ts'

/**
 * Keyed by the form of the view, so a new form needs an entry here and in the action table below.
 * A late arrival replaces the tone but keeps the test id.
 */
const looks = {
  present: { testId: 'topbar-attendance-checkout', tone: 'bg-success-light text-primary-ink' },
  done: { testId: 'topbar-attendance-done', tone: 'bg-info-light text-accent-ink' },
  absent: { testId: 'topbar-attendance-checkin', tone: 'bg-warning-light text-warning-ink' },
}

/** Begins and ends the person's working day with one press. */
export function AttendanceButton({ compact }: { compact: boolean }) {
  const api = useApi()
  const signedIn = useAppStore((state) => state.session !== null)
  const online = useOnline()
  const { data: today, isLoading } = useMyTodayAttendance(signedIn && online)
  // The time worked is counted in whole minutes, so a step of 60,000 ms is fine enough.
  const now = useNow(60_000)
  const view = attendanceView(today, now)
  const { worked, schedule } = view
  const planned = schedule ? ` · موعد الوردية: ${schedule}` : ''

  const arriving = useAction({
    call: () => checkIn(api),
    success: 'تم تسجيل حضورك بنجاح — دواماً موفقاً',
    failure: 'تعذّر تسجيل الحضور',
    refresh: attendanceReports,
  })
  // A second period uses the same call as the first arrival; what differs is the question
  // beforehand and the texts.
  const returning = useAction({
    call: () => checkIn(api),
    confirm: () => ({
      title: 'استئناف الدوام لهذا اليوم',
      body: 'سجّلت انصرافاً مسبقاً اليوم. هل تريد استئناف الدوام (فترة ثانية)؟',
      confirmLabel: 'استئناف الدوام',
    }),
    success: 'تم استئناف الدوام بنجاح',
    failure: 'تعذّر استئناف الدوام',
    refresh: attendanceReports,
  })
  // The question quotes the time worked and, if there is one, the schedule, both taken from the
  // current render.
  const leaving = useAction({
    call: () => checkOut(api),
    confirm: () => ({
      title: 'تسجيل انصراف نهاية الدوام',
      body: `هل تريد تسجيل انصرافك الآن؟ (مدة الدوام الحالية: ${worked}${planned})`,
      confirmLabel: 'تسجيل الانصراف',
    }),
    success: 'تم تسجيل انصرافك بنجاح — يعطيك العافية',
    failure: 'تعذّر تسجيل الانصراف',
    refresh: attendanceReports,
  })
  // This must stay below the hooks, because React needs them called in the same order whether or
  // not somebody is signed in.
  if (!signedIn) return null

  const { testId, tone } = looks[view.form]
  const action = { absent: arriving, done: returning, present: leaving }[view.form]
  // While the record is loading, the view reads as absent. The button is disabled then, so that
  // somebody already checked in cannot press it as a new arrival. It is also disabled without a
  // connection and while the chosen action is running.
  return (
    <button
      type="button"
      data-testid={testId}
      title={view.tip}
      disabled={!online || action.busy || (view.form === 'absent' && isLoading)}
      aria-busy={action.busy || undefined}
      onClick={() => void action.run()}
      className={classNames(
        toolbarItemClass,
        view.isLate ? 'bg-danger-light text-danger' : tone,
        'enabled:hover:bg-(--tool-hover,var(--color-surface))',
      )}
    >
      {view.form === 'present' ? (
        <span aria-hidden className="size-2 rounded-full bg-success" />
      ) : (
        <Icon name="fingerprint" size={16} />
      )}
      <span>{compact ? view.short : view.text}</span>
    </button>
  )
}
