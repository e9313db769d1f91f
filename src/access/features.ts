/** The switches of a business profile: capabilities, and behaviour of the till and the product form. */
export type FeatureFlag =
  | 'barcode'
  | 'wholesale'
  | 'variants'
  | 'variant_colors'
  | 'expiry'
  | 'tiered_pricing'
  | 'unit_conversion'
  | 'weight_barcode'
  | 'serials'
  | 'scientific_name'
  | 'service_items'
  | 'quotations'
  | 'delivery'
  | 'promotions'
  | 'bundles'
  | 'warranty'
  | 'repairs'
  | 'preorders'
  | 'fitment'
  | 'prescriptions'
  | 'dine_in'
  | 'kitchen'
  | 'modifiers'
  | 'recipes'
  | 'sessions'
  | 'production'
  | 'patients'
  | 'doctors'
  | 'insurance'

/** What the owner calls those that a store may switch on or off. */
export const featureLabels = {
  barcode: 'الباركود وتوليده التلقائي',
  dine_in: 'الطاولات والطلبات الداخلية',
  kitchen: 'شاشة المطبخ والتحضير (KDS)',
  sessions: 'الجلسات الزمنية بالساعة',
  modifiers: 'إضافات وخيارات التحضير للأصناف',
  recipes: 'وصفات التصنيع وخصم المواد الخام',
  production: 'دفعات الإنتاج والتحضير اليومي',
  preorders: 'الحجوزات والطلبات المسبقة بعربون',
  service_items: 'أصناف التحضير الفوري والخدمات (بلا مخزون)',
  variants: 'الأحجام والمقاسات المتعددة للصنف',
  variant_colors: 'الألوان مع المقاسات',
  unit_conversion: 'تعدد وحدات البيع (حبة / كرتون / مل)',
  expiry: 'تواريخ الانتهاء والصلاحية (FEFO)',
  weight_barcode: 'باركود الميزان الإلكتروني',
  bundles: 'الأطقم والحزم المجمّعة',
  promotions: 'العروض والخصومات الترويجية',
  delivery: 'طلبات التوصيل وسندات التسليم',
  quotations: 'عروض الأسعار للعملاء',
  wholesale: 'البيع بالجملة والآجل التجاري',
  tiered_pricing: 'التسعير المتدرج بالكمية',
  serials: 'الأرقام التسلسلية (IMEI / SN)',
  warranty: 'شهادات ومدد الضمان',
  repairs: 'تذاكر الصيانة والاستلام',
  scientific_name: 'الاسم العلمي والبدائل',
} satisfies Partial<Record<FeatureFlag, string>>

/**
 * Which flags a store of each business type may switch on. A type without an entry may switch on all of them.
 * Those of clinics, pharmacies and parts shops are in no list: they come with the type and are never offered.
 */
export const capabilityPresets: Readonly<Record<string, readonly FeatureFlag[]>> = {
  grocery: [
    'barcode',
    'expiry',
    'unit_conversion',
    'weight_barcode',
    'promotions',
    'bundles',
    'delivery',
    'wholesale',
    'tiered_pricing',
  ],
  supermarket: [
    'barcode',
    'expiry',
    'unit_conversion',
    'weight_barcode',
    'promotions',
    'bundles',
    'delivery',
    'wholesale',
    'tiered_pricing',
    'variants',
  ],
  hookah: [
    'barcode',
    'expiry',
    'unit_conversion',
    'variants',
    'bundles',
    'promotions',
    'delivery',
    'wholesale',
    'tiered_pricing',
  ],
  clothing: [
    'barcode',
    'variants',
    'variant_colors',
    'promotions',
    'bundles',
    'service_items',
    'preorders',
    'delivery',
    'wholesale',
  ],
  fashion_abayas: [
    'barcode',
    'variants',
    'variant_colors',
    'promotions',
    'bundles',
    'service_items',
    'preorders',
    'delivery',
    'wholesale',
  ],
  perfume: [
    'barcode',
    'variants',
    'unit_conversion',
    'bundles',
    'promotions',
    'expiry',
    'service_items',
    'delivery',
    'wholesale',
  ],
  cosmetics_care: [
    'barcode',
    'expiry',
    'bundles',
    'promotions',
    'variants',
    'unit_conversion',
    'scientific_name',
    'delivery',
    'wholesale',
  ],
  jewelry_gifts: [
    'barcode',
    'serials',
    'warranty',
    'bundles',
    'variants',
    'promotions',
    'quotations',
    'preorders',
    'repairs',
    'service_items',
    'delivery',
  ],
  home_decor: [
    'barcode',
    'variants',
    'variant_colors',
    'bundles',
    'quotations',
    'delivery',
    'preorders',
    'warranty',
    'wholesale',
    'tiered_pricing',
    'promotions',
    'service_items',
  ],
  stationery: [
    'barcode',
    'bundles',
    'promotions',
    'quotations',
    'unit_conversion',
    'variants',
    'wholesale',
    'tiered_pricing',
    'service_items',
    'delivery',
  ],
  wholesale: [
    'barcode',
    'wholesale',
    'tiered_pricing',
    'unit_conversion',
    'quotations',
    'delivery',
    'bundles',
    'promotions',
    'expiry',
    'weight_barcode',
    'variants',
    'service_items',
  ],
  building_materials: [
    'barcode',
    'wholesale',
    'tiered_pricing',
    'unit_conversion',
    'quotations',
    'delivery',
    'bundles',
    'variants',
    'warranty',
    'promotions',
    'service_items',
  ],
  spare_parts: [
    'barcode',
    'serials',
    'warranty',
    'repairs',
    'quotations',
    'wholesale',
    'tiered_pricing',
    'unit_conversion',
    'service_items',
    'delivery',
    'promotions',
  ],
  electronics: [
    'barcode',
    'serials',
    'warranty',
    'repairs',
    'bundles',
    'promotions',
    'quotations',
    'variants',
    'wholesale',
    'service_items',
    'delivery',
  ],
  pharmacy: [
    'barcode',
    'expiry',
    'scientific_name',
    'unit_conversion',
    'promotions',
    'bundles',
    'delivery',
    'wholesale',
    'service_items',
  ],
  hospital: [
    'barcode',
    'expiry',
    'scientific_name',
    'service_items',
    'quotations',
    'unit_conversion',
    'bundles',
  ],
  restaurant: [
    'dine_in',
    'kitchen',
    'modifiers',
    'recipes',
    'service_items',
    'variants',
    'bundles',
    'promotions',
    'delivery',
    'preorders',
    'barcode',
    'expiry',
  ],
  cafe: [
    'dine_in',
    'kitchen',
    'modifiers',
    'recipes',
    'service_items',
    'variants',
    'bundles',
    'promotions',
    'delivery',
    'barcode',
    'expiry',
    'weight_barcode',
  ],
  shisha_lounge: [
    'sessions',
    'dine_in',
    'kitchen',
    'modifiers',
    'recipes',
    'service_items',
    'variants',
    'promotions',
    'bundles',
    'barcode',
    'expiry',
  ],
  bakery: [
    'production',
    'preorders',
    'recipes',
    'modifiers',
    'kitchen',
    'variants',
    'weight_barcode',
    'expiry',
    'barcode',
    'bundles',
    'promotions',
    'delivery',
    'unit_conversion',
    'wholesale',
  ],
  coffee_dates: [
    'barcode',
    'weight_barcode',
    'unit_conversion',
    'expiry',
    'bundles',
    'variants',
    'recipes',
    'production',
    'promotions',
    'wholesale',
    'tiered_pricing',
    'quotations',
    'delivery',
  ],
  accounting: [],
}

/** Whether the settings screen offers the flag as a switch to this store. */
export function isCapabilityAvailable(
  businessType: string,
  baseKind: string,
  flag: string,
  features: Readonly<Record<string, boolean>>,
  overrides?: Readonly<Record<string, unknown>> | null,
): boolean {
  // Must come before the test for flags that are on. An accounting office with `barcode: true`
  // would otherwise be offered the switch, because the next test answers true without looking at
  // the type. The empty list under `accounting` could not prevent that, as it is read last. Either
  // argument is enough: a type with another id but the base kind `accounting` is refused too, and
  // so is the id `accounting` when the base kind says `retail`. Overrides made by hand do not help
  // here either, as they are looked at only afterwards.
  if (baseKind === 'accounting' || businessType === 'accounting') return false
  // What was chosen for this store by hand stays offered, so that it can be switched back.
  if (features[flag] === true || (overrides && Object.hasOwn(overrides, flag))) return true
  // A type without a list is not restricted: `general` and an unknown `kiosk` are both offered
  // `serials`. The flag itself is not checked against the known ones, so on this path an unknown
  // text gets true as well. The own-key test matters twice. Without it the lookup below would
  // yield undefined for `kiosk` and the call of `includes` would throw; and a type called
  // `toString` would find an inherited function instead of a list. Giving a type its first entry
  // in the presets therefore narrows what its stores are offered, from everything to that list.
  if (!Object.hasOwn(capabilityPresets, businessType)) return true
  // Reached only for a listed type whose flag is neither on nor overridden, so the list alone
  // decides: `expiry` is true for a grocery, `serials` is false for a restaurant. A pharmacy with
  // `prescriptions` off and no override gets false, since its list leaves that flag out. The cast
  // widens the element type, because `includes` on a list of `FeatureFlag` would not accept a
  // plain string; it changes nothing at run time. The order inside a list has no effect on the
  // answer, and an unknown flag simply is not found. The answer concerns the offer alone: nothing
  // is switched on or off here.
  return (capabilityPresets[businessType] as readonly string[]).includes(flag)
}
