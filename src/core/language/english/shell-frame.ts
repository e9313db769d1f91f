export const texts: Record<string, string> = {
  'تعذّر فتح هذه النافذة — تحقق من الاتصال ثم أعد المحاولة':
    'This window could not be opened — check the connection and try again',
  'تعذّر تسجيل الخروج': 'Could not sign out',
  'تم تنزيل تحديث جديد للنظام{} — سيُفعَّل تلقائياً عند الفتح القادم':
    'An update{} has been downloaded — it applies the next time you open the app',
}
