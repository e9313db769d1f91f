import { useAppStore, useOnline } from '#src/core/app-store.ts'
import { useNow } from '#src/core/use-now.ts'
import { useHrCheckIn, useHrCheckOut, useMyTodayAttendance } from '#src/domain/workforce/attendance.ts'
import { classNames } from '#src/ui/class-names.ts'
import { confirmDialog } from '#src/ui/confirm.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { toast } from '#src/ui/toast.tsx'
import { attendanceView } from './attendance-view.ts'
import { toolbarItemClass } from './toolbar-button.tsx'

const looks = {
  present: { testId: 'topbar-attendance-checkout', tone: 'bg-success-light text-primary-ink' },
  done: { testId: 'topbar-attendance-done', tone: 'bg-info-light text-accent-ink' },
  absent: { testId: 'topbar-attendance-checkin', tone: 'bg-warning-light text-warning-ink' },
}

/** Begins and ends the person's working day with one press. */
export function AttendanceButton({ compact }: { compact: boolean }) {
  const signedIn = useAppStore((state) => state.session !== null)
  const online = useOnline()
  const { data: today, isLoading } = useMyTodayAttendance(signedIn && online)
  const now = useNow(60_000)
  const checkIn = useHrCheckIn()
  const checkOut = useHrCheckOut()
  if (!signedIn) return null

  const view = attendanceView(today, now)
  const { worked, schedule } = view
  const { testId, tone } = looks[view.form]
  const running = checkIn.isPending || checkOut.isPending

  const record = async (call: () => Promise<void>, done: string, failed: string) => {
    try {
      await call()
      toast.success(done)
    } catch (failure) {
      toast.error((failure instanceof Error && failure.message) || failed)
    }
  }

  const press = {
    present: async () => {
      const planned = schedule ? ` · موعد الوردية: ${schedule}` : ''
      const confirmed = await confirmDialog({
        title: 'تسجيل انصراف نهاية الدوام',
        body: `هل تريد تسجيل انصرافك الآن؟ (مدة الدوام الحالية: ${worked}${planned})`,
        confirmLabel: 'تسجيل الانصراف',
      })
      if (!confirmed) return
      const leave = () => checkOut.mutateAsync(null)
      await record(leave, 'تم تسجيل انصرافك بنجاح — يعطيك العافية', 'تعذّر تسجيل الانصراف')
    },
    done: async () => {
      const confirmed = await confirmDialog({
        title: 'استئناف الدوام لهذا اليوم',
        body: 'سجّلت انصرافاً مسبقاً اليوم. هل تريد استئناف الدوام (فترة ثانية)؟',
        confirmLabel: 'استئناف الدوام',
      })
      if (!confirmed) return
      await record(() => checkIn.mutateAsync(null), 'تم استئناف الدوام بنجاح', 'تعذّر استئناف الدوام')
    },
    absent: () =>
      record(() => checkIn.mutateAsync(null), 'تم تسجيل حضورك بنجاح — دواماً موفقاً', 'تعذّر تسجيل الحضور'),
  }

  return (
    <button
      type="button"
      data-testid={testId}
      title={view.tip}
      disabled={!online || running || (view.form === 'absent' && isLoading)}
      aria-busy={running || undefined}
      onClick={() => void press[view.form]()}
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
