/**
 * Provides the English for sales leads, from their status and source names to the list, the
 * conversion into a customer, and the form. Each entry is found by its Arabic text, and short
 * names such as “Qualified” are entries of their own. They can therefore be placed into a framing
 * text like “Status: {}”, which translates only the words around the slot.
 */
export const texts: Record<string, string> = {
  جديد: 'New',
  'تم التواصل': 'Contacted',
  مؤهَّل: 'Qualified',
  'تم التحويل': 'Converted',
  مفقود: 'Lost',
  'اتصال هاتفي': 'Phone call',
  'زيارة ميدانية': 'Visit',
  'وسائل التواصل': 'Social media',
  'ترشيح عميل': 'Referral',
  معرض: 'Trade fair',

  // The list
  'بحث بالاسم أو الهاتف أو الشركة': 'Search by name, phone or company',
  'لا يوجد عملاء محتملون بعد': 'No leads yet',
  'سجّل كل فرصة بيع هنا وتابعها حتى تتحوّل إلى عميل فعلي':
    'Record every opportunity here and follow it up until it becomes a customer',
  'متابعات اليوم': 'Follow up today',

  'مصدر: {}': 'Source: {}',
  'مصدر:': 'Source:',
  'قيمة متوقعة': 'Expected',
  'القيمة المتوقعة': 'Expected value',
  'المتابعة القادمة': 'Next follow-up',
  'بلا متابعة': 'None set',

  // What is done with one
  'الحالة: {}': 'Status: {}',
  'الحالة الآن: {}': 'Status is now: {}',
  'العميل المحتمل محوَّل — لا يمكن تغيير حالته': 'This lead is a customer: its status can’t change',
  'تحويل إلى عميل': 'Convert to customer',
  'سيُنشأ عميل جديد باسم "{}" وتُنقل بياناته (الهاتف والبريد والملاحظات)، ثم تصبح حالته «تم التحويل».':
    'A new customer “{}” gets the phone, email and notes, and the lead becomes “Converted”.',
  'أُنشئ العميل "{}" ويمكن الآن البيع له من نقطة البيع وشاشة العملاء.':
    'Customer “{}” was created. You can now sell to them at the till.',
  'تعذّر التحويل': 'Could not convert',
  'تعذّر تحويل العميل المحتمل': 'The lead could not be converted',
  'حذف عميل محتمل': 'Delete lead',
  'تم الحذف': 'Deleted',

  // The form
  'تعديل عميل محتمل': 'Edit lead',
  'إضافة عميل محتمل': 'Add lead',
  'هذا العميل المحتمل محوَّل إلى عميل فعلي.': 'This lead is a customer already.',
  'الشركة (اختياري)': 'Company (optional)',
  'البريد الإلكتروني (اختياري)': 'Email (optional)',
  'القيمة المتوقعة (اختياري)': 'Expected value (optional)',
  'المصدر (اختياري)': 'Source (optional)',
  'المسؤول عن المتابعة (اختياري)': 'Who follows up (optional)',
  'بلا موعد': 'No date',
  'أدخل الاسم': 'Enter the name',
  'رقم هاتف غير صحيح': 'Invalid phone number',
  'بريد إلكتروني غير صحيح': 'Invalid email address',
  'تم التحديث': 'Updated',
  'تم إضافة العميل المحتمل': 'Lead added',
  'تعذّر الحفظ': 'Could not save',
  'هل تريد حذف "{}"؟': 'Delete “{}”?',
}
