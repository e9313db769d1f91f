/**
 * Holds the English for the activity log page: its filters, search box, explanation and empty
 * state, each found by the exact Arabic text. The phrase “events — on this page” has no slot and
 * starts in lower case because it reads on from a number placed before it. The long explanation is
 * one key, so even a changed comma in its Arabic breaks the match.
 */
export const texts: Record<string, string> = {
  'غير معروف': 'Unknown',
  'كل المستخدمين': 'All users',
  'حسب التصنيف أعلاه': 'By the category above',
  'كل الأجهزة': 'All devices',
  'قائمة الأجهزة للمالك/مدير النظام': 'Devices are listed for the owner and admins',
  الحذف: 'Deletions',
  المالية: 'Finance',
  الدخول: 'Sign-in',
  'كل ما يحدث في النظام يُسجَّل هنا تلقائياً مع الجهاز وعنوان IP — الحذف يُلتقط من قاعدة البيانات نفسها ولا يمكن تجاوزه، ويبقى الأثر حتى لو حُذفت البيانات من الجهاز.':
    'Everything that happens is recorded here automatically, with its device and IP address. Deletions are recorded by the database itself, so nobody can hide them.',
  'حدثاً — في هذه الصفحة': 'events — on this page',
  'بحث في السجل (التفاصيل، المستخدم، IP)…': 'Search the log (details, user, IP)…',
  'بحث في السجل': 'Search the log',
  التصنيف: 'Category',
  فلاتر: 'Filters',
  'لا أحداث مطابقة': 'No matching events',
}
