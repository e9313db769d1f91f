export const texts: Record<string, string> = {
  'دون عدّ': 'Not counted',
  'رصيد افتتاحي: {}': 'Opening balance: {}',
  'إجمالي المبيعات: {}': 'Total sales: {}',
  'عجز: {}': 'Shortage: {}',
  'مقبوضات نقدية أخرى': 'Other cash received',
  'مدفوعات نقدية أخرى': 'Other cash paid out',
  'رد غير متوقع من الخادم عند فتح الوردية': 'Unexpected answer from the server when opening the shift',
  'تم فتح الوردية محلياً بلا إنترنت ({}) — ستُربط مبيعاتك بها وتُزامَن تلقائياً':
    'Shift opened offline ({}) — your sales belong to it and sync by themselves',
  'تم إغلاق الوردية محلياً ({}) — سيُرحَّل الإغلاق بعد مزامنة كافة مبيعات الوردية':
    'Shift closed offline ({}) — the closing is posted once all its sales have synced',
  '{} ساعة و {} دقيقة': '{} h {} min',
  'أُغلقت ورديتك من جهاز آخر — افتح وردية جديدة قبل متابعة البيع':
    'Your shift was closed on another device — open a new one before you go on selling',
}
