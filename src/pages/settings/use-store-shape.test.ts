/*
 * Checks which features change together. Each case compares the whole result, so a partner that is
 * switched without need fails as surely as one that is missed.
 */
import { expect, it } from 'vitest'
import { featureChanges } from './use-store-shape.ts'

it.each([
  ['colours bring the sizes that they stand on', 'variant_colors', true, {}, { variants: true }],
  ['tables take the sessions along', 'dine_in', false, { sessions: true }, { sessions: false }],
  ['sizes leave colours alone that are off', 'variants', false, {}, {}],
  ['nothing is set that is so already', 'sessions', true, { dine_in: true }, {}],
] as const)('%s', (_rule, flag, on, features, others) => {
  expect(featureChanges(flag, on, features)).toEqual({ [flag]: on, ...others })
})
