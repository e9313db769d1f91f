/*
 * Derives the rights that can be edited, and the ready-made packs of them, from the route table. A
 * right counts as offered when at least one route asks for it and that route is neither hidden for
 * the business type nor tied to a feature that is off. permissionPresets applies this test to each
 * pack's candidates, then looks up the screen names and risk notes for the keys that remain. The
 * map builders turn a set of keys into a full list of true and false values.
 */
import type { FeatureFlag } from '#src/access/features.ts'
import { type PermissionKey, permissionLabels } from '#src/access/permissions.ts'
import { type Role, rolePermissions } from '#src/access/roles.ts'
import { type RoutePolicy, routeAccessTable } from '#src/access/routes.ts'

/** What a person may do of what pages ask for; `true` grants, `false` refuses. */
export type PermissionMap = Record<string, boolean>

/** Every right that opens a page. Rights of the till alone come with a role, or stay as they were given. */
export const editablePermissionKeys: readonly PermissionKey[] = [
  ...new Set(routeAccessTable.flatMap(({ permKey }) => permKey ?? [])),
].sort()

/**
 * Computed once when the module loads, in the same sorted order as the keys.
 */
export const editablePermissionLabels = editablePermissionKeys.map((key) => ({
  key,
  label: permissionLabels[key],
}))

/**
 * Walks the editable keys and not the given ones, so each editable key gets an explicit true or
 * false and foreign keys drop out. From 'pos' and 'void_sale' only 'pos' comes out true, and
 * 'void_sale' is absent.
 */
export const presetPermissionMap = (keys: ReadonlySet<string>): PermissionMap =>
  Object.fromEntries(editablePermissionKeys.map((key) => [key, keys.has(key)]))

/**
 * hasOwn keeps inherited names such as 'constructor' from passing as roles. An unknown role gets
 * the empty set, so its map is false throughout.
 */
export const roleDefaultPermissionMap = (role: string): PermissionMap =>
  presetPermissionMap(
    Object.hasOwn(rolePermissions, role) ? rolePermissions[role as keyof typeof rolePermissions] : new Set(),
  )

export type PresetLevel = 'limited' | 'standard' | 'full'

/** A ready-made pack of rights, as far as the store has the pages for it. */
export interface PermissionPreset {
  /**
   * Tells the packs apart. The suggested role cannot do that, because the standard and the full
   * pack both suggest 'manager'.
   */
  level: PresetLevel
  titleAr: string
  suggestedRole: Role
  /**
   * Holds only what this store offers, so it can be smaller than the pack's list of candidates.
   */
  keys: ReadonlySet<PermissionKey>
  /** What the pack opens, by name. */
  screens: readonly string[]
  /** Why somebody should think twice, for the keys that have a reason. */
  riskNotes: ReadonlyMap<PermissionKey, string>
}

/**
 * A feature missing from this record counts as switched off, because only the value true is
 * accepted.
 */
type Features = Readonly<Record<string, boolean>>

/**
 * Withheld from the full pack, which otherwise takes in all editable keys. These rights can still
 * be ticked one by one, and they keep their risk notes below.
 */
const notInPacks: ReadonlySet<PermissionKey> = new Set<PermissionKey>(['employees', 'backup', 'settings'])

/**
 * The full pack filters its candidates while the module loads, so editablePermissionKeys and
 * notInPacks must be declared above this. The helpers and texts further down are needed only when
 * permissionPresets is called.
 */
const packs: readonly (Pick<PermissionPreset, 'level' | 'titleAr' | 'suggestedRole'> & {
  /**
   * What the pack would grant in a store that has all the pages. It is taken out before the pack
   * is returned, so callers see only the keys that were kept.
   */
  candidates: readonly PermissionKey[]
})[] = [
  {
    level: 'limited',
    titleAr: 'محدودة (كاشير)',
    suggestedRole: 'cashier',
    candidates: ['pos', 'sales', 'customers', 'shifts'],
  },
  {
    level: 'standard',
    titleAr: 'متوسطة (مشرف)',
    suggestedRole: 'manager',
    candidates: [
      'pos',
      'sales',
      'customers',
      'shifts',
      'products',
      'categories',
      'inventory_count',
      'reports',
    ],
  },
  {
    level: 'full',
    titleAr: 'كاملة (مدير)',
    suggestedRole: 'manager',
    candidates: editablePermissionKeys.filter((key) => !notInPacks.has(key)),
  },
]

export const permissionPresets = (businessType: string, features: Features): PermissionPreset[] =>
  packs.map(({ candidates, ...pack }) => {
    // Screens and notes are both derived from this filtered list, so neither can mention a right
    // that the pack does not grant.
    const keys = candidates.filter((key) => isPermissionOffered(key, businessType, features))
    return {
      ...pack,
      keys: new Set(keys),
      screens: presetScreens(keys, businessType, features),
      riskNotes: new Map(
        keys.flatMap((key) => {
          // A key without a note yields an empty array, which flatMap drops. Of the eight standard
          // candidates only products, inventory_count and reports have one, so a store offering
          // all eight gets three notes.
          const note = permissionRiskNotes[key]
          return note ? [[key, note] as const] : []
        }),
      ),
    }
  })

/** Whether the store has a page that the right opens. */
export const isPermissionOffered = (key: PermissionKey, businessType: string, features: Features): boolean =>
  routesOf(key, businessType, features).length > 0

/** The names of the screens that these rights open, each once. */
export const presetScreens = (
  keys: Iterable<PermissionKey>,
  businessType: string,
  features: Features,
): string[] => [
  ...new Set(
    [...keys].flatMap((key) =>
      routesOf(key, businessType, features).flatMap(({ path }) => routeScreenLabels[path] ?? []),
    ),
  ),
]

/**
 * One right can open several routes, which is why a pack may list more screens than keys. A route
 * that names no feature needs none, and one without hidden business types is open to all of them.
 */
const routesOf = (key: PermissionKey, businessType: string, features: Features): RoutePolicy[] =>
  routeAccessTable.filter(
    ({ permKey, feature, hiddenForBusinessTypes }) =>
      permKey === key &&
      !hiddenForBusinessTypes?.has(businessType) &&
      (!feature || features[feature satisfies FeatureFlag] === true),
  )

/**
 * Partial, because a right without a warning is simply left out. A new entry shows up in each pack
 * that grants its key.
 */
export const permissionRiskNotes: Readonly<Partial<Record<PermissionKey, string>>> = {
  reports: 'يستطيع رؤية الأرباح والمبيعات التفصيلية لكل الموظفين',
  financial_reports: 'يستطيع رؤية الأرباح والتكاليف الدقيقة للمحل',
  accounting_dashboard: 'يستطيع الاطلاع على الوضع المالي العام للمحل',
  products: 'يستطيع تعديل أسعار وتكاليف المنتجات',
  inventory_count: 'يستطيع تعديل كميات المخزون عبر الجرد',
  purchase_orders: 'يستطيع الاطلاع على أسعار الشراء من الموردين',
  expenses: 'يستطيع تسجيل مصروفات تُخصَم من صافي الربح',
  refunds: 'يستطيع إلغاء/استرجاع فواتير مبيعات سابقة',
  employees: 'يستطيع إدارة حسابات وصلاحيات بقية الموظفين',
  backup: 'يستطيع فتح واستعادة النسخة الاحتياطية لكامل قاعدة البيانات',
  settings: 'يستطيع تغيير إعدادات النظام العامة لكل الفروع',
  payroll: 'يستطيع الاطلاع على رواتب ومستحقات كل الموظفين',
  journal_entries: 'يستطيع تعديل القيود المحاسبية للمحل',
}

/**
 * Keys must match the paths in the route table exactly. A path without a label is skipped in the
 * list of screens, though its right still counts as offered. Paths that share a label would appear
 * as one screen.
 */
const routeScreenLabels: Readonly<Record<string, string>> = {
  '/pos': 'نقطة البيع (الكاشير)',
  '/sales': 'سجل المبيعات',
  '/refunds': 'المرتجعات',
  '/products': 'المنتجات',
  '/categories': 'التصنيفات',
  '/purchase-orders': 'أوامر الشراء',
  '/supplier-returns': 'مرتجعات الموردين',
  '/inventory-count': 'الجرد',
  '/stock-adjustment': 'تسوية المخزون',
  '/customers': 'العملاء',
  '/suppliers': 'الموردين',
  '/expenses': 'المصروفات',
  '/shifts': 'الورديات',
  '/reports': 'التقارير',
  '/tax-aging-reports': 'تقارير الضريبة وأعمار الديون',
  '/employee-performance': 'أداء الموظفين',
  '/employees': 'إدارة الموظفين',
  '/backup': 'النسخ الاحتياطي',
  '/settings': 'الإعدادات',
  '/staff': 'شؤون الموظفين',
  '/attendance': 'الحضور والانصراف',
  '/payroll': 'الرواتب',
  '/quotations': 'عروض الأسعار',
  '/delivery-notes': 'إشعارات التوصيل',
  '/promotions': 'العروض والتخفيضات',
  '/expiry-alerts': 'تنبيهات انتهاء الصلاحية',
  '/warranty': 'الضمانات',
  '/orders': 'الطلبات (الصالة)',
  '/kitchen': 'شاشة المطبخ',
  '/production': 'دفعات الإنتاج',
  '/patients': 'المرضى والمواعيد',
  '/prescriptions': 'الوصفات الطبية',
  '/doctors': 'الأطباء',
  '/insurers': 'شركات التأمين',
  '/modifiers': 'إضافات الأصناف',
  '/recipes': 'الوصفات والمكونات',
  '/sessions': 'الجلسات الزمنية',
  '/preorders': 'الحجوزات والطلبات المسبقة',
  '/repairs': 'تذاكر الصيانة',
  '/batches': 'دفعات الأصناف',
  '/serial-numbers': 'الأرقام التسلسلية',
  '/price-lists': 'قوائم الأسعار',
  '/transfer-reconciliation': 'مطابقة التحويلات (بنكك)',
  '/whatsapp': 'إشعارات واتساب',
  '/accounting': 'لوحة المحاسبة',
  '/opening-balances': 'الأرصدة الافتتاحية',
  '/journal-entries': 'القيود اليومية',
  '/chart-of-accounts': 'دليل الحسابات',
  '/general-ledger': 'دفتر الأستاذ',
  '/financial-reports': 'التقارير المالية',
  '/cost-centers': 'مراكز التكلفة',
  '/fiscal-periods': 'الفترات المالية',
  '/payments': 'المدفوعات',
  '/aged-balances': 'أعمار الأرصدة',
  '/vat-report': 'تقرير ضريبة القيمة المضافة',
  '/cash-flow': 'التدفق النقدي',
  '/partner-statement': 'كشف حساب الشريك',
  '/vouchers': 'سندات القبض والصرف',
  '/fixed-assets': 'الأصول الثابتة',
  '/accounting-settings': 'إعدادات المحاسبة',
  '/cash-bank': 'الصناديق والبنوك',
  '/bank-reconciliation': 'التسوية البنكية',
  '/cheques': 'الشيكات',
  '/recurring-entries': 'القيود المتكررة',
  '/budgets': 'الموازنات',
  '/payments-register': 'سجل المدفوعات والمقبوضات',
  '/inventory-valuation': 'تقييم المخزون',
  '/audit-trail': 'سجل التدقيق المحاسبي',
}
