/**
 * Holds the English for insurers, their claims and payments, and for splitting a sale between
 * patient and insurer. The insurer's share of an invoice has two keys, with and without a
 * bracketed value, so the shorter one leaves no empty brackets. 'Owed by {} of {}' has no noun of
 * its own and reads well only if the second value brings one, as “5 companies” does. The payment
 * messages mark out a range: with 500 owed, 0 and 501 are both outside it. A credit limit of 0
 * means no limit, not that nothing may be owed. “Policy” needs two keys because Arabic writes the
 * definite form differently.
 */
export const texts: Record<string, string> = {
  'الرصيد الحالي (ذمم على الشركة)': 'Present balance (owed by the company)',
  'لا حركات بعد': 'No entries yet',
  'تظهر هنا حصص التأمين من الفواتير وسدادات الشركة':
    'Insured parts of invoices and the company’s payments appear here',
  // Insurers
  'ابحث باسم الشركة أو الهاتف أو الرقم الضريبي...': 'Search by company, phone or tax number…',
  'إضافة شركة': 'Add company',
  'لا شركات تأمين بعد': 'No insurance companies yet',
  'أضف الشركة ثم اربط بوليصة المريض في نموذج العميل ⇒ يُقسَّم الدفع تلقائياً في الكاشير':
    'Add one, then enter the patient’s policy in their customer form → the till splits the payment automatically',
  'هل تريد حذف شركة التأمين "{}"؟ يُرفض الحذف إن كانت لها فواتير أو سدادات.':
    'Delete the insurance company “{}”? One with invoices or payments cannot be deleted.',
  'ض:': 'VAT:',
  'حصص التأمين': 'Insurer’s shares',
  'السدادات والمرتجعات': 'Payments and refunds',
  'حصة التأمين — فاتورة {}': 'Insurer’s share — invoice {}',
  'حصة التأمين — فاتورة {} ({})': 'Insurer’s share — invoice {} ({})',
  'سداد من الشركة': 'Payment from the company',

  // Editor
  'تعديل شركة التأمين': 'Edit insurance company',
  'تعذّر حفظ شركة التأمين': 'The insurance company could not be saved',
  'اسم الشركة *': 'Company name *',
  'سقف الذمم (0 = بلا حد)': 'Credit limit (0 = none)',

  // Payment
  'سداد من': 'Payment from',
  'تسجيل السداد': 'Record payment',
  'الذمم الحالية': 'Owed now',
  'طريقة السداد': 'Paid by',
  'مرجع / ملاحظات': 'Reference / notes',
  'المبلغ يجب أن يكون أكبر من صفر': 'The amount must be above zero',
  'المبلغ يتجاوز ذمم الشركة ({})': 'The company owes less than that ({})',
  'تم تسجيل السداد — رصيد الشركة بعده {}': 'Payment recorded — the company now owes {}',
  'حدث خطأ أثناء تسجيل السداد': 'The payment could not be recorded',

  // Claims
  'حالة المطالبة': 'Claim status',
  'الحالة: {}': 'Status: {}',
  'مطالبة التأمين ⇒ {}': 'Insurance claim → {}',
  'لا مطالبات ضمن الفلتر': 'No claims match',
  'تُنشأ المطالبة تلقائياً حين يُقسَّم الدفع في الكاشير على شركة تأمين':
    'A claim is made automatically when the till splits a payment with an insurance company',
  '{} مطالبة': '{} {1:claim|claims}',
  'حصص الشركات:': 'Insurers’ shares:',
  'الشركة / المريض': 'Company / patient',
  بوليصة: 'Policy',
  البوليصة: 'Policy',
  'حصة الشركة': 'Insurer’s share',
  التحمّل: 'Co-payment',
  'مطالبات التأمين — {}': 'Insurance claims — {}',
  'لا مطالبات ضمن الفترة': 'No claims in this period',
  'حسب الشركة': 'By company',
  'حسب الحالة': 'By status',
  'إجمالي حصص الشركات:': 'All insurers’ shares:',

  // Dashboard card
  'ذمم التأمين': 'Owed by insurers',
  'تعذّر تحميل ذمم التأمين': 'What insurers owe could not be loaded',
  '{} من {} شركة مدينة': 'Owed by {} of {}',
  '{} شركة': '{} {1:company|companies}',
  'مطالبة بانتظار الإرسال': 'Claims to be sent',

  // Customer form
  'شركة التأمين': 'Insurance company',
  'لا شركات — أضفها من شاشة التأمين': 'None yet — add them on the insurance page',
  'بلا تأمين': 'Not insured',
  'نسبة التحمّل % (يدفعها المريض)': 'Co-payment % (paid by the patient)',
  'رقم البوليصة': 'Policy number',
  'رقم العضوية': 'Member number',
  'الفئة / الخطة': 'Class / plan',

  // Checkout
  عضوية: 'Member',
  'تحميل حصة التأمين على الشركة': 'Bill the insurer its share',
  'البوليصة منتهية ({}) — تُفوتَر كاملةً على المريض': 'Policy expired ({}) — the patient pays all of it',
  'التحمّل %': 'Co-payment %',
  'نسبة التحمّل': 'Co-payment percent',
  'حصة المريض': 'Patient pays',
  'حصة الشركة (ذمة)': 'Insurer owes',
}
