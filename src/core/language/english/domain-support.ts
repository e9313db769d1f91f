/**
 * Translates support contact labels; the closing dash and colons belong to the keys.
 */
export const texts: Record<string, string> = {
  اتصال: 'Phone',
  'الموقع الإلكتروني': 'Website',
  'الدعم الفني —': 'Support —',
  'لم تُضبط بيانات التواصل بعد': 'No contacts have been set yet',
  'ساعات الدعم:': 'Support hours:',
}
