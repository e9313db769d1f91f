import type { ComponentType } from 'react'
import type { AppState } from '#src/core/app-store.ts'
import { addonRegistry } from './addons.ts'
import { capabilityRegistry, isCapabilityEnabled } from './capabilities.ts'
import type { CapabilityManifest, ExtensionManifest, ModuleLoader, NavEntry } from './manifest.ts'
import type { SlotName } from './slots.ts'

/** The part of the application's state that decides which extensions are on. */
export type ExtensionState = Pick<AppState, 'profile'>

/** A list of extensions with its own rule for which of them are on. */
export type ExtensionSource<Manifest extends ExtensionManifest = ExtensionManifest> = {
  id: string
  manifests: readonly Manifest[]
  isEnabled(manifest: Manifest, state: ExtensionState): boolean
}

const sources: ExtensionSource[] = []

/** The order of registration is the order everywhere: in slots, menus and receipts. A known id is left as it is. */
export function registerExtensionSource<Manifest extends ExtensionManifest>(
  source: ExtensionSource<Manifest>,
): void {
  if (!sources.some(({ id }) => id === source.id)) sources.push(source)
}

registerExtensionSource({ id: 'addons', manifests: addonRegistry, isEnabled: () => true })
registerExtensionSource<CapabilityManifest>({
  id: 'capabilities',
  manifests: capabilityRegistry,
  isEnabled: (manifest, { profile }) => isCapabilityEnabled(manifest, profile?.features ?? {}),
})

export function enabledManifests(state: ExtensionState): ExtensionManifest[] {
  return sources.flatMap((source) => source.manifests.filter((manifest) => source.isEnabled(manifest, state)))
}

/** The pages of all extensions, on or off: whether one opens is for the access rules to say. */
export function mergedExtensionRoutes(): Record<string, ModuleLoader<ComponentType>> {
  return Object.assign({}, ...allManifests().map(({ routes }) => routes))
}

export function extensionNavEntries(system: NavEntry['system']): NavEntry[] {
  return allManifests().flatMap(({ nav }) => nav.filter((entry) => entry.system === system))
}

/** Has the till's slots ready before somebody pays, with their English: that isn't in the till's own files. */
export function fetchTillSlots(state: ExtensionState): void {
  for (const { slots } of enabledManifests(state)) {
    for (const [slot, load] of Object.entries(slots)) {
      if (slot.startsWith('pos.')) load?.().catch(() => undefined) // Whoever needs it asks again.
    }
  }
}

/** All extensions that offer something for the slot, on or off. */
export function slotProviders(slot: SlotName): ExtensionManifest[] {
  return allManifests().filter(({ slots }) => slots[slot])
}

const allManifests = () => sources.flatMap(({ manifests }) => manifests)
