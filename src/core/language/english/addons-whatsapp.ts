/**
 * Supplies the English wording for WhatsApp invoices and debt reminders, loaded once a screen asks
 * for `addons-whatsapp` or `addons`. Two kinds of braces occur. Names such as `{customer}` and
 * `{vatLine}` are shown to the user as the placeholders of a message template, so they stay the
 * same in both languages and must not be translated. The empty `{}` in `International: +{}` takes
 * a value, and the plus sign is already in the text: 966 gives `+966`, while a value with its own
 * plus would show two.
 */
export const texts: Record<string, string> = {
  'حفظ القوالب': 'Save templates',
  'تم حفظ قوالب واتساب': 'WhatsApp templates saved',
  'تعذّر حفظ قوالب واتساب': 'The WhatsApp templates could not be saved',
  'إعدادات وقوالب رسائل واتساب': 'WhatsApp settings and message templates',
  'مفتاح الدولة الافتراضي لأرقام الجوال': 'Default country code of mobile numbers',
  'المملكة العربية السعودية (+966)': 'Saudi Arabia (+966)',
  'الجمهورية اليمنية (+967)': 'Yemen (+967)',
  'الإمارات العربية المتحدة (+971)': 'United Arab Emirates (+971)',
  'جمهورية مصر العربية (+20)': 'Egypt (+20)',
  'دولة الكويت (+965)': 'Kuwait (+965)',
  'دولة قطر (+974)': 'Qatar (+974)',
  'مملكة البحرين (+973)': 'Bahrain (+973)',
  'سلطنة عُمان (+968)': 'Oman (+968)',
  'المملكة الأردنية الهاشمية (+962)': 'Jordan (+962)',
  'جمهورية العراق (+964)': 'Iraq (+964)',
  'جمهورية السودان (+249)': 'Sudan (+249)',
  'رقم جوال للتجربة السريعة': 'Mobile number for a quick test',
  'الدولي: +{}': 'International: +{}',
  'قالب رسالة الفاتورة بعد البيع — الرموز المتاحة: {customer} · {store} · {invoice} · {total} · {vatLine}':
    'Message after a sale — placeholders: {customer} · {store} · {invoice} · {total} · {vatLine}',
  'قالب تذكير المديونية — الرموز المتاحة: {customer} · {store} · {balance}':
    'Reminder of a debt — placeholders: {customer} · {store} · {balance}',
  'معاينة حية لرسالة الفاتورة': 'Live preview of the sale message',
  'إرسال تجريبي عبر واتساب': 'Send a test by WhatsApp',
  'تذكير العملاء ذوي الأرصدة المستحقة': 'Remind customers who owe money',
  'لا توجد مديونيات مستحقة حالياً على العملاء.': 'No customer owes money at present.',
  'بلا رقم جوال': 'No mobile number',
  'إرسال تذكير': 'Send reminder',

  // Elsewhere
  'إرسال الفاتورة عبر واتساب': 'Send invoice by WhatsApp',
  'إضافة فواتير وتنبيهات واتساب': 'WhatsApp invoices and reminders add-on',
  'إرسال فواتير البيع وتذكيرات الذمم مباشرة عبر واتساب بصيغة الأرقام السعودية والدولية.':
    'Sends invoices and reminders of debts by WhatsApp, to Saudi and international numbers.',
  'قوالب واتساب': 'WhatsApp templates',
}
