/**
 * Translates stock counts, branches, transfers, batches, serial numbers, purchasing, product
 * import and expiry reports. When a quantity is too large, the wording depends on where stock
 * lies: with 3 in this branch and 8 elsewhere, the slots take 3 and then 8, and the text asks for
 * a transfer first. The main branch has its own version, and a plain one with a single slot names
 * only the stock available. The 30, 60 and 90 day labels have their numbers written into the keys,
 * so another period would need another entry. Import errors name the column at fault, such as the
 * purchase, selling or wholesale price.
 */
export const texts: Record<string, string> = {
  'بحث في الأرقام التسلسلية': 'Search serial numbers',
  // Adjustments and movements
  'زيادة جرد': 'Count surplus',
  'نقص جرد': 'Count shortage',
  'تغيّر مخزون': 'Stock change',
  شراء: 'Purchase',
  'تسوية فرع': 'Branch correction',

  // Branches, transfers, batches, serial numbers
  'لم يُرجِع الخادم الفرع المُنشأ': 'The server did not return the new branch',
  'لم يُرجِع الخادم الفرع المُحدَّث': 'The server did not return the updated branch',
  'أدخل كمية صحيحة للصنف «{}»': 'Enter a valid quantity for “{}”',
  'كمية «{}» أكبر من رصيد الفرع المصدر ({})': 'More of “{}” than the source branch has ({})',
  'تغيّر رصيد الدفعة منذ عرضها — راجع الرصيد الحالي ثم أعد المحاولة':
    'The batch has changed since it was shown — check its quantity and try again',
  'أدخل رقماً تسلسلياً واحداً على الأقل': 'Enter at least one serial number',
  'أرقام مسجَّلة مسبقاً: {}': 'Already registered: {}',

  // Purchasing
  'مستلمة جزئياً': 'Partly received',
  'أمر الشراء بلا أصناف': 'The purchase order has no items',
  'لا بنود للاستلام': 'Nothing to receive',
  'المرتجع بلا أصناف': 'The return has no items',
  'لم يُرجِع الخادم المورد المُنشأ': 'The server did not return the new supplier',
  'لم يُرجِع الخادم المورد المُحدَّث': 'The server did not return the updated supplier',

  // Imported products
  'القسم غير موجود': 'No such category',
  'سعر الشراء غير صالح': 'Invalid purchase price',
  'سعر البيع غير صالح': 'Invalid selling price',
  'سعر الجملة غير صالح': 'Invalid wholesale price',
  'الحد الأدنى غير صالح': 'Invalid minimum stock',
  'تعذّر تحميل الصلاحية': 'The expiry dates could not be loaded',
  '≤ 30 يوماً': '≤ 30 days',
  '≤ 60 يوماً': '≤ 60 days',
  '≤ 90 يوماً': '≤ 90 days',
  'الصلاحية — حتى {}': 'Expiry — until {}',
  'لا أصناف تنتهي خلال الفترة': 'Nothing expires in this period',
  'منتهٍ منذ {} يوم': 'Expired {} {1:day|days} ago',
  'تقرير الصلاحية — حتى {}': 'Expiry report — until {}',
  'القيمة (تكلفة)': 'Value (cost)',
  'تاريخ الانتهاء غير مقروء': 'Unreadable expiry date',
  'الضمان غير صالح': 'Invalid warranty',
  'لم يعد هذا الصنف في الجرد — ربما حُذف الجرد':
    'This product is no longer in the count — the count may have been deleted',
  'الكمية أكبر من رصيد الفرع الرئيسي ({}) — في الفروع الأخرى {}، حوّلها إليه أولاً':
    'More than the main branch has ({}) — {} in other branches: transfer them there first',
  'الكمية أكبر من رصيد هذا الفرع ({}) — في الفروع الأخرى {}، حوّلها إليه أولاً':
    'More than this branch has ({}) — {} in other branches: transfer them there first',
  'الكمية أكبر من المخزون المتاح ({})': 'More than is in stock ({})',
}
