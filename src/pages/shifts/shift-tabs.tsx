import type { RosterDayTotals } from '#src/domain/workforce/week-roster.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Badge } from '#src/ui/notice.tsx'

export type ShiftTab = 'registers' | 'schedule' | 'compliance'

type ShiftTabsProps = {
  tab: ShiftTab
  onTab: (tab: ShiftTab) => void
  today: RosterDayTotals | undefined
  isManager: boolean
}

export function ShiftTabs({ tab, onTab, today, isManager }: ShiftTabsProps) {
  const tabs = [
    { id: 'registers', label: 'صناديق الورديات', icon: 'clock', badge: null },
    {
      id: 'schedule',
      label: 'جدول الدوام الأسبوعي',
      icon: 'calendar',
      badge: today && today.assigned_count > 0 && (
        <Badge tone="primary">{`اليوم ${today.present_count}/${today.assigned_count}`}</Badge>
      ),
    },
    {
      id: 'compliance',
      label: 'الحضور وسجل الالتزام',
      icon: 'checklist',
      badge: today && today.late_count > 0 && <Badge tone="danger">{`${today.late_count} تأخير`}</Badge>,
    },
  ] as const
  return (
    <div role="tablist" className="scroll-hidden flex gap-1 overflow-x-auto border-border border-b">
      {tabs
        .filter(({ id }) => id !== 'compliance' || isManager)
        .map(({ id, label, icon, badge }) => (
          <button
            key={id}
            type="button"
            role="tab"
            aria-selected={tab === id}
            onClick={() => onTab(id)}
            className={classNames(
              'flex min-h-10 items-center gap-2 whitespace-nowrap border-b-2 px-3 font-semibold text-sm',
              tab === id
                ? 'border-primary text-primary'
                : 'border-transparent text-secondary hover:text-primary',
            )}
          >
            <Icon name={icon} size={16} />
            {label}
            {badge}
          </button>
        ))}
    </div>
  )
}

/** Who is at work today. */
export function TodayStrip({ today, onSchedule }: { today: RosterDayTotals; onSchedule: () => void }) {
  return (
    <div className="card flex flex-wrap items-center gap-x-3 gap-y-1 px-4 py-2 text-sm">
      {today.assigned_count > 0 ? (
        <p className="flex-1 basis-72">
          <strong>المناوبة اليوم:</strong> <span>{today.assigned_count}</span> <span>مكلّف بالدوام • حضر</span>{' '}
          <strong>{today.present_count}</strong>
          {today.late_count > 0 && (
            <span className="text-danger">
              {' • '}
              {today.late_count} <span>متأخر عن الموعد</span>
            </span>
          )}
        </p>
      ) : (
        <p className="flex-1 basis-72 text-secondary">
          يمكنك تحديد الموظفين المكلفين بالعمل في كل يوم وأوقات بداية ونهاية الدوام ومراجعة سجل الالتزام.
        </p>
      )}
      <Button variant="ghost" size="sm" onClick={onSchedule}>
        فتح جدول الدوام الأسبوعي ←
      </Button>
    </div>
  )
}
