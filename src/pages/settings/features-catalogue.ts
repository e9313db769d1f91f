/*
 * Holds the fixed lists and labels from which the settings screens build their feature and page
 * switches. The lists say what could be offered and in which order; whether a row appears, and
 * whether it is on, is worked out by the components that read them. Feature rows are identified by
 * a feature flag, page rows by a path or a system key, and these keys are also what a change is
 * saved under. `capabilityLabel` turns a flag into a readable name for the chips.
 */
import type { BusinessGroup } from '#src/access/business-types.ts'
import type { FeatureFlag, featureLabels } from '#src/access/features.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { capabilityByFlag } from '#src/extensions/capabilities.ts'

/**
 * The features tab takes `key` out and spreads the remaining fields into `FeatureToggleRow`, so a
 * field added here becomes a prop of that row. One called `label` would even replace the label,
 * because the spread comes after it.
 */
export interface FeatureRow {
  /**
   * Limited to keys of `featureLabels`, because the row has no label of its own and the tab looks
   * it up there. A key without a label does not compile.
   */
  key: keyof typeof featureLabels
  hint: string
  icon: IconName
}

/** What a store may switch on or off, where its business type offers it. */
export const featureCatalog: readonly FeatureRow[] = [
  {
    key: 'barcode',
    hint: 'إظهار حقول الباركود وطباعة ملصقات الباركود للأصناف',
    icon: 'qr_code',
  },
  {
    key: 'dine_in',
    hint: 'إدارة طاولات الصالة وفتح الطلبات وتقسيم الفاتورة',
    icon: 'table_restaurant',
  },
  {
    key: 'kitchen',
    hint: 'إرسال الطلبات من الكاشير أو الصالة إلى شاشة المطبخ ومتابعة الجاهزية',
    icon: 'restaurant',
  },
  {
    key: 'sessions',
    hint: 'حساب وقت الجلسات والطاولات بالساعة وإضافتها تلقائياً للفاتورة',
    icon: 'timer',
  },
  {
    key: 'modifiers',
    hint: 'خيارات وإضافات الطبق أو الكيك (بدون بصل، جبن إضافي، حشوات...)',
    icon: 'tune',
  },
  {
    key: 'recipes',
    hint: 'ربط الطبق أو الخلطة بمكوناتها الخام لخصمها وحساب التكلفة تلقائياً',
    icon: 'menu_book',
  },
  {
    key: 'production',
    hint: 'تسجيل أوامر الإنتاج اليومي للمخابز والمحامص وخصم الخامات',
    icon: 'precision_manufacturing',
  },
  {
    key: 'preorders',
    hint: 'استلام طلبات المناسبات والتفصيل بعربون وتاريخ استلام محدد',
    icon: 'event_note',
  },
  {
    key: 'service_items',
    hint: 'إضافة أطباق تُحضَّر عند الطلب أو خدمات دون مطالبة بكمية مخزنية',
    icon: 'restaurant',
  },
  {
    key: 'variants',
    hint: 'إضافة أحجام (صغير / وسط / كبير) أو مقاسات وأوزان بأسعار مستقلة',
    icon: 'straighten',
  },
  {
    key: 'variant_colors',
    hint: 'جدول ألوان ومقاسات مزدوج للملابس والأزياء والأحذية',
    icon: 'palette',
  },
  {
    key: 'unit_conversion',
    hint: 'بيع وشراء نفس الصنف بأكثر من وحدة بمعامل تحويل تلقائي',
    icon: 'swap_horiz',
  },
  {
    key: 'expiry',
    hint: 'تتبّع تواريخ الصلاحية وصرف الأقرب انتهاءً وتنبيهات الانتهاء',
    icon: 'event_busy',
  },
  {
    key: 'weight_barcode',
    hint: 'قراءة باركود الأوزان والأسعار الصادر من الموازين الإلكترونية',
    icon: 'scale',
  },
  {
    key: 'bundles',
    hint: 'تجميع عدة أصناف في طقم أو باقة واحدة بسعر موحّد وخصم مكوناتها',
    icon: 'inventory',
  },
  {
    key: 'promotions',
    hint: 'تفعيل العروض التلقائية والخصومات الموسمية في الكاشير',
    icon: 'local_offer',
  },
  {
    key: 'delivery',
    hint: 'إدارة التوصيل وعناوين العملاء وسندات التسليم',
    icon: 'local_shipping',
  },
  {
    key: 'quotations',
    hint: 'إصدار عرض سعر مطبوع وتحويله إلى فاتورة مبيعات بضغطة واحدة',
    icon: 'request_quote',
  },
  {
    key: 'wholesale',
    hint: 'إظهار حقل سعر الجملة وسقف الائتمان وقوائم أسعار الجملة',
    icon: 'store',
  },
  {
    key: 'tiered_pricing',
    hint: 'تخفيض سعر الوحدة تلقائياً عند شراء كميات أكبر',
    icon: 'trending_down',
  },
  {
    key: 'serials',
    hint: 'تتبّع الرقم التسلسلي لكل قطعة عند البيع والمرتجع والبحث به',
    icon: 'qr_code_2',
  },
  {
    key: 'warranty',
    hint: 'تحديد مدة الضمان لكل صنف وإظهارها على الفاتورة وشهادة الضمان',
    icon: 'verified_user',
  },
  {
    key: 'repairs',
    hint: 'استلام أجهزة أو مركبات للصيانة والتركيب ومتابعة حالتها وفوترتها',
    icon: 'build',
  },
  {
    key: 'scientific_name',
    hint: 'حقل المادة الفعّالة للأدوية والمستحضرات واقتراح البدائل في الكاشير',
    icon: 'science',
  },
]

/**
 * Describes one switch for a menu page or a whole system. `key` also serves as the React key and
 * as the name under which a running change is looked up, so two entries must not share one.
 */
export interface OptionalPage {
  /** What the menus are told to show or hide: a path, or `sys:` with a system's id. */
  key: string
  /** The page whose access rule decides whether the row is there, where that is not the key. */
  path?: string
  /**
   * Chooses the heading under which the row appears. A new section needs a title in
   * `optionalPageSectionLabels` as well, which the type of that record enforces.
   */
  section: 'systems' | 'sales' | 'inventory' | 'reports'
  /**
   * Written out here, unlike in `FeatureRow`, where the label is looked up by the key.
   */
  label: string
  hint: string
  icon: IconName
}

/**
 * An entry without `path` is checked under its key: `/coupons` is tested for access as `/coupons`.
 * The two `sys:` entries need a path, since their key is no route: `sys:accounting` is tested as
 * `/accounting` and `sys:employees` as `/staff`. Within a section the rows keep the order of this
 * list; entries of one section need not stand together, because the tab filters the list once for
 * each heading.
 */
export const optionalPagesCatalog: readonly OptionalPage[] = [
  {
    key: 'sys:accounting',
    path: '/accounting',
    section: 'systems',
    label: 'نظام المحاسبة المتكامل',
    hint: 'شجرة الحسابات، القيود المحاسبية، السندات، الصناديق والبنوك، والتقارير المالية',
    icon: 'account_balance',
  },
  {
    key: 'sys:employees',
    path: '/staff',
    section: 'systems',
    label: 'نظام شؤون الموظفين والرواتب',
    hint: 'الحضور والانصراف، مسيرات الرواتب، وتقارير أداء الموظفين',
    icon: 'badge',
  },
  {
    key: '/coupons',
    section: 'sales',
    label: 'كوبونات الخصم',
    hint: 'إنشاء أكواد خصم ترويجية للعملاء في نقطة البيع',
    icon: 'confirmation_number_outlined',
  },
  {
    key: '/loyalty',
    section: 'sales',
    label: 'برنامج نقاط الولاء',
    hint: 'متابعة أرصدة نقاط العملاء ومكافآت الاستبدال',
    icon: 'loyalty_outlined',
  },
  {
    key: '/whatsapp',
    section: 'sales',
    label: 'صفحة إشعارات ورسائل واتساب',
    hint: 'إدارة قوالب رسائل واتساب وإرسال تذكيرات الذمم المالية للعملاء',
    icon: 'chat',
  },
  {
    key: '/price-lists',
    section: 'sales',
    label: 'قوائم الأسعار المخصّصة',
    hint: 'تسعيرات خاصة لمجموعات العملاء أو عملاء الجملة',
    icon: 'price_change_outlined',
  },
  {
    key: '/leads',
    section: 'sales',
    label: 'العملاء المحتملون (CRM)',
    hint: 'تسجيل ومتابعة العملاء المحتملين والفرص البيعية',
    icon: 'person_search_outlined',
  },
  {
    key: '/branches',
    section: 'inventory',
    label: 'الفروع والمستودعات',
    hint: 'إدارة أكثر من فرع أو مستودع لنفس المنشأة',
    icon: 'store_mall_directory_outlined',
  },
  {
    key: '/stock-transfers',
    section: 'inventory',
    label: 'تحويلات المخزون بين الفروع',
    hint: 'نقل البضائع واعتماد الاستلام بين الفروع والمستودعات',
    icon: 'swap_horiz',
  },
  {
    key: '/supplier-returns',
    section: 'inventory',
    label: 'مرتجعات الموردين',
    hint: 'إرجاع البضائع للموردين وتسوية أرصدتهم تلقائياً',
    icon: 'assignment_return',
  },
  {
    key: '/stock-ledger',
    section: 'inventory',
    label: 'دفتر حركات المخزون',
    hint: 'سجل رقابي تفصيلي لكل حركة دخول وخروج على كل صنف',
    icon: 'receipt_long',
  },
  {
    key: '/batches',
    section: 'inventory',
    label: 'دفعات الأصناف وتواريخ الانتهاء',
    hint: 'إدارة دفعات الشراء وتواريخ الصلاحية التفصيلية',
    icon: 'layers_outlined',
  },
  {
    key: '/serial-numbers',
    section: 'inventory',
    label: 'سجل الأرقام التسلسلية (IMEI / SN)',
    hint: 'البحث عن الرقم التسلسلي وتاريخ بيعه وحالة ضمانه',
    icon: 'qr_code_2',
  },
  {
    key: '/tax-aging-reports',
    section: 'reports',
    label: 'تقارير الضريبة وأعمار الديون',
    hint: 'تقارير الإقرار الضريبي وتحليل أعمار ذمم العملاء والموردين',
    icon: 'receipt_long',
  },
  {
    key: '/tax-rates',
    section: 'reports',
    label: 'قوالب ونسب الضريبة المتعددة',
    hint: 'تعريف نسب ضريبية متعددة أو إعفاءات خاصة لبعض الأصناف',
    icon: 'percent',
  },
  {
    key: '/print-templates',
    section: 'reports',
    label: 'مصمّم قوالب الطباعة',
    hint: 'تخصيص تخطيط وأعمدة إيصالات الكاشير وفواتير A4',
    icon: 'receipt_outlined',
  },
  {
    key: '/activity-log',
    section: 'reports',
    label: 'سجل نشاط المستخدمين',
    hint: 'مراجعة سجل العمليات الحساسة والتعديلات داخل المنشأة',
    icon: 'history',
  },
]

/** In the order in which they are shown. */
export const optionalPageSectionLabels: Readonly<Record<OptionalPage['section'], string>> = {
  systems: 'أنظمة متكاملة إضافية (تظهر في الشريط الجانبي)',
  sales: 'أدوات المبيعات والعملاء والتسويق',
  inventory: 'المخزون المتقدم وتعدد الفروع',
  reports: 'التقارير الضريبية والقوالب والرقابة',
}

/** These come with the trade: nobody switches them. */
export const coreCapabilities: readonly FeatureFlag[] = [
  'patients',
  'prescriptions',
  'doctors',
  'insurance',
  'fitment',
]

/**
 * Typed by `BusinessGroup`, so a group added there does not compile until it has a label here. The
 * badge beside the store's name on the business type card reads it.
 */
export const businessFamilyLabels: Readonly<Record<BusinessGroup, string>> = {
  store: 'محلات ومتاجر',
  food: 'مطاعم وتحضير',
  medical: 'طبي',
  service: 'خدمي/محاسبي',
}

/**
 * Names for flags that no registered capability names. The table covers part of the flags, and
 * because its keys are plain strings the compiler does not report a missing one. The switches in
 * the features tab take their labels from `featureLabels`, so a change of wording here reaches the
 * chips that go through `capabilityLabel` and not those rows.
 */
const capabilityFallbackLabels: Readonly<Record<string, string>> = {
  barcode: 'الباركود',
  wholesale: 'الجملة',
  variants: 'الألوان والمقاسات',
  expiry: 'الصلاحية',
  tiered_pricing: 'التسعير المتدرج',
  unit_conversion: 'تحويل الوحدات',
  quotations: 'عروض الأسعار',
  promotions: 'العروض الترويجية',
  weight_barcode: 'باركود الوزن',
  scientific_name: 'الاسم العلمي',
  serials: 'الأرقام التسلسلية',
  warranty: 'الضمانات',
}

/**
 * Tries the registered capability first, then the table above, and in the end returns the flag
 * itself, so a chip is never without text for lack of an entry. With no capability registered for
 * them, `serials` gives the Arabic name from the table, while `fitment`, which is not in it, comes
 * out as `fitment`. `??` passes on missing values alone, so a capability whose name is an empty
 * string would keep it.
 */
export const capabilityLabel = (flag: string): string =>
  capabilityByFlag(flag)?.name ?? capabilityFallbackLabels[flag] ?? flag
