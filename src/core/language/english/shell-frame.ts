/**
 * Translates frame messages whose Arabic has a name, a version or a duration in the middle. Hours
 * and minutes have separate slots, so 125 minutes passed as 2 and 5 read “Shift 2 h 5 min”; both
 * numbers must come in that order. The role is part of the key and only the name is filled in,
 * which means that a new role needs an entry of its own. In “An update{} has been downloaded” the
 * slot touches the word before it, so a version must bring a leading space and an empty value
 * leaves the sentence whole.
 */
export const texts: Record<string, string> = {
  'تعذّر فتح هذه النافذة — تحقق من الاتصال ثم أعد المحاولة':
    'This window could not be opened — check the connection and try again',
  'تعذّر تسجيل الخروج': 'Could not sign out',
  'تم تنزيل تحديث جديد للنظام{} — سيُفعَّل تلقائياً عند الفتح القادم':
    'An update{} has been downloaded — it applies the next time you open the app',

  // Who is signed in
  '{} (مالك المتجر)': '{} (Store owner)',
  '{} (مدير النظام)': '{} (Administrator)',
  '{} (مدير المبيعات)': '{} (Sales manager)',
  '{} (المخازن)': '{} (Warehouse)',
  '{} (كاشير)': '{} (Cashier)',

  // Hours and minutes inside a phrase
  'وردية {} س {} د': 'Shift {} h {} min',
  'حاضر {} س {} د · انصراف': 'Present {} h {} min · clock out',
  'انصرف ({} س {} د)': 'Clocked out ({} h {} min)',
  'تم تسجيل الانصراف ({} س {} د) — اضغط لاستئناف الدوام عند وجود فترة ثانية':
    'Clocked out ({} h {} min) — tap to resume for a second period',
  'هل تريد تسجيل انصرافك الآن؟ (مدة الدوام الحالية: {} س {} د)':
    'Clock out now? (worked so far: {} h {} min)',
  'هل تريد تسجيل انصرافك الآن؟ (مدة الدوام الحالية: {} س {} د · موعد الوردية: {})':
    'Clock out now? (worked so far: {} h {} min · schedule: {})',
}
