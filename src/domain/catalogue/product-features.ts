/*
 * Turns the store's feature flags into one object of yes-or-no answers about product fields. The
 * mapping is a plain function that runs without React; the hook feeds it the current flags and
 * redoes it only when they change.
 */
import { useMemo } from 'react'
import { useFeatures } from '#src/core/app-store.ts'

/** What the store's products have: the lists, forms and files of products show only that. */
export type ProductFeatures = {
  barcode: boolean
  wholesale: boolean
  variants: boolean
  expiry: boolean
  tieredPricing: boolean
  unitConversion: boolean
  scientificName: boolean
  serials: boolean
  warranty: boolean
  weightBarcode: boolean
}

export function productFeatures(flags: Readonly<Record<string, boolean>>): ProductFeatures {
  const isOn = (flag: string) => flags[flag] === true
  // Barcodes are on unless their flag is exactly false, the rest off unless exactly true: {} gives
  // barcode alone.
  return {
    barcode: flags.barcode !== false,
    wholesale: isOn('wholesale'),
    variants: isOn('variants'),
    expiry: isOn('expiry'),
    tieredPricing: isOn('tiered_pricing'),
    unitConversion: isOn('unit_conversion'),
    scientificName: isOn('scientific_name'),
    serials: isOn('serials'),
    warranty: isOn('warranty'),
    weightBarcode: isOn('weight_barcode'),
  }
}

export function useProductFeatures(): ProductFeatures {
  const flags = useFeatures()
  return useMemo(() => productFeatures(flags), [flags])
}
