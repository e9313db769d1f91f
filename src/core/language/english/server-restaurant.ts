export const texts: Record<string, string> = {
  'الطلب {} مدفوع بالفاتورة {} من جهاز آخر — أفرغ السلة وابدأ طلباً جديداً':
    'Order {} was paid on another device with invoice {} — clear the cart and start a new order',
  'الطلب {} أُغلق من جهاز آخر — أفرغ السلة وابدأ طلباً جديداً':
    'Order {} was closed on another device — clear the cart and start a new order',
  'أُلغي الطلب من جهاز آخر — أعد الإرسال إن أردته طلباً جديداً':
    'The order was cancelled on another device — send it again to make it a new order',
}
