/*
 * Turns a week's roster into live presence cards for the current working day. TodayBoard picks one
 * day record per employee; TodayCard derives badge, state and plan from that record and hands the
 * buttons' work to the presence and onEditTime it was given. Nothing is stored here, so the cards
 * change when the parent passes a new roster. PresenceText words one stay and tells three cases
 * apart by its end: a time, null or an empty string.
 */
import { withEnglish } from '#src/core/language/language.ts'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import type { TimeEditTarget } from './attendance-time-dialog.tsx'
import { complianceBadge } from './compliance.ts'
import { minutesText } from './minutes-text.ts'
import { PresenceCard, PresenceCards } from './presence-card.tsx'
import type { usePresence } from './use-presence.ts'
import type { RosterDay, RosterEmployee, WeekRoster } from './week-roster.ts'
import { dayLabel, timeInZone } from './working-days.ts'

export interface TodayBoardProps {
  roster: WeekRoster
  presence: ReturnType<typeof usePresence>
  onEditTime: (target: TimeEditTarget) => void
}

/** Those who are to work today, or came anyway. */
export function TodayBoard({ roster, ...actions }: TodayBoardProps) {
  // current_day goes first because a night shift outlasts midnight: at 01:00 on the 5th a person
  // may still be in the day of the 4th, which a search for today's date would miss. With neither
  // that nor today among the days, the person is left out. Returning one pair or an empty array
  // filters and maps in one pass, and leaves day typed as defined.
  const staff = roster.employees.flatMap((employee) => {
    const day = employee.current_day ?? employee.days.find(({ date }) => date === roster.today)
    return day && (day.is_working || day.actual_in) ? [{ employee, day }] : []
  })
  if (staff.length === 0) return null
  return (
    <section className="flex flex-col gap-2">
      <div>
        <SectionTitle action={<Badge tone="primary">{`${staff.length} في دوام اليوم`}</Badge>}>
          {`المكلّفون بالدوام اليوم (${dayLabel(roster.today)})`}
        </SectionTitle>
        <p className="text-secondary text-xs max-md:hidden [@media(height<50rem)]:hidden">
          متابعة حية لالتزام الموظفين بمواعيد بداية ونهاية الوردية اليوم مع تسجيل الحضور والانصراف بضغطة
          واحدة.
        </p>
      </div>
      <PresenceCards>
        {staff.map(({ employee, day }) => (
          <TodayCard key={employee.user_id} {...{ employee, day, roster, ...actions }} />
        ))}
      </PresenceCards>
    </section>
  )
}

interface TodayCardProps extends TodayBoardProps {
  employee: RosterEmployee
  day: RosterDay
}

/**
 * is_present is asked before actual_out, so someone with a recorded departure who is back at work
 * shows as present. An arrival with neither departure nor presence makes the card 'away', while
 * its text warns of the missing check-out, because timeInZone turns a null departure into an empty
 * string.
 */
function TodayCard({ employee, day, roster, presence, onEditTime }: TodayCardProps) {
  const badge = complianceBadge(day.compliance_status, day.late_minutes, day.early_leave_minutes)
  const { user_id: userId, name } = employee
  const { date, actual_in: actualIn, actual_out: actualOut, attendance_note: note } = day
  return (
    <PresenceCard
      name={name}
      aside={<Badge tone={badge.tone}>{badge.short}</Badge>}
      isAlarming={badge.tone === 'danger'}
      presence={day.is_present ? 'present' : actualOut ? 'left' : 'away'}
      plan={
        day.is_configured && day.is_working ? (
          <>
            <span>المقرر:</span>
            <span className="num font-semibold">{`${day.start_time}–${day.end_time}`}</span>
            <Name written>{day.shift_label}</Name>
          </>
        ) : (
          <span>حضور خارج الجدول</span>
        )
      }
      actions={
        roster.can_manage
          ? {
              busy: presence.busy,
              onArrive: () => presence.arrive({ userId, name }),
              onLeave: () => presence.leave({ userId, name }),
              editTitle: 'ضبط وقت الحضور/الانصراف',
              // The date is that of the chosen day record, so after midnight an edit of a night
              // shift still concerns the date on which it began.
              onEdit: () => onEditTime({ userId, name, date, actualIn, actualOut, note }),
            }
          : undefined
      }
    >
      {actualIn ? (
        <PresenceText
          from={timeInZone(actualIn, roster.timezone)}
          to={day.is_present ? null : timeInZone(actualOut, roster.timezone)}
          minutes={day.worked_minutes}
        />
      ) : (
        <span className="text-secondary">لم يسجّل الحضور بعد</span>
      )}
    </PresenceCard>
  )
}

export interface PresenceTextProps {
  from: string
  /** Null while the person is at work; empty when the check-out was forgotten. */
  to: string | null
  /**
   * Comes from the caller and is not worked out from the two times; not shown when the check-out
   * was forgotten.
   */
  minutes: number
}

/** `حضور 09:02 ← انصراف 17:05 · 8 س 3 د` */
export const PresenceText = ({ from, to, minutes }: PresenceTextProps) => (
  <>
    <span>{withEnglish('حضور', 'In')}</span> <span className="num">{from}</span>
    {to && (
      <>
        {withEnglish(' ← ', ' → ')}
        <span>{withEnglish('انصراف', 'out')}</span> <span className="num">{to}</span>
      </>
    )}
    {' · '}
    {to === '' ? (
      <span className="text-warning-ink">لم يُسجَّل الانصراف</span>
    ) : (
      <span>{minutesText(minutes)}</span>
    )}
  </>
)
