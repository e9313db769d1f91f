/**
 * Maps the Arabic wording of the sales, refund, offline queue, tax document and transfer matching
 * screens to English, with the Arabic text itself as key. A key has to match the Arabic character
 * for character, dashes and «» included, or a lookup finds nothing, although the Record type still
 * promises a string. Bare {} marks take values in order, so a translation keeps the Arabic order,
 * as in “Transfer #{} rejected, invoice {} voided”. A numbered mark reuses a value counted from 1:
 * in “{} {1:refund|refunds}” the first value also picks the noun, giving “1 refund” but “3
 * refunds”.
 */
export const texts: Record<string, string> = {
  // The list of sales
  'صفحة مطابقة التحويلات': 'Transfer matching',
  'تُعرض مبيعاتك فقط': 'Your own sales only',
  'نقدي / آجل': 'Cash / on account',
  'بحث برقم الفاتورة أو العميل': 'Search by invoice number or customer',
  'طباعة الفاتورة': 'Print receipt',
  'مرتجع من الفاتورة': 'Refund items',
  'جهاز {}': 'Device {}',
  'هل تريد إلغاء الفاتورة {}؟ سيُعاد المخزون وتُعكس القيود. لا يمكن التراجع.':
    'Void invoice {}? Its stock comes back and its entries are reversed. This can’t be undone.',
  تراجع: 'Back',
  'تم إلغاء الفاتورة': 'Invoice voided',
  'ابدأ عمليات البيع من نقطة البيع': 'Start selling at the till',
  'لا شيء يطابق البحث والفلاتر المحددة': 'Nothing matches the search and the filters',
  'لديك {} عملية تحويل (بنكك) بحالة «بانتظار المطابقة» بقيمة {} — غير محتسبة في الإحصائيات والتقارير المالية حتى اعتمادها.':
    '{} Bankak {1:transfer|transfers} worth {} await a check and count in no figure or report until then.',
  '{} فاتورة معلّقة بلا اتصال (OFF-…) في أعلى الجدول — تُرحَّل تلقائياً عند عودة الاتصال وتحمل حينها رقماً رسمياً؛ غير محسوبة في الإحصائيات حتى الترحيل.':
    '{} {1:sale|sales} made offline (OFF-…) on top of the list: posted and numbered as soon as the connection returns, and not in the figures until then.',

  // One sale
  'تنزيل ملف الطباعة': 'Download print file',
  'ملف ESC/POS لطابعة الشبكة (عبر جسر لاحقاً)': 'ESC/POS file for a network printer (through a bridge)',
  'كوبون ({})': 'Coupon ({})',
  مطبَّق: 'Applied',
  'ضريبة {}%': 'VAT {}%',
  '{} — بنود الفاتورة تُحمَّل عند عودة الاتصال': '{} — the items load when the connection returns',
  'لا يمكن إلغاء فاتورة موقّعة لزاتكا — استخدم «مرتجع من الفاتورة» لإصدار إشعار دائن نظامي (381)':
    'An invoice signed for ZATCA can’t be voided. Use “Refund items” to issue a credit note (381)',
  'فاتورة معلّقة رفضتها القاعدة عند الترحيل': 'The server refused this offline sale',
  '— تُعالَج من شاشة الفواتير المعلّقة (إعادة المحاولة أو التجاهُل).':
    '— retry or discard it under “Pending invoices”.',
  'فاتورة محفوظة على هذا الجهاز بلا اتصال برقم مؤقت OFF-… وتُرحَّل تلقائياً عند عودة الاتصال فتحمل رقماً رسمياً INV-…. المرتجع والإلغاء متاحان بعد الترحيل.':
    'Made offline and kept on this device under a provisional number (OFF-…). It gets its invoice number (INV-…) when the connection returns; then it can be refunded and voided.',
  'تحويل بنكك — إشعار آخر 4 أرقام:': 'Bankak transfer — last 4 digits of the notice:',
  'بانتظار المطابقة من الإدارة': 'Awaiting the management’s check',
  بواسطة: 'By',
  'سبب الرفض:': 'Reason:',
  'أُعيدت الأصناف تلقائياً إلى المخزون ولم تُحتسب الفاتورة في التقارير المالية.':
    'The items are back in stock and the invoice counts in no report.',
  'تم إلغاء الفاتورة وإرجاع الأصناف تلقائياً إلى المخزون دون احتسابها في المبيعات أو التقارير المالية.':
    'The invoice was voided and its items are back in stock; it counts in no sales figure or report.',

  // Documents for the tax authority
  'موثّقة إلكترونياً (زاتكا ٢ — {})': 'E-invoice signed (ZATCA phase 2 — {})',
  'ضريبية B2B': 'Standard B2B',
  'مبسّطة B2C': 'Simplified B2C',
  'إشعار دائن موثّق (زاتكا ٢ — {})': 'Credit note signed (ZATCA phase 2 — {})',
  العدّاد: 'Counter',
  'معتمد (Cleared)': 'Cleared',
  'مبلّغ (Reported)': 'Reported',
  'تنزيل XML': 'Download XML',
  'توقيع وإرسال لزاتكا': 'Sign and send to ZATCA',
  'توقيع وإرسال لزاتكا (381)': 'Sign and send to ZATCA (381)',
  'تم توثيق الفاتورة {} لدى زاتكا بنجاح': 'Invoice {} registered with ZATCA',
  'تم إنشاء التوقيع الرقمي للفاتورة ({})': 'Invoice signed ({})',
  'تعذّر توقيع الفاتورة لزاتكا': 'The invoice couldn’t be signed for ZATCA',
  'تم توثيق الإشعار الدائن (381) للمرتجع لدى زاتكا بنجاح': 'Credit note (381) registered with ZATCA',
  'تم إنشاء التوقيع الرقمي للإشعار الدائن ({})': 'Credit note signed ({})',
  'تعذّر توقيع الإشعار الدائن لزاتكا': 'The credit note couldn’t be signed for ZATCA',

  // Sales made offline
  'طابور البيع بلا اتصال متاح في النسخة السحابية (المتصفح) فقط':
    'Offline selling works in the cloud version (in a browser) only',
  'الفواتير المعلّقة — البيع بلا اتصال': 'Pending invoices — offline sales',
  'حالة الفواتير': 'State of the invoices',
  'صُدِّرت {} فاتورة إلى ملف JSON': '{} {1:invoice|invoices} exported to a JSON file',
  'تصدير الفاشلة JSON': 'Export failed (JSON)',
  'تصدير JSON': 'Export (JSON)',
  'تعذّر التنفيذ: {}': 'That didn’t work: {}',
  'لا يزال الاتصال مقطوعاً — سيُرحَّل تلقائياً عند العودة':
    'Still offline — everything is posted when the connection returns',
  'رُحِّل {} · فشل {} · معلّق {}': '{} posted · {} failed · {} pending',
  'تم تجاهُل {}': '{} discarded',
  رُحِّلت: 'Posted',
  'المحاولة الآن': 'Try now',
  تجاهل: 'Discard',
  'رفض القاعدة:': 'Refused by the server:',
  'آخر محاولة ({}):': 'Last attempt ({}):',
  التالية: 'next',
  'تجاهُل نهائي': 'Discard for good',
  'ستُحذف الفاتورة {} بقيمة {} من الطابور ولن تصل القاعدة أبداً — البضاعة التي خرجت لن تُخصم من المخزون. يُسجَّل التجاهُل في سجل النشاط.':
    'Invoice {} worth {} is deleted from the queue and never reaches the server: the goods that left are not taken off the stock. The activity log keeps a note of it.',
  'سبب التجاهُل (اختياري)': 'Reason (optional)',
  'معلّقة ({})': 'Pending ({})',
  'فاشلة ({})': 'Failed ({})',
  'مُرحَّلة ({})': 'Posted ({})',
  'لا فواتير معلّقة — كل شيء مُرحَّل': 'Nothing is pending — all is posted',
  'لا فواتير فاشلة': 'No failed invoices',
  'لا فواتير مُرحَّلة خلال آخر 7 أيام': 'No invoices posted in the last 7 days',

  // Refunds
  'بحث برقم الفاتورة أو المستخدم': 'Search by invoice number or user',
  'مرتجعات اليوم': 'Refunds today',
  'قيمة مرتجعات اليوم': 'Refunded today',
  'يمكنك إنشاء مرتجع من زر "مرتجع جديد" أعلاه': 'Make one with “New refund” above',
  'بدون سبب': 'No reason',
  '{} مرتجع': '{} {1:refund|refunds}',
  'استبدال فاتورة': 'Exchange on invoice',
  'مبلغ المرتجع': 'Refund',
  'مبلغ البديل': 'New goods',
  'دفع العميل': 'Customer paid',

  // Bank transfers
  'مطابقة التحويلات — بنكك': 'Transfer matching — Bankak',
  'مراجعة عمليات الدفع عبر بنكك والتأكد من وصول المبلغ فعلياً إلى الحساب قبل اعتماده في الإحصائيات والتقارير المالية':
    'Check that payments through Bankak have reached the account before they count in figures and reports',
  'حالة المطابقة': 'State of the transfers',
  'غير مضافة للتقارير المالية حتى تأكيد المطابقة': 'Not in the reports until confirmed',
  'تمت المطابقة والاعتماد': 'Matched and approved',
  'معتمدة ومضافة إلى الإحصائيات والقيود المحاسبية': 'In the figures and in the books',
  'مرفوضة / ملغاة': 'Rejected / voided',
  'أُلغيت الفاتورة وأُعيدت كمياتها للمخزون': 'Invoice voided, goods back in stock',
  'ابحث بآخر 4 أرقام (#XXXX) أو رقم الفاتورة أو البائع…': 'Search last 4 digits (#XXXX), invoice or cashier…',
  'لا توجد تحويلات بنكك بانتظار المطابقة حالياً': 'No Bankak transfers await a check',
  'لا توجد عمليات تحويل مطابقة للفلاتر المحددة': 'No transfers match the filters',
  'عند إتمام عملية بيع بوسيلة «بنكك» ستظهر هنا فوراً لمراجعة رقم الإشعار واعتمادها.':
    'A sale paid through Bankak appears here at once, to be checked and approved.',
  'رقم الإشعار (آخر 4)': 'Notice (last 4)',
  'مبلغ التحويل': 'Transfer',
  'البائع / الفرع': 'Cashier / branch',
  'تاريخ العملية': 'Date',
  'الحالة والاعتماد': 'Status',
  'تم الاعتماد': 'Approved',
  'جزء بنكك من': 'Bankak part of',
  'بواسطة:': 'By:',
  'مسؤول النظام': 'System administrator',
  'تأكيد المطابقة': 'Confirm',
  رفض: 'Reject',
  'تأكيد مطابقة تحويل بنكك واعتماد العملية': 'Confirm the Bankak transfer',
  'يرجى التأكد من وصول المبلغ فعلياً إلى حساب بنك الخرطوم (بنكك) ومطابقة آخر 4 أرقام من رقم العملية قبل الاعتماد. سيُضاف المبلغ فوراً إلى المبيعات والتقارير المالية مع تسجيل اسمك وتاريخ الاعتماد.':
    'Make sure that the money has reached the Bank of Khartoum account (Bankak) and that the last 4 digits agree. The amount counts in sales and reports at once, with your name and the date.',
  'ملاحظة المطابقة (اختياري — مثل رقم مرجع الكشف البنكي)':
    'Note (optional, such as the reference on the statement)',
  'تم التحقق من وصول المبلغ في كشف حساب بنكك…': 'Found on the Bankak statement…',
  'تأكيد وصول المبلغ واعتماد العملية': 'The money has arrived',
  'رفض مطابقة التحويل وإلغاء الفاتورة': 'Reject the transfer and void the invoice',
  'سيتم رفض هذا التحويل وإلغاء الفاتورة المرتبطة به وإرجاع كافة الأصناف المباعة إلى المخزون.':
    'The transfer is rejected, its invoice is voided, and all its items go back into stock.',
  'سبب الرفض (اختياري)': 'Reason (optional)',
  'لم يظهر الإشعار في كشف الحساب / رقم إشعار غير صحيح…': 'Not on the statement / wrong number…',
  'تأكيد رفض التحويل وإلغاء الفاتورة': 'Reject and void',
  'أعد إلى العميل {} نقداً من الدرج: الجزء الذي دفعه نقداً من هذه الفاتورة.':
    'Hand {} back to the customer in cash: the part of this invoice that was paid in cash.',
  'تم تأكيد المطابقة واعتماد الفاتورة {} (#{}) وإضافة قيمتها إلى التقارير المالية':
    'Transfer confirmed: invoice {} (#{}) counts in the reports',
  'تم رفض التحويل (#{}) وإلغاء الفاتورة {} وإرجاع المخزون':
    'Transfer #{} rejected, invoice {} voided, stock returned',
  'تعذّر تنفيذ إجراء المطابقة': 'The decision couldn’t be saved',
  'آخر 4 أرقام من رقم العملية': 'Last 4 digits',
  'مبلغ التحويل المطلوب التحقق منه': 'Amount to look for',
  'سجل مطابقة تحويلات بنكك': 'Bankak transfer matching',
  'آخر 4 أرقام': 'Last 4 digits',
  'اعتمدها الموظف': 'Decided by',
  'تاريخ الاعتماد': 'Decided on',

  'مرتجع فاتورة': 'Refund of invoice',
  'رفضت هيئة الزكاة والضريبة هذا المستند أيضاً — راجع السبب': 'ZATCA has refused this document too — see why',
  'رفضت هيئة الزكاة والضريبة المستند': 'Refused by ZATCA',
  'صحّح ما رفضته الهيئة، كبيانات العميل، ثم أصدر المستند من جديد.':
    'Put right what was refused, such as the customer’s data, then issue the document again.',
  'إصدار من جديد': 'Issue again',
}
