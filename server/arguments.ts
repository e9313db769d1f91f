import { z } from 'zod'

/** What people may leave out or blank: both are nothing. */
export const text = z
  .string()
  .nullish()
  .transform((value) => value?.trim() || null)
