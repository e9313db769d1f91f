/*
 * Gives the till two memoized views of the app store: tax and business details read from the
 * settings, and feature switches with a default for each one that the profile leaves out. Each
 * hook hands back the same object until what it reads is replaced.
 */
import { useMemo } from 'react'
import { useAppStore, useFeatures } from '#src/core/app-store.ts'
import { getBusinessName } from '#src/core/brand/business-name.ts'
import { useCountry } from '#src/core/current-country.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'

export type PosTaxSettings = {
  settings: Record<string, string>
  businessName: string
  /** Percent. */
  taxRate: number
  taxNumber: string
}

export function usePosTaxSettings(): PosTaxSettings {
  const settings = useAppStore((state) => state.settings)
  const { code: country } = useCountry()
  // The rate is looked up with the country as well, so a new country must recompute it even while
  // the settings stay the same object.
  return useMemo(
    () => ({
      settings,
      businessName: getBusinessName(settings),
      taxRate: storeSetting('tax_rate', settings, { country }),
      taxNumber: storeSetting('tax_number', settings),
    }),
    [settings, country],
  )
}

/** What the till offers where the store's profile does not say. */
const posFeatures = {
  barcode: ['barcode', true],
  wholesale: ['wholesale', false],
  variants: ['variants', false],
  variantColors: ['variant_colors', true],
  expiry: ['expiry', false],
  tieredPricing: ['tiered_pricing', false],
  unitConversion: ['unit_conversion', false],
  promotions: ['promotions', false],
  weightBarcode: ['weight_barcode', false],
  scientificName: ['scientific_name', false],
  serials: ['serials', false],
} as const

export type PosFeatures = Record<keyof typeof posFeatures, boolean>

export function usePosFeatures(): PosFeatures {
  const features = useFeatures()
  return useMemo(() => {
    // Only a null or missing feature takes the default: `barcode: false` stays false, while
    // without an entry `barcode` becomes true and `wholesale` false.
    const flags = Object.entries(posFeatures).map(([flag, [key, absent]]) => [flag, features[key] ?? absent])
    return Object.fromEntries(flags) as PosFeatures
  }, [features])
}
