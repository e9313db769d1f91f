export const texts: Record<string, string> = {
  'الطلب {} مدفوع بالفاتورة {} من جهاز آخر — خرجت أصنافه من السلة':
    'Order {} was paid on another device with invoice {} — its items have left the cart',
  'الطلب {} أُغلق من جهاز آخر — خرجت أصنافه من السلة':
    'Order {} was closed on another device — its items have left the cart',
  'أصناف من هذا الطلب دُفعت أو أُلغيت من جهاز آخر وخرجت من السلة — راجع المبلغ ثم أكّد الدفع':
    'Items of this order were paid or cancelled on another device and have left the cart — check the amount, then pay again',
  'أصناف من طلب المطعم دُفعت أو أُلغيت من مكان آخر قبل هذه الفاتورة — راجعه في شاشة الطلبات':
    'Items of the restaurant order were paid or cancelled elsewhere before this invoice — check the order on the orders screen',
  'أُلغي الطلب من جهاز آخر — أعد الإرسال إن أردته طلباً جديداً':
    'The order was cancelled on another device — send it again to make it a new order',
}
