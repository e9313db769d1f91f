/**
 * Maps Arabic interface texts to English for repair tickets, from check-in through parts, labor
 * and deposit to delivery, reports and settings. The Arabic text is itself the key, so a lookup
 * matches only on identical characters, down to diacritics and whether a text ends in three dots
 * or one ellipsis. The {} slots have no names, so the English keeps as many as the key and in the
 * same order: in “Ticket {} delivered and linked to invoice {}” the ticket comes first. The form
 * {1:ticket|tickets} holds two wordings and has no matching slot in its key. Cancelling is worded
 * separately with and without a deposit.
 */
export const texts: Record<string, string> = {
  'مطالبة ضمان جديدة': 'New warranty claim',
  'تذكرة صيانة جديدة': 'New repair ticket',
  // List
  'تذاكر عميل واحد': 'One customer’s tickets',
  'تذكرة جديدة': 'New ticket',
  'متأخّرة عن الوعد': 'Past promised time',
  'ابحث برقم التذكرة أو العميل أو الجهاز أو السيريال...': 'Search by ticket no., customer, device or serial…',
  'فلتر الحالة': 'Status filter',
  'لا توجد تذاكر': 'No tickets',
  'غيّر الفلتر أو البحث': 'Change the filter or the search',
  'ابدأ بـ «تذكرة جديدة» لاستلام أول جهاز': 'Start with “New ticket” to check in the first device',
  'تم استلام الجهاز — التذكرة {}': 'Device checked in — ticket {}',
  متأخّرة: 'Overdue',
  'عميل غير مسجَّل': 'Walk-in customer',
  السيريال: 'Serial no.',
  التقدير: 'Estimate',
  الوعد: 'Promised',

  // Ticket
  'أدخل اسم العميل أو اختر عميلاً مسجَّلاً': 'Enter a name or choose a customer',
  'أدخل اسم الجهاز أو المركبة': 'Enter the device or vehicle',
  'تعذّر حفظ التذكرة': 'The ticket could not be saved',
  'تعديل التذكرة {}': 'Edit ticket {}',
  'استلام الجهاز': 'Check in',
  'عليه عربون لهذه التذكرة': 'Has paid a deposit for this ticket',
  'الجهاز / المركبة *': 'Device / vehicle *',
  'رقم IMEI لا يجتاز فحص Luhn — تأكد من الرقم': 'This IMEI fails its check digit — check the number',
  'العطل المُبلَغ عنه': 'Reported fault',
  'الملحقات المستلَمة (شاحن، غطاء…)': 'Accessories received (charger, case…)',
  'بلا فني بعد': 'No technician yet',
  'التقدير المبدئي': 'Initial estimate',
  'موعد الوعد بالتسليم': 'Promised for',
  'إصلاح ضمن الضمان — يُحصى في تقرير الضمانات؛ اربطها بفاتورة الشراء إن وُجدت':
    'Repair under warranty — counted in the warranty report. Link it to the original invoice if there is one',
  'رقم فاتورة الشراء الأصلية': 'Original invoice no.',
  'لم يُرجِع الخادم التذكرة المُنشأة': 'The server did not return the new ticket',
  'لا يمكن نقل التذكرة من «{}» إلى «{}»': 'A ticket can’t go from “{}” to “{}”',
  'تغيّرت حالة التذكرة من جهاز آخر — راجعها ثم أعد المحاولة':
    'The ticket’s status was changed on another device — check it, then try again',

  // Detail
  'حذف التذكرة': 'Delete ticket',
  'هل تريد حذف التذكرة "{}"؟ لا يمكن التراجع عن هذا الإجراء.': 'Delete ticket “{}”? This can’t be undone.',
  'إلغاء التذكرة': 'Cancel ticket',
  'لا تُفتح التذكرة {} بعد إلغائها، ويبقى عربونها {} رصيداً للعميل.':
    'Once cancelled, ticket {} can’t be opened again. Its deposit of {} stays on the customer’s account.',
  'لا تُفتح التذكرة {} بعد إلغائها.': 'Once cancelled, ticket {} can’t be opened again.',
  'يبقى عربونها {} رصيداً للعميل.': 'Its deposit of {} stays on the customer’s account.',
  'تم حذف التذكرة': 'Ticket deleted',
  'إيصال الاستلام': 'Intake receipt',
  'بطاقة التذكرة': 'Ticket card',
  'لا بنود للفوترة': 'Nothing to invoice',
  'التذكرة بلا قطع أو أجرة مربوطة بصنف. هل تريد تسليمها بلا فاتورة؟ (مناسب لإصلاح ضمن الضمان بلا مقابل)':
    'The ticket has no parts or labor linked to a product. Deliver it without an invoice? (Suits a free repair under warranty)',
  'تسليم بلا فاتورة': 'Deliver without invoice',
  'تم تسليم التذكرة {}': 'Ticket {} delivered',
  'أجرة لن تدخل الفاتورة': 'Labor that won’t be invoiced',
  'بنود بلا صنف لا تُفوتَر من الكاشير، ومجموعها {}: {} لتدخل الفاتورة أضِفها صنف خدمة من «قطعة من المخزون».':
    'Lines without a product can’t be sold at the till. They come to {}: {}. To invoice them, add them as a service product from “Part from stock”.',
  'فوترة الباقي': 'Bill the rest',
  'باقي العربون': 'Deposit left',
  'حُمِّلت بنود التذكرة {} في نقطة البيع — تُوسم مسلَّمة بعد إتمام الفاتورة':
    'Ticket {} is loaded at the till — it is marked delivered once the invoice is paid',
  العطل: 'Fault',
  الملحقات: 'Accessories',
  'بلا فني': 'No technician',
  الاستلام: 'Received',
  التسليم: 'Delivered',
  'فاتورة الشراء': 'Original invoice',
  'فاتورة الصيانة': 'Repair invoice',
  'التشخيص والتقدير': 'Diagnosis and estimate',
  'لم يُسجَّل تشخيص بعد — من «تعديل»': 'No diagnosis yet — add it with “Edit”',
  'سداد بانتظار الإرسال': 'Payment waiting to be sent',
  'نقل إلى': 'Move to',

  // Parts and labour
  'قطعة من المخزون': 'Part from stock',
  'أجرة / خدمة': 'Labor / service',
  'القطع والأجرة': 'Parts and labor',
  'لا بنود بعد — أضِف القطع المستخدمة وأجرة العمل': 'No lines yet — add the parts used and the labor',
  'المتبقي بعد العربون': 'Left after deposit',
  'المتبقي بعد العربون، شامل الضريبة': 'Left after deposit, incl. VAT',
  'الإجمالي قبل الضريبة': 'Total before VAT',
  'تعذّرت إضافة البند': 'The line could not be added',
  'أدخل اسم الخدمة وسعراً صحيحاً': 'Enter the service and a valid price',
  'إضافة أجرة / خدمة': 'Add labor / service',
  'بند حرّ بلا صنف لا يُفوتَر تلقائياً من الكاشير — اربط الأجرة بصنف خدمة من «قطعة من المخزون» كي تدخل الفاتورة.':
    'A free line without a product is not invoiced at the till — choose a service product from “Part from stock” to have the labor invoiced.',

  // Deposit
  'تسجيل عربون': 'Take deposit',
  'اربط التذكرة بعميل مسجَّل لتسجيل العربون': 'Link the ticket to a customer to take a deposit',
  'اربط التذكرة بعميل مسجَّل أولاً لتسجيل العربون على حسابه':
    'Link the ticket to a customer first: the deposit goes to their account',
  'تم تسجيل عربون {} أمانةً على حساب العميل': 'Deposit of {} held on the customer’s account',
  'تعذّر تسجيل العربون': 'The deposit could not be taken',
  'يُسجَّل العربون أمانةً على حساب العميل ويُخصم من الفاتورة عند التسليم (الرصيد السابق).':
    'The deposit is held on the customer’s account and taken off the invoice on delivery (previous balance).',

  // Till
  'فكّ ربط التذكرة بالفاتورة': 'Unlink the ticket from this invoice',
  'تم تسليم التذكرة {} وربطها بالفاتورة {}': 'Ticket {} delivered and linked to invoice {}',

  // Customer, sale and dashboard
  'تذاكر العميل': 'Customer’s tickets',
  'تذاكر العميل ({})': 'Customer’s tickets ({})',
  'تذاكر العميل ({} · {} مفتوحة)': 'Customer’s tickets ({} · {} open)',
  'تذكرة صيانة / مطالبة ضمان': 'Repair ticket / warranty claim',
  'تعذّر تحميل أصناف الفاتورة': 'The invoice’s items could not be loaded',
  'تم إنشاء مطالبة الضمان {}': 'Warranty claim {} created',
  'تم إنشاء التذكرة {}': 'Ticket {} created',
  التذاكر: 'Tickets',
  'تعذّر تحميل التذاكر': 'The tickets could not be loaded',
  'تذاكر مفتوحة': 'Open tickets',

  // Report
  'تذاكر الصيانة — {}': 'Repair tickets — {}',
  'تعذّر تحميل تقرير الصيانة': 'The repairs report could not be loaded',
  'لا تذاكر في هذه الفترة': 'No tickets in this period',
  'تذاكر مستلَمة': 'Tickets received',
  'مفتوحة الآن': 'Open now',
  'مطالبات ضمان': 'Warranty claims',
  'متوسط زمن الإصلاح': 'Average repair time',
  '{} ساعة': '{} h',
  'إيراد الصيانة': 'Repair revenue',
  'عرابين مسجَّلة': 'Deposits taken',
  بالفني: 'By technician',
  'لا تذاكر بفنيين': 'No tickets with a technician',
  '{} تذكرة · {} مسلَّمة': '{} {1:ticket|tickets} · {} delivered',
  'متوسط الإصلاح (ساعة)': 'Average repair (hours)',

  // Settings
  'أدخل عدد أيام صحيحاً': 'Enter a whole number of days',
  'اختر حالة واحدة على الأقل': 'Choose at least one status',
  'حفظ إعدادات الصيانة': 'Save repair settings',
  'تم حفظ إعدادات الصيانة': 'Repair settings saved',
  'مدة الوعد الافتراضية (أيام)': 'Default time to repair (days)',
  'نصّ الشروط على إيصال الاستلام': 'Terms on the intake receipt',
  'الحالات المعروضة كفلاتر في شاشة التذاكر': 'Statuses offered as filters in the ticket list',
}
