/**
 * Translates report and dashboard labels; Arabic has a dual form, so “2 days ago” has its own key
 * beside the one with a slot for the number.
 */
export const texts: Record<string, string> = {
  'تكلفة البضاعة المرتجعة': 'Cost of returned goods',
  'فرق تكلفة البضاعة المستبدلة': 'Cost difference of exchanged goods',
  'منذ يومَين': '2 days ago',
  'منذ {} يوماً': '{} days ago',
  'إحصائيات لوحة التحكم': 'Dashboard statistics',
  'الاستبدالات ({})': 'Exchanges ({})',
  'أوامر شراء معلقة': 'Pending purchase orders',
  'بدون تصنيف': 'No category',
  'لم يُبع مطلقاً': 'Never sold',
  'آخر بيع قبل {} يوم': 'Last sold {} {1:day|days} ago',
}
