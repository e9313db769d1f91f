/**
 * Maps the Arabic wording of delivery notes to English, using the Arabic text itself as the key,
 * from the list and the note editor through to the report and settings. A lookup succeeds only
 * when the key matches character for character, so changing a dot, a dash or a vowel mark on one
 * side alone loses the English. Because the type is Record<string, string>, the compiler accepts
 * any string as a key and reports no such mismatch. In '{} {1:item|items}' the number before the
 * colon names the value that picks the form: 1 gives “1 item” and 3 gives “3 items”.
 */
export const texts: Record<string, string> = {
  // List
  'سند جديد': 'New delivery note',
  'ابحث برقم السند أو العميل أو السائق أو المركبة...': 'Search by number, customer, driver or vehicle…',
  'لا توجد سندات توصيل': 'No delivery notes',
  'هل تريد حذف السند "{}"؟': 'Delete delivery note “{}”?',
  'تحديد كمُسلَّم': 'Mark as delivered',
  'إلغاء السند': 'Cancel delivery note',
  'إرجاع لقيد التوصيل': 'Back to out for delivery',
  '{} بند': '{} {1:item|items}',
  'تقرير سندات التوصيل': 'Delivery notes',
  'عدد البنود': 'Items',

  // Note
  'سند توصيل جديد': 'New delivery note',
  'تعديل السند': 'Edit delivery note',
  'تم إنشاء سند التوصيل {}': 'Delivery note {} created',
  'تعذّر حفظ السند': 'It could not be saved',
  'لم يُرجِع الخادم السند المُنشأ': 'The server did not return the new delivery note',
  'أضف بنداً واحداً على الأقل': 'Add at least one item',
  'هذه الفاتورة ملغاة — لا أصناف منها للتوصيل': 'This invoice is void: there is nothing to deliver',
  'أُرجعت أصناف هذه الفاتورة كلها — لا شيء منها للتوصيل':
    'Everything on this invoice was returned: there is nothing to deliver',
  'اسم العميل / الموقع': 'Customer / site',
  'اسم السائق': 'Driver',
  'إضافة بند': 'Add item',
  البنود: 'Items',

  // Sale, dashboard and report
  'سند توصيل لهذه الفاتورة': 'Delivery note for this invoice',
  السندات: 'Delivery notes',
  'تعذّر تحميل السندات': 'The delivery notes could not be loaded',
  'توصيلات قيد التنفيذ': 'out for delivery',
  'سندات التوصيل — {}': 'Delivery notes — {}',
  'تعذّر تحميل تقرير التوصيل': 'The delivery report could not be loaded',
  'لا سندات توصيل في هذه الفترة': 'No delivery notes in this period',
  'متوسط زمن التسليم': 'Average time to deliver',
  بالسائق: 'By driver',
  '{} سند': '{} delivery {1:note|notes}',
  '{} مسلَّم': '{} delivered',
  'تقرير التوصيل بالسائق': 'Deliveries by driver',

  // Settings
  'حفظ السائقين': 'Save drivers',
  'تم حفظ قائمة السائقين': 'Drivers saved',
  'السائقون (اسم في كل سطر) — يُقترحون في حوار السند':
    'Drivers (one name per line) — suggested in the delivery note',
}
