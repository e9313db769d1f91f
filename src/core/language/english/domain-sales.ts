export const texts: Record<string, string> = {
  'سعر متفق عليه': 'Agreed price',
  'السلة فارغة — لا يوجد ما يُباع': 'The cart is empty — nothing to sell',
  'خصم الطلب {}': 'Order discount {}',
  'خصم الطلب': 'Order discount',
  'انقطع بيع بمبلغ {} قبل وصول الرد — لا تُعِد إدخاله، فسيُعرف مصيره عند عودة الاتصال':
    'A sale of {} was cut off before the answer came — do not enter it again: the connection will tell what became of it',
  'لم يُسجَّل البيع الذي انقطع بمبلغ {} وأصنافه محفوظة في السلة: {}':
    'The sale of {} that was cut off was not posted, and its items are kept in the cart: {}',
  'البيع الذي انقطع بمبلغ {} مسجَّل بالرقم {} — لا تُعِد إدخاله':
    'The sale of {} that was cut off is posted as {} — do not enter it again',
  'بيع لم يكتمل': 'Unfinished sale',
}
