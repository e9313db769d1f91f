/**
 * Translates customer fields, document statuses, and the results of saving customers and their
 * payments. The offline texts say that a record is kept on the device and will sync or be posted
 * later, which must stay distinct from a finished posting, or a user could take a waiting payment
 * for a posted one.
 */
export const texts: Record<string, string> = {
  'العميل (مسجَّل)': 'Customer (registered)',
  'العميل — اكتب للبحث أو أدخل اسماً': 'Customer — type to search or enter a name',
  'فكّ ربط العميل': 'Unlink customer',
  'هاتف العميل': 'Customer’s phone',

  'بانتظار الإرسال': 'To be sent',
  مُرسلة: 'Sent',
  معتمدة: 'Approved',
  مسدَّدة: 'Paid',

  'رقم الهاتف غير صحيح': 'Invalid phone number',
  'لم يُرجِع الخادم العميل المُنشأ': 'The server did not return the new customer',
  'لم يُرجِع الخادم العميل المُحدَّث': 'The server did not return the updated customer',
  'تم حفظ العميل «{}» محلياً بلا إنترنت — يمكنك التعامل معه فوراً وسيُزامَن تلقائياً':
    'Customer “{}” is saved offline — use it right away; it syncs automatically',
  'مبلغ الدفعة يجب أن يكون أكبر من صفر': 'The payment must be greater than zero',
  'تم حفظ دفعة العميل محلياً ({}) — ستُرحَّل تلقائياً عند عودة الإنترنت':
    'The customer payment is saved offline ({}) — it is posted when the internet returns',
}
