/**
 * Maps two Arabic refusals to English; the second keeps its quoted {} for the template.
 */
export const texts: Record<string, string> = {
  'لا يمكن الحذف — المنتج مرتبط بحركات مخزون': 'This product has stock movements and cannot be deleted',
  'القالب الافتراضي «{}» نسبته صفر — عيّن قالباً آخر افتراضياً أولاً':
    'The default template “{}” is taxed at 0% — make another one the default first',
}
