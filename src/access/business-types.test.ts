/*
 * Checks how a stored business profile is turned into a type with a group, base kind, words and
 * till layout, and which capabilities a store of that type is offered. Rows are parsed first, as
 * the resolver takes the parsed profile.
 */
import { expect, it } from 'vitest'
import { parseBusinessProfile } from '#src/core/tenant.ts'
import { navIconFor, resolveBusinessType } from './business-types.ts'
import { isCapabilityAvailable } from './features.ts'

// Rows run from the strongest clue to none. The catalogue beats a contradicting `grp` in the first
// row, and a group beats a contradicting `base_kind` in the second.
it.each([
  [
    'a type of the catalogue',
    { business_type: 'restaurant', grp: 'medical' },
    'restaurant',
    'food',
    'retail',
  ],
  ['its group', { business_type: 'sushi', grp: 'food', base_kind: 'accounting' }, 'sushi', 'food', 'retail'],
  ['its base kind', { business_type: 'audit', base_kind: 'accounting' }, 'audit', 'service', 'accounting'],
  [
    'patients',
    { business_type: 'vet', features: { patients: true, kitchen: true } },
    'vet',
    'medical',
    'retail',
  ],
  ['a kitchen', { business_type: 'stall', features: { kitchen: true } }, 'stall', 'food', 'retail'],
  ['nothing', { business_type: 'kiosk' }, 'kiosk', 'store', 'retail'],
])('the business type is known by %s', (_by, row, id, group, baseKind) => {
  expect(resolveBusinessType(parseBusinessProfile(row))).toMatchObject({ id, group, baseKind })
})

it('gives a type that the catalogue lacks its own name, and the words and till of its relative', () => {
  const profile = parseBusinessProfile({ business_type: 'sushi', name_ar: 'سوشي', grp: 'food' })
  expect(resolveBusinessType(profile)).toMatchObject({
    nameAr: 'سوشي',
    labels: { customer: 'الضيف' },
    posLayout: { catalog: 'grid' },
    navIcons: {},
    dashboardPreset: 'food',
  })
  // No profile at all still has to give a usable type.
  expect(resolveBusinessType(null).id).toBe('general')
  expect(navIconFor('bakery', '/pos', 'pos')).toBe('storefront')
  expect(navIconFor('sushi', '/pos', 'pos')).toBe('pos')
})

// `prescriptions` is not in the pharmacy's list and is offered only because it is on. For
// `variants` the mere presence of an override counts, though its value is false. The accounting
// row has its flag on and is refused all the same.
it.each([
  ['what its type lists', 'grocery', 'expiry', {}, {}, true],
  ['nothing else', 'restaurant', 'serials', {}, {}, false],
  ['everything, for the general type', 'general', 'serials', {}, {}, true],
  ['everything, for an unknown type', 'kiosk', 'serials', {}, {}, true],
  ['what is already on', 'pharmacy', 'prescriptions', { prescriptions: true }, {}, true],
  ['what was switched off for it by hand', 'grocery', 'variants', {}, { variants: false }, true],
  ['nothing, for an accounting office', 'accounting', 'barcode', { barcode: true }, {}, false],
])('a store is offered %s', (_rule, type, flag, features, overrides, offered) => {
  expect(isCapabilityAvailable(type, 'retail', flag, features, overrides)).toBe(offered)
})
