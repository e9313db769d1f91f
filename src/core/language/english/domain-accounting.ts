/**
 * Gives the English for accounts, cost centers, journal entries, tax templates, payments, fixed
 * assets and budgets. Many texts word a rule that the user has broken, so the wording has to keep
 * its exact bound: at least two lines in an entry, debits equal to credits, a tax rate from 0 to
 * 100, a salvage value between 0 and the cost. Others explain that records are kept: an account
 * with movements is disabled instead of deleted, and a reversal posts a second entry beside the
 * original. In “balance of {} ({})” the account fills the first slot and its balance the second.
 * Single words, such as the short month names, can stand unquoted as keys; phrases with spaces
 * cannot.
 */
export const texts: Record<string, string> = {
  'اسم الحساب مطلوب': 'The account needs a name',
  'مبلغ التحويل يجب أن يكون موجباً': 'The amount must be above zero',
  'لا يمكن التحويل من الحساب إلى نفسه': 'An account can’t transfer to itself',
  'المبلغ يتجاوز رصيد {} ({})': 'This is more than the balance of {} ({})',
  'تعديل حساب': 'Edit account',
  'حساب جديد': 'New account',
  'حذف حساب': 'Delete account',
  'تعديل مركز التكلفة': 'Edit cost center',
  'مركز تكلفة جديد': 'New cost center',
  'حذف مركز التكلفة': 'Delete cost center',
  // Chart of accounts
  خصوم: 'Liabilities',
  'كود الحساب مطلوب': 'Enter the account code',
  'لم يُرجِع الخادم الحساب المُنشأ': 'The server did not return the new account',
  'لا يمكن حذف حساب له حسابات فرعية': 'An account with sub-accounts can’t be deleted',
  'لا يمكن حذف حساب عليه حركات — يمكنك تعطيله':
    'An account with movements can’t be deleted — you can disable it',
  'رأس الأعمدة غير مفهوم — المطلوب: الكود، الاسم، النوع (والأب اختياري)':
    'The column headings are not understood — needed: code, name, type (parent is optional)',
  'مكرر في الملف': 'Repeated in the file',
  'موجود، سيُتخطى': 'Exists, will be skipped',
  'الاسم مفقود': 'The name is missing',
  'نوع غير صالح: {}': 'Invalid type: {}',
  'الأب {} غير موجود': 'No parent {}',
  'الأب {} من نوع آخر': 'Parent {} is of another type',
  'الأب {} عليه حركات': 'Parent {} has movements',
  '{}: تعذّر ترتيبه — الأب {} مفقود': '{}: could not be placed — parent {} is missing',

  // Cost centers
  'كود مركز التكلفة مطلوب': 'Enter the cost center code',
  'كود مركز التكلفة {} مستخدم مسبقاً': 'Cost center code {} is already in use',
  'لم يُرجِع الخادم المركز المُنشأ': 'The server did not return the new cost center',
  'لا يمكن حذف مركز تكلفة عليه حركات — يمكنك تعطيله':
    'A cost center with movements can’t be deleted — you can disable it',

  // Entries written by hand
  'العميل / المورد': 'Customer / supplier',
  'تعذّر تحميل الأسماء': 'The names could not be loaded',
  'أسطر القيد': 'Entry lines',
  'المبلغ لا يكون سالباً': 'The amount can’t be negative',
  'صحّح الحقول المعلّمة أولاً': 'Correct the marked fields first',
  'القيد غير متوازن — المدين يجب أن يساوي الدائن': 'The entry is not balanced — debits must equal credits',
  'القيد يحتاج سطرين على الأقل بحساب ومبلغ':
    'An entry needs at least two lines with an account and an amount',
  'يجب كتابة وصف القيد': 'Describe the entry',
  'وصف القيد': 'Description',
  'تم ترحيل القيد {}': 'Entry {} posted',
  'تعذّر ترحيل القيد': 'The entry could not be posted',
  'لا يمكن الترحيل بتاريخ لاحق لتاريخ اليوم': 'Nothing can be posted with a future date',

  // A posted entry
  'قيد {}': 'Entry {}',
  'تعذّر العثور على القيد': 'The entry was not found',
  'عكس القيد': 'Reverse entry',
  'عكس قيد {}': 'Reversal of entry {}',
  'سيُرحَّل قيد عكسي مقابل {} — لن يُحذف القيد الأصلي، والأثر التدقيقي محفوظ. متابعة؟':
    'A reversing entry will be posted against {} — the original stays and the audit trail is kept. Continue?',
  'تم ترحيل القيد العكسي {}': 'Reversing entry {} posted',
  'تعذّر عكس القيد': 'The entry could not be reversed',
  'قيد عكسي للقيد': 'Reverses entry',
  'هذا القيد مُعكَّس مسبقاً — لا يمكن عكسه مرة أخرى': 'This entry has been reversed — it can’t be reversed again',
  'القيود المحاسبية للمستند': 'Journal entries of the document',
  'لا قيود مرتبطة بهذا المستند — قد يكون سابقاً لتفعيل المحاسبة أو مستنداً غير مالي.':
    'No entries belong to this document — it may be older than the accounting, or no money is involved.',

  // What posted an entry
  'تكلفة مبيعات': 'Cost of sales',
  'عكس تكلفة': 'Cost returned',
  'سداد عميل': 'Customer payment',
  'دفعة مورد': 'Supplier payment',
  'تحويل نقدي': 'Cash transfer',
  'هدر مخزون': 'Stock waste',
  'فرق وردية': 'Shift difference',
  'شراء أصل': 'Asset purchase',
  'استبعاد أصل': 'Asset disposal',
  إهلاك: 'Depreciation',
  'سلفة موظف': 'Staff advance',
  'تسوية سلفة': 'Advance settled',
  شيكات: 'Cheques',

  // Statements
  'لا توجد أرصدة': 'No balances',

  // Tax templates
  'خاضعة للضريبة بالنسبة القياسية (مثال 15%).': 'Taxable at the standard rate (such as 15%).',
  'خاضعة بنسبة صفر: تُصرَّح في الإقرار لكن الضريبة عليها 0 (التصدير، النقل الدولي، الأدوية المؤهَّلة).':
    'Zero-rated: declared in the return but taxed at 0 (exports, international transport, qualifying medicines).',
  'معفاة من الضريبة ولا تُخصم ضريبة مدخلاتها (الخدمات المالية، الإيجار السكني).':
    'Exempt, and its input tax is not deductible (financial services, residential rent).',
  'خارج نطاق الضريبة كلياً (توريدات خارج المملكة أو خارج نشاط المنشأة الخاضع).':
    'Wholly outside the scope of the tax (supplies outside the Kingdom or outside the taxable activity).',
  'نوع الضريبة غير معروف': 'Unknown tax kind',
  'النسبة يجب أن تكون بين 0 و 100': 'The rate must be between 0 and 100',
  'الفئة {} نسبتها صفر إلزاماً': 'The rate of category {} must be zero',
  المصدر: 'Source',
  'اسم القالب مطلوب': 'The template needs a name',
  'إجمالي مدين': 'Total debit',
  'إجمالي دائن': 'Total credit',
  'لا توجد حركات على هذا الحساب': 'No movements on this account',
  'دفتر الأستاذ — {} {}': 'General ledger — {} {}',
  'لم يُرجِع الخادم بيانات المصروف': 'The server did not return the expense',
  'تم حفظ المصروف محلياً ({}) — سيُرحَّل قيده المحاسبي تلقائياً عند عودة الإنترنت':
    'Expense saved on this device ({}) — its entry is posted once the internet is back',
  'بانتظار المزامنة التلقائية': 'Waiting to sync',
  محصَّل: 'Cleared',
  مرتد: 'Bounced',
  'لم يُصرف': 'Not cleared',
  'المبلغ أكبر من المستحق الآن — فعّل «السماح بتجاوز المتبقّي» لتسجيل الزائد دفعة مقدمة':
    'This is more than is owed now. To record the rest as an advance, switch on “Allow more than what is left”',
  'المبلغ يتجاوز المتبقّي ({})': 'More than what is left ({})',

  // Fixed assets and budgets
  'مُهلَك بالكامل': 'Fully depreciated',
  'تكلفة الأصل يجب أن تكون موجبة': 'The cost must be above zero',
  'العمر الإنتاجي يجب أن يكون موجباً': 'The useful life must be above zero',
  'القيمة التخريدية يجب أن تكون بين 0 والتكلفة': 'The salvage value must lie between 0 and the cost',
  'المتحصَّل لا يكون سالباً': 'The proceeds can’t be negative',
  'يعدّل غيرك هذه الموازنة الآن — أعد المحاولة': 'Somebody else is changing this budget — try again',
  'اختر سنةً مصدراً مختلفة عن الهدف': 'Choose a source year other than the target',
  'لا توجد موازنات في سنة {}': 'There are no budgets in {}',
  ينا: 'Jan',
  فبر: 'Feb',
  مار: 'Mar',
  أبر: 'Apr',
  ماي: 'May',
  يون: 'Jun',
  يول: 'Jul',
  أغس: 'Aug',
  سبت: 'Sep',
  أكت: 'Oct',
  نوف: 'Nov',
  ديس: 'Dec',
}
