import { useMemo } from 'react'
import { useAppStore, useFeatures } from '#src/core/app-store.ts'
import { capabilityByFlag, isCapabilityEnabled } from './capabilities.ts'
import type { ExtensionManifest } from './manifest.ts'
import { enabledManifests, slotProviders } from './registry.ts'
import type { SlotName } from './slots.ts'

export function useActiveExtensions(): ExtensionManifest[] {
  const profile = useAppStore((state) => state.profile)
  return useMemo(() => enabledManifests({ profile }), [profile])
}

/** The extensions that are on and fill the slot, in the order in which they are drawn. */
export function useSlotProviders(slot: SlotName): ExtensionManifest[] {
  const active = useActiveExtensions()
  return useMemo(() => slotProviders(slot).filter((manifest) => active.includes(manifest)), [active, slot])
}

/** Whether a screen needs its frame round the slot. */
export function useHasSlot(slot: SlotName): boolean {
  return useSlotProviders(slot).length > 0
}

/** Whether the store has the feature; for a capability, also what it requires. */
export function useFeatureOn(flag: string): boolean {
  const features = useFeatures()
  const capability = capabilityByFlag(flag)
  return capability ? isCapabilityEnabled(capability, features) : features[flag] === true
}
