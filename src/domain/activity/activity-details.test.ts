/*
 * Feeds stored Arabic details to activityDetails with the language set to English and compares the
 * whole result. The action of a row decides which branch translates it, so the same kind of text
 * may be translated for one action and kept for another. Names that people typed must come back
 * unchanged, even where they contain a separator, as the last row shows for customer_payment.
 */
import { beforeAll, expect, it } from 'vitest'
import { setLanguage } from '#src/core/language/language.ts'
import { activityDetails } from './activity-details.ts'

// activityDetails returns the stored text untouched in any language but 'en', so this has to run
// before the rows.
beforeAll(() => setLanguage('en'))

// Rows are action, stored details, expected text. In 'بطاقة شحن — السعر: 5 ← 7' the split leaves
// the name first, followed by a dash, so it stays; 'السعر' stands before a colon and becomes
// 'Price'; the arrow is turned round.
it.each([
  ['sale_completed', 'INV-000455 — 425.33 — بيع بلا اتصال', 'INV-000455 — 425.33 — Sold offline'],
  [
    'settings.features',
    'الأطقم والحزم المجمّعة: مفعّل، التسعير المتدرج بالكمية: معطّل',
    'Bundles: Enabled, Prices by quantity: Disabled',
  ],
  [
    'staff_updated',
    'مدير الفرع — الدور: مدير المبيعات ← كاشير',
    'مدير الفرع — Role: Sales manager → Cashier',
  ],
  [
    'login_failed',
    'noura@shop.test — هذا الحساب موقوف — تواصل مع مالك المتجر',
    'noura@shop.test — This account is suspended — contact the store owner',
  ],
  [
    'shift_uncounted',
    'منى — المتوقع في الدرج: 500 — عدد بكلمة مرور سابقة لم يُحتسب: 0',
    'منى — Expected in Drawer: 500 — Counted under a former password, not taken: 0',
  ],
  ['fiscal_lock_changed', '2026-11-30 ← 2026-12-31', '2026-11-30 → 2026-12-31'],
  ['price_changed', 'بطاقة شحن — السعر: 5 ← 7', 'بطاقة شحن — Price: 5 → 7'],
  ['product_updated', 'مورفين — دواء مراقَب: نعم ← لا', 'مورفين — Controlled drug: Yes → No'],
  [
    'prescription_updated',
    'RX-000002 — الطبيب: د. ريم ← —، الأدوية: مورفين × 1 ← مورفين × 2، التشخيص',
    'RX-000002 — Doctor: د. ريم → —, Medicines: مورفين × 1 → مورفين × 2, Diagnosis',
  ],
  [
    'price_changed',
    'عرض الصيف — نوع الخصم: مبلغ ثابت ← اشترِ X واحصل Y، القاعدة، نشط: نعم ← لا',
    'عرض الصيف — Discount type: Fixed amount → Buy X, get Y, Rule, Active: Yes → No',
  ],
  ['product_updated', 'شهري — أسعار الكميات، الوحدات', 'شهري — Quantity prices, Units'],
  [
    'product_updated',
    'تلفاز — الاسم: ماء ← تلفاز، القسم: مياه ← أجهزة',
    'تلفاز — Name: ماء → تلفاز, Category: مياه → أجهزة',
  ],
  [
    'staff_password_reset',
    'نورة — أُلغي معها تطبيق المصادقة — أُلغيت معها مفاتيح المرور والبصمات',
    'نورة — the authenticator app went with the old one — passkeys and fingerprints went with the old one',
  ],
  [
    'settings_updated',
    'اسم النشاط: مطعم ← مقهى، المحافظ الإلكترونية',
    'Business name: مطعم → مقهى, E-wallets',
  ],
  [
    'sync',
    'INV-000456: الخصم اليدوي يحتاج صلاحية أو موافقة مشرف',
    'INV-000456: A manual discount needs permission or a supervisor’s approval',
  ],
  [
    'recurring_updated',
    'شهري — أسطر القيد، الدورة: شهري ← سنوي',
    'شهري — Entry lines, Frequency: Monthly → Yearly',
  ],
  ['table_session_cheap', 'SES-1 — حديقة — سعر الساعة: 100 ← 1', 'SES-1 — حديقة — Price per hour: 100 → 1'],
  ['opening_balances_posted', 'القيد الافتتاحي — أرصدة أول المدة', 'Opening entry — opening balances'],
  [
    'insurance_policy',
    'سالم — التعاونية · التحمّل %: 20 · ينتهي: 2027-12-31 ← بلا تأمين',
    'سالم — التعاونية · Co-payment %: 20 · Ends: 2027-12-31 → Not insured',
  ],
  [
    'insurance_share',
    'INV-000457: 230 على شركة التأمين بدل 184 حسب البوليصة',
    'INV-000457: 230 to the insurer instead of 184 by the policy',
  ],
  [
    'delete',
    'حذف تذكرة صيانة: RPR-000003 — هاتف — 200.00',
    'Repair ticket deleted: RPR-000003 — هاتف — 200.00',
  ],
  ['customer_payment', 'مدير، وشركاه: 90', 'مدير، وشركاه: 90'],
])('in English %s keeps names and says the rest: %s', (action, details, shown) => {
  // The comparison is exact, so separators count as well: the Arabic comma and the left arrow
  // change, while the dash and the middle dot stay.
  expect(activityDetails({ action, details })).toBe(shown)
})
