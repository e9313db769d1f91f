/**
 * Supplies English for messages about preorders, their deposits and timed table sessions, keyed by
 * the Arabic sentence. Numbered slots count the Arabic values from 1 and let English change their
 * order. The first entry needs this, because Arabic names the document before the amount: with A7
 * and 40 it reads “Only 40 is left of the deposit for A7”, where plain {} slots would swap the
 * two. The next entry already has the amount first in both languages, so plain slots are enough
 * there.
 */
export const texts: Record<string, string> = {
  'لم يبقَ من عربون {} إلا {} — افتحه من شاشته من جديد، أو أوقف خصم العربون':
    'Only {2} is left of the deposit for {1} — open it from its own page again, or don’t take the deposit off',
  'يبقى {} من عربون {} رصيداً على حساب العميل': '{} of the deposit for {} stays on the customer’s account',
  'يُردّ العربون بالطريقة التي قُبض بها — ردّه بغيرها يحتاج صلاحية المرتجعات':
    'A deposit goes back the way it was paid — any other way needs the right to give refunds',
  'العربون يتجاوز إجمالي الطلب': 'The deposit is more than the order’s total',
  'الطلب المسبق غير موجود': 'The preorder does not exist',
  'الطلب المسبق {} لم يعد جديداً — غُيّرت حالته من جهاز آخر':
    'Preorder {} is no longer new — its status was changed on another device',
  'سُلّم الطلب المسبق {} بالفاتورة {} — لا يُلغى إلا بعد إلغائها':
    'Preorder {} was delivered with invoice {} — void that first to cancel it',
  'على الطاولة جلسة جارية ({})': 'A session is running at this table ({})',
  'انتقل ضيوف الجلسة إلى طاولة أخرى للتوّ — أعد المحاولة':
    'The guests have just moved to another table — try again',
  'صنف بند الجلسة لم يعد موجوداً — اختر غيره من الإعدادات ثم أعد المحاولة':
    'The session product no longer exists — choose another one in the settings, then try again',
  'الجلسة غير موجودة': 'The session does not exist',
  'الجلسة {} أُلغيت من جهاز آخر': 'Session {} was cancelled on another device',
  'الجلسة {} أُوقفت من جهاز آخر': 'Session {} was stopped on another device',
}
