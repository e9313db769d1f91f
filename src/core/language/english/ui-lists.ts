/**
 * Gives the English of date filters, printing, the Excel download and line deletion. Labels with
 * and without a value are separate entries: “اليوم (5/3)” fills `{}` and becomes “Today (5/3)”,
 * while the bare “آخر أسبوع” has its own key.
 */
export const texts: Record<string, string> = {
  'كل الفترات': 'All dates',
  'آخر أسبوع': 'Last 7 days',
  'هذا الشهر': 'This month',
  'اليوم ({})': 'Today ({})',
  'أمس ({})': 'Yesterday ({})',
  'آخر أسبوع ({})': 'Last 7 days ({})',
  'هذا الشهر ({})': 'This month ({})',
  'بدءاً من {}': 'From {}',
  'حتى {}': 'Until {}',
  'فترة محددة': 'Choose dates',
  'تعذّر تنزيل ملف Excel': 'Could not download the Excel file',
  'تعذّر فتح حوار الطباعة': 'Could not open the print dialog',
  'ألغى المتصفح الطباعة أو تعذّر فتح حوار الطباعة':
    'The browser cancelled printing or could not open the print dialog',
  'حذف السطر': 'Delete line',
}
