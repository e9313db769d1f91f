/**
 * Holds the English for purchasing, stock and product messages, found by their Arabic text. A slot
 * such as {1:item|items} reads the first value again to choose singular or plural, and does not
 * use up a value: 1 and +5% give “Prices of 1 item updated (+5%)”, while 3 gives “3 items”. The
 * closing {} there touches the bracket, so its value must bring its own space. The percentage
 * bounds are wording only; they mean that a price of 100 can move to between 10 and 1100.
 */
export const texts: Record<string, string> = {
  // Purchasing
  'أمر الشراء غير موجود': 'Purchase order not found',
  'أمر الشراء مستلم بالكامل': 'This purchase order has been received in full',
  'أمر الشراء ملغى': 'This purchase order is cancelled',
  'الضريبة أكبر من إجمالي الأمر': 'The tax is more than the order’s total',
  'بند الاستلام ليس من هذا الأمر': 'This item is not on the purchase order',
  'الكمية المستلمة من الصنف «{}» أكبر من المتبقي في الأمر ({})':
    'More of “{}” is being received than is left on the order ({})',
  'استُلمت كمية من الصنف «{}» منذ فتح هذه النافذة — راجع المتبقي':
    'Some of “{}” has been received since this window was opened — check what is left',
  'الصنف «{}» حُذف أو صار خدمة — أزله من القائمة':
    '“{}” was deleted or has become a service — remove it from the list',
  'رقم الدفعة مطلوب للصنف «{}»': '“{}” needs a batch number',
  'استلام أمر شراء {}': 'Receipt of purchase order {}',
  'المورد غير موجود': 'Supplier not found',
  'لا يمكن حذف المورد لأن عليه رصيد': 'A supplier with a balance due cannot be deleted',
  'المبلغ يزيد عن الرصيد المستحق': 'This is more than the balance due',
  'دفعة إلى {}': 'Payment to {}',
  'الضريبة أكبر من إجمالي المرتجع': 'The tax is more than the return’s total',
  'مرتجع مورد {}': 'Supplier return {}',
  'فرق سعر مرتجع {} عن التكلفة': 'Price of return {} against the cost of its goods',
  'مرتجع {} إلى {}': 'Return {} to {}',

  // Stock
  'الفرع غير موجود': 'Branch not found',
  'لا يمكن تعيين فرع موقوف فرعاً رئيسياً': 'An inactive branch cannot be the main one',
  'الكمية أكبر من رصيد هذا الفرع ({})': 'More than this branch has ({})',
  'لا يمكن التحويل إلى نفس الفرع': 'Goods cannot be transferred to the same branch',
  'التحويل غير موجود': 'Transfer not found',
  'نُفِّذ هذا التحويل مسبقاً': 'This transfer has already been completed',
  'التحويل ملغى — لا يمكن تنفيذه': 'This transfer is cancelled and can’t be completed',
  'الجرد غير موجود': 'Count not found',
  'الجرد مُتمَّم مسبقاً': 'This count has already been completed',
  'جرد {}': 'Count {}',
  'فروق {}': 'Differences of {}',
  'جرد سبق وصول فاتورة': 'Count made before an invoice arrived',

  // Products
  'لا يمكن الحذف — المنتج مرتبط بحركات مخزون': 'This product has stock movements and cannot be deleted',
  'البيانات غير صالحة': 'Invalid data',
  'المنتج لم يعد موجوداً': 'This product no longer exists',
  'الباركود مستخدم لمنتج آخر': 'Another product has this barcode',
  'في المتجر منتج بهذا الاسم بلا باركود': 'The store has a product of this name without a barcode',
  'الباركود لعبوة من هذا المنتج': 'This barcode belongs to a pack of this product',
  'الكمية غير صالحة': 'Invalid quantity',
  'جديد: {}، تحديث: {}': 'New: {}, updated: {}',
  'النسبة يجب أن تكون بين -90% و +1000%': 'The percentage must be between -90% and +1000%',
  'أدخل نسبة أو معامل سعر صرف صحيح أولاً': 'Enter a valid percentage or exchange-rate factor first',
  'تحديث أسعار {} صنف ({}){}': 'Prices of {} {1:item|items} updated ({}){}',
  '«{}» موقوف — لا تُنقل إليه بضاعة': '“{}” is inactive and takes no goods',
  '«{}» خدمة بلا مخزون': '“{}” is a service and has no stock',
}
