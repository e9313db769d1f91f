/*
 * Draws the tabs of the shifts page and a strip that sums up today's attendance. Both work from
 * the same day totals and keep no state: the chosen tab comes in as a prop, and a choice goes back
 * through a callback.
 */
import type { RosterDayTotals } from '#src/domain/workforce/week-roster.ts'
import { Button } from '#src/ui/button.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { Tabs } from '#src/ui/segmented.tsx'

/**
 * These names also stand in the address as the `tab` parameter, so renaming one breaks links that
 * carry it.
 */
export type ShiftTab = 'registers' | 'schedule' | 'compliance'

type ShiftTabsProps = {
  tab: ShiftTab
  onTab: (tab: ShiftTab) => void
  /**
   * Undefined while there is no roster for today; the tabs then carry no badges.
   */
  today: RosterDayTotals | undefined
  isManager: boolean
}

export function ShiftTabs({ tab, onTab, today, isManager }: ShiftTabsProps) {
  // `as const` keeps each `value` a literal, so that it fits `ShiftTab` and not just string. The
  // badges appear above zero: with 5 assigned and 3 present the schedule shows 3/5, and with
  // nobody late the other tab shows none.
  const tabs = [
    { value: 'registers', label: 'صناديق الورديات', icon: 'clock' },
    {
      value: 'schedule',
      label: 'جدول الدوام الأسبوعي',
      icon: 'calendar',
      badge: today && today.assigned_count > 0 && (
        <Badge tone="primary">{`اليوم ${today.present_count}/${today.assigned_count}`}</Badge>
      ),
    },
    {
      value: 'compliance',
      label: 'الحضور وسجل الالتزام',
      icon: 'checklist',
      badge: today && today.late_count > 0 && <Badge tone="danger">{`${today.late_count} تأخير`}</Badge>,
    },
  ] as const
  // This merely leaves the compliance tab out of the row. `useShiftTab` applies the same rule to
  // the address, so the two must change together.
  return (
    <Tabs
      label="الورديات"
      value={tab}
      onChange={onTab}
      tabs={tabs.filter(({ value }) => value !== 'compliance' || isManager)}
    />
  )
}

/** Who is at work today. */
export function TodayStrip({ today, onSchedule }: { today: RosterDayTotals; onSchedule: () => void }) {
  // With nobody assigned, a hint on what the schedule is for takes the place of the counts. The
  // button is there in both cases.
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
