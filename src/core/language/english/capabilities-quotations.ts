/**
 * Covers quotations, sales representatives and credit terms in English, from the list and editor
 * to the reports and settings. English can reorder values by naming their position: an amount of
 * 300, terms of 30 days and 12 days late give “300 overdue: 12 days past the customer’s terms (30
 * days)”, though the Arabic puts the terms second. Swapping those numbers would show the wrong
 * days without any error. “Expired” is a status someone sets, while “Past its date” follows from
 * the date, which is why the report counts quotations past their date but not marked. For the
 * credit hold, 0 days means off, and only a longer delay than the set number counts.
 */
export const texts: Record<string, string> = {
  // Statuses
  مقبول: 'Accepted',
  'محوّل لفاتورة': 'Invoiced',
  منتهي: 'Expired',

  // List
  'عرض جديد': 'New quotation',
  'ابحث برقم العرض أو العميل...': 'Search by quotation no. or customer…',
  'لا توجد عروض أسعار': 'No quotations',
  'انتهت صلاحيته': 'Past its date',
  'ينتهي قريباً': 'Expires soon',
  'صالح حتى': 'Valid until',
  'تقرير عروض الأسعار': 'Quotations',
  'رقم العرض': 'Quotation no.',
  'تحويل لفاتورة (نقطة البيع)': 'Sell at the till',
  'تحميل كقائمة جاهزة (قالب)': 'Load as a ready list (template)',
  'تحديد كمقبول': 'Mark as accepted',
  'تحديد كمحوّل': 'Mark as invoiced',
  'تحديد كمنتهٍ': 'Mark as expired',
  'إرجاع لمسودة': 'Back to draft',
  'حذف عرض السعر': 'Delete quotation',
  'هل تريد حذف العرض "{}"؟': 'Delete “{}”?',
  'عرض محوّل مسبقاً': 'Already invoiced',
  'العرض {} محوّل لفاتورة سابقاً. هل تريد تحميله في نقطة البيع مرة أخرى؟':
    'Quotation {} has already been invoiced. Load it at the till again?',
  'تحميل مجدداً': 'Load again',
  'تم تحميل عرض السعر {} في نقطة البيع': 'Quotation {} is loaded at the till',
  'أسعار العرض لم تعد سارية — حُمِّلت بنوده بأسعار اليوم وبلا خصوماته':
    'The quoted prices no longer hold — its items were loaded at today’s prices, without its discounts',
  'حُمِّلت بنود {} في نقطة البيع كقائمة جاهزة': 'The items of {} are loaded at the till as a ready list',

  // Editor
  'عرض سعر جديد': 'New quotation',
  'تعديل عرض السعر': 'Edit quotation',
  'الضريبة ({}٪)': 'Tax ({}%)',
  'اعتماد أسعار عرض السعر': 'Approve the quotation’s prices',
  'الخصم: {} — الإجمالي: {}': 'Discount: {} — total: {}',
  'تعذّر حفظ عرض السعر': 'The quotation could not be saved',

  // Trade terms at the till
  'مندوب البيع': 'Sales representative',
  'بلا مندوب': 'No representative',
  'شروط الائتمان:': 'Credit terms:',
  'يوماً — يستحق': 'days — due',
  'ائتمان محجوز: على العميل متأخّرات {} منذ {} يوماً (تتجاوز {} يوماً المسموحة) — حصّل المتأخّر قبل بيع آجل جديد':
    'Credit on hold: {} overdue for {} days (more than the {} allowed) — collect it before selling on account again',
  'على العميل متأخّرات {} تجاوزت شروطه ({} يوماً) بـ {} يوماً':
    '{} overdue: {3} {3:day|days} past the customer’s terms ({2} days)',

  // Reports
  'عروض الأسعار — {}': 'Quotations — {}',
  'تعذّر تحميل تقرير العروض': 'The quotations report could not be loaded',
  'لا عروض أسعار في هذه الفترة': 'No quotations in this period',
  'محوّلة لفواتير': 'Invoiced',
  'نسبة التحويل': 'Conversion',
  'قيمة المحوّل': 'Value invoiced',
  'منتهية بلا وسم': 'Past date, not marked',
  'معلّقة الآن:': 'Open now:',
  'تذكير الصلاحية — تنتهي خلال 7 أيام أو انتهت': 'Reminder — expiring within 7 days, or expired',
  'المبيعات بالمندوب — {}': 'Sales by representative — {}',
  'تعذّر تحميل تقرير المندوبين': 'The representatives report could not be loaded',
  'لا فواتير بمندوب في هذه الفترة — اختر المندوب في حوار الدفع':
    'No invoices with a representative in this period — choose one in the payment dialog',
  المندوب: 'Representative',
  'المبيعات بالمندوب': 'Sales by representative',
  'نسبة العمولة': 'Commission rate',
  'شروط الائتمان والمتأخّرات — الحال الآن': 'Credit terms and overdue — as of now',
  'تعذّر تحميل شروط الائتمان': 'The credit terms could not be loaded',
  'لا عملاء عليهم رصيد آجل': 'No customers owe anything',
  '{} يوماً': '{} {1:day|days}',
  'محجوز · متأخّر {} يوماً': 'On hold · {} {1:day|days} late',
  'متأخّر {} ({} يوماً)': '{} overdue ({} {2:day|days})',
  منتظم: 'On time',
  'شروط الائتمان والمتأخّرات': 'Credit terms and overdue',
  'الشروط (يوم)': 'Terms (days)',
  المفتوح: 'Open',
  المتأخّر: 'Overdue',
  'أقدم تأخّر (يوم)': 'Oldest overdue (days)',
  محجوز: 'On hold',

  // Settings
  'عروض الأسعار وشروط الائتمان': 'Quotations and credit terms',
  'أدخل عدد أيام صحيحاً (0 = معطّل)': 'Enter a whole number of days (0 = off)',
  'تم حفظ إعدادات العروض والائتمان': 'Quotation and credit settings saved',
  'صلاحية العرض الافتراضية (أيام)': 'Default validity of a quotation (days)',
  'شروط العرض (تُطبع في ذيل عرض السعر)': 'Terms (printed at the foot of the quotation)',
  'الجملة — شروط الائتمان': 'Wholesale — credit terms',
  'أيام الاستحقاق الافتراضية (لعميل بلا شروط)':
    'Default days until due (customers without terms of their own)',
  'حجز الائتمان بعد تأخّر (أيام) — 0 = معطّل': 'Hold credit when overdue by (days) — 0 = off',
  'عميل عليه فاتورة متأخّرة أكثر من هذا العدد يُحذَّر الكاشير عند بيع آجل جديد':
    'When a customer has an invoice overdue by more than this, the cashier is warned before selling on account again',
  'شروط كل عميل (أيام) تُضبط في حوار العميل — «شروط الائتمان».':
    'A customer’s own terms (days) are set in the customer’s form — “Credit terms”.',
}
