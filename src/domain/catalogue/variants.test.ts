/*
 * Checks which of two variants with equal size and colour fills their shared grid cell.
 */
import { expect, it } from 'vitest'
import { buildVariantGrid } from './variants.ts'

it('shows the variant on sale where one before it was taken out of sale', () => {
  const shirt = (id: string, is_active: boolean) => ({ id, is_active, color: 'أحمر', size: 'L' })
  // The active one comes first: without sorting, the later inactive one would overwrite it.
  const grid = buildVariantGrid([shirt('new', true), shirt('old', false)])
  expect(grid.cell('L', 'أحمر')).toMatchObject({ id: 'new' })
})
