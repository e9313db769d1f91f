/**
 * Translates the vehicle and part number wording of the till, the product and customer forms and
 * the report. Some different Arabic keys share one English text, such as the two for “Add
 * vehicle”, one for what a part fits and one for what a customer owns, so entries can't be merged
 * or looked up backwards by their English. Several hints quote the till's “Vehicle” label, and
 * renaming it means changing them too. Each plural form names its own value: 1 and 3 turn '{}
 * {1:invoice|invoices} · {} {2:part|parts}' into “1 invoice · 3 parts”.
 */
export const texts: Record<string, string> = {
  // Till
  'طريقة البحث': 'Search by',
  'رقم القطعة': 'Part number',
  'القطع المتوافقة': 'Compatible parts',
  'أدخل الماركة أو الموديل': 'Enter a make or a model',
  'تُوسم الفاتورة بـ:': 'The invoice will name:',
  'إلغاء المركبة': 'Remove the vehicle',
  'مركبات عميل مسجَّل — بالاسم أو الهاتف أو اللوحة': 'A customer’s vehicles — by name, phone or plate',
  'بلا مركبات مسجَّلة': 'No vehicles on record',
  'رقم OEM أو البديل أو الباركود': 'OEM or alternative number, or barcode',
  'لا قطع متوافقة — أضِف التوافق/أرقام OEM في نموذج الصنف':
    'No compatible parts — add vehicles or OEM numbers in the product form',
  'فكّ ربط المركبة بالفاتورة': 'Don’t name the vehicle on the invoice',
  مركبة: 'Vehicle',

  // Product and customer
  'أرقام OEM / الأرقام البديلة (افصل بفاصلة أو سطر)':
    'OEM and alternative numbers (separated by commas or lines)',
  'التوافق مع المركبات': 'Fits these vehicles',
  'إضافة توافق': 'Add vehicle',
  'حذف التوافق': 'Remove this vehicle',
  'بلا توافق — القطعة لا تظهر في بحث «المركبة» بالكاشير':
    'None — the till’s “Vehicle” search won’t find this part',
  'من سنة': 'From year',
  'إلى سنة': 'To year',
  المحرّك: 'Engine',
  اللوحة: 'Plate',
  'مركبات العميل': 'Customer’s vehicles',
  'إضافة مركبة': 'Add vehicle',
  'حذف المركبة': 'Remove this vehicle',
  'بلا مركبات — تظهر في «المركبة» بالكاشير لاختيار القطع المتوافقة':
    'None — vehicles entered here appear under “Vehicle” at the till, to find the parts that fit',

  // Report
  'الأكثر طلباً حسب المركبة': 'Most requested by vehicle',
  'الأكثر طلباً حسب المركبة — {}': 'Most requested by vehicle — {}',
  'تعذّر تحميل التقرير': 'The report could not be loaded',
  'لا فواتير موسومة بمركبة في هذه الفترة — اختر المركبة من لوحة «المركبة» في الكاشير':
    'No invoices name a vehicle in this period — choose one under “Vehicle” at the till',
  '{} فاتورة · {} قطعة': '{} {1:invoice|invoices} · {} {2:part|parts}',
  القطع: 'Parts',
}
