export const texts: Record<string, string> = {
  'حساب المخزون تحرّكه مستندات المخزون وحدها — اختر حساباً آخر':
    'Only stock documents change the inventory account — choose another one',
  'له حسابات فرعية — اختر أحدها': 'has sub-accounts — choose one of them',
  'معطّل — اختر حساباً آخر': 'is disabled — choose another one',
  'الحساب {} {} {}': 'Account {} {} {}',
  'هذا القيد رحّله مستند — ألغِ المستند نفسه ليُعكس قيده':
    'A document posted this entry — cancel the document, and its entry is reversed',
  'السند غير موجود': 'No such voucher',

  // Fixed assets
  'تاريخ الشراء لم يأتِ بعد': 'The purchase date lies ahead',
  'كود الأصل {} مستخدم مسبقاً': 'Asset code {} is already in use',
  'شراء أصل: {}': 'Asset bought: {}',
  'حذف أصل: {}': 'Asset deleted: {}',
  'بيع أصل': 'Asset sold',
  'إهلاك {} — {}': 'Depreciation of {} — {}',
  'رُحّلت أقساط إهلاك لهذا الأصل — يمكن استبعاده لا حذفه':
    'This asset has been depreciated — it can be disposed of, not deleted',
  'تاريخ الاستبعاد لم يأتِ بعد': 'The disposal date lies ahead',
  'تاريخ الاستبعاد يسبق شراء الأصل': 'The disposal date lies before the purchase',
  'رُحّل إهلاك هذا الأصل حتى {} — اختر تاريخاً من هذا الشهر أو بعده':
    'Depreciation is posted up to {} — choose a date in that month or later',
  'لا يُرحَّل إهلاك شهر لم يأتِ بعد': 'A month to come can’t be depreciated yet',
  'هذا الشهر يسبق شراء الأصل': 'This month lies before the purchase',
  'رُحّل قسط {} لهذا الأصل من قبل': 'The instalment of {} has already been posted',
  'الأصل مُهلَك بالكامل — لم يبقَ منه قسط': 'The asset is fully depreciated — no instalment is left',
  'انتهى العمر الإنتاجي للأصل — تدارك أشهره الفائتة أولاً':
    'The asset’s life has ended — catch up its missed months first',
  'الأصل غير موجود': 'Asset not found',
  'سبق استبعاد هذا الأصل': 'This asset has already been disposed of',
}
