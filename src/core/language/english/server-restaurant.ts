/**
 * Translates restaurant messages, many of them telling a till that an order, table or session was
 * changed on another device while the cart held it. The texts come in close variants, and each
 * Arabic wording needs its own key: one order message says only that it was cancelled, another
 * adds that its items left the cart. The message for reducing a paid item reorders its values by
 * number, so Tea, 2 and 5 become “2 of 5 “Tea” are paid”. Plain slots would put the name where the
 * paid quantity belongs. Keep what the user is told to do next, since it differs between variants.
 */
export const texts: Record<string, string> = {
  'الطلب {} مدفوع بالفاتورة {} من جهاز آخر — خرجت أصنافه من السلة':
    'Order {} was paid on another device with invoice {} — its items have left the cart',
  'الطلب {} أُغلق من جهاز آخر — خرجت أصنافه من السلة':
    'Order {} was closed on another device — its items have left the cart',
  'أصناف من هذا الطلب دُفعت أو عُدّلت أو أُلغيت من جهاز آخر وخرجت من السلة — راجع المبلغ ثم أكّد الدفع':
    'Items of this order were paid, changed or cancelled on another device and have left the cart — check the amount, then pay again',
  'أصناف من طلب المطعم دُفعت أو أُلغيت من مكان آخر قبل هذه الفاتورة — راجعه في شاشة الطلبات':
    'Items of the restaurant order were paid or cancelled elsewhere before this invoice — check the order on the orders screen',
  'أُلغي الطلب من جهاز آخر — أعد الإرسال إن أردته طلباً جديداً':
    'The order was cancelled on another device — send it again to make it a new order',
  '{} من الطلب {} دُفعت أو أُلغيت من جهاز آخر — خرجت من السلة، راجع المبلغ ثم أكّد الدفع':
    '{} of order {} paid or cancelled on another device — taken out of the cart; check the amount, then pay again',
  'الفاتورة {} من {} للطلب {} دُفعت من جهاز آخر — أعد فتح التقسيم من شاشة الطلبات':
    'Bill {} of {} of order {} was paid on another device — open the split again from the orders screen',
  'رسوم توصيل الطلب {} دُفعت بفاتورة أخرى — تُحذف من هذه الفاتورة، راجع المبلغ ثم أكّد الدفع':
    'The delivery fee of order {} was paid with another invoice — it comes off this one; check the amount, then pay again',
  'رسوم توصيل الطلب {} دُفعت بفاتورة أخرى أيضاً':
    'The delivery fee of order {} was paid with another invoice, too',
  'عدّل شخص آخر بيانات الطلب {} منذ أخذته السلة، وبقي ما كتبه — راجعها ثم أعد المحاولة':
    'Somebody has changed the details of order {} since it came into the cart, and theirs were kept — check them, then try again',
  'عدّل شخص آخر بيانات الطلب {} قبل هذه الفاتورة، وبقي ما كتبه':
    'Somebody had changed the details of order {} before this invoice, and theirs were kept',
  'ما زالت الجلسة {} جارية على الطاولة «{}» — أوقفها ليُدفع وقتها قبل أن يغادر الضيوف':
    'Session {} is still running on table “{}” — stop it, so that its time is paid before the guests leave',
  'طلبات المطعم لا تُكتب مباشرة': 'Restaurant orders are not written directly',
  'الطلب المسبق سُلّم أو أُلغي — لا يمكن تعديله':
    'The preorder was delivered or cancelled — it can’t be changed',
  'الطاولة المستهدفة مشغولة — استعمل «دمج» بدلاً من النقل': 'That table is taken — merge instead of moving',
  'الطلب {} أُلغي من جهاز آخر': 'Order {} was cancelled on another device',
  'الطلب {} أُغلق من جهاز آخر': 'Order {} was closed on another device',
  'الطلب {} أُلغي من جهاز آخر — خرجت أصنافه من السلة':
    'Order {} was cancelled on another device — its items have left the cart',
  'الطلب {} طلب مسبق — خذه إلى السلة من شاشة الطلبات المسبقة':
    'Order {} is a preorder — take it to the till from the preorders screen',
  'الطلب لا يتسع لأكثر من {} صنف': 'An order has room for {} items at most',
  'لا طلب مطعم على هذه الفاتورة': 'This invoice has no restaurant order',
  'الطلب المستهدف غير مفتوح': 'The other order isn’t open',
  'دُفع من «{}» {} من {} — لا يمكن إنقاصه عن المدفوع': '{2} of {3} “{1}” are paid — it can’t go below that',
  'على الطاولة جلسة جارية — أوقفها أولاً': 'A timed session runs on the table — stop it first',
  'على الطاولتين جلستان جاريتان — أوقف إحداهما أولاً': 'Timed sessions run on both tables — stop one first',
  'لا يمكن حذف طاولة عليها جلسة جارية': 'A table with a running session can’t be deleted',
  'لا يمكن حذف طاولة عليها طلب مفتوح': 'A table with an open order can’t be deleted',
  'لا يمكن دمج الطلب في نفسه': 'An order can’t be merged into itself',
  'هذا الصنف حُذف من الطلب من جهاز آخر': 'This item was taken off the order on another device',
  'هذه الطاولة حُذفت': 'This table was deleted',
  'الطلب غير موجود': 'The order doesn’t exist',
}
