import { arabicCountPhrase } from '#src/core/arabic-count.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'

export interface Try {
  /** False: this subject is locked and nothing may be checked. */
  isAllowed: boolean
  /** The lock that this try starts unless it succeeds; or the one that is running. */
  lockedUntil: Date | null
}

/**
 * Counts a try at a password, code or PIN before it is checked, so that a thousand guesses sent at once are
 * counted too. From the last free one on each failure locks for twice as long: 30 seconds up to 15 minutes.
 */
export async function countTry(db: Db, subject: string, free: number, now: Date): Promise<Try> {
  const counted = await db.row<{ locked_until: string | null }>`
    insert into platform.attempts as known (subject, failures, last_failure_at) values (${subject}, 1, ${now})
    on conflict (subject) do update
       set (failures, last_failure_at, locked_until) = (
             select failures, ${now}::timestamptz,
                    case when failures >= ${free}::int
                         then ${now}::timestamptz + least(30 * 2 ^ least(failures - ${free}::int, 10), 900) * interval '1 second' end
               from (select case when known.last_failure_at < ${now}::timestamptz - interval '1 day'
                                 then 1 else known.failures + 1 end as failures) next)
     where known.locked_until is null or known.locked_until <= ${now}
    returning locked_until`
  const lockedUntil = counted
    ? counted.locked_until
    : await db.value<string>`select locked_until from platform.attempts where subject = ${subject}`
  return { isAllowed: Boolean(counted), lockedUntil: lockedUntil ? new Date(lockedUntil) : null }
}

const underWay = new Map<string, number>()

/**
 * Answers `turnedAway` while `most` tries of the subject are still being checked. Counting them asks the database, and
 * hundreds sent at once would hold up everybody's sign-in.
 */
export async function fewAtOnce<Answer>(
  subject: string,
  most: number,
  check: () => Promise<Answer>,
  turnedAway: () => Answer,
): Promise<Answer> {
  const running = underWay.get(subject) ?? 0
  if (running >= most) return turnedAway()
  underWay.set(subject, running + 1)
  try {
    return await check()
  } finally {
    const left = (underWay.get(subject) ?? 1) - 1
    if (left > 0) underWay.set(subject, left)
    else underWay.delete(subject)
  }
}

export async function forgetTries(db: Db, subject: string): Promise<void> {
  await db.rows`
    delete from platform.attempts where subject = ${subject} or last_failure_at < now() - interval '2 days'`
}

/** Whoever got a new password from somebody else has probably tried the old one too often. */
export async function forgetPasswordTries(db: Db, accountId: string): Promise<void> {
  await db.rows`delete from platform.attempts where starts_with(subject, ${`password:${accountId}:`})`
}

/**
 * Takes back one try with the lock that it has started, where a success says nothing about the others: many people share an
 * address, and an address may have several accounts.
 */
export async function takeBackTry(db: Db, subject: string, { lockedUntil }: Try): Promise<void> {
  await db.rows`
    update platform.attempts set failures = greatest(failures - 1, 0), locked_until = nullif(locked_until, ${lockedUntil})
     where subject = ${subject}`
}

export function lockedMessage(lockedUntil: Date | null, now: Date): string {
  const minutes = Math.max(1, Math.ceil(((lockedUntil?.getTime() ?? 0) - now.getTime()) / 60_000))
  return `محاولات كثيرة — أعد المحاولة بعد ${arabicCountPhrase(minutes, 'دقيقة', 'دقيقتين', 'دقائق')}`
}

export const lockedRefusal = (code: string, lockedUntil: Date | null, now: Date) =>
  new Refusal(lockedMessage(lockedUntil, now), { status: 429, code })

/** A person at home has a whole IPv6 network of addresses: its first half counts as one. */
export function networkOf(address: string | null): string {
  const text = (address ?? '').replace(/^::ffff:(?=\d+\.)/i, '')
  if (!text.includes(':')) return text
  const [head = '', tail] = text.split('::')
  const first = head ? head.split(':') : []
  const last = tail ? tail.split(':') : []
  const zeros = Array.from({ length: tail === undefined ? 0 : 8 - first.length - last.length }, () => '0')
  return [...first, ...zeros, ...last].slice(0, 4).join(':')
}
