/*
 * Gives the keys of the activity log their Arabic names and derives from that one table the words
 * on screen, the text search and the filter groups. A key becomes a label, and the label, not the
 * key, is then looked up for its English wording. The search runs the other way, from typed text
 * back to keys, which activity-log sends along with the text. Groups are fixed sets except
 * finance, which is picked by pattern from the keys the store has used. The language is read at
 * call time, so a switch needs no rebuilding of the tables.
 */
import { getLanguage, inLanguage, withEnglish } from '#src/core/language/language.ts'
import { searched } from '#src/core/search-filter.ts'

/**
 * The order of entries is the order in which a search returns keys, and the keys themselves form
 * the ActivityAction type. Several keys may share one label, as sale_completed, sale and
 * sale_posted do, and a search then finds all of them. The English wordings in `happened` are
 * keyed by the label text, so a label reworded here must be reworded there too, or it falls back
 * to inLanguage.
 */
const labels = {
  delete: 'حذف',
  login: 'تسجيل دخول',
  logout: 'تسجيل خروج',
  login_failed: 'محاولة دخول فاشلة',
  session_revoked: 'إنهاء جلسة جهاز',
  device_revoked: 'إنهاء جهاز',
  device_renamed: 'تسمية جهاز',
  device_forgotten: 'حذف جهاز',
  passkey_registered: 'تسجيل مفتاح مرور',
  passkey_deleted: 'حذف مفتاح مرور',
  mfa_enrolled: 'تفعيل التحقق الثنائي',
  mfa_factor_deleted: 'إلغاء التحقق الثنائي',
  sale_completed: 'بيع',
  sale: 'بيع',
  sale_posted: 'بيع',
  refund: 'مرتجع',
  refund_created: 'مرتجع',
  exchange_created: 'استبدال',
  sale_voided: 'إلغاء فاتورة',
  void_sale: 'إلغاء فاتورة',
  customer_payment: 'تحصيل من عميل',
  supplier_payment: 'دفعة لمورد',
  purchase_order_received: 'استلام أمر شراء',
  product_added: 'إضافة منتج',
  products_added_batch: 'إضافة تنويعات',
  product_updated: 'تعديل منتج',
  product_deleted: 'حذف منتج',
  products_imported: 'استيراد منتجات',
  password_change: 'تغيير كلمة مرور',
  pin_change: 'تغيير PIN',
  stock_adjusted: 'تعديل مخزون',
  count_replaced: 'تغيير كمية في جرد',
  user_locked: 'قفل مستخدم',
  shift_opened: 'فتح وردية',
  shift_closed: 'إغلاق وردية',
  shift_shortage: 'عجز في الصندوق',
  shift_uncounted: 'إغلاق وردية دون عدّ',
  shifts_overlapped: 'ورديتان متداخلتان',
  cash_without_shift: 'نقد بلا وردية',
  sale_underpaid: 'فاتورة لم يُدفع كل مبلغها',
  drawer_opened: 'فتح درج النقدية',
  staff_created: 'إضافة موظف',
  staff_updated: 'تعديل موظف',
  staff_activated: 'تفعيل موظف',
  staff_deactivated: 'تعطيل موظف',
  staff_password_reset: 'إعادة تعيين كلمة مرور',
  staff_pay_changed: 'تعديل راتب أو عمولة',
  salary_paid: 'صرف راتب',
  advance_paid: 'سلفة موظف',
  bonus_added: 'مكافأة',
  deduction_added: 'خصم على موظف',
  shortage_charged: 'تحميل عجز على موظف',
  pay_deleted: 'حذف حركة موظف',
  attendance_corrected: 'تصحيح حضور',
  roster_updated: 'تعديل جدول الدوام',
  branch_created: 'إضافة فرع',
  branch_updated: 'تعديل فرع',
  branch_deleted: 'حذف فرع',
  branch_main_changed: 'تغيير الفرع الرئيسي',
  store_updated: 'تعديل بيانات المتجر',
  settings_updated: 'تعديل الإعدادات',
  'settings.features': 'تعديل ميزات المتجر',
  journal_posted: 'قيد آلي',
  journal_manual: 'قيد يدوي',
  offline_sale_discarded: 'تجاهُل فاتورة بلا اتصال',
  stock_negative_offline: 'رصيد سالب (بيع بلا اتصال)',
  expired_batch_offline: 'دفعة منتهية (بيع بلا اتصال)',
  expired_sale_offline: 'صنف منتهٍ (بيع بلا اتصال)',
  production_batch_added: 'دفعة إنتاج',
  production_batch_updated: 'تعديل دفعة إنتاج',
  production_batch_deleted: 'حذف دفعة إنتاج',
  patient_added: 'إضافة مريض',
  patient_updated: 'تعديل مريض',
  patient_deleted: 'حذف مريض',
  appointment_added: 'إضافة موعد',
  appointment_updated: 'تعديل موعد',
  appointment_status_changed: 'تغيير حالة موعد',
  appointment_deleted: 'حذف موعد',
  doctor_added: 'إضافة طبيب',
  doctor_updated: 'تعديل طبيب',
  doctor_deleted: 'حذف طبيب',
  repair_delivered: 'تسليم صيانة بلا فاتورة',
  repair_cancelled: 'إلغاء تذكرة صيانة',
  repair_item_deleted: 'حذف بند صيانة',
  insurer_added: 'إضافة شركة تأمين',
  insurer_updated: 'تعديل شركة تأمين',
  insurer_deleted: 'حذف شركة تأمين',
  insurance_policy: 'بوليصة تأمين',
  insurance_share: 'حصة تأمين أعلى من البوليصة',
  insurance_claim_status: 'تغيير حالة مطالبة تأمين',
  prescription_added: 'إضافة وصفة',
  prescription_updated: 'تعديل وصفة',
  prescription_deleted: 'حذف وصفة',
  prescription_status_changed: 'تغيير حالة وصفة',
  preorder_cancelled: 'إلغاء طلب مسبق',
  customer_deposit_refund: 'ردّ أمانة عميل',
  expense_added: 'إضافة مصروف',
  expense_deleted: 'حذف مصروف',
  voucher_created: 'إنشاء سند',
  voucher_deleted: 'حذف سند',
  allocation_created: 'تخصيص دفعة',
  allocation_removed: 'إلغاء تخصيص دفعة',
  asset_created: 'إضافة أصل ثابت',
  asset_deleted: 'حذف أصل ثابت',
  asset_disposed: 'استبعاد أصل ثابت',
  bank_reconciled: 'مطابقة بنكية',
  bank_statement_reconciled: 'اعتماد تسوية بنكية',
  bank_line_matched: 'مطابقة سطر بنكي',
  bank_line_unmatched: 'فك مطابقة سطر بنكي',
  period_created: 'إنشاء فترة مالية',
  period_closed: 'إغلاق فترة مالية',
  period_reopened: 'إعادة فتح فترة مالية',
  fiscal_lock_changed: 'تغيير تاريخ القفل',
  opening_balances_posted: 'ترحيل الأرصدة الافتتاحية',
  recurring_created: 'إنشاء قيد متكرر',
  recurring_updated: 'تعديل قيد متكرر',
  recurring_run: 'تشغيل قيد متكرر',
  domain_requested: 'طلب نطاق',
  domain_verified: 'التحقق من نطاق',
  domain_activated: 'تفعيل نطاق',
  domain_removed: 'إزالة نطاق',
  domain_primary_set: 'تعيين النطاق الرئيسي',
  convert_lead: 'تحويل عميل محتمل',
  create: 'إنشاء',
  sync: 'مزامنة',
  seed: 'بيانات تجريبية',
  smoke_test: 'فحص آلي',
  supervisor_pin_set: 'تعيين رمز مشرف',
  supervisor_pin_cleared: 'مسح رمز مشرف',
  supervisor_pin_approved: 'اعتماد مشرف بـ PIN',
  supervisor_pin_failed: 'محاولة PIN مشرف خاطئة',
  account_deletion_requested: 'طلب إغلاق الحساب وحذف البيانات',
  price_changed: 'تغيير سعر أو خصم',
  sale_underpriced: 'خصم أو سعر أقل من المستحق',
  customer_terms: 'تعديل شروط عميل',
  document_paid_short: 'مستند دُفع ناقصاً',
  order_dishes_dropped: 'إلغاء أصناف بدأها المطبخ',
  service_exempt: 'إعفاء من رسوم الخدمة',
  delivery_fee_dropped: 'رسوم توصيل لم تُدفع',
  table_session_cancelled: 'إلغاء جلسة طاولة',
  table_session_cheap: 'جلسة طاولة بأقل من شروط المتجر',
  table_session_free: 'جلسة طاولة لم تُحتسب على طلب',
  loyalty_adjust: 'تعديل نقاط الولاء',
  stock_transferred: 'تحويل مخزون',
}

/** What the server may write into the log: whatever has a name for people here. */
export type ActivityAction = keyof typeof labels

/** What the store's log says of each action. A search by these names finds their keys in this order. */
export const activityActionLabels: Readonly<Record<string, string>> = labels

/**
 * A key without a label is returned as it is, so an entry with an unfamiliar action still shows
 * something. Object.hasOwn keeps inherited names out: plain indexing with 'constructor' would
 * yield a function instead of a string.
 */
export const activityActionLabel = (key: string): string =>
  Object.hasOwn(activityActionLabels, key) ? (activityActionLabels[key] ?? key) : key

/** On buttons the same words tell people what to do. */
const happened: Readonly<Record<string, string>> = {
  حذف: 'Deleted',
  إنشاء: 'Created',
  'تفعيل التحقق الثنائي': 'Two-factor authentication turned on',
  'إلغاء التحقق الثنائي': 'Two-factor authentication turned off',
  'إلغاء فاتورة': 'Sale voided',
  'استلام أمر شراء': 'Purchase order received',
  'إضافة منتج': 'Product added',
  'تعديل مخزون': 'Stock adjusted',
  'فتح وردية': 'Shift opened',
  'إغلاق وردية': 'Shift closed',
  'فتح درج النقدية': 'Cash drawer opened',
  'إضافة موظف': 'Employee added',
  'إضافة مريض': 'Patient added',
  'إضافة موعد': 'Appointment added',
  'إضافة مصروف': 'Expense added',
  'تسجيل مصروف': 'Expense added',
  'حذف مصروف': 'Expense deleted',
  'إنشاء سند': 'Voucher created',
  'عكس قيد': 'Entry reversed',
  'تغيير كلمة المرور': 'Password changed',
}

/** What has happened, for screens, which may be English. */
export const shownEvent = (label: string): string => withEnglish(label, happened[label] ?? inLanguage(label))

/**
 * For example, sale_voided gives 'إلغاء فاتورة', which `happened` turns into 'Sale voided';
 * void_sale has the same label and so reads the same. The label of shift_uncounted has no entry
 * there and goes through inLanguage.
 */
export const shownActivityAction = (key: string): string => shownEvent(activityActionLabel(key))

/** The actions whose names hold the text, as people see them. */
export function actionKeysMatching(text: string): string[] {
  // The log search passes an empty string here when nothing was typed; blank text names no action,
  // so it yields no keys.
  if (!text.trim()) return []
  const isFound = searched(text)
  // The two tests joined by || are evaluated before the ?: chooses, so either match yields the
  // key, and flatMap drops the empty arrays. In English the Arabic label still counts beside the
  // English wording. Matching is within the label: 'بيع' finds sale_completed and also
  // stock_negative_offline, whose label mentions a sale in brackets.
  return Object.entries(activityActionLabels).flatMap(([key, label]) =>
    isFound(label) || (getLanguage() === 'en' && isFound(shownEvent(label))) ? key : [],
  )
}

/**
 * Holds the bare 'delete' key alone. Specific deletions such as product_deleted are not in this
 * group, and expense_deleted falls under finance by its name.
 */
export const deleteActionSet: ReadonlySet<string> = new Set(['delete'])

/**
 * Feeds both the auth group and securityEventActions, so a key added here appears in both. The
 * supervisor PIN keys are added to the security list alone and stay out of the group.
 */
export const authActionSet: ReadonlySet<string> = new Set([
  'login',
  'logout',
  'login_failed',
  'password_change',
  'pin_change',
  'user_locked',
  'session_revoked',
  'device_revoked',
  'device_renamed',
  'device_forgotten',
  'passkey_registered',
  'passkey_deleted',
  'mfa_enrolled',
  'mfa_factor_deleted',
])

/**
 * Keys with the same label must all be listed: without sale_posted, entries that read 'بيع' like
 * the others would be absent from the sales group.
 */
export const salesActionSet: ReadonlySet<string> = new Set([
  'sale_completed',
  'refund_created',
  'exchange_created',
  'sale_voided',
  'void_sale',
  'sale',
  'sale_posted',
  'refund',
])

/** What the security page shows. */
export const securityEventActions: readonly string[] = [
  ...authActionSet,
  'delete',
  'supervisor_pin_set',
  'supervisor_pin_cleared',
  'supervisor_pin_approved',
  'supervisor_pin_failed',
  'account_deletion_requested',
]

/**
 * Matches anywhere in the key, so a new key such as one ending in _payment joins finance without
 * being listed, even if it has no label. Wording decides: supplier_payment matches, salary_paid
 * does not.
 */
export const isFinanceAction = (key: string): boolean => /payment|expense|purchase|journal|voucher/.test(key)

/**
 * A group added here needs its own branch in activityGroupActions, because whatever passes the
 * four checks there is treated as finance.
 */
export type ActivityGroup = 'all' | 'delete' | 'sales' | 'finance' | 'auth'

/** The keys that a group is searched by; null for all. `known` holds the keys that occur in the store's log. */
export function activityGroupActions(group: ActivityGroup, known: readonly string[]): string[] | null {
  // The sets are copied into new arrays, so a caller that changes its result leaves the shared
  // sets as they were.
  if (group === 'delete') return [...deleteActionSet]
  if (group === 'auth') return [...authActionSet]
  if (group === 'sales') return [...salesActionSet]
  if (group === 'all') return null
  // An empty list must not leave this function: `filled` in activity-log turns it into null, the
  // same value that 'all' gives, and the finance filter would be lost. With known = ['login'] the
  // filter leaves nothing, so ['__none__'] is returned.
  const finance = known.filter(isFinanceAction)
  // Nothing of the kind has happened: a key that no entry has.
  return finance.length > 0 ? finance : ['__none__']
}
