/** Said to the second of two people who change the same field. */
export const changedMeanwhile = 'عدّل شخص آخر هذا السجل منذ فتحته — أغلق النافذة وافتحها من جديد ثم أعد تعديلك'

/**
 * What a form has changed, by value and in lists, too. It is saved alone: somebody else may have changed the rest of the
 * record meanwhile.
 */
export const changedFields = <Fields extends object>(
  fields: Fields,
  before: Partial<Fields>,
): Partial<Fields> =>
  Object.fromEntries(
    Object.entries(fields).filter(([key, value]) => !isSame(value, before[key as keyof Fields])),
  ) as Partial<Fields>

/** Whether somebody else has changed something of it, too, since the form was opened. What both have typed is no quarrel. */
export const isContested = (changes: object, opened: object, present: object): boolean => {
  const [before, now] = [opened, present] as Record<string, unknown>[]
  return Object.entries(changes).some(
    ([key, wanted]) => !isSame(now?.[key], before?.[key]) && !isSame(now?.[key], wanted),
  )
}

/** By value, whatever the order of an object's keys; what is missing is null. The database writes moments in its own way. */
export function isSame(one: unknown, other: unknown): boolean {
  if (!isObject(one) || !isObject(other)) return asWritten(one) === asWritten(other)
  if (Array.isArray(one) !== Array.isArray(other)) return false
  return [...new Set([...Object.keys(one), ...Object.keys(other)])].every((key) =>
    isSame(one[key], other[key]),
  )
}

const moment = /^\d{4}-\d\d-\d\dT[\d:.]+(?:Z|[+-]\d\d:\d\d)$/

const asWritten = (value: unknown) =>
  typeof value === 'string' && moment.test(value) ? Date.parse(value) : (value ?? null)

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null
