import { z } from 'zod'
import { largestAmount } from '#src/core/numbers.ts'
import { toleratedMs } from './caller.ts'

export { largestAmount }

/** What people may leave out or blank: both are nothing. */
export const text = z
  .string()
  .nullish()
  .transform((value) => value?.trim() || null)

/** By how many milliseconds a till's clock is behind, or null when it can't tell: see `TillShift`. */
export const clockBehind = z.number().min(-toleratedMs).max(toleratedMs).nullish().catch(null)

/** Money or a quantity, never below zero. */
export const amount = z.coerce.number().min(0).max(largestAmount)
export const amountAboveZero = z.coerce.number().positive().max(largestAmount)
