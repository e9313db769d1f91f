/**
 * Holds the English wording for settings, store features and the till's options, keyed by the
 * exact Arabic text. Fragments such as “Prefix”, “then” and “Item code” join into one explanation
 * of scale labels, so they must still read in sequence: prefix 2, 6 item digits, 5 value digits
 * and a check digit make 1 + 6 + 5 + 1 = 13. Figures quoted in help texts have to agree with each
 * other: 1000 at 1 point per 100 earns 10 points, worth 5 at 0.5 each. “Default ({} for {2})”
 * names its second value by position, counted from 1.
 */
export const texts: Record<string, string> = {
  'إيصال اختبار': 'Test receipt',
  'من إعدادات الطابعة': 'From the printer settings',
  // The settings themselves
  'طباعة تلقائية بعد البيع': 'Print after each sale',
  'طريقة الطباعة': 'How to print',
  'عرض الورق الحراري': 'Thermal paper width',
  'سرعة المنفذ (بود)': 'Port speed (baud)',

  'الطابعة المختارة': 'Chosen printer',

  'حجم ورق الطابعة': 'Paper size',
  '58mm — طابعة حرارية صغيرة': '58 mm — small thermal printer',
  '80mm — طابعة حرارية عادية': '80 mm — standard thermal printer',
  'A5 — نصف ورقة مكتبية': 'A5 — half an office sheet',
  'A4 — ورقة مكتبية كاملة': 'A4 — full office sheet',
  'تحديد يوم البيع في الكاشير': 'Choose the day of sale at the till',

  كلاسيكي: 'Classic',
  عصري: 'Modern',
  أنيق: 'Elegant',
  تفصيلي: 'Detailed',
  عربي: 'Arabic',
  إنجليزي: 'English',
  'عربي / إنجليزي': 'Arabic / English',
  'مخفي دائماً': 'Always hidden',

  // The page and its general tabs
  'تبويبات الإعدادات': 'Settings tabs',
  التاجر: 'Store',
  المحافظ: 'Wallets',
  'حفظ الإعدادات': 'Save settings',
  'تم حفظ الإعدادات': 'Settings saved',
  'تعذّر حفظ الإعدادات: {}': 'The settings could not be saved: {}',
  'لم يتم الحفظ — تحقق من الحقول المظللة بالأحمر': 'Not saved — check the fields marked in red',
  'معلومات النشاط': 'About the business',
  'نوع النشاط التجاري': 'Business type',
  'يُضبط من المنصة — لوحة المالك': 'Set by the platform — owner’s panel',
  'يُضبط من المنصة؛ ميزات المتجر من لوحة المالك':
    'Set by the platform; the owner chooses the store’s features',
  'الميزات الأساسية فقط': 'Basic features only',
  'ألوان/مقاسات': 'colors/sizes',
  صلاحية: 'expiry dates',
  'الدولة والمنطقة الضريبية': 'Country and tax region',
  'العملة الأساسية تتبع دولة المتجر حفاظاً على توازن الدفاتر المحاسبية؛ لقبول عملات إضافية استعمل «أسعار الصرف» في تبويب الفواتير.':
    'The base currency follows the store’s country, so that the books stay balanced. To accept other currencies, use “Exchange rates” on the Invoices tab.',
  'رمز ZATCA يظهر على الإيصال عند تعبئة الرقم الضريبي؛ لتفعيل التوقيع الرقمي للمرحلة الثانية انتقل إلى تبويب «زاتكا».':
    'The ZATCA code appears on receipts once the tax number is filled in. To sign documents for phase two, go to the ZATCA tab.',
  'تُطبع بيانات السجل التجاري والرقم الضريبي اختيارياً في ترويسة الفاتورة عند تعبئتها، ويمكن إبقاء نسبة الضريبة 0% عند عدم الخضوع للضريبة.':
    'Commercial registration and tax number are printed at the head of invoices when they are filled in. A business that is not taxed leaves the tax rate at 0%.',
  'شعار المتجر': 'Store logo',
  'صورة PNG أو JPG بحجم لا يتجاوز 200 كيلوبايت — تُطبع على الفاتورة وتظهر في الترويسة، وتُحفظ في إعدادات المتجر فتصل كل أجهزة المتجر.':
    'A PNG or JPG picture of up to 200 KB. It is printed on invoices, shown in the header, and reaches every device of the store.',
  'تغيير الشعار': 'Change logo',
  'تم حفظ الشعار': 'Logo saved',
  'أُزيل الشعار': 'Logo removed',
  'الحجم: {} ك.ب': 'Size: {} KB',
  'الحجم:': 'Size:',
  'ك.ب': 'KB',
  'حجم الصورة {} ك.ب — الحد الأقصى 200 ك.ب': 'The picture has {} KB — at most 200 KB are allowed',
  'رأس وتذييل الفاتورة': 'Invoice header and footer',
  'فواصل منقطة - بسيط': 'Dotted lines - simple',
  'جدول بإطار - أنيق': 'Framed table - neat',
  'مختصر - موفر للورق': 'Short - saves paper',
  'إطارات زخرفية': 'Ornamental frames',
  'كل التفاصيل': 'Every detail',
  'ترقيم الفاتورة': 'Invoice numbers',
  'العداد الحالي': 'Last number used',
  'مثال:': 'Example:',
  'الباركود التلقائي': 'Automatic barcodes',
  'البيع الآجل والجملة': 'Credit and wholesale',
  'البيع الآجل': 'On-account sales',
  'طباعة المبلغ بالحروف أسفل الفاتورة': 'Prints the total in words below the invoice',
  'الرصيد السابق والجديد في الفواتير الآجلة': 'Previous and new balance on invoices on account',
  'نقاط الولاء': 'Loyalty points',
  'يكسب العميل نقاطاً مع كل فاتورة ويستبدلها بخصم':
    'Customers earn points with each invoice and redeem them for a discount',
  'مثال: نقاط لكل 100 = 1 وقيمة النقطة = 0.5 → فاتورة 1000 تكسب 10 نقاط تساوي خصم 5 عند الاستبدال. اترك قيمة النقطة 0 لإخفاء زر الاستبدال في الكاشير.':
    'Example: with 1 point for every 100 and 0.5 a point, an invoice of 1000 earns 10 points, worth a discount of 5. Leave the value at 0 to hide redeeming at the till.',
  'خيارات محاسبية متقدمة (مراكز التكلفة والعملات الأجنبية)':
    'Advanced accounting (cost centers and foreign currencies)',
  'اكتب اسم كل مركز في سطر مستقل (فرع/قسم/مشروع) — تظهر عند تسجيل المصاريف وفي التقارير':
    'One cost center per line (branch, department, project) — offered with expenses and in reports',
  'فرع الشمال': 'North branch',
  'لقبول الدفع بعملة أخرى في الكاشير: حدّد كم تساوي وحدة العملة الأجنبية من عملة نشاطك':
    'To take other currencies at the till, say what one unit of each is worth in your own',
  'اختر العملة': 'Choose a currency',
  'يساوي (بعملة النشاط)': 'Worth (in your currency)',
  'إضافة عملة': 'Add currency',
  'عرّف محافظك ({}) لتظهر كخيار دفع في نقطة البيع.':
    'Add your wallets ({}) to offer them as means of payment at the till.',
  'لا توجد محافظ مضافة بعد': 'No wallets yet',
  'اسم المحفظة': 'Wallet name',
  'الرقم / المعرّف': 'Number or ID',
  'إضافة محفظة': 'Add wallet',
  'إعدادات الطابعة قيد التجهيز': 'The printer settings are loading',

  // Support and about

  'عن النظام —': 'About —',
  'الإصدار الحالي:': 'Version:',
  'الشروط والأحكام': 'Terms and conditions',
  'سياسة الخصوصية': 'Privacy policy',
  'نسخة المتصفح — تُحمَّل أحدث نسخة تلقائياً عند إعادة التحميل':
    'In the browser — reloading brings the newest version',

  // The business type
  'قدرة مميّزة مفعّلة': 'Recommended for this business, and on',
  'قدرة مميّزة للنشاط غير مفعّلة في متجرك': 'Recommended for this business, but off in your store',
  'مفعّلة في متجرك (تجاوز من لوحة المالك)': 'Switched on for your store by its owner',
  'النشاط التجاري': 'Business type',
  'تخصيص الميزات والصفحات': 'Choose features and pages',
  'القدرات المميّزة لهذا النشاط والمفعّلة فعلاً في متجرك':
    'Recommended for this business, and what is on in your store',
  'الميزات الأساسية فقط — لا قدرات متخصصة لهذا النشاط.':
    'Basic features only — this business needs no others.',
  'يمكنك تفعيل أو إيقاف الميزات الاختيارية والصفحات الإضافية حسب حاجتك من تبويب «الميزات»؛ الخادم يحفظ إعدادات متجرك فوراً.':
    'Switch optional features and pages on or off on the Features tab; each change is saved at once.',
  'محلات ومتاجر': 'Shops',
  'مطاعم وتحضير': 'Food service',
  طبي: 'Medical',
  'خدمي/محاسبي': 'Services/accounting',
  'الألوان والمقاسات': 'Colors & sizes',
  'التسعير المتدرج': 'Tiered prices',
  'تحويل الوحدات': 'Units of sale',
  'باركود الوزن': 'Weight barcodes',

  // The administration hub
  'الفوترة الإلكترونية (زاتكا 2)': 'E-invoicing (ZATCA phase 2)',
  'ربط شهادة CSID، الرقم الضريبي والعنوان الوطني ومتابعة الاعتماد':
    'CSID certificate, tax number and national address, and what the authority has accepted',
  'الطابعة الصامتة ودرج النقدية': 'Silent printing and cash drawer',
  'ربط وكيل الطباعة الحرارية المباشرة وUSB والبلوتوث وفتح الدرج':
    'Print agent, USB and Bluetooth printers, and opening the drawer',
  'إدارة الفروع ونقاط البيع وتحويلات المخزون بين الفروع': 'Branches, tills and stock transfers between them',
  'الموظفون ورمز المشرف (PIN)': 'Staff and supervisor PIN',
  'إدارة الكاشير والصلاحيات ورمز موافقة المدير على الخصم والمرتجع':
    'Cashiers, their rights, and the PIN that approves discounts and refunds',
  'الأمان والأجهزة المربوطة': 'Security and linked devices',
  'إدارة الأجهزة المصرح لها وقفل الشاشة التلقائي وكلمة المرور':
    'Devices with access, automatic screen lock and your password',
  'سجل النشاط والرقابة': 'Activity log',
  'مراجعة العمليات الحساسة وموافقات المشرفين وإلغاء الفواتير':
    'Sensitive operations, supervisors’ approvals and voided invoices',
  'منطقة الإدارة وإدارة المنشأة': 'Administration',
  'من منطقة الإدارة يمكنك متابعة حالة متجرك، إدارة الموظفين والأجهزة المصرّح لها، تخصيص ميزات النشاط، والتواصل المباشر مع فريق الدعم.':
    'Watch over your store, manage staff and devices, choose its features, and reach the support team.',
  'فتح منطقة الإدارة السحابية': 'Open the online account',

  // The features tab
  'الوضع المبسّط السريع': 'Simple mode',
  'يركّز على شاشات البيع والتشغيل اليومية لنشاطك وما تختار إظهاره أدناه':
    'The screens that your business needs every day, and those that you choose below',
  'الوضع الشامل الكامل': 'Full mode',
  'يُظهر كافة القوائم المتقدمة والمحاسبة وشؤون الموظفين دفعةً واحدة':
    'All menus at once, with accounting and staff',
  'ملخص ميزات نشاط «{}»': 'Features of “{}” in short',
  'نشاطك مخصّص للمحاسبة المالية المتكاملة (قيود، أستاذ، ميزان مراجعة، وتسويات بنكية) دون قوائم كاشير أو مخزون.':
    'Your business is an accounting office: entries, ledger, trial balance and bank reconciliation, without till or stock menus.',
  'تم ضبط هذه الشاشة لعرض الميزات والصفحات الخاصة بنشاط «{}» فقط دون إزعاجك بميزات الأنشطة الأخرى.':
    'This screen shows only what belongs to “{}”, and nothing of other kinds of business.',
  '{} مفعّلة لنشاطك': '{} on for your business',
  '{} إضافية متاحة': '{} more available',
  'المفعّل حالياً في منشأتك:': 'On in your store:',
  '(أساسي للنشاط)': '(part of the business)',
  '(مخصّص)': '(your choice)',
  مخصّص: 'Your choice',

  'موقوف يدوياً': 'Switched off by hand',
  'ميزات الأصناف والبيع لنشاط «{}»': 'Item and sales features of “{}”',
  'تظهر هنا فقط الميزات المرتبطة بنشاط': 'Only the features shown here belong to',
  '. أي تعديل يُحفظ فوراً عبر جميع أجهزة منشأتك.':
    '. Every change is saved at once, for all devices of your store.',
  'استعادة افتراضيات النشاط ({})': 'Restore default features ({})',
  'المفعّل حالياً لنشاطك ({})': 'On for your business ({})',
  'ميزات إضافية متاحة لنشاط «{}» ({})': 'More features for “{}” ({})',
  'شاشات التشغيل المتخصصة ({})': 'Specialized screens ({})',
  'هذه الشاشات مفعّلة لنشاطك؛ يمكنك إظهارها أو إخفاؤها من شريط القوائم حسب طريقة عملك اليومية.':
    'These screens are on for your business. Show them in the menus or hide them, as your day needs it.',
  'الصفحات والأنظمة الاختيارية': 'Optional pages and systems',
  'تظهر هنا فقط الصفحات والأنظمة الإضافية المتوافقة مع نشاط «{}».':
    'Only pages and systems that fit “{}” are shown here.',
  'إعادة ضبط القوائم الافتراضية': 'Reset the menus',
  'تعديل ميزات المتجر متاح للمالك أو المدير فقط':
    'Only the owner or a manager can change the store’s features',
  'تم تفعيل الميزة في متجرك فوراً': 'The feature is now on in your store',
  'تم إيقاف الميزة وتبسيط الواجهة': 'The feature is now off in your store',
  'تعذّر تحديث الميزة: {}': 'The feature could not be changed: {}',
  'تمت استعادة الميزات الافتراضية لنشاط «{}»': 'The default features of “{}” are back',
  'تعذّر استعادة الافتراضيات: {}': 'The default features could not be restored: {}',
  'أُضيفت الصفحة إلى شريط القوائم': 'The page is now in the menus',
  'أُخفيت الصفحة من شريط القوائم': 'The page is no longer in the menus',
  'تعذّر حفظ تخصيص القائمة: {}': 'The menus could not be changed: {}',
  'تمت استعادة القوائم الافتراضية المبسّطة': 'The default menus are back',
  'تعذّر استعادة القوائم: {}': 'The menus could not be reset: {}',

  'إظهار حقول الباركود وطباعة ملصقات الباركود للأصناف':
    'Barcode fields on items, automatic numbers, and labels to print',

  'إدارة طاولات الصالة وفتح الطلبات وتقسيم الفاتورة': 'Tables of the hall, open orders and split bills',

  'إرسال الطلبات من الكاشير أو الصالة إلى شاشة المطبخ ومتابعة الجاهزية':
    'Sends orders from till and hall to the kitchen and shows when they are ready',

  'حساب وقت الجلسات والطاولات بالساعة وإضافتها تلقائياً للفاتورة':
    'Times sessions and tables and adds the hours to the invoice',

  'خيارات وإضافات الطبق أو الكيك (بدون بصل، جبن إضافي، حشوات...)':
    'Choices for a dish or cake (no onions, extra cheese, fillings…)',

  'ربط الطبق أو الخلطة بمكوناتها الخام لخصمها وحساب التكلفة تلقائياً':
    'Takes the ingredients of a dish or blend from stock and works out its cost',

  'تسجيل أوامر الإنتاج اليومي للمخابز والمحامص وخصم الخامات':
    'Production orders of bakeries and roasteries, with their ingredients',

  'استلام طلبات المناسبات والتفصيل بعربون وتاريخ استلام محدد':
    'Orders for occasions or made to measure, with a deposit and a collection date',

  'إضافة أطباق تُحضَّر عند الطلب أو خدمات دون مطالبة بكمية مخزنية':
    'Dishes made to order and services, sold without a quantity in stock',

  'إضافة أحجام (صغير / وسط / كبير) أو مقاسات وأوزان بأسعار مستقلة':
    'Small, medium and large, measures or weights, each with its own price',

  'جدول ألوان ومقاسات مزدوج للملابس والأزياء والأحذية':
    'A table of colors and sizes for clothes, fashion and shoes',

  'بيع وشراء نفس الصنف بأكثر من وحدة بمعامل تحويل تلقائي':
    'Sells and buys the same item in several units, converted automatically',

  'تتبّع تواريخ الصلاحية وصرف الأقرب انتهاءً وتنبيهات الانتهاء':
    'Follows expiry dates, sells what expires first, and warns in time',

  'قراءة باركود الأوزان والأسعار الصادر من الموازين الإلكترونية':
    'Reads the weight or price from labels that scales print',

  'تجميع عدة أصناف في طقم أو باقة واحدة بسعر موحّد وخصم مكوناتها':
    'Several items as one set at one price, each taken from stock',

  'تفعيل العروض التلقائية والخصومات الموسمية في الكاشير':
    'Automatic offers and seasonal discounts at the till',

  'إدارة التوصيل وعناوين العملاء وسندات التسليم': 'Deliveries, customers’ addresses and delivery notes',

  'إصدار عرض سعر مطبوع وتحويله إلى فاتورة مبيعات بضغطة واحدة':
    'Prints a quotation and turns it into an invoice at a press',

  'إظهار حقل سعر الجملة وسقف الائتمان وقوائم أسعار الجملة': 'Wholesale prices, credit limits and price lists',

  'تخفيض سعر الوحدة تلقائياً عند شراء كميات أكبر': 'Lowers the price of a unit when more are bought',

  'تتبّع الرقم التسلسلي لكل قطعة عند البيع والمرتجع والبحث به':
    'Follows each piece by its serial number through sale and return',

  'تحديد مدة الضمان لكل صنف وإظهارها على الفاتورة وشهادة الضمان':
    'The warranty of each item, on the invoice and on a certificate',

  'استلام أجهزة أو مركبات للصيانة والتركيب ومتابعة حالتها وفوترتها':
    'Takes in devices or vehicles for repair, follows them, and invoices the work',

  'حقل المادة الفعّالة للأدوية والمستحضرات واقتراح البدائل في الكاشير':
    'The active ingredient of medicines, and alternatives offered at the till',
  'أنظمة متكاملة إضافية (تظهر في الشريط الجانبي)': 'Further systems (shown in the sidebar)',
  'أدوات المبيعات والعملاء والتسويق': 'Sales, customers and marketing',
  'المخزون المتقدم وتعدد الفروع': 'More for stock and branches',
  'التقارير الضريبية والقوالب والرقابة': 'Tax reports, templates and control',
  'نظام المحاسبة المتكامل': 'Accounting',
  'شجرة الحسابات، القيود المحاسبية، السندات، الصناديق والبنوك، والتقارير المالية':
    'Chart of accounts, entries, vouchers, cash and banks, and financial reports',
  'نظام شؤون الموظفين والرواتب': 'Staff and payroll',
  'الحضور والانصراف، مسيرات الرواتب، وتقارير أداء الموظفين':
    'Attendance, payroll and reports on how the staff do',
  'إنشاء أكواد خصم ترويجية للعملاء في نقطة البيع': 'Discount codes for customers at the till',
  'برنامج نقاط الولاء': 'Loyalty program',
  'متابعة أرصدة نقاط العملاء ومكافآت الاستبدال': 'Customers’ points and what they redeemed',
  'صفحة إشعارات ورسائل واتساب': 'WhatsApp messages',
  'إدارة قوالب رسائل واتساب وإرسال تذكيرات الذمم المالية للعملاء':
    'Message templates, and reminders to customers who owe',
  'قوائم الأسعار المخصّصة': 'Price lists',
  'تسعيرات خاصة لمجموعات العملاء أو عملاء الجملة': 'Special prices for groups of customers or wholesale',
  'العملاء المحتملون (CRM)': 'Leads (CRM)',
  'تسجيل ومتابعة العملاء المحتملين والفرص البيعية': 'People who may become customers, and what they may buy',
  'إدارة أكثر من فرع أو مستودع لنفس المنشأة': 'More than one branch or warehouse',
  'تحويلات المخزون بين الفروع': 'Stock transfers between branches',
  'نقل البضائع واعتماد الاستلام بين الفروع والمستودعات':
    'Goods sent between branches and confirmed on arrival',
  'إرجاع البضائع للموردين وتسوية أرصدتهم تلقائياً': 'Goods sent back to suppliers, with their balances',
  'سجل رقابي تفصيلي لكل حركة دخول وخروج على كل صنف': 'Every movement in and out, item by item',
  'دفعات الأصناف وتواريخ الانتهاء': 'Batches and expiry dates',
  'إدارة دفعات الشراء وتواريخ الصلاحية التفصيلية': 'Batches as they were bought, each with its expiry date',
  'سجل الأرقام التسلسلية (IMEI / SN)': 'Serial number register (IMEI / SN)',
  'البحث عن الرقم التسلسلي وتاريخ بيعه وحالة ضمانه':
    'Finds a serial number, when it was sold, and its warranty',
  'تقارير الإقرار الضريبي وتحليل أعمار ذمم العملاء والموردين':
    'Figures for the tax return, and how old the debts of customers and to suppliers are',
  'قوالب ونسب الضريبة المتعددة': 'Several tax rates',
  'تعريف نسب ضريبية متعددة أو إعفاءات خاصة لبعض الأصناف': 'Different rates or exemptions for some items',
  'مصمّم قوالب الطباعة': 'Print template designer',
  'تخصيص تخطيط وأعمدة إيصالات الكاشير وفواتير A4': 'Layout and columns of receipts and A4 invoices',
  'سجل نشاط المستخدمين': 'Activity log of the staff',
  'مراجعة سجل العمليات الحساسة والتعديلات داخل المنشأة': 'Sensitive operations and changes in the store',

  // The till's tab
  'رقابة الكاشير ورمز موافقة المشرف (PIN)': 'Till controls and supervisor PIN',
  'يطالب الكاشير بإدخال رمز PIN سري (4–8 أرقام) لأحد المشرفين أو المديرين قبل تطبيق أي خصم أو اعتماد مرتجع. يُضبط الرمز من شاشة «الموظفون».':
    'Cashiers must have a supervisor or manager enter a secret PIN (4–8 digits) before any discount or refund. The PIN is set on the Staff screen.',
  'ملصقات الموازين EAN‑13:': 'EAN‑13 labels of scales:',
  البادئة: 'Prefix',
  ثم: 'then',
  'كود الصنف': 'Item code',
  '(يُخزَّن على المنتج = البادئة + الكود) ثم': '(on the product: prefix + code), then',
  '(وزن بالجرام أو مبلغ) ثم رقم التحقق. الافتراضي كما كان: 2 + 6 أرقام + 5 أرقام وزن + تحقق.':
    '(grams or an amount), then a check digit. Default: 2 + 6 digits + 5 digits of weight + check digit.',
  'أرقام كود الصنف': 'Digits of the item code',
  'القيمة المدمجة': 'What the label holds',
  'وزن (الكمية)': 'Weight (quantity)',
  'سعر (المبلغ ÷ سعر الوحدة)': 'Price (amount ÷ unit price)',
  'المنازل العشرية': 'Decimals',
  '3 = جرامات ⇒ كجم': '3 = grams → kg',
  'التحقق من رقم EAN‑13 الأخير': 'Check the last digit of EAN‑13',
  'يرفض الباركود إن لم يطابق رقم التحقق — أطفئه لموازين تطبع رقماً غير قياسي':
    'Refuses labels with a wrong check digit — switch it off for scales that print one of their own',
  'مثال بالشكل الحالي ({} أرقام للقيمة)': 'Example of this layout ({} digits for the value)',
  'كود الصنف على المنتج:': 'Item code on the product:',
  'باركود الميزان:': 'Barcode of the scale:',
  '⇒ الكاشير يضيف:': '→ The till adds:',
  'القيمة لا تتّسع في الحقل': 'The value does not fit',
  '{} كجم': '{} kg',
  'مبلغ {}': 'An amount of {}',
  'بادئة باركود الوزن 1–3 أرقام': 'The prefix has 1–3 digits',
  'لا يبقى مكان لحقل الوزن/السعر — قلّل أرقام كود الصنف':
    'No room is left for weight or price — use fewer digits for the item code',
  'أرقام كود الصنف بين 1 و9': 'The item code has 1 to 9 digits',
  'المنازل العشرية بين 0 و4': 'Between 0 and 4 decimals',
  'البيع بنقرة واحدة في الكاشير (هذا الجهاز)': 'One-click sales (this device)',
  'إظهار أزرار البيع الفوري (نقدي فوري / شبكة فوري)': 'Show the “Quick cash” and “Quick card” buttons',
  'يُتيح للكاشير إتمام الفاتورة بنقرة واحدة نقداً أو شبكة دون فتح نافذة الدفع، مع احترام كافة القيود (الوصفة الطبية، الرقم التسلسلي، الدفعات، وزاتكا).':
    'Cashiers complete an invoice in cash or by card at one press, without the payment dialog. All rules hold: prescriptions, serial numbers, batches and ZATCA.',
  'يُتيح للكاشير إتمام الفاتورة بنقرة واحدة نقداً أو شبكة دون فتح نافذة الدفع، مع احترام كافة القيود (الوصفة الطبية، الرقم التسلسلي، والدفعات).':
    'Cashiers complete an invoice in cash or by card at one press, without the payment dialog. All rules hold: prescriptions, serial numbers and batches.',
  'نمط القائمة على سطح المكتب واللابتوب (هذا الجهاز)': 'Menus on wide screens (this device)',
  'يُتيح التبديل الفوري بين': 'Choose between the',
  'القائمة الجانبية (لوحة النهار — الافتراضية)': 'sidebar (default)',
  'على شاشات اللابتوب والكمبيوتر دون أي إعادة تحميل. كما يمكنك التبديل بضغطة واحدة من زر الشريط العلوي في أي وقت.':
    'on laptops and desktops. A button in the top bar changes it at any time.',
  'الافتراضي لنشاط «{}»:': 'Default for “{}”:',
  'القائمة العلوية بالألسنة': 'Tabs at the top',
  'مفعّل:': 'On:',
  'نمط القائمة على هذا الجهاز': 'Menus on this device',
  'القائمة الجانبية — لوحة النهار (الافتراضي)': 'Sidebar (default)',
  'شريط أصناف مثبَّتة فوق الأقسام في لوحة الكاشير لكل أجهزة المتجر — يظهر حين يوجد صنف مثبَّت واحد على الأقل؛ التثبيت من الكاشير بزر الفأرة الأيمن (أو الضغط المطوّل) على الصنف ⇒ «تثبيت في المفاتيح السريعة»، والترتيب/الإزالة من ⚙ في الشريط. المثبَّت الآن:':
    'Pinned items above the categories of the till, on every device of the store. To pin one, right-click it at the till or hold it, then choose “Pin to quick keys”; ⚙ in the bar moves and removes them. Pinned now:',
  'حسب النشاط ({} لـ{})': 'Default ({} for {2})',
  'كثافة العرض في الكاشير (هذا الجهاز)': 'Till display size (this device)',
  '. الاختيار هنا يخصّ هذا الجهاز ويُحفظ في المتصفح فوراً (كما زر «حجم العرض» في الكاشير).':
    '. Your choice holds for this device and is kept at once, like the “Display size” button at the till.',
  'الكثافة على هذا الجهاز': 'Size on this device',
  'افتراضي النشاط ({})': 'Default ({})',
  'القالب الافتراضي «{}» نسبته صفر — عيّن قالباً آخر افتراضياً لتغييرها':
    'The default template “{}” is taxed at 0% — make another one the default to change this',
}
