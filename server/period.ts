import { z } from 'zod'

const day = z.iso
  .date()
  .nullish()
  .transform((value) => value ?? null)

/** Local days of the store, both included; without them the period has no beginning or no end. */
export const period = { p_from: day, p_to: day }
