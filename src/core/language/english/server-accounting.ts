export const texts: Record<string, string> = {
  'حساب المخزون تحرّكه مستندات المخزون وحدها — اختر حساباً آخر':
    'Only stock documents change the inventory account — choose another one',
  'له حسابات فرعية — اختر أحدها': 'has sub-accounts — choose one of them',
  'معطّل — اختر حساباً آخر': 'is disabled — choose another one',
  'الحساب {} {} {}': 'Account {} {} {}',
  'هذا القيد رحّله مستند — ألغِ المستند نفسه ليُعكس قيده':
    'A document posted this entry — cancel the document, and its entry is reversed',
  'السند غير موجود': 'No such voucher',
  'سُجّل هذا المستند من قبل بمبلغ {} — أغلق النافذة وراجع القائمة':
    'This was already recorded, with the amount {} — close the window and look at the list',
  'المصروف غير موجود': 'No such expense',
  'هذا المصروف راتب صُرف لموظف — لا يُحذف من المصروفات':
    'This expense is a salary that was paid — it cannot be deleted here',
  'حذف مصروف {}': 'Expense deleted: {}',
}
