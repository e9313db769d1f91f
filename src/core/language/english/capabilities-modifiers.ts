/**
 * Translates modifier groups, from setting them up and linking them to items to the choice made at
 * the till. The limit messages are built in two steps: a count phrase fills the second slot of the
 * sentence, so a group “Size” with a minimum of 1 reads “Size”: choose at least one option, and a
 * maximum of 3 reads “Size”: no more than 3 options. “one option” has two keys because the Arabic
 * noun changes its ending between the two sentences. A minimum of 0 makes a group optional, a
 * maximum of 1 makes it a single choice, and the minimum can't exceed the maximum. Leading dots
 * belong to the keys and must stay.
 */
export const texts: Record<string, string> = {
  '· الأسعار قبل الضريبة': '· prices excl. VAT',
  // Groups
  'مجموعات الإضافات والمعدِّلات بفرق سعر — تظهر في الكاشير وورقة الطلب والمطبخ والإيصال':
    'Options with a price of their own — at the till, on the order, in the kitchen and on the receipt',
  'مجموعة جديدة': 'New group',
  'لا توجد مجموعات إضافات بعد': 'No modifier groups yet',
  'مثال: «الإضافات» (جبن +3، بلا بصل) أو «الحجم» (صغير، وسط +2، كبير +4) — ثم اربطها بالأصناف':
    'For example “Extras” (cheese +3, no onions) or “Size” (small, medium +2, large +4) — then link them to items',
  'إنشاء أول مجموعة': 'Create the first group',
  'حذف المجموعة': 'Delete group',
  'هل تريد حذف مجموعة «{}» بخياراتها وروابطها؟': 'Delete the group “{}” with its options and links?',
  'تم حذف المجموعة': 'Group deleted',
  '· {} خيار': '· {} {1:option|options}',
  'يخصم مكوّناً من المخزون': 'Takes an item from the stock',

  // Editor
  'مجموعة إضافات جديدة': 'New modifier group',
  'تعديل مجموعة الإضافات': 'Edit modifier group',
  'اسم المجموعة': 'Group name',
  'مثال: الإضافات، الحجم، درجة الطهي': 'For example: extras, size, how it is cooked',
  'أدنى اختيار': 'At least',
  '0 = اختياري': '0 = optional',
  'أقصى اختيار': 'At most',
  '1 = خيار واحد (راديو)': '1 = a single choice',
  'مجموعة نشطة': 'Active group',
  خيار: 'Option',
  'حذف الخيار': 'Delete option',
  'جبن إضافي': 'Extra cheese',
  'مكوّن مخزون': 'Stock item',
  'إزالة المكوّن': 'Remove',
  'كمية المكوّن': 'Stock quantity',
  'مكوّن يُخصم من المخزون عند اختيار هذا الخيار (اختياري)':
    'An item that leaves the stock with this option (optional)',
  'الحد الأدنى يجب ألا يتجاوز الأقصى': 'The minimum can’t be more than the maximum',
  'تم إنشاء المجموعة': 'Group created',
  'تم حفظ المجموعة': 'Group saved',

  // Products
  'أصناف مجموعة': 'Items of the group',
  '{} صنف مرتبط': '{} {1:item|items} linked',
  'تم حفظ ربط الأصناف': 'Links saved',
  'إضافات الصنف': 'Modifiers of the item',
  'إدارة المجموعات': 'Manage groups',
  'لا توجد مجموعات إضافات بعد — أنشئها من شاشة «إضافات الأصناف».':
    'No modifier groups yet — create them under “Modifiers”.',
  'سيتم ربط المجموعات المحدّدة تلقائياً فور حفظ الصنف (أو كل أحجامه).':
    'The chosen groups are linked as soon as the item (or all its sizes) is saved.',

  // Till
  'إضافات ({})': 'Extras ({})',
  'مسح الاختيار': 'Clear choice',
  'لا توجد مجموعات إضافات': 'No modifier groups',
  'أضِف مجموعات وخيارات من شاشة «إضافات الأصناف»': 'Add groups and options under “Modifiers”',
  '«{}»: اختر {} على الأقل': '“{}”: choose at least {}',
  'خياراً واحداً': 'one option',
  '{} خيارات': '{} options',
  '«{}»: الحد الأقصى {}': '“{}”: no more than {}',
  'خيار واحد': 'one option',
}
