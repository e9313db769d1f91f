/**
 * Maps Arabic messages about sales, refunds, salaries, shifts and ledger entries to English, with
 * the Arabic text itself as the key. A lookup compares whole strings, so a changed dash, vowel
 * mark or quote in the Arabic leaves its entry unfound, although Record<string, string> still
 * types the result as string. Plain {} slots stand in the order of the Arabic values: 900, 200,
 * 1100 and 1000 give “Credit limit exceeded: 900 + 200 = 1100 > limit 1000”. Fragments such as “by
 * card” stay in lower case because they fit inside a sentence. Keep the {!} mark when rewording
 * the salary and advance lines.
 */
export const texts: Record<string, string> = {
  'صُرف لهذا الموظف مبلغ آخر منذ فتحت النافذة — راجع المتبقي ثم أعد المحاولة':
    'This employee was paid something else since you opened this window — check what is left, then try again',
  'سُجّلت لهذا الموظف مكافأة أو خصم منذ فتحت النافذة — راجع المتبقي ثم أعد المحاولة':
    'This employee got a bonus or a deduction since you opened this window — check what is left, then try again',
  'راتب {} — {}': 'Salary for {} — {!}',
  'راتب {}': 'Salary for {}',
  'سُجّل هذا الصرف من قبل بمبلغ {} — راجع المتبقي ثم افتح النافذة من جديد':
    'This payment was already recorded with {} — check what is left, then open the window again',
  '{} على شركة التأمين بدل {} حسب البوليصة': '{} to the insurer instead of {} by the policy',
  'لا بوليصة سارية للعميل لدى شركة التأمين هذه في يوم البيع — اختر المريض المؤمَّن عليه أو راجع بوليصته':
    'The customer has no valid policy with this insurer on the day of the sale — choose the insured patient or check the policy',
  'إرجاع {} من هذه الفاتورة يحتاج موافقة مشرف عليه':
    'A refund of {} on this invoice needs a supervisor’s approval',
  'فاتورة مبيعات': 'Sales invoice',
  'أُغلقت التذكرة — لا تُعدَّل بنودها': 'The ticket is closed — its lines can’t be changed',
  'كمية البند يجب أن تكون أكبر من صفر، وسعره صفراً أو أكثر':
    'The line’s quantity must be above zero, and its price zero or more',
  'العربون مسجَّل على حساب العميل الأول — لا يمكن تغيير العميل':
    'The deposit is on the first customer’s account — the customer can’t be changed',

  'ائتمان محجوز: على العميل متأخّرات منذ {} يوماً (تتجاوز {} يوماً المسموحة) — حصّل المتأخّر قبل بيع آجل جديد':
    'Credit on hold: the customer has been overdue for {} days (more than the {} allowed) — collect it before selling on account again',
  'سبق دفع {} بالفاتورة {}': '{} was already paid with invoice {}',
  'سبق إلغاء {}': '{} was cancelled',
  '{}: {} قيمته {} وبيع منه بمبلغ {}': '{}: {} is worth {}; {} of it was charged',
  'الطلب المسبق {}': 'Preorder {}',
  'تذكرة الصيانة {}': 'Repair ticket {}',
  'عرض السعر {}': 'Quotation {}',
  'موعد {}': 'Appointment of {}',
  'الوصفة {}': 'Prescription {}',
  'نقد لم يُعدّ في أي درج': 'Cash that no drawer was counted for',
  'المدفوع أقل من إجمالي الفاتورة ولا عميل عليها — اختر العميل، وإلا فهي تحتاج صلاحية الخصم أو موافقة مشرف':
    'Less was paid than the total. Choose the customer who owes the rest; otherwise this needs the right to give discounts, or a supervisor’s approval',
  'لا يتحمل جزءاً من الفاتورة إلا شركة تأمين أو عميل الفاتورة نفسه':
    'Only an insurance company or the invoice’s own customer can take over a part of it',
  'أرسل هذه الفاتورة غير من باعها، وليس عليها توقيعه — لم يُحتسب نقدها في أي درج':
    'Somebody else sent this sale, without its cashier’s signature — its cash was counted in no drawer',
  'زيادة وردية': 'Shift surplus',
  'الحساب {} غير موجود في شجرة الحسابات': 'Account {} is not in the chart of accounts',
  'القيد غير متوازن — يجب أن يتساوى المدين والدائن': 'The entry does not balance — debits must equal credits',
  'القيد غير موجود': 'Entry not found',
  'سبق عكس هذا القيد': 'This entry has already been reversed',
  'الفترة المالية مقفلة — لا يمكن الترحيل بهذا التاريخ':
    'The fiscal period is closed — nothing can be posted on this date',
  'مبالغ الفاتورة لا تتطابق مع بنودها — أعد احتسابها ثم حاول مجدداً':
    'The invoice amounts do not match its items — recalculate and try again',
  'الخصم اليدوي يحتاج صلاحية أو موافقة مشرف': 'A manual discount needs permission or a supervisor’s approval',
  'الخصم اليدوي يحتاج صلاحية أو موافقة مشرف — إن عُدّل عرض السعر بعد أن أخذته السلة فخذه إليها من جديد':
    'A manual discount needs permission or a supervisor’s approval — if the quotation was changed after it went into the cart, load it again',
  'يجب اختيار العميل للبيع الآجل': 'Choose a customer to sell on account',
  'تجاوز سقف الدين: {} + {} = {} > الحد {}': 'Credit limit exceeded: {} + {} = {} > limit {}',
  'رصيد نقاط الولاء لا يكفي': 'Not enough loyalty points',
  'الكمية المتاحة من المنتج «{}» لا تكفي': 'Not enough of “{}” in stock',
  'هذه الفاتورة تخص متجراً آخر': 'This invoice belongs to another store',
  'العميل غير موجود': 'Customer not found',
  'الفاتورة غير موجودة': 'Invoice not found',
  'عميل بانتظار المزامنة': 'Customer waiting to sync',
  'رصيد المنتج «{}» أصبح سالباً: {}': 'The stock of “{}” has gone negative: {}',
  'المنتج «{}» لم يعد موجوداً': '“{}” no longer exists',
  'كمية الدفعات الصالحة غير كافية للصنف «{}»': 'Not enough of “{}” in unexpired batches',
  'الصنف «{}» منتهي الصلاحية': '“{}” has expired',
  'الرقم التسلسلي {} غير متاح للبيع': 'Serial number {} is not available for sale',
  'تاريخ الفاتورة غير مسموح به — إن لم تختره فصحّح ساعة هذا الجهاز ثم أعد المحاولة':
    'This invoice date is not allowed — if you did not choose it, set this device’s clock right and try again',
  'فواتير بتاريخ قديم': 'Invoices with an old date',
  '{}: وصلت اليوم فواتير مؤرخة {} — إن لم يكن الجهاز بلا اتصال منذ ذلك اليوم فساعته خاطئة':
    '{}: invoices dated {} arrived today — unless the device has been offline since that day, its clock is wrong',
  'ساعة الجهاز متقدمة — سُجّلت الفاتورة بوقت وصولها إلى الخادم':
    'The device’s clock is ahead — the invoice has the time at which it reached the server',
  'فاتورة مبيعات {}': 'Sales invoice {}',
  'مرتجع {} من فاتورة {}': 'Refund {} of invoice {}',
  'مرتجع من فاتورة {}': 'Refund of invoice {}',
  'تكلفة فاتورة {}': 'Cost of invoice {}',
  'عكس تكلفة مرتجع {}': 'Cost reversal of refund {}',
  'إلغاء فاتورة {}': 'Void of invoice {}',
  'الكمية المرتجعة أكبر من المتبقي في الفاتورة': 'More is being refunded than is left on the invoice',
  'لا يمكن إرجاع فاتورة ملغاة أو غير مكتملة': 'A void or unfinished invoice cannot be refunded',
  'الرقم التسلسلي {} ليس ضمن الكمية المرتجعة من هذه الفاتورة':
    'Serial number {} is not among what this invoice gets back',
  'المرتجع المرتبط بهذا الاستبدال غير موجود أو سبق استبداله':
    'The refund behind this exchange does not exist or has been exchanged already',
  'فرق تكلفة بضاعة بيعت قبل توريدها': 'Cost difference of goods sold before they were bought',
  'لا توجد كميات للإرجاع': 'Nothing to refund',
  'الفاتورة ملغاة مسبقاً': 'This invoice is already void',
  'الفاتورة بانتظار مطابقة التحويل — اقبل التحويل أو ارفضه أولاً':
    'The invoice is waiting for its transfer — accept or reject the transfer first',
  'الفاتورة موقّعة لدى هيئة الزكاة والضريبة — استخدم المرتجع لإصدار إشعار دائن 381':
    'ZATCA has signed this invoice — make a refund to issue a credit note (381)',
  'للفاتورة مرتجعات مسجّلة — أرجع بقية البنود بدلاً من إلغائها':
    'This invoice has refunds — refund its other items instead of voiding it',
  'بيع بلا اتصال': 'Sold offline',
  'الأسعار الحالية: {} — إن عُدّل المستند بعد أن أخذته السلة فخذه إليها من جديد، وإلا فالبيع بأقل منها يحتاج صلاحية أو موافقة مشرف':
    'Current prices: {} — if the document was changed after it went into the cart, load it again; otherwise selling below them needs permission or a supervisor’s approval',
  'الأسعار الحالية: {} — البيع بأقل منها يحتاج صلاحية أو موافقة مشرف':
    'Current prices: {} — selling below them needs permission or a supervisor’s approval',
  'تغيّرت العروض السارية — راجع الإجمالي ثم أكّد مرة أخرى':
    'Promotions have changed — check the total, then confirm again',
  'تغيّرت بنود منذ أُضيفت إلى السلة: {} — راجع الإجمالي ثم أكّد مرة أخرى':
    'Items have changed since they were added to the cart: {} — check the total, then confirm again',
  المكوّنات: 'Parts',
  'خصم أكبر مما تمنحه العروض': 'More discount than the promotions give',
  'الإجمالي {} بدل {} — {}': 'Total {} instead of {} — {}',
  'الوردية التي على هذا الجهاز أُغلقت — احتُسبت الفاتورة في ورديتك المفتوحة':
    'The shift on this device was closed — the invoice counts in your open shift',
  'الوردية التي على هذا الجهاز أُغلقت — افتح وردية جديدة، فنقد هذه الفاتورة لم يُحتسب في أي درج':
    'The shift on this device was closed — open a new one: the cash of this invoice counts in no drawer',
  'الحساب المقابل هو حساب النقد نفسه — اختر حساباً آخر':
    'The other account is the cash account itself — choose another one',
  'طلب المطعم أُغلق قبل هذه الفاتورة من مكان آخر — راجعه في شاشة الطلبات':
    'The restaurant order was closed elsewhere before this invoice: look at it under Orders',
  'سبق البت في هذا التحويل — حدّث القائمة لترى حالته':
    'This transfer has been decided already — refresh the list to see how',
  'تعديل مخزون: {}': 'Stock adjustment: {}',
  'هالك مخزون: {}': 'Damaged stock: {}',
  'هذا المرتجع مسجَّل بالرقم {} بمبلغ {} وبأصناف أخرى — افتح مرتجعاً جديداً':
    'This refund is on record as {} for {} with other items — open a new refund',
  'وصلت هذه العملية بعد أن أُبلغ الكاشير بأنها لم تُسجَّل — لا تُسجَّل مرة أخرى':
    'This arrived after the cashier had been told that it was not posted — it is not posted any more',
  '{} بمبلغ {} {}: {}': '{} for {} {}: {}',
  بالشبكة: 'by card',
  'بتحويل بنكي': 'by bank transfer',
  آجلاً: 'on account',
  'بدفع مجزأ': 'by split payment',
  بالمحفظة: 'by wallet',
  'هذه السلة مسجَّلة بالرقم {} — وتغيّرت بعد ذلك، فافتح فاتورة جديدة لما أُضيف بعدها وحده':
    'This cart was already sold as {} and has changed since. Start a new sale with only what was added later',
  'وصلت الفاتورة مرة أخرى بمبلغ {}، والمسجَّل {}': 'The invoice came again for {}; on record is {}',
  'سلفة — {}': 'Advance — {!}',
  'تسوية سلفة — {}': 'Advance settled — {!}',
  'سُوّيت هذه السلفة ضمن راتب مصروف — احذف صرف الراتب أولاً':
    'This advance was settled by a salary that was paid — delete that salary payment first',
  'سُجّل هذا الصرف ثم حُذف — راجع المتبقي ثم افتح النافذة من جديد':
    'This payment was recorded and then deleted — check what is left and open the dialog again',
  '{}: {} — خُصم من مستحقاته': '{}: {} — deducted from their pay',
  'لا يوجد في هذه الوردية عجز يُحمَّل على الموظف': 'Nothing is missing in this shift that could be charged',
  'تحميل عجز وردية: {}': 'Shift shortage charged: {}',
  'عجز وردية {}': 'Shift shortage {}',
  'تغيّر {} في الطلب {} بعد أن أخذته السلة — خذ الطلب إليها من جديد':
    '{} on order {} has changed since the cart took it — take the order to the cart again',
  'أُضيف إلى {} بعد أن أخذتها السلة: {} — خذها إلى السلة من جديد':
    '{} got new items after the cart took it over: {} — take it to the till again',
  'المستند {} من نوع آخر — خذه إلى السلة من شاشته':
    'Document {} is of another kind — take it to the till from its own screen',
  'تغيّر محتوى {} بعد أن أخذته السلة — خذه إلى السلة من جديد':
    '{} was changed after the cart took it over — take it into the cart again',
}
