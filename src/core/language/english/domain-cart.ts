/**
 * Words the cart’s refusals in English: coupons, discounts, prices, and quantities beyond the
 * stock. The amount asked for comes before the amount available, and the bundle text puts the
 * bundle’s name between them. Paid and free items share one slot as a sum: 10 bought plus 2 free
 * against a stock of 11 reads “Quantity plus free items (12) exceeds the stock (11)”.
 */
export const texts: Record<string, string> = {
  أسعار: 'Prices',
  'كوبون غير موجود': 'No such coupon',
  'الكوبون معطّل': 'This coupon is disabled',
  'انتهت صلاحية الكوبون': 'This coupon has expired',
  'الحد الأدنى للفاتورة {}': 'Minimum purchase {}',
  'استُنفد عدد مرات استخدام الكوبون': 'This coupon has been used up',
  'قيمة الخصم غير صالحة': 'Invalid discount value',
  'قائمة: {}': 'List: {}',
  'الكمية + المجاني ({}) تتجاوز المخزون ({})': 'Quantity plus free items ({}) exceeds the stock ({})',
  'الطقم "{}" غير متوفر — أحد مكوّناته نفد من المخزون':
    'Bundle “{}” is unavailable — one of its components is out of stock',
  'الكمية المطلوبة ({}) تتجاوز المتاح من الطقم "{}" ({})':
    'The quantity ({}) exceeds what is left of bundle “{}” ({})',
  'المنتج "{}" غير متوفر في المخزون': '“{}” is out of stock',
  'الكمية المطلوبة ({}) تتجاوز المخزون المتاح ({})': 'The quantity ({}) exceeds the available stock ({})',
  'الكمية ({}) تتجاوز المخزون ({})': 'The quantity ({}) exceeds the stock ({})',
  'البند لم يُعثر عليه في السلة': 'The item is not in the cart',
  'الكمية يجب أن تكون أكبر من صفر': 'The quantity must be greater than zero',
  'السعر لا يكون سالباً': 'The price cannot be negative',
}
