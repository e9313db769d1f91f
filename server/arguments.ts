import { z } from 'zod'
import { largestAmount } from '#src/core/numbers.ts'

export { largestAmount }

/** What people may leave out or blank: both are nothing. */
export const text = z
  .string()
  .nullish()
  .transform((value) => value?.trim() || null)

/** Money or a quantity, never below zero. */
export const amount = z.coerce.number().min(0).max(largestAmount)
export const amountAboveZero = z.coerce.number().positive().max(largestAmount)
