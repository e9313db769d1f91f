/*
 * Settles the wording, choices and switches of the product forms from loosely typed profile
 * values. Three small readers each take a key and a fallback, and give the fallback when the
 * stored value is missing or of no use. The hook joins the profile with the labels of the business
 * type.
 */
import { useMemo } from 'react'
import type { BusinessType } from '#src/access/business-types.ts'
import { useBusinessType } from '#src/access/use-access.ts'
import { useAppStore } from '#src/core/app-store.ts'

/** What the store offers in its product forms. */
export type ProductFormOptions = {
  variantColors: boolean
  variantSizeLabel: string
  variantSizePresets: string[]
  units: string[]
  serviceItems: boolean
  serviceLabel: string
  serviceHint: string
}

const sizes = ['XS', 'S', 'M', 'L', 'XL', 'XXL', 'XXXL']
/**
 * Ten sizes as text, '36' to '45'.
 */
const shoeSizes = Array.from({ length: 10 }, (_, index) => String(36 + index))
const usualUnits = ['قطعة', 'كرتون', 'كيلو', 'جرام', 'متر', 'لتر', 'طن', 'علبة', 'كيس', 'حبة']

/** The store's own profile comes first, then the words of its trade, then the usual ones. */
export function productFormOptions(
  features: Readonly<Record<string, unknown>> | null | undefined,
  labels: BusinessType['labels'],
): ProductFormOptions {
  // Accepts booleans, numbers and the words 'true', 'false', '1' and '0', so 0 and '0' both switch
  // off. Anything else, such as 'yes' or null, gives the usual value.
  const flag = (key: string, usual: boolean) => {
    const value = features?.[key]
    if (typeof value === 'boolean') return value
    if (typeof value === 'number') return value !== 0
    if (value === 'true' || value === '1') return true
    return value === 'false' || value === '0' ? false : usual
  }
  // A blank string counts as not set; other text is returned with its spaces.
  const text = (key: string, usual: string) => {
    const value = features?.[key]
    return typeof value === 'string' && value.trim() !== '' ? value : usual
  }
  // An empty array falls back too, so a profile can't empty a list. Entries become text: [36, 'M']
  // gives ['36', 'M'].
  const list = (key: string, usual: string[]) => {
    const value = features?.[key]
    return Array.isArray(value) && value.length > 0 ? value.map(String) : usual
  }
  return {
    variantColors: flag('variant_colors', true),
    variantSizeLabel: text('variant_size_label', labels.variantSize ?? 'المقاسات'),
    variantSizePresets: list('variant_size_presets', [...sizes, ...shoeSizes]),
    units: list('units', usualUnits),
    serviceItems: flag('service_items', true),
    serviceLabel: text('service_label', labels.service ?? 'بند خدمة (بلا مخزون)'),
    serviceHint: text(
      'service_hint',
      labels.serviceHint ?? 'خدمة أو رسوم مثل التوصيل والتركيب والصيانة — تُباع دائماً ولا تُخصم من المخزون',
    ),
  }
}

export function useProductFormOptions(): ProductFormOptions {
  const features = useAppStore((state) => state.profile?.featureValues)
  const { labels } = useBusinessType()
  return useMemo(() => productFormOptions(features, labels), [features, labels])
}
