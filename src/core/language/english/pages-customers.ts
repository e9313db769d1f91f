/**
 * Covers customers in English: the list and its debt filters, one customer’s details, the form,
 * payments and deposits, and special prices. The Arabic text is the key, and small differences
 * make separate entries: the search prompt exists with and without three dots, and “Special
 * prices” with and without a trailing dash. The typed dots in a key must stay three full stops,
 * even though the English uses a single ellipsis character.
 */
export const texts: Record<string, string> = {
  // The list
  المديونون: 'In debt',
  مديونون: 'In debt',
  'تجاوزوا السقف': 'Over the limit',
  'بدون مديونية': 'No debt',
  'إجمالي العملاء': 'Customers',
  'إجمالي المديونية': 'Total debt',
  المديونية: 'Debt',
  'عملاء جملة': 'Wholesale',
  'ابحث بالاسم أو رقم الهاتف...': 'Search by name or phone…',
  'ابحث بالاسم أو رقم الهاتف': 'Search by name or phone',
  '{}% من السقف': '{}% of limit',

  // One customer
  'هل تريد حذف العميل "{}"؟ لا يمكن التراجع عن هذا الإجراء.': 'Delete customer “{}”? This can’t be undone.',
  'تم حذف العميل': 'Customer deleted',
  'شروط الائتمان': 'Terms',
  '{} يوماً': '{} {1:day|days}',
  'لا توجد معلومات إضافية': 'Nothing else is known',
  'الرصيد المستحق': 'Balance due',
  'سداد بانتظار الإرسال:': 'Paid here, not sent yet:',
  'أسعار خاصة': 'Special prices',
  'سجل السدادات': 'Payments',
  'لا توجد سدادات': 'No payments yet',
  '(أمانة)': '(deposit)',
  'إجمالي مدين': 'Total debit',
  'إجمالي دائن': 'Total credit',

  // The form
  'تعذّر حفظ العميل، حاول مجددًا': 'Could not save the customer: try again',
  'الرقم الضريبي (للفواتير الضريبية B2B)': 'VAT number (for B2B tax invoices)',
  'سقف الدين (0 = بدون حد)': 'Credit limit (0 = none)',
  'نوع العميل': 'Customer type',
  تجزئة: 'Retail',
  'قائمة الأسعار': 'Price list',
  الافتراضية: 'Default',

  // A payment
  'نوع السداد': 'Kind of payment',
  'تسجيل سداد': 'Record payment',
  'تأكيد السداد': 'Record',
  'المديونية الحالية:': 'Owes now:',
  'أمانات محفوظة:': 'Deposits held:',
  'سداد دين': 'Pay off debt',
  'الأمانة تُسجَّل رصيداً دائناً للعميل ويمكن استخدامها في مشترياته القادمة':
    'A deposit is held for the customer’s later purchases',
  'مبلغ السداد *': 'Amount paid *',
  'مبلغ الأمانة *': 'Deposit *',
  'أدخل المبلغ': 'Enter the amount',

  'تم تسجيل سداد {} بنجاح': 'Payment of {} recorded',
  'تم تسجيل أمانة {} بنجاح': 'Deposit of {} recorded',
  'حدث خطأ أثناء تسجيل السداد': 'The payment could not be recorded',

  // Special prices
  'أسعار خاصة —': 'Special prices —',
  'لا توجد أسعار خاصة — الأسعار العامة تُطبَّق على هذا العميل':
    'No special prices — this customer pays the general ones',
  'السعر الخاص': 'Special price',
  'إضافة سعر خاص': 'Add special price',
  'تعديل سعر خاص': 'Edit special price',
  'حذف السعر الخاص؟': 'Delete the special price?',
  'اختر المنتج وأدخل سعراً صحيحاً': 'Choose a product and enter a valid price',
  'تعديل العميل': 'Edit customer',
  'إضافة عميل': 'Add customer',
  'ليس رقماً ضريبياً سعودياً (15 رقماً يبدأ وينتهي بالرقم 3): تصدر لهذا العميل فواتير مبسّطة لا ضريبية.':
    'Not a Saudi VAT number (15 digits, the first and last a 3): this customer gets simplified invoices, not tax invoices.',
}
