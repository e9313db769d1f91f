/*
 * Checks which extensions are on for a store's features and in what order, using the manifests
 * that the registry module registers when it is imported. The sources are shared by all tests
 * here.
 */
import { expect, it } from 'vitest'
import { parseBusinessProfile } from '#src/core/tenant.ts'
import { capabilityByFlag, enabledCapabilities } from './capabilities.ts'
import { extensionFileFaults } from './modules.ts'
import { enabledManifests, registerExtensionSource } from './registry.ts'

const keys = (manifests: { key: string }[]) => manifests.map(({ key }) => key)

// `sessions` alone brings nothing, but with `dine_in` both are on; they come in registry order
// although the features name `dine_in` first.
it.each([
  ['a capability needs the features it requires', { sessions: true }, []],
  ['both are on, in the order of the registry', { dine_in: true, sessions: true }, ['sessions', 'dine_in']],
  ['only true switches one on', { repairs: 'true', delivery: 1, bundles: false }, []],
  ['a feature that is no capability brings none', { barcode: true, promotions: true }, ['promotions']],
])('%s', (_rule, features, expected) => {
  expect(keys(enabledCapabilities(features))).toEqual(expected)
})

it('knows a capability by its flag, and other features not at all', () => {
  expect(capabilityByFlag('dine_in')?.requires).toEqual([])
  expect(capabilityByFlag('barcode')).toBeUndefined()
})

it('puts add-ons first, which every store has', () => {
  const profile = parseBusinessProfile({ features: { dine_in: true, promotions: true } })
  expect(keys(enabledManifests({ profile: null }))).toEqual(['ai', 'whatsapp'])
  expect(keys(enabledManifests({ profile }))).toEqual(['ai', 'whatsapp', 'promotions', 'dine_in'])
})

it('leaves a source in place when its id comes again', () => {
  // Had this empty source replaced the first one, `ai` and `whatsapp` would be gone from the list.
  registerExtensionSource({ id: 'addons', manifests: [], isEnabled: () => false })
  expect(keys(enabledManifests({ profile: null }))).toEqual(['ai', 'whatsapp'])
})

it('finds in the folder of each extension exactly the files that its manifest declares', () => {
  // Declared paths are noted only while `extensionModules` runs, so the manifests must have been
  // built before this compares them with the files found.
  expect(extensionFileFaults()).toEqual({ missing: [], undeclared: [] })
})
