/**
 * Supplies the English for timed table sessions: starting, stopping, history, dashboard, report
 * and settings. The stop prompt has four wordings, for a session with or without a minimum and
 * with or without a session product, because without a product the session ends uncharged. A
 * minimum adds a slot between duration and amount, so those wordings take three values where the
 * others take two: 0:20, 30 and 25 give “0:20 (minimum 30 min) — about 25, added to the table’s
 * order.” Two Arabic keys both read “Sessions”; they are different strings, so dropping one would
 * leave its Arabic text without an entry.
 */
export const texts: Record<string, string> = {
  // Page
  'اليوم: {} جلسة · {} · {}': 'Today: {} {1:session|sessions} · {} · {}',
  'لم يُحدَّد «صنف بند الجلسة» في الإعدادات ⇒ لن يُضاف مبلغ الجلسة على الطلب عند الإيقاف. حدّده من الإعدادات ← بطاقة «الجلسات الزمنية».':
    'No “Session product” is set, so a stopped session is not added to the order. Choose one under Settings → “Timed Sessions”.',
  'لا توجد طاولات — أضِف طاولات من «الطلبات والطاولات» ← إدارة الطاولات':
    'No tables yet — add them under “Orders & Tables” → Manage tables',
  'سجل الجلسات': 'Session history',
  الجلسة: 'Session',
  'لا جلسات منتهية بعد': 'No finished sessions yet',
  '· {} مقاعد': '· {} {1:seat|seats}',
  'بدء جلسة': 'Start session',
  '· {}/س': '· {}/h',

  // Start and stop
  'بدء جلسة — {}': 'Start session — {}',
  'سعر الساعة': 'Price per hour',
  'أدخل سعر الساعة': 'Enter the price per hour',
  '0 = بلا حد': '0 = no minimum',
  'السعر لكل رأس (× عدد الضيوف)': 'Price per guest (× guests)',
  'كل ساعة ≈ {} — يُحسب المبلغ بالدقيقة عند الإيقاف ويُضاف بنداً على طلب الطاولة.':
    'Each hour ≈ {} — charged by the minute when stopped, as a line on the table’s order.',
  'بدأت الجلسة على {}': 'Session started at {}',
  'إيقاف الجلسة {}': 'Stop session {}',
  'المدة {} — المبلغ التقريبي {} يُضاف بنداً على طلب الطاولة.': '{} — about {}, added to the table’s order.',
  'المدة {} (الحد الأدنى {} د) — المبلغ التقريبي {} يُضاف بنداً على طلب الطاولة.':
    '{} (minimum {} min) — about {}, added to the table’s order.',
  'المدة {} — المبلغ التقريبي {} — لا صنف بند جلسة في الإعدادات: ستُغلق الجلسة بلا بند.':
    '{} — about {} — no session product is set: the session ends without a charge.',
  'المدة {} (الحد الأدنى {} د) — المبلغ التقريبي {} — لا صنف بند جلسة في الإعدادات: ستُغلق الجلسة بلا بند.':
    '{} (minimum {} min) — about {} — no session product is set: the session ends without a charge.',
  'إيقاف وإضافة للطلب': 'Stop and add to order',
  'أُوقفت الجلسة — {} د بمبلغ {} على طلب الطاولة': 'Session stopped — {} min for {} on the table’s order',
  'أُوقفت الجلسة — {} د بمبلغ {}': 'Session stopped — {} min for {}',
  'إلغاء الجلسة': 'Cancel session',
  'إلغاء بلا فوترة؟': 'Cancel without charging?',

  // Dashboard and report
  الجلسات: 'Sessions',
  'تعذّر تحميل الجلسات': 'The sessions could not be loaded',
  'جلسات نشطة': 'Running sessions',
  'متوسط المدة ({} اليوم)': 'Average time ({} today)',
  'إيراد الجلسات اليوم': 'Session revenue today',
  'الجلسات الزمنية — {}': 'Timed Sessions — {}',
  التجميع: 'Grouping',
  بالطاولة: 'By table',
  بالساعة: 'By hour',
  باليوم: 'By day',
  'لا جلسات منتهية في هذه الفترة': 'No finished sessions in this period',
  جلسات: 'Sessions',
  الدقائق: 'Time',
  'متوسط المدة': 'Average time',
  'من {} جلسة · {}': 'from {} {1:session|sessions} · {}',
  'تقرير الجلسات الزمنية': 'Timed sessions report',

  // Settings
  'السعر والحد الأدنى لا يكونان سالبَين': 'Price and minimum can’t be below zero',
  'حفظ إعدادات الجلسات': 'Save session settings',
  'تم حفظ إعدادات الجلسات': 'Session settings saved',
  'سعر الساعة الافتراضي': 'Default price per hour',
  'الحد الأدنى (دقائق)': 'Minimum (minutes)',
  'تُفوتر الجلسة الأقصر كحدّها الأدنى': 'A shorter session is charged as this',
  'السعر لكل رأس افتراضياً (× الضيوف)': 'Price per guest by default (× guests)',
  'صنف بند الجلسة (بند خدمة بلا مخزون — يُضاف على طلب الطاولة بمبلغ الجلسة)':
    'Session product (a service without stock — carries the session’s price on the table’s order)',
  'صنف محدَّد': 'A product is set',
  'اضغط لاختيار صنف «جلسة»': 'Press to choose a “session” product',
}
