import { z } from 'zod'

/** Fields of table rows, named after what an absent or empty value turns into. */

export const optionalText = z.string().nullable().default(null)

export const numberOrZero = z.number().default(0)

/** Also an absent key. */
export const anything = z.unknown().optional()

/** True only when the row says true. */
export const strictFlag = anything.transform((value) => value === true)

/** False only when the row says false. */
export const lenientFlag = anything.transform((value) => value !== false)

export const textOr = (fallback: string) =>
  z
    .string()
    .nullish()
    .transform((text) => text ?? fallback)

export const attributes = z
  .record(z.string(), z.unknown())
  .nullish()
  .transform((map) => map ?? {})

/** A JSON column that holds a list, or the text of one; whatever else it holds counts as an empty list. */
export function jsonList(value: unknown): unknown[] {
  if (Array.isArray(value)) return value
  if (typeof value !== 'string' || value.trim() === '') return []
  try {
    const parsed: unknown = JSON.parse(value)
    return Array.isArray(parsed) ? parsed : []
  } catch {
    return []
  }
}

/** The members that fit; the others are left out. */
export const listOf = <T>(member: z.ZodType<T>) =>
  anything.transform((value): T[] => jsonList(value).flatMap((entry) => member.safeParse(entry).data ?? []))

/** All members, or none when one of them does not fit: an editor must not save half a list back. */
export const wholeListOf = <T>(member: z.ZodType<T>) =>
  anything.transform((value): T[] => z.array(member).safeParse(jsonList(value)).data ?? [])
