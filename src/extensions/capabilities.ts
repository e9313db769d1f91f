/*
 * Declares the optional capabilities of a store and answers which of them are on. Each short row
 * in the registry passes through capability(), which derives the full manifest once, when the
 * module loads. Whether a capability is on isn't kept in the manifest: callers pass the store's
 * features, and isCapabilityEnabled judges them anew on each call. The registry stands below the
 * functions that read it, which works because they touch it only when called; a call made while
 * this module is still loading would throw.
 */
import type { FeatureFlag } from '#src/access/features.ts'
import type { CapabilityManifest } from './manifest.ts'
import { type DeclaredParts, extensionModules } from './modules.ts'

/**
 * A capability is on when its own flag and every flag it requires are on. The sessions row
 * requires dine_in, so features with sessions true and dine_in false give false. Only the flags
 * listed in this manifest are looked at: the requirements of a required capability are not
 * followed, so a longer chain has to be written out in full in the row that depends on it.
 */
export function isCapabilityEnabled(
  { flag, requires }: CapabilityManifest,
  features: Readonly<Record<string, unknown>>,
): boolean {
  // The strict comparison matters because feature values are typed unknown: a missing flag, the
  // string 'true' or the number 1 all count as off. With no requirements the list holds just the
  // capability's own flag.
  return [flag, ...requires].every((needed) => features[needed] === true)
}

/**
 * Filtering keeps the registry's order, on which drawing and receipt printing rely, so the result
 * shouldn't be sorted by a caller that draws from it. Each call builds a new array, even for the
 * same features; code that compares results by identity sees a change every time.
 */
export function enabledCapabilities(features: Readonly<Record<string, unknown>>): CapabilityManifest[] {
  return capabilityRegistry.filter((manifest) => isCapabilityEnabled(manifest, features))
}

/**
 * Looks through the whole registry, whether or not the capability is on; a caller that cares must
 * ask isCapabilityEnabled as well. It accepts any string, and one that no row has as its key gives
 * undefined.
 */
export function capabilityByFlag(flag: string): CapabilityManifest | undefined {
  // The first match wins, so a second row with the same key would never be found here, though
  // enabledCapabilities would return both. Keys have to stay unique.
  return capabilityRegistry.find((manifest) => manifest.flag === flag)
}

/**
 * What a row has to say for itself. The manifest's flag and nav are missing on purpose, because
 * capability() derives them from the key, page, menu and icon; writing them by hand could let them
 * drift apart. The type doesn't tie menu to page, so a menu without a page compiles but yields no
 * entry.
 */
type CapabilityRow = Pick<CapabilityManifest, 'name' | 'description' | 'icon' | 'offline' | 'labels'> &
  DeclaredParts & {
    /** Also its switch and its folder. */
    key: FeatureFlag
    /**
     * Flags that must be on besides the capability's own; left out, it becomes an empty list, so
     * readers of the manifest can spread it without a check.
     */
    requires?: readonly FeatureFlag[]
    /** Where its page stands in the menu of the shop. */
    menu?: { group: string; label: string; before?: string }
  }

/**
 * Expands a row into a manifest. The kitchen row, for instance, gets the flag 'kitchen', an empty
 * requires and one nav entry with the path '/kitchen', the row's own icon and before set to
 * '/production'. The fitment and bundles rows have neither page nor menu, so their nav is empty
 * and they appear only through their slots and receipt parts. The result of extensionModules is
 * spread last, so a property it returns would replace one of the same name set above it.
 */
function capability(row: CapabilityRow): CapabilityManifest {
  // page, slots and receipt are taken out of rest because they are declarations for
  // extensionModules, and menu because it is reshaped into nav; left in, they would be copied into
  // the manifest in their raw form. What remains in rest, such as key, name, offline and labels,
  // passes through unchanged. A new field on the row lands in the manifest too unless it is picked
  // out here.
  const { page, menu, slots, receipt, requires = [], ...rest } = row
  return {
    ...rest,
    flag: row.key,
    requires,
    nav: page && menu ? [{ system: 'retail', ...menu, path: page, icon: row.icon }] : [],
    ...extensionModules('capabilities', row.key, { page, slots, receipt }),
  }
}

/** In the order in which their contributions are drawn and their receipt lines printed. */
export const capabilityRegistry: readonly CapabilityManifest[] = [
  capability({
    key: 'promotions',
    name: 'العروض الترويجية',
    description:
      'عروض تلقائية في الكاشير: نسبة/ثابت، اشترِ X واحصل Y، سعر حزمة، أي N بسعر، شرائح كمية — مع تقرير أدائها وسطر «وفّرت» على الإيصال',
    icon: 'local_offer',
    offline: {
      mode: 'partial',
      note: 'العروض السارية تُطبَّق من الكاش بلا اتصال؛ إدارتها وتقريرها يحتاجان اتصالاً.',
    },
    page: '/promotions',
    menu: { group: 'العملاء', label: 'العروض الترويجية', before: '/coupons' },
    slots: ['pos.pricing', 'reports.entries', 'dashboard.cards', 'settings.panel'],
    receipt: true,
  }),
  capability({
    key: 'fitment',
    name: 'توافق القطع',
    description: 'أرقام OEM/البديلة وتوافق القطع مع الماركة/الموديل/السنة ومركبات العميل',
    icon: 'car_repair',
    offline: {
      mode: 'none',
      note: 'البحث بالتوافق وبرقم القطعة RPC حيّ يحتاج اتصالاً؛ حقول الصنف والعميل تُحفظ مع النموذج.',
    },
    slots: [
      'product.formExtra',
      'customer.formExtra',
      'pos.sidePanel',
      'pos.checkoutExtra',
      'reports.entries',
    ],
    receipt: true,
  }),
  capability({
    key: 'repairs',
    name: 'تذاكر الصيانة',
    description: 'تذاكر صيانة من الاستلام حتى التسليم والفوترة مع القطع والأجرة والضمان',
    icon: 'build',
    offline: {
      mode: 'partial',
      note: 'قائمة التذاكر من الكاش؛ الاستلام وتغيير الحالة والبنود والعربون تحتاج اتصالاً (الترقيم من الخادم).',
    },
    page: '/repairs',
    menu: { group: 'التشغيل', label: 'تذاكر الصيانة' },
    slots: [
      'pos.afterSale',
      'pos.checkoutExtra',
      'sale.detailActions',
      'customer.detailActions',
      'dashboard.cards',
      'reports.entries',
      'settings.panel',
    ],
    receipt: true,
  }),
  capability({
    key: 'bundles',
    name: 'الأطقم والحزم',
    description:
      'أطقم تُباع كصنف واحد وتُخصم مكوّناتها من المخزون — محرّر المكوّنات في نموذج المنتج وسطر «طقم يشمل» على الإيصال',
    icon: 'inventory_2',
    offline: {
      mode: 'partial',
      note: 'بيع الطقم من اللقطة بلا اتصال (المكوّنات تُخصم محلياً)؛ تعريف الطقم يحتاج اتصالاً.',
    },
    slots: ['product.formExtra'],
    receipt: true,
  }),
  capability({
    key: 'preorders',
    name: 'الطلبات المسبقة',
    description: 'طلبات مسبقة بعربون وموعد استلام وحالات حتى التسليم والفوترة',
    icon: 'event_note',
    offline: {
      mode: 'partial',
      note: 'القائمة من الكاش؛ إنشاء الطلب وقبض العربون وتغيير الحالة يحتاج اتصالاً.',
    },
    page: '/preorders',
    menu: { group: 'التشغيل', label: 'الطلبات المسبقة', before: '/production' },
    slots: ['pos.afterSale', 'pos.checkoutExtra', 'dashboard.cards', 'reports.entries', 'settings.panel'],
    receipt: true,
  }),
  capability({
    key: 'sessions',
    name: 'الجلسات الزمنية',
    description: 'فوترة زمنية للطاولات (سعر/ساعة، لكل رأس، حد أدنى) تُضاف بنداً إلى الطلب',
    icon: 'timer',
    requires: ['dine_in'],
    offline: {
      mode: 'partial',
      note: 'الجلسات النشطة والسجل من الكاش؛ البدء والإيقاف (حساب المبلغ وإضافة البند على الطلب) يحتاجان اتصالاً.',
    },
    page: '/sessions',
    menu: { group: 'التشغيل', label: 'الجلسات الزمنية', before: '/kitchen' },
    slots: ['dashboard.cards', 'reports.entries', 'settings.panel'],
    receipt: true,
  }),
  capability({
    key: 'recipes',
    name: 'الوصفات وتكلفة الطبق',
    description: 'مكوّنات الطبق وخصمها من المخزون عند البيع وحساب التكلفة والهامش',
    icon: 'restaurant_menu',
    offline: { mode: 'partial', note: 'الوصفات والتكاليف من الكاش؛ حفظ الوصفة يحتاج اتصالاً.' },
    page: '/recipes',
    menu: { group: 'المخازن', label: 'الوصفات وتكلفة الطبق' },
    slots: ['product.formExtra', 'reports.entries', 'dashboard.cards'],
  }),
  capability({
    key: 'modifiers',
    name: 'إضافات الأصناف',
    description: 'مجموعات الإضافات والخيارات بفرق سعر تظهر في الكاشير والمطبخ والإيصال',
    icon: 'tune',
    offline: {
      mode: 'partial',
      note: 'المجموعات من الكاش؛ الحفظ والربط بالأصناف يحتاجان اتصالاً. اختيار الإضافات على بند السلة يحتاج اتصالاً لقراءة مجموعات الصنف.',
    },
    page: '/modifiers',
    menu: { group: 'المخازن', label: 'إضافات الأصناف' },
    slots: ['pos.cartLine', 'product.formExtra'],
    receipt: true,
  }),
  capability({
    key: 'insurance',
    name: 'التأمين الطبي',
    description: 'شركات التأمين وبوالص المرضى ونسب التحمّل والمطالبات',
    icon: 'verified_user',
    offline: { mode: 'partial', note: 'يعمل على البيانات المخبّأة؛ الحفظ يحتاج اتصالاً.' },
    page: '/insurers',
    menu: { group: 'العملاء', label: 'التأمين الطبي' },
    slots: [
      'customer.formExtra',
      'pos.checkoutExtra',
      'sale.detailActions',
      'dashboard.cards',
      'reports.entries',
    ],
    receipt: true,
  }),
  capability({
    key: 'doctors',
    name: 'الأطباء والعمولات',
    description: 'الأطباء ونسب عمولاتهم وربط المواعيد والفواتير بهم',
    icon: 'medical_services',
    offline: { mode: 'partial', note: 'يعمل على البيانات المخبّأة؛ الحفظ يحتاج اتصالاً.' },
    page: '/doctors',
    menu: { group: 'العملاء', label: 'الأطباء والعمولات' },
    slots: ['pos.checkoutExtra', 'dashboard.cards', 'reports.entries', 'settings.panel'],
  }),
  capability({
    key: 'prescriptions',
    name: 'الوصفات الطبية',
    description: 'إصدار الوصفات وصرفها وربطها بالفاتورة، وسجل الأدوية المراقبة',
    icon: 'medication',
    offline: { mode: 'partial', note: 'يعمل على البيانات المخبّأة؛ الحفظ يحتاج اتصالاً.' },
    page: '/prescriptions',
    menu: { group: 'التشغيل', label: 'الوصفات الطبية' },
    slots: [
      'pos.afterSale',
      'pos.actions',
      'pos.cartLine',
      'pos.checkoutExtra',
      'product.formExtra',
      'reports.entries',
      'settings.panel',
    ],
    receipt: true,
  }),
  capability({
    key: 'expiry',
    name: 'تنبيهات الصلاحية',
    description: 'أصناف تنتهي صلاحيتها خلال 30/60/90 يوماً — للصيدلية والعيادة والبقالة',
    icon: 'event_busy',
    offline: { mode: 'partial', note: 'تُعرض من كاش المنتجات إن وُجد؛ التحديث يحتاج اتصالاً.' },
    page: '/expiry-alerts',
    menu: { group: 'المخازن', label: 'تنبيهات الصلاحية', before: '/stock-ledger' },
    slots: ['dashboard.cards', 'reports.entries', 'settings.panel'],
  }),
  capability({
    key: 'quotations',
    name: 'عروض الأسعار',
    description: 'عروض أسعار للعملاء (QT-000001) بترقيم رسمي وتحويلها إلى فاتورة في نقطة البيع',
    icon: 'request_quote',
    offline: {
      mode: 'partial',
      note: 'القائمة من الكاش؛ إنشاء/تعديل/تحويل عرض السعر يحتاج اتصالاً (الترقيم من الخادم).',
    },
    page: '/quotations',
    menu: { group: 'المبيعات', label: 'عروض الأسعار', before: '/delivery-notes' },
    slots: ['pos.checkoutExtra', 'reports.entries', 'settings.panel'],
    receipt: true,
  }),
  capability({
    key: 'warranty',
    name: 'الضمانات',
    description: 'استعلام ضمان الأجهزة برقمها التسلسلي (IMEI/SN) وطباعة شهادة ضمان للعميل',
    icon: 'verified_user',
    offline: { mode: 'none', note: 'الاستعلام عن الضمان يحتاج اتصالاً — النتائج تأتي من الخادم مباشرة.' },
    page: '/warranty',
    menu: { group: 'المخازن', label: 'الضمانات', before: '/stock-ledger' },
    slots: ['product.formExtra', 'pos.checkoutExtra', 'dashboard.cards', 'reports.entries', 'settings.panel'],
    receipt: true,
  }),
  capability({
    key: 'delivery',
    name: 'سندات التوصيل',
    description: 'سندات توصيل مستقلة عن الفاتورة: السائق والمركبة والبنود وحالة التسليم',
    icon: 'local_shipping',
    offline: { mode: 'partial', note: 'السندات من الكاش؛ إنشاء السند وتعديله وتغيير حالته يحتاج اتصالاً.' },
    page: '/delivery-notes',
    menu: { group: 'المبيعات', label: 'سندات التوصيل' },
    slots: ['sale.detailActions', 'dashboard.cards', 'reports.entries', 'settings.panel'],
  }),
  capability({
    key: 'patients',
    name: 'المرضى والمواعيد',
    description: 'سجل المرضى ومواعيدهم وفوترة الزيارة في نقطة البيع',
    icon: 'medical_information',
    labels: { customer: 'المريض' },
    offline: {
      mode: 'partial',
      note: 'سجل المرضى والمواعيد من الكاش؛ الإضافة والتعديل والفوترة تحتاج اتصالاً.',
    },
    page: '/patients',
    menu: { group: 'التشغيل', label: 'المرضى والمواعيد' },
    slots: [
      'pos.afterSale',
      'pos.actions',
      'dashboard.cards',
      'pos.sidePanel',
      'pos.checkoutExtra',
      'customer.detailActions',
      'reports.entries',
      'settings.panel',
    ],
    receipt: true,
  }),
  capability({
    key: 'production',
    name: 'الإنتاج والهالك',
    description:
      'دفعات الإنتاج والهالك للمخابز مع أثرها على المخزون وسجل النشاط — إكمال الدفعة يخصم مكوّنات الوصفة ويحسب تكلفتها، تخطيط يومي وأسباب الهالك',
    icon: 'bakery_dining',
    offline: {
      mode: 'partial',
      note: 'الدفعات والملخص من الكاش؛ إضافة/تعديل/حذف دفعة يحتاج اتصالاً (أثر المخزون وخصم المكوّنات يُرحَّلان في القاعدة).',
    },
    page: '/production',
    menu: { group: 'التشغيل', label: 'الإنتاج والهالك', before: '/patients' },
    slots: ['dashboard.cards', 'reports.entries', 'settings.panel'],
  }),
  capability({
    key: 'kitchen',
    name: 'شاشة المطبخ',
    description:
      'طابور المطبخ: الأصناف المعلّقة وقيد التحضير بمراحلها وإضافاتها، فلتر المحطة بالقسم، بدء التحضير وجاهز، تذكرة المطبخ، والزمن المنقضي بعتبات التلوين',
    icon: 'soup_kitchen',
    offline: {
      mode: 'partial',
      note: 'الطابور من الكاش (يتجدّد كل N ثانية متصلاً — إعداد المطبخ)؛ «بدء التحضير» و«جاهز» يحتاجان اتصالاً.',
    },
    page: '/kitchen',
    menu: { group: 'التشغيل', label: 'شاشة المطبخ', before: '/production' },
    slots: ['settings.panel', 'reports.entries'],
  }),
  capability({
    key: 'dine_in',
    name: 'الطلبات والطاولات',
    description:
      'طاولات الصالة (خريطة بالمناطق) وطلبات الصالة/السفري/التوصيل بمراحل وإضافات، تقسيم الفاتورة ورسوم الخدمة، وتحويلها إلى فاتورة في نقطة البيع',
    icon: 'table_restaurant',
    offline: {
      mode: 'partial',
      note: 'الطاولات والطلبات النشطة والسجل من الكاش؛ إنشاء الطلب وتعديله وإرساله للمطبخ وتقسيمه يحتاج اتصالاً.',
    },
    page: '/orders',
    menu: { group: 'التشغيل', label: 'الطلبات والطاولات', before: '/kitchen' },
    slots: [
      'pos.afterSale',
      'pos.actions',
      'pos.checkoutExtra',
      'dashboard.cards',
      'reports.entries',
      'settings.panel',
    ],
    receipt: true,
  }),
]
