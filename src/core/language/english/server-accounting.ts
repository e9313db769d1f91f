/**
 * Maps Arabic accounting messages on bank matching, vouchers, expenses and fixed assets to
 * English, keyed by the whole Arabic text, so a reworded key no longer answers to the old wording.
 * Slots keep the key's order: “Account {} {} {}” has three, as its key does, and the depreciation
 * title writes its second one as {!}, so slots can't be copied blindly from the key. “has
 * sub-accounts — choose one of them” and “is disabled — choose another one” start in lower case
 * without a subject, because they only read correctly after the name of an account; a capital or a
 * full sentence would break that.
 */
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
  'الحساب الأب غير موجود': 'There is no such parent account',
  'تاريخ البداية قديم جداً — راجع السنة': 'The start date is too long ago — check the year',
  'السند غير موجود': 'No such voucher',
  'سُجّل هذا المستند من قبل بمبلغ {} — أغلق النافذة وراجع القائمة':
    'This was already recorded, with the amount {} — close the window and look at the list',
  'المصروف غير موجود': 'No such expense',
  'هذا المصروف راتب صُرف لموظف — لا يُحذف من المصروفات':
    'This expense is a salary that was paid — it cannot be deleted here',
  'حذف مصروف {}': 'Expense deleted: {}',

  // Fixed assets
  'تاريخ الشراء لم يأتِ بعد': 'The purchase date is in the future',
  'كود الأصل {} مستخدم مسبقاً': 'Asset code {} is already in use',
  'شراء أصل: {}': 'Asset bought: {}',
  'حذف أصل: {}': 'Asset deleted: {}',
  'بيع أصل': 'Asset sold',
  'إهلاك {} — {}': 'Depreciation of {} — {!}',
  'رُحّلت أقساط إهلاك لهذا الأصل — يمكن استبعاده لا حذفه':
    'This asset has been depreciated — it can be disposed of, not deleted',
  'تاريخ الاستبعاد لم يأتِ بعد': 'The disposal date is in the future',
  'تاريخ الاستبعاد يسبق شراء الأصل': 'The disposal date lies before the purchase',
  'الأصل في دفاترك منذ القيد الافتتاحي في {} — اختر تاريخاً من هذا اليوم أو بعده':
    'Your books hold the asset since the opening entry of {}: choose that day or a later one',
  'رُحّل إهلاك هذا الأصل حتى {} — اختر تاريخاً من هذا الشهر أو بعده':
    'Depreciation is posted up to {} — choose a date in that month or later',
  'لا يُرحَّل إهلاك شهر لم يأتِ بعد': 'A month to come can’t be depreciated yet',
  'هذا الشهر يسبق شراء الأصل': 'This month lies before the purchase',
  'رُحّل قسط {} لهذا الأصل من قبل': 'The installment of {} has already been posted',
  'الأصل مُهلَك بالكامل — لم يبقَ منه قسط': 'The asset is fully depreciated — no installment is left',
  'انتهى العمر الإنتاجي للأصل — تدارك أشهره الفائتة أولاً':
    'The asset’s life has ended — catch up its missed months first',
  'ما أُهلك قبل التسجيل أكبر من التكلفة بعد القيمة التخريدية':
    'What was depreciated before is more than the cost less the salvage value',
  'إهلاك {} ضمن ما أُهلك قبل تسجيل الأصل':
    'The depreciation of {} lies in what was depreciated before the asset was registered',
  'الأصل غير موجود': 'Asset not found',
  'سبق استبعاد هذا الأصل': 'This asset has already been disposed of',
}
