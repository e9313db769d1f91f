/*
 * Checks that the business types in the catalogue resolve to blocks of their own, that unlisted
 * ones fall back to a family, and that neighbouring small blocks are grouped.
 */
import { expect, it } from 'vitest'
import { businessTypes } from '#src/access/business-types.ts'
import { groupTightBlocks, resolveDashboardPreset } from './presets.ts'

it('every kind of business has blocks of its own, each of them once', () => {
  for (const { id, dashboardPreset, group } of businessTypes) {
    const preset = resolveDashboardPreset(dashboardPreset, group)
    expect(preset.id).toBe(id)
    // A set drops repeats, so equal sizes mean that no block stands twice; the id is the message
    // on failure.
    expect(new Set(preset.blocks).size, id).toBe(preset.blocks.length)
    expect(preset.blocks).toEqual(expect.arrayContaining(['getStarted', 'kpi', 'lowStock']))
  }
})

it.each([
  ['bistro', 'food', 'food'],
  ['medical', 'medical', 'medical'],
  ['tailor', 'service', 'store'],
  ['other', 'unknown', 'store'],
])('a kind that the catalogue lacks, %s in the family %s, gets the blocks of %s', (key, group, id) => {
  expect(resolveDashboardPreset(key, group).id).toBe(id)
})

it('small blocks that follow one another form one group', () => {
  // Four small blocks open the pharmacy list, refunds stands alone near its end, and seven other
  // blocks stay ungrouped: 1 + 1 + 7 = 9.
  const groups = groupTightBlocks(resolveDashboardPreset('pharmacy', 'store').blocks)
  expect(groups[0]).toEqual({ tight: true, kinds: ['capabilities', 'console', 'getStarted', 'kpi'] })
  expect(groups.at(-2)).toEqual({ tight: true, kinds: ['refunds'] })
  expect(groups).toHaveLength(9)
})
