/**
 * Gives the English for expiry dates and batches on the page, the dashboard card, the report and
 * in settings. The windows of 30, 60 and 90 days are whole phrases with keys of their own, so
 * another fixed window needs its own entries. Other texts take the day count as a value: 30, 4 and
 * 250 turn 'Expires within {} days: {} · {}' into “Expires within 30 days: 4 · 250”. Plain slots
 * fill from left to right, so their order must follow the Arabic key.
 */
export const texts: Record<string, string> = {
  '30 يوماً': '30 days',
  '60 يوماً': '60 days',
  '90 يوماً': '90 days',
  'خلال {}': 'Within {}',
  'أيام الصلاحية': 'Days ahead',

  // Page
  '{} صنف · إجمالي الكمية {}': '{} {1:item|items} · total quantity {}',
  'لا توجد منتجات مطابقة': 'Nothing on the shelf has expired or will soon',
  التشغيلة: 'Batch',
  'تاريخ الصلاحية': 'Expiry date',

  // Dashboard card and report
  'الصلاحية والدفعات': 'Expiry and batches',
  'التنبيهات ({} يوماً)': 'Alerts ({} days)',
  'منتهية · {}': 'Expired · {}',
  'خلال 30 يوماً': 'Within 30 days',
  'خلال 60 يوماً': 'Within 60 days',
  'خلال 90 يوماً': 'Within 90 days',
  'منتهية: {} · {}': 'Expired: {} · {}',
  'تنتهي خلال {} يوماً: {} · {}': 'Expires within {} days: {} · {}',
  'لا أصناف منتهية أو قريبة الانتهاء': 'Nothing has expired or will soon',
  'قيمة التكلفة': 'Cost value',
  'الصلاحية والدفعات — خلال {} يوماً': 'Expiry and batches — within {} days',
  '{} منتهية · {} قريبة': '{} expired · {} soon',

  // Settings
  'تم حفظ إعداد الصلاحية': 'Expiry setting saved',
  'أيام التنبيه الافتراضية': 'Warn ahead by',
  'حجب المنتهية في البيع:': 'Expired goods at the till:',
  'مفعّل دائماً — الكاشير يرفض بيع صنف أو دفعة منتهية الصلاحية (FEFO يتخطّى المنتهية ويرفض إن لم يكفِ الباقي)، والمُرحَّل من وضع عدم الاتصال يُقبل بتحذير مسجَّل.':
    'always blocked — the till refuses items and batches that have expired (FEFO skips expired batches and refuses when the rest is not enough); what was sold offline is accepted, with a warning on record.',
}
