export interface DayPlan {
  isWorking: boolean
  /** Moments in milliseconds: a night shift ends on the next date. */
  start: number
  end: number
  graceMinutes: number
}

export interface Presence {
  /** Null where only the departure is known. */
  from: number | null
  /** Null while somebody is still at work, and where nobody checked them out. */
  to: number | null
  /** So long without a check-out that this was forgotten: at work no longer, and nobody knows for how long. */
  isForgotten?: boolean
}

export type ComplianceStatus =
  | 'on_time'
  | 'present_on_time'
  | 'late'
  | 'late_not_in'
  | 'early_leave'
  | 'late_and_early'
  | 'absent'
  | 'scheduled_today'
  | 'upcoming'
  | 'off'
  | 'overtime_day'
  | 'unscheduled_present'
  | 'unconfigured'

export interface DayJudgement {
  status: ComplianceStatus
  workedMinutes: number
  lateMinutes: number
  earlyLeaveMinutes: number
}

export const isUnderWay = ({ to, isForgotten }: Presence): boolean => to === null && !isForgotten

const minutes = (milliseconds: number) => Math.floor(milliseconds / 60_000)

/** How a day went against its plan, as far as it has gone by now. Within the grace nobody is late. */
export function judgeDay(
  plan: DayPlan | null,
  presences: readonly Presence[],
  now: number,
  isToday: boolean,
): DayJudgement {
  const worked = presences.reduce(
    (sum, { from, to, isForgotten }) =>
      from === null || isForgotten ? sum : sum + Math.max(0, (to ?? now) - from),
    0,
  )
  const judged = (status: ComplianceStatus, lateMinutes = 0, earlyLeaveMinutes = 0): DayJudgement => ({
    status,
    workedMinutes: minutes(worked),
    lateMinutes,
    earlyLeaveMinutes,
  })
  const isPresent = presences.length > 0
  if (!plan) return judged(isPresent ? 'unscheduled_present' : 'unconfigured')
  if (!plan.isWorking) return judged(isPresent ? 'overtime_day' : 'off')

  const lateBy = (arrival: number) => {
    const late = minutes(arrival - plan.start)
    return late > plan.graceMinutes ? late : 0
  }
  if (!isPresent) {
    if (now >= plan.end) return judged('absent')
    if (now < plan.start) return judged(isToday ? 'scheduled_today' : 'upcoming')
    const late = lateBy(now)
    return late > 0 ? judged('late_not_in', late) : judged('scheduled_today')
  }
  const arrivals = presences.flatMap(({ from }) => from ?? [])
  const late = arrivals.length > 0 ? lateBy(Math.min(...arrivals)) : 0
  const isAtWork = presences.some(isUnderWay)
  const left = Math.max(...presences.map(({ to }) => to ?? plan.end))
  const early = isAtWork ? 0 : Math.max(0, minutes(plan.end - left))
  if (late > 0) return judged(early > 0 ? 'late_and_early' : 'late', late, early)
  if (early > 0) return judged('early_leave', 0, early)
  return judged(isAtWork ? 'present_on_time' : 'on_time')
}
