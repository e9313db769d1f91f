/*
 * Checks the sizes of the packs for several kinds of store, and that permission maps tick only
 * rights that open a page.
 */
import { expect, it } from 'vitest'
import {
  editablePermissionKeys,
  permissionPresets,
  presetPermissionMap,
  roleDefaultPermissionMap,
} from './permission-presets.ts'

/**
 * Keeps the order of the map, which follows the sorted editable keys, so the expected lists are
 * alphabetical.
 */
const ticked = (map: Record<string, boolean>) => Object.keys(map).filter((key) => map[key])

// Counts run from the limited to the full pack, and null skips one. The two features in the last
// row add no keys, but take the screens from 5 to 7 and from 11 to 13.
it.each([
  ['general', {}, [4, 8, 53], [5, 11, 48], [0, 3, 10]],
  ['accounting', {}, [2, 3, 38], [3, null, null], [0, 1, null]],
  ['general', { dine_in: true, patients: true }, [4, 8, 53], [7, 13, null], [0, 3, 10]],
] as const)('the packs of a store: %s %j', (type, features, keys, screens, notes) => {
  const packs = permissionPresets(type, features)
  const sizes = (of: (pack: (typeof packs)[number]) => number, expected: readonly (number | null)[]) =>
    packs.map((pack, at) => (expected[at] === null ? null : of(pack)))
  expect(packs.map((pack) => pack.keys.size)).toEqual(keys)
  expect(sizes((pack) => pack.screens.length, screens)).toEqual(screens)
  expect(sizes((pack) => pack.riskNotes.size, notes)).toEqual(notes)
})

it('ticks what a role or a pack holds, and nothing of the till alone', () => {
  expect(editablePermissionKeys).toHaveLength(61)
  expect(ticked(roleDefaultPermissionMap('cashier'))).toEqual([
    'customers',
    'pos',
    'prescriptions',
    'repairs',
    'sales',
    'shifts',
  ])
  expect(ticked(roleDefaultPermissionMap('accountant'))).toEqual([])
  expect(ticked(presetPermissionMap(new Set(['pos', 'void_sale'])))).toEqual(['pos'])
})
