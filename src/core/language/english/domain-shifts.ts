/**
 * Words the opening, totals and closing of cash shifts, including shifts opened or closed offline.
 * An offline closing is posted only after the shift’s sales have synced, and the text says so.
 * Where a shift was already closed, the saved count comes first and the rejected one second: 500
 * and 480 give “already closed with 500 counted — your count of 480 was not saved”. A closing
 * without a count has its own wording with one slot fewer, since no count is not the same as a
 * count of zero.
 */
export const texts: Record<string, string> = {
  'دون عدّ': 'Not counted',
  'ملاحظات — سبب العجز *': 'Notes — why money is missing *',
  'رصيد افتتاحي: {}': 'Opening balance: {}',
  'إجمالي المبيعات: {}': 'Total sales: {}',
  'عجز: {}': 'Shortage: {}',
  'مصروفات نقدية': 'Cash expenses',
  'مقبوضات نقدية أخرى': 'Other cash received',
  'مدفوعات نقدية أخرى': 'Other cash paid out',
  'رد غير متوقع من الخادم عند فتح الوردية': 'Unexpected answer from the server when opening the shift',
  'تم فتح الوردية محلياً بلا إنترنت ({}) — ستُربط مبيعاتك بها وتُزامَن تلقائياً':
    'Shift opened offline ({}) — your sales belong to it and sync automatically',
  'تم إغلاق الوردية محلياً ({}) — سيُرحَّل الإغلاق بعد مزامنة كافة مبيعات الوردية':
    'Shift closed offline ({}) — the closing is posted once all its sales have synced',
  '{} ساعة و {} دقيقة': '{} h {} min',
  'أُغلقت ورديتك من جهاز آخر — افتح وردية جديدة قبل متابعة البيع':
    'Your shift was closed on another device — open a new one before you go on selling',
  'إغلاق الوردية الذي انقطع محفوظ بلا عدّ — لا تُعِده':
    'The shift was closed, without a count — don’t close it again',
  'إغلاق الوردية الذي انقطع محفوظ بالعدد {} — لا تُعِده':
    'The shift was closed, with {} counted — don’t close it again',
  'هذه الوردية مغلقة من قبل بلا عدّ — لم يُحتسب العدد {}':
    'This shift was already closed without a count — your count of {} was not saved',
  'هذه الوردية مغلقة من قبل بالعدد {} — لم يُحتسب العدد {}':
    'This shift was already closed with {} counted — your count of {} was not saved',
  'الوردية مغلقة من قبل بعدد {} — لم يُحتسب العدد {}':
    'The shift was already closed with a count of {} — the count of {} was not saved',
  'عدد بكلمة مرور سابقة لم يُحتسب': 'Counted under a former password, not taken',
  'عدد بكلمة مرور سابقة لم يُحتسب: {}': 'Counted under a former password, not taken: {}',
}
