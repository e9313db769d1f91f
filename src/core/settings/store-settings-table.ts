/*
 * Defines the settings of a store as a table of rows and reads single values from it. A row knows
 * its label, its default and how a stored text becomes a typed value. storeSetting picks the row
 * by key, takes the saved text or the row's default, and has the row convert it. Some defaults are
 * computed at each read from the store's record, its country or another stored key, so both the
 * stored settings and the record have to be passed along.
 */
import { countryProfile, resolveCountryCode } from '../countries.ts'
import {
  anyFigure,
  choice,
  figure,
  flag,
  list,
  namedWords,
  numberOrDefault,
  type StoredSettings,
  type StoreRecord,
  settingText,
  type ValueOf,
  wholeFigure,
  words,
} from './setting-kinds.ts'

const countryOf = (stored: StoredSettings, store: StoreRecord) =>
  countryProfile(resolveCountryCode(store.country, stored.country))

/**
 * Stands outside the table because the tax_rate row spreads it and also calls its original
 * `fault`, which that row replaces.
 */
const taxRate = figure('نسبة الضريبة %', 'نسبة الضريبة', (stored, store) =>
  String(countryOf(stored, store).defaultTaxRate),
)

/**
 * What every device of the store shares and the settings page edits. Screens, receipts and the server's procedures read
 * these through `storeSetting`, so that all go by the same default.
 */
export const storeSettingsTable = {
  business_name: namedWords('اسم النشاط', (_, store) => store.name?.trim() || ''),
  business_phone: words('رقم هاتف المنشأة'),
  currency: namedWords(
    'العملة الأساسية',
    (stored, store) => store.currency || countryOf(stored, store).currency,
  ),
  /** Kept equal to the rate of the default tax template, by the server. */
  tax_rate: {
    ...taxRate,
    neverEmpty: true,
    // Adds an upper limit to the check of `figure`: 100 passes, 101 is refused. Blank counts as 0
    // here and is accepted by both checks, since a blank rate falls back to the country's default.
    fault: (typed: string) =>
      numberOrDefault(typed, 0) > 100 ? 'نسبة الضريبة غير صحيح' : (taxRate.fault?.(typed) ?? null),
  },
  tax_number: namedWords('الرقم الضريبي', ({ vat_number }) => vat_number ?? ''),
  cr_number: words('رقم السجل التجاري'),
  company_address: namedWords('العنوان المختصر للمنشأة', ({ business_address }) => business_address ?? ''),
  receipt_header: words('رأس الفاتورة'),
  receipt_footer: words('تذييل الفاتورة', 'شكراً لزيارتكم'),
  receipt_template: choice(
    'تصميم الفاتورة',
    { classic: 'كلاسيكي', modern: 'عصري', compact: 'مدمج', elegant: 'أنيق', detailed: 'تفصيلي' },
    'classic',
  ),
  receipt_lang: choice('لغة تسميات الإيصال', { ar: 'عربي', en: 'إنجليزي', both: 'عربي / إنجليزي' }, 'ar'),
  invoice_prefix: {
    ...words('بادئة الفاتورة', 'INV'),
    // An empty prefix that was saved still counts as saved in settingText, so the default has to
    // come in here: a blank text gives INV.
    value: (text: string, usual: string) => text.trim() || usual,
  },
  invoice_counter: wholeFigure('عداد الفواتير', 'العداد', 0),
  barcode_prefix: words('بادئة الباركود'),
  barcode_digits: wholeFigure('عدد الأرقام', 'عدد الأرقام', 6),
  barcode_counter: wholeFigure('عداد الباركود', 'العداد', 0),
  paper_size: choice<'58' | '80' | 'a5' | 'a4'>(
    'حجم ورق الطابعة',
    {
      58: '58mm — طابعة حرارية صغيرة',
      80: '80mm — طابعة حرارية عادية',
      a5: 'A5 — نصف ورقة مكتبية',
      a4: 'A4 — ورقة مكتبية كاملة',
    },
    '80',
  ),
  backdate_sales_enabled: flag('تحديد يوم البيع في الكاشير'),
  require_supervisor_pin: flag('اشتراط رمز موافقة المشرف (PIN) للخصومات والمرتجعات'),
  default_due_days: wholeFigure('أيام الاستحقاق الافتراضية', 'أيام الاستحقاق', 30),
  /** So many days late, a customer gets no further credit; 0 never holds anybody back. */
  credit_hold_days: wholeFigure('حجز الائتمان بعد تأخّر (أيام)', 'أيام التأخّر', 0),
  credit_limit_mode: choice(
    'عند تجاوز حد الائتمان',
    { block: 'منع البيع', warn: 'تحذير مع السماح' },
    'block',
  ),
  invoice_tafqeet: flag('المبلغ كتابةً (تفقيط)', '1'),
  invoice_show_balance: flag('رصيد العميل على الفاتورة', '1'),
  loyalty_enabled: flag('تفعيل نقاط الولاء'),
  loyalty_earn_rate: anyFigure('نقاط لكل 100 من العملة', 'النقاط', 1),
  loyalty_redeem_value: anyFigure('قيمة النقطة عند الاستبدال', 'قيمة النقطة', 0, 'loyalty_redeem_rate'),
  cost_centers: words('مراكز التكلفة'),
  exchange_rates: list('أسعار صرف العملات', ['code', 'rate'], {
    reads: ({ code }) => code !== '',
    // A row with a code but no rate above 0 can still be edited, because `reads` lets it through,
    // but it is neither used nor written.
    writes: ({ code, rate }) => code.trim() !== '' && numberOrDefault(rate, 0) > 0,
    // Runs after `writes`, so the rate is already known to be above 0 and the fallback is not what
    // gets stored.
    stores: (row) => ({ ...row, rate: String(numberOrDefault(row.rate, 0)) }),
  }),
  wallets: list('المحافظ الإلكترونية', ['name', 'number']),
  weight_barcode_format: words('باركود الوزن / السعر المدمج'),
  pos_quick_keys_enabled: choice<'' | '1' | '0'>(
    'إظهار الشريط',
    { '': 'حسب النشاط', 1: 'ظاهر دائماً', 0: 'مخفي دائماً' },
    '',
  ),
}

export type StoreSettingKey = keyof typeof storeSettingsTable

export type StoreSetting<Key extends StoreSettingKey> = ValueOf<(typeof storeSettingsTable)[Key]>

/** What the store goes by, whether it was ever saved or not. */
export function storeSetting<Key extends StoreSettingKey>(
  key: Key,
  stored: StoredSettings,
  store?: StoreRecord,
): StoreSetting<Key> {
  const row = storeSettingsTable[key]
  // The default is passed a second time for saved texts that make no sense. For default_due_days,
  // nothing saved gives the text 30 and so the number 30, and a saved `abc` also ends as 30. For
  // tax_rate, an unreadable text falls back to the rate of the country.
  return row.value(
    settingText(row, stored[key], stored, store),
    row.usual(stored, store ?? {}),
  ) as StoreSetting<Key>
}
