/**
 * Gives the English for selling without a connection: posting the queue, discarding an invoice,
 * recovery copies, connection status, full or failing storage, lost invoices and a wrong device
 * clock. Entries are found by their exact Arabic text, which is why two spellings of “Posting…”
 * that differ only in their vowel marks each have an entry. Several texts must fit a runtime
 * number, so the English uses numbered slots and word choices that the Arabic does without.
 */
export const texts: Record<string, string> = {
  'يُرحَّل…': 'Posting…',
  'يرحّل…': 'Posting…',
  'يرحّل الفواتير…': 'Posting invoices…',
  'جارٍ الترحيل…': 'Posting…',
  'ترحيل الآن': 'Post now',
  'بيع بلا معرّف لا يُحفظ في الطابور': 'A sale without an identifier cannot be queued',
  'خطأ غير متوقع أثناء الترحيل': 'Unexpected error while posting',
  'تعذّر تحديث البيانات المحلية': 'The local data could not be refreshed',
  'تعذّر تحديث البيانات المحلية: {}': 'The local data could not be refreshed: {}',
  'تجاهُل فاتورة بلا اتصال': 'Offline invoice discarded',
  'تجاهُل فاتورة بلا اتصال {} بقيمة {} ({} صنف، {})':
    'Offline invoice {} of {} discarded ({} {3:item|items}, {})',
  'تجاهُل فاتورة بلا اتصال {} بقيمة {} ({} صنف، {}) — سبب الفشل: {}':
    'Offline invoice {} of {} discarded ({} {3:item|items}, {}) — reason of failure: {5}',
  '— سبب الفشل: {}': '— reason of failure: {}',
  'سبب الفشل: {}': 'Reason of failure: {}',
  'محفوظ بأمان باسم منشئه — سيُرحَّل تلقائياً عند توفر صلاحيته':
    'Kept safely for the person who made it — posted when they sign in',

  'هذا الإصدار لا يعرف ترحيل عملية من نوع «{}»': 'This version cannot post operations of kind “{}”',

  // Recovery copy
  'حفظ نسخة استرجاع': 'Save a recovery copy',
  'تم حفظ نسخة الاسترجاع الاحتياطية على جهازك بنجاح': 'The recovery copy is saved on your device',
  'تعذّر تصدير ملف النسخة الاحتياطية': 'The backup file could not be exported',
  'تم استرجاع بيانات المتجر والإعدادات بنجاح': 'Store data and settings restored',
  'ملف النسخة الاحتياطية غير صالح': 'The backup file is not valid',
  'تعذّرت قراءة ملف النسخة الاحتياطية': 'The backup file could not be read',

  // Status
  'غير متصل · {} معلّقة': 'Offline · {} pending',
  'لم يتم بعد': 'Not yet',
  'منذ {} دقيقة': '{} {1:minute|minutes} ago',
  'منذ {} ساعة': '{} {1:hour|hours} ago',
  'منذ {} يوم': '{} {1:day|days} ago',
  'غير معروف — لم يُرَ الخادم في هذه الجلسة': 'Unknown — the server has not been seen in this session',
  'حالة الاتصال والبيع بلا اتصال': 'Connection and offline sales',
  'حالة الاتصال': 'Connection',
  'فواتير معلّقة': 'Pending invoices',
  'سندات ومصروفات وعملاء معلّقون': 'Pending vouchers, expenses and customers',
  'فواتير فاشلة': 'Failed invoices',
  'مُرحَّلة (7 أيام)': 'Posted (7 days)',
  'آخر ترحيل': 'Last posting',
  'البيانات المحلية': 'Local data',
  'لا نسخة محلية بعد': 'No local copy yet',
  'آخر اتصال بالخادم': 'Server last seen',
  'المحاولة التالية': 'Next attempt',
  'عند عودة الشبكة': 'When the network returns',
  'الآن…': 'Now…',
  'خلال {} ث': 'in {} s',
  'توثيق العمليات المعلّقة حسب الموظف (معزولة ومختومة رقمياً)':
    'Pending operations by employee (kept apart and sealed)',
  'فواتير: {}': 'Invoices: {}',
  'سندات/مصروفات: {}': 'Vouchers/expenses: {}',
  'ورديات: {}': 'Shifts: {}',
  'الأقسام العاملة بدون إنترنت (للكاشير والمحاسب):': 'What works offline (for cashiers and accountants):',
  'نقطة البيع والورديات': 'Till and shifts',
  'إضافة وبحث العملاء': 'Adding and finding customers',
  'الأصناف والتقارير المحاسبية': 'Items and accounting reports',
  'حماية البيانات والإعدادات حتى بعد حذف التطبيق': 'Keep data and settings even if the app is removed',
  'تحديث البيانات المحلية': 'Refresh local data',
  'طابور العمل بلا اتصال غير جاهز بعد': 'The offline queue is not ready yet',
  'لا يزال الاتصال مقطوعاً — سيُعاد تلقائياً عند العودة':
    'Still offline — it will be tried again when the connection returns',
  'تم ترحيل الفواتير والسندات والمصروفات وتحديث النظام':
    'Invoices, vouchers and expenses are posted and the system is up to date',
  'بقيت عمليات لم تُرحَّل — راجع الفواتير المعلّقة':
    'Some operations are still not posted — see the pending invoices',
  'حُدِّثت نسخة الكاشير والمحاسبة المحلية بالكامل': 'The local till and accounting data are up to date',
  'امتلأت مساحة التخزين في هذا الجهاز — احذف ما لا تحتاجه من ملفاته ثم أعد المحاولة':
    'This device has no space left — delete files that you do not need, then try again',
  'تعذّر الحفظ على هذا الجهاز — أغلق المتصفح وافتحه من جديد، ولا تستخدم نافذة التصفح الخاص':
    'This device could not save — close the browser and open it again, and do not use a private window',
  'مسح المتصفح فواتير لم تصل إلى الخادم': 'The browser has deleted invoices that were not on the server yet',
  'فُقدت من هذا الجهاز {}، وآخر رقم مؤقت كان {}. أعد إدخالها من الإيصالات المطبوعة.':
    'This device has lost {#}; the last provisional number was {2}. Enter them again from the printed receipts.',
  فهمت: 'Got it',
  'ساعة هذا الجهاز': 'This device’s clock',
  'متأخرة {}': '{#} behind',
  'متقدمة {}': '{#} ahead',
  'صحّح ساعة هذا الجهاز وتاريخه من إعداداته. يبيع حتى ذلك بوقت الخادم، وما يُباع بعد تشغيله بلا اتصال قد يُسجَّل في يوم خاطئ.':
    'Set this device’s clock and date right in its settings. Until then it sells by the server’s time, and what it sells after a start without a connection may be booked on a wrong day.',
}
