/*
 * Holds the application's built-in navigation as constant data: its three systems, their grouped
 * menus and rail shortcuts, and a few links beside them. `menu-tree.ts` reads the menus and
 * shortcuts once, when it is loaded, adds the extensions' entries to copies of them, and derives
 * from the result which system, title and icon a path has. Paths and group labels therefore act as
 * keys that are compared as exact strings. `fallbackPageLinks` is built from `coreRailShortcuts`
 * at load time, so the shortcuts have to be declared before it.
 */
import type { IconName } from '#src/core/icon-names.ts'
/** The three parts of the application, between which its menus switch. */
export type SystemId = 'retail' | 'employees' | 'accounting'

/**
 * One row of `systemsTable`. `wayInto` starts from its `home`, and `hiddenToolsCount` walks the
 * rows to find systems that somebody could enter but the simple mode leaves out.
 */
export type System = {
  id: SystemId
  label: string
  icon: IconName
  /**
   * Differs from `icon` for retail alone, which has `storefront` there and `point_of_sale` here;
   * the other two systems use one icon for both.
   */
  brandIcon: IconName
  /**
   * `wayInto` tries this path before the pages of the menu, and still asks `can` about it.
   * `systemOfPath` has to lead it back to the same system: `/` falls through to retail,
   * `/accounting` is added to the accounting paths by hand because it is in no menu, and `/staff`
   * counts as an employees page only because the employees menu lists it.
   */
  home: string
  /**
   * The same words stand as the label of this path in `coreRailShortcuts`, and `pageTitle` has its
   * own copy for `/` and `/accounting`, so a new wording has to be made in each of these places.
   * The title of `/staff` comes from the employees menu.
   */
  homeLabel: string
  color: string
  /**
   * Null for retail, so a reader has to handle a system without one; the other two repeat their
   * `label` here.
   */
  badge: string | null
}

/**
 * `path` is the identity of an item: an extension entry whose path is already in the group or on
 * the rail is dropped. It has to be a single segment, because `pageKey` cuts a location down to
 * its first one before looking it up: `/sales/7?x=1` becomes `/sales`, and an item at `/sales/7`
 * would never give a page its title. One path may stand in the menus of several systems, as
 * `/customers` does; `pageTitle` then takes the first match in the order retail, accounting,
 * employees, while the icon map keeps the last, so such items should carry the same icon.
 */
export type MenuItem = { label: string; path: string; icon: IconName }
/**
 * Extensions find a group by its `label`, either directly or through `navGroupRenames` in
 * `menu-tree.ts`. Changing a label here without changing it there sends their entries to the
 * extras group at the end of the menu. `items` may be empty, as in the second retail group, which
 * keeps its place in the menu for what extensions add.
 */
export type MenuGroup = { label: string; icon: IconName; items: readonly MenuItem[] }

/**
 * Needs exactly one row for each `SystemId`, since `systemById` takes the first match and expects
 * to find one. The order here differs from `systemOrder` in `menu-tree.ts`, which decides whose
 * label wins when two menus share a path.
 */
export const systemsTable: readonly System[] = [
  {
    id: 'retail',
    label: 'نقاط البيع والمخزون',
    icon: 'storefront',
    brandIcon: 'point_of_sale',
    home: '/',
    homeLabel: 'الرئيسية',
    color: '#1A3A5C',
    badge: null,
  },
  {
    id: 'employees',
    label: 'الموارد البشرية',
    icon: 'badge',
    brandIcon: 'badge',
    home: '/staff',
    homeLabel: 'لوحة الموارد البشرية',
    color: '#4B3F9E',
    badge: 'الموارد البشرية',
  },
  {
    id: 'accounting',
    label: 'المحاسبة المالية',
    icon: 'account_balance',
    brandIcon: 'account_balance',
    home: '/accounting',
    homeLabel: 'لوحة المحاسبة',
    color: '#0F6E5C',
    badge: 'المحاسبة المالية',
  },
]

/**
 * Searches the table on each call, which costs little with three rows.
 */
export function systemById(id: SystemId): System {
  // `find` may return undefined as far as the compiler knows, and the cast rests on the table
  // being complete. A new `SystemId` makes the compiler ask for its menu and shortcuts, because
  // those are records keyed by it, but not for its row in the table.
  return systemsTable.find((system) => system.id === id) as System
}

/** The business console stands outside the systems. */
export const consoleLink = {
  label: 'إدارة المنشأة',
  icon: 'storefront_outlined' as const,
  color: '#8B5E00',
  path: '/console',
}

/** The menus before the extensions add theirs. */
export const coreMenu: Readonly<Record<SystemId, readonly MenuGroup[]>> = {
  retail: [
    {
      label: 'المبيعات',
      icon: 'point_of_sale',
      items: [
        { label: 'نقطة البيع', path: '/pos', icon: 'point_of_sale' },
        { label: 'فواتير المبيعات', path: '/sales', icon: 'receipt_long' },
        { label: 'مطابقة التحويلات', path: '/transfer-reconciliation', icon: 'fact_check' },
        { label: 'المرتجعات', path: '/refunds', icon: 'undo' },
      ],
    },
    { label: 'التشغيل', icon: 'restaurant_menu', items: [] },
    {
      label: 'المشتريات',
      icon: 'local_shipping',
      items: [
        { label: 'الموردون', path: '/suppliers', icon: 'local_shipping' },
        { label: 'أوامر الشراء', path: '/purchase-orders', icon: 'shopping_cart_checkout' },
        { label: 'مرتجعات الموردين', path: '/supplier-returns', icon: 'assignment_return' },
      ],
    },
    {
      label: 'المخزون والمستودعات',
      icon: 'inventory_2',
      items: [
        { label: 'الأصناف والمنتجات', path: '/products', icon: 'inventory_2' },
        { label: 'الأقسام', path: '/categories', icon: 'category' },
        { label: 'جرد المخزون', path: '/inventory-count', icon: 'fact_check' },
        { label: 'تسويات المخزون', path: '/stock-adjustment', icon: 'tune' },
        { label: 'دفتر حركات المخزون', path: '/stock-ledger', icon: 'receipt_long' },
        { label: 'التشغيلات وتواريخ الصلاحية', path: '/batches', icon: 'layers_outlined' },
        { label: 'الأرقام التسلسلية', path: '/serial-numbers', icon: 'qr_code_2' },
        { label: 'تحويلات المخزون', path: '/stock-transfers', icon: 'swap_horiz' },
        { label: 'الفروع والمستودعات', path: '/branches', icon: 'store_mall_directory_outlined' },
      ],
    },
    {
      label: 'العملاء',
      icon: 'people',
      items: [
        { label: 'العملاء', path: '/customers', icon: 'people' },
        { label: 'العروض الترويجية', path: '/promotions', icon: 'local_offer' },
        { label: 'الكوبونات', path: '/coupons', icon: 'confirmation_number_outlined' },
        { label: 'قوائم الأسعار', path: '/price-lists', icon: 'price_change_outlined' },
        { label: 'برنامج الولاء', path: '/loyalty', icon: 'loyalty_outlined' },
        { label: 'العملاء المحتملون', path: '/leads', icon: 'person_search_outlined' },
      ],
    },
    {
      label: 'الحسابات',
      icon: 'account_balance_wallet',
      items: [
        { label: 'المصروفات', path: '/expenses', icon: 'money_off' },
        { label: 'التقارير', path: '/reports', icon: 'bar_chart' },
        { label: 'تقارير الضريبة والأعمار', path: '/tax-aging-reports', icon: 'receipt_long' },
      ],
    },
    {
      label: 'الموظفون',
      icon: 'manage_accounts',
      items: [
        { label: 'إدارة المستخدمين', path: '/employees', icon: 'manage_accounts' },
        { label: 'الورديات', path: '/shifts', icon: 'access_time' },
        { label: 'سجل النشاط', path: '/activity-log', icon: 'history' },
      ],
    },
    {
      label: 'النظام',
      icon: 'settings',
      items: [
        { label: 'الأمان', path: '/security', icon: 'security' },
        { label: 'الإعدادات', path: '/settings', icon: 'settings' },
        { label: 'معدلات وفئات الضريبة', path: '/tax-rates', icon: 'percent' },
        { label: 'قوالب الطباعة', path: '/print-templates', icon: 'receipt_outlined' },
      ],
    },
  ],
  accounting: [
    {
      label: 'الدفاتر والقيود',
      icon: 'menu_book',
      items: [
        { label: 'دليل الحسابات', path: '/chart-of-accounts', icon: 'account_tree' },
        { label: 'قيود اليومية', path: '/journal-entries', icon: 'account_balance' },
        { label: 'القيود المتكررة', path: '/recurring-entries', icon: 'repeat' },
        { label: 'دفتر الأستاذ العام', path: '/general-ledger', icon: 'menu_book' },
        { label: 'الأرصدة الافتتاحية', path: '/opening-balances', icon: 'play_circle' },
      ],
    },
    {
      label: 'المعاملات',
      icon: 'swap_horiz',
      items: [
        { label: 'العملاء', path: '/customers', icon: 'people' },
        { label: 'الموردون', path: '/suppliers', icon: 'local_shipping' },
        { label: 'تسوية المدفوعات', path: '/payments', icon: 'payments' },
        { label: 'مطابقة التحويلات', path: '/transfer-reconciliation', icon: 'fact_check' },
        { label: 'سجل المدفوعات والمقبوضات', path: '/payments-register', icon: 'list_alt' },
        { label: 'الصناديق والبنوك', path: '/cash-bank', icon: 'account_balance_wallet' },
        { label: 'الشيكات', path: '/cheques', icon: 'fact_check' },
        { label: 'التسوية البنكية', path: '/bank-reconciliation', icon: 'compare_arrows' },
        { label: 'سندات القبض والصرف', path: '/vouchers', icon: 'receipt' },
        { label: 'الأصول الثابتة', path: '/fixed-assets', icon: 'domain' },
      ],
    },
    {
      label: 'القوائم والتقارير',
      icon: 'assessment',
      items: [
        { label: 'القوائم المالية', path: '/financial-reports', icon: 'assessment' },
        { label: 'أعمار الذمم', path: '/aged-balances', icon: 'hourglass_bottom' },
        { label: 'كشف حساب عميل / مورد', path: '/partner-statement', icon: 'receipt_long' },
        { label: 'إقرار ضريبة القيمة المضافة', path: '/vat-report', icon: 'request_quote' },
        { label: 'قائمة التدفقات النقدية', path: '/cash-flow', icon: 'water_drop' },
        { label: 'الموازنات التقديرية', path: '/budgets', icon: 'track_changes' },
        { label: 'تقييم المخزون', path: '/inventory-valuation', icon: 'inventory' },
        { label: 'سجل التدقيق', path: '/audit-trail', icon: 'history_edu' },
      ],
    },
    {
      label: 'الإعدادات',
      icon: 'tune',
      items: [
        { label: 'إعدادات المحاسبة', path: '/accounting-settings', icon: 'settings_suggest' },
        { label: 'الفترات المالية', path: '/fiscal-periods', icon: 'event_available' },
        { label: 'مراكز التكلفة', path: '/cost-centers', icon: 'account_tree_outlined' },
        { label: 'معدلات وفئات الضريبة', path: '/tax-rates', icon: 'percent' },
      ],
    },
  ],
  employees: [
    {
      label: 'الموارد البشرية',
      icon: 'badge',
      items: [
        { label: 'لوحة الموارد البشرية', path: '/staff', icon: 'dashboard_customize' },
        { label: 'تقييم الأداء وتسوية العُهد', path: '/employee-performance', icon: 'leaderboard' },
      ],
    },
    {
      label: 'الدوام والرواتب',
      icon: 'event_note',
      items: [
        { label: 'الحضور والدوام', path: '/attendance', icon: 'fingerprint' },
        { label: 'الرواتب والمستحقات', path: '/payroll', icon: 'payments_outlined' },
      ],
    },
  ],
}

/**
 * The rail begins with each system's home, and `addQuickEntries` appends the extensions' `quick`
 * entries after these, skipping paths already present. The labels may be shorter than in the
 * menus: `/attendance` has a shorter one here, yet its page title is the menu's, because
 * `pageTitle` searches the menus first. For a page in no menu, such as `/accounting`, the icon
 * comes from here.
 */
export const coreRailShortcuts: Readonly<Record<SystemId, readonly MenuItem[]>> = {
  retail: [
    { label: 'الرئيسية', path: '/', icon: 'dashboard' },
    { label: 'نقطة البيع', path: '/pos', icon: 'point_of_sale' },
    { label: 'المبيعات', path: '/sales', icon: 'receipt_long' },
    { label: 'الأصناف والمنتجات', path: '/products', icon: 'inventory_2' },
    { label: 'العملاء', path: '/customers', icon: 'people' },
    { label: 'المرتجعات', path: '/refunds', icon: 'undo' },
    { label: 'التقارير', path: '/reports', icon: 'bar_chart' },
  ],
  accounting: [
    { label: 'لوحة المحاسبة', path: '/accounting', icon: 'dashboard_customize' },
    { label: 'قيود اليومية', path: '/journal-entries', icon: 'account_balance' },
    { label: 'دفتر الأستاذ العام', path: '/general-ledger', icon: 'menu_book' },
    { label: 'القوائم المالية', path: '/financial-reports', icon: 'assessment' },
    { label: 'تسوية المدفوعات', path: '/payments', icon: 'payments' },
    { label: 'الصناديق والبنوك', path: '/cash-bank', icon: 'account_balance_wallet' },
  ],
  employees: [
    { label: 'لوحة الموارد البشرية', path: '/staff', icon: 'dashboard_customize' },
    { label: 'الحضور', path: '/attendance', icon: 'fingerprint' },
    { label: 'الرواتب', path: '/payroll', icon: 'payments_outlined' },
    { label: 'تقييم الأداء وتسوية العُهد', path: '/employee-performance', icon: 'leaderboard' },
  ],
}

/** Where the titles and icons of pages come from that stand in no menu. */
export const fallbackPageLinks: Readonly<Record<SystemId, readonly MenuItem[]>> = {
  ...coreRailShortcuts,
  retail: coreRailShortcuts.retail.filter(({ path }) => path !== '/products' && path !== '/reports'),
}
