export const texts: Record<string, string> = {
  'مطابقة تلقائية: {}': 'Matched automatically: {}',
  'حذف كشف بنكي: {}': 'Deleted bank statement: {}',
  'سطر الأستاذ غير موجود في هذا الحساب': 'This account has no such ledger line',
  'المبلغان مختلفان — لا يُطابَق إلا المبلغ نفسه': 'The amounts differ — only equal amounts can be matched',
  'السطر غير مطابَق': 'The line is not matched',
  'حركة من كشف البنك': 'Bank statement movement',
  'سطر بلا مبلغ لا يحتاج قيداً': 'A line without an amount needs no entry',
  'اختر حساب مصروف أو إيراد أو صندوقاً أو بنكاً آخر':
    'Choose an expense or revenue account, a cash box or another bank',
  'أسطر الكشف لا تصل من رصيده الافتتاحي إلى الختامي — راجع الفرق أولاً':
    'The lines don’t lead from the opening to the closing balance — check the difference first',
  'الكشف غير موجود — ربما حُذف': 'The statement is not there — it may have been deleted',
  'سبقت مطابقة هذا السطر — حدّث الصفحة': 'This line has been matched already — refresh the page',
  'السطر غير موجود — ربما حُذف': 'The line is not there — it may have been deleted',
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
