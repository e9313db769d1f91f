/**
 * Gives the English for restaurant orders and held carts at the till: sending to the kitchen,
 * tables, delivery details, orders changed on another device, bundles short of a part, and
 * recalling a held order. Entries are found by their exact Arabic text. The wording separates an
 * order kept at its table, one held at the till and one already paid on this device, because the
 * cashier has to act differently on each.
 */
export const texts: Record<string, string> = {
  'أُرسل الطلب {} إلى شاشة المطبخ': 'Order {} sent to the kitchen',
  'محلي / طاولة': 'Dine in / table',
  'نوع الطلب': 'Order type',
  'إرسال الأصناف الحالية فوراً إلى شاشة المطبخ (KDS)': 'Send these items to the kitchen screen (KDS) at once',
  'جارٍ الإرسال…': 'Sending…',
  'أُرسل للمطبخ ✓': 'In the kitchen ✓',
  'طباعة تذكرة المطبخ (KOT)': 'Print the kitchen ticket (KOT)',
  'قيد التحضير في المطبخ': 'Being prepared',
  'بانتظار تحديث المطبخ': 'The kitchen has an earlier version',
  'حفظ على الطاولة وطلب جديد ←': 'Save to table, new order →',
  'حفظ الطلب وطلب جديد ←': 'Keep the order, new order →',
  'تم حفظ الطلب على الطاولة وتجهيز الكاشير لطلب جديد':
    'The order stays at its table; the till is ready for a new one',
  'تم حفظ الطلب وتجهيز الكاشير لطلب جديد': 'The order is kept; the till is ready for a new one',
  المطعم: 'Restaurant',
  'جوال العميل للتوصيل': 'Customer’s mobile for the delivery',
  'جوال العميل': 'Mobile no.',
  'عنوان التوصيل': 'Delivery address',
  'عنوان التوصيل / الحي': 'Delivery address / district',
  'رسوم التوصيل': 'Delivery fee',
  'أضف أصنافاً إلى الطلب أولاً قبل الإرسال للمطبخ': 'Add items to the order before you send it to the kitchen',
  'الإرسال الفوري لشاشة المطبخ يتطلب اتصالاً بالشبكة': 'Sending to the kitchen needs a connection',
  'اختر الطاولة أولاً لطلب الصالة أو حوّل النوع إلى «سفري»':
    'Choose the table first, or change the order to “Takeaway”',
  'سعر الطلب': 'Order price',
  'أصناف من الطلب {} دُفعت أو أُلغيت من جهاز آخر — خرجت من السلة':
    'Items of order {} were paid or cancelled on another device — they have left the cart',
  'في الطلب {} أصناف من جهاز آخر — أُضيفت إلى السلة':
    'Order {} has items from another device — they are in the cart now',
  'الطلب {} أُغلق أو دُمج من جهاز آخر': 'Order {} was closed or merged on another device',
  'الطلب {} مدفوع على هذا الجهاز، وفاتورته بانتظار المزامنة':
    'Order {} was paid on this device; its invoice is waiting to sync',
  'تم استدعاء طلب {} ({})': 'Order of {} reopened ({})',
  'اختيار الطاولة': 'Table',
  '— اختر الطاولة —': '— Choose a table —',
  'صالة داخلية (بدون طاولة محددة)': 'Dining hall (no particular table)',
  'تم استدعاء الطلب {}': 'Order {} called back',
  'استدعاء {}': 'Call back {}',
  'لم يُحفظ ما كُتب للطلب لأن الخادم لا يرد — علّق السلة، أو أعد المحاولة عند عودة الاتصال':
    'What was typed for the order was not saved, because the server does not answer — hold the cart, or try again once the connection is back',
  'المطبخ لديه هذا الطلب، وقد يكون في سلة كاشير آخر الآن. هل تلغيه؟ لا يمكن التراجع.':
    'The kitchen has this order, and it may be in another cashier’s cart right now. Cancel it? This can’t be undone.',
  'إرسال الطلب للمطبخ وتفريغ الشاشة لخدمة عميل آخر':
    'Send the order to the kitchen and make room for the next customer',
  'إرسال وتعليق للطاولة': 'Send and keep at table',
  '{} — خالية · {} مقاعد': '{} — free · {} {2:seat|seats}',
  '{} — مشغولة ({})': '{} — taken ({})',
  'الطقم "{}" غير متوفر — المكوّن «{}» نفد من المخزون':
    'Bundle “{}” is not available — its part “{}” is out of stock',
  'المتاح من الطقم "{}" {} فقط — المكوّن «{}» لا يكفي':
    'Only {2} of bundle “{1}” available — not enough of its part “{3}”',
  'الطلبات المعلقة ({})': 'Held orders ({})',
  'عنصر —': 'items —',
  'طلب {}': 'Order {}',
  'تعذّر حفظ الطلب المعلّق «{}» في السحابة — يبقى في هذه الجلسة':
    'Held order “{}” could not be saved on the server — it stays on this till until the page is closed',
  'تعذّر حفظ الطلب المعلّق «{}» في السحابة — يبقى في هذه الجلسة: {}':
    'Held order “{}” could not be saved on the server — it stays on this till until the page is closed: {}',
  'طلب معلّق': 'Held order',
  '«{}» دُفع على هذا الجهاز من قبل — لا تبعه مرة أخرى':
    '“{}” was paid on this device before — don’t sell it again',
  '«{}» ليس معلّقاً بعد الآن — استرجعه كاشير آخر': '“{}” is no longer held — another cashier has recalled it',
  الضيوف: 'Guests',
  'فاتورة الطلب {}': 'Bill of order {}',
  'ما يُضاف هنا يصل المطبخ مع الدفع': 'What you add here reaches the kitchen with the payment',
}
