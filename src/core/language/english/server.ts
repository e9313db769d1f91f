export const texts: Record<string, string> = {
  'زيادة وردية': 'Shift surplus',
  'البيانات المرسلة غير صالحة': 'The data sent is not valid',
  'مفتاح العملية مستخدم لعملية أخرى': 'This operation key belongs to another operation',

  // Ledger
  'الحساب {} غير موجود في شجرة الحسابات': 'Account {} is not in the chart of accounts',
  'القيد غير متوازن — يجب أن يتساوى المدين والدائن': 'The entry does not balance — debits must equal credits',
  'القيد غير موجود': 'Entry not found',
  'سبق عكس هذا القيد': 'This entry has already been reversed',
  'الفترة المالية مقفلة — لا يمكن الترحيل بهذا التاريخ':
    'The fiscal period is closed — nothing can be posted on this date',

  // Sales and stock
  'مبالغ الفاتورة لا تتطابق مع بنودها — أعد احتسابها ثم حاول مجدداً':
    'The invoice amounts do not match its items — recalculate and try again',
  'الخصم اليدوي يحتاج صلاحية أو موافقة مشرف': 'A manual discount needs permission or a supervisor’s approval',
  'يجب اختيار العميل للبيع الآجل': 'Choose a customer for a credit sale',
  'تجاوز سقف الدين: {} + {} = {} > الحد {}': 'Credit limit exceeded: {} + {} = {} > limit {}',
  'رصيد نقاط الولاء لا يكفي': 'Not enough loyalty points',
  'الكمية المتاحة من المنتج «{}» لا تكفي': 'Not enough of “{}” in stock',
  'هذه الفاتورة تخص متجراً آخر': 'This invoice belongs to another store',
  'العميل غير موجود': 'Customer not found',
  'المتجر غير موجود': 'Store not found',
  'الفاتورة غير موجودة': 'Invoice not found',
  'عميل بانتظار المزامنة': 'Customer waiting to sync',
  'رصيد المنتج «{}» أصبح سالباً: {}': 'The stock of “{}” has gone negative: {}',
  'المنتج «{}» لم يعد موجوداً': '“{}” no longer exists',
  'كمية الدفعات الصالحة غير كافية للصنف «{}»': 'Not enough of “{}” in unexpired batches',
  'الصنف «{}» منتهي الصلاحية': '“{}” has expired',
  'الرقم التسلسلي {} غير متاح للبيع': 'Serial number {} is not available for sale',
  'تاريخ الفاتورة غير مسموح به': 'This invoice date is not allowed',
  'فاتورة {}': 'Invoice {}',
  'فاتورة مبيعات {}': 'Sales invoice {}',
  'مرتجع {} من فاتورة {}': 'Return {} of invoice {}',
  'مرتجع من فاتورة {}': 'Return of invoice {}',
  'تكلفة فاتورة {}': 'Cost of invoice {}',
  'مرتجع {}': 'Return {}',
  'عكس تكلفة مرتجع {}': 'Cost reversal of return {}',
  'إلغاء فاتورة {}': 'Void of invoice {}',
  'الكمية المرتجعة أكبر من المتبقي في الفاتورة': 'More is being returned than is left on the invoice',
  'لا يمكن إرجاع فاتورة ملغاة أو غير مكتملة': 'A void or unfinished invoice cannot be returned',
  'الرقم التسلسلي {} ليس ضمن الكمية المرتجعة من هذه الفاتورة':
    'Serial number {} is not among what this invoice gets back',
  'المرتجع المرتبط بهذا الاستبدال غير موجود أو سبق استبداله':
    'The return behind this exchange does not exist or has been exchanged already',
  'فرق تكلفة بضاعة بيعت قبل توريدها': 'Cost difference of goods sold before they were bought',
  'لا توجد كميات للإرجاع': 'Nothing to return',
  'الفاتورة ملغاة مسبقاً': 'This invoice is already void',
  'الفاتورة بانتظار مطابقة التحويل — اقبل التحويل أو ارفضه أولاً':
    'The invoice is waiting for its transfer — accept or reject the transfer first',
  'الفاتورة موقّعة لدى هيئة الزكاة والضريبة — استخدم المرتجع لإصدار إشعار دائن 381':
    'ZATCA has signed this invoice — make a return to issue a credit note (381)',
  'للفاتورة مرتجعات مسجّلة — أرجع بقية البنود بدلاً من إلغائها':
    'This invoice has returns — return its other items instead of voiding it',
  'دفعة مقدمة من': 'Advance from',
  'تحصيل من': 'Received from',
  'دفعة مقدمة من {}': 'Advance from {}',
  'تحصيل من {}': 'Received from {}',
  'الطرف غير موجود': 'Party not found',

  // Shifts and rights
  'هذه الوردية تخص متجراً آخر': 'This shift belongs to another store',
  'هذه الوردية تخص مستخدماً آخر': 'This shift belongs to another user',
  'لديك وردية مفتوحة بالفعل — أغلقها أولاً': 'You already have an open shift — close it first',
  'الوردية غير موجودة': 'Shift not found',
  'عجز في وردية': 'Shift shortage',
  'هذا المستند يخص مستخدماً آخر': 'This document belongs to another user',
  'صاحب المستند ليس من موظفي المتجر': 'The owner of this document is not on the staff of this store',
  'هذه العملية تحتاج موافقة مشرف': 'This needs a supervisor’s approval',

  // Accounts of a new store
  'العملاء (ذمم مدينة)': 'Accounts receivable',
  'الموردون (ذمم دائنة)': 'Accounts payable',
  'ضريبة القيمة المضافة — مدخلات': 'Input VAT',
  'ضريبة القيمة المضافة المستحقة': 'VAT payable',
  'شيكات تحت التحصيل': 'Cheques in collection',
  'شيكات مستحقة الدفع': 'Cheques payable',
  'سلف وعهد الموظفين': 'Staff advances and custody',
  'مجمع الإهلاك': 'Accumulated depreciation',
  'مصروف الإهلاك': 'Depreciation expense',
  'إيرادات أخرى': 'Other revenue',
  'خصومات مسموح بها': 'Discounts allowed',
  'رسوم الخدمة': 'Service charges',
  'مردودات المبيعات': 'Sales returns',
  'مصروفات تشغيلية': 'Operating expenses',
  'الرواتب والأجور': 'Salaries and wages',
  'خسائر وتلف المخزون': 'Inventory losses and damage',

  // What the activity log names
  'حذف {}: {}': 'Deleted {}: {}',
  'مركز تكلفة': 'Cost center',
  'فترة مالية': 'Fiscal period',
  'مجموعة إضافات': 'Modifier group',
  'قالب ضريبة': 'Tax template',
  'قالب طباعة': 'Print template',
  'قائمة أسعار': 'Price list',
  'عرض سعر': 'Quotation',
  'سند توصيل': 'Delivery note',
  'تذكرة صيانة': 'Repair ticket',
  'أمر شراء': 'Purchase order',
  'بيع بلا اتصال': 'Sold offline',
  'لا يوجد حضور مفتوح لتسجيل الانصراف': 'There is no open attendance to check out of',
  'المنتج غير موجود': 'Product not found',
  'هالك مخزون': 'Stock written off',
  'الأسعار الحالية: {} — البيع بأقل منها يحتاج صلاحية أو موافقة مشرف':
    'Current prices: {} — selling below them needs a permission or a supervisor’s approval',
  'الوردية التي على هذا الجهاز أُغلقت — احتُسبت الفاتورة في ورديتك المفتوحة':
    'The shift on this device was closed — the invoice counts in your open shift',
  'الوردية التي على هذا الجهاز أُغلقت — افتح وردية جديدة، فنقد هذه الفاتورة لم يُحتسب في أي درج':
    'The shift on this device was closed — open a new one: the cash of this invoice counts in no drawer',
}
