import { z } from 'zod'

/** What people may leave out or blank: both are nothing. */
export const text = z
  .string()
  .nullish()
  .transform((value) => value?.trim() || null)

/** Beyond it a number no longer holds the four decimals that travel. A barcode scanned into an amount lies there too. */
export const largestAmount = 99_999_999_999

/** Money or a quantity, never below zero. */
export const amount = z.coerce.number().min(0).max(largestAmount)
export const amountAboveZero = z.coerce.number().positive().max(largestAmount)
