/**
 * Pairs Arabic interface sentences with their English wording for deposits at the till, host
 * messages, add-ons, optional capabilities and what those capabilities can do offline. The Arabic
 * sentence is itself the key, so there is no separate identifier: a lookup succeeds only with the
 * same characters, down to vowel marks, dashes and guillemets. A {} marks the place of a runtime
 * value and has to survive translation. The map is plain data, so the order of entries has no
 * effect on a lookup, and the group comments serve the reader alone.
 */
export const texts: Record<string, string> = {
  // A document's advance at the till
  'لخصم العربون ({}) اختر في هذه الفاتورة العميل':
    'To take the deposit ({}) off this invoice, choose the customer',
  'خصم العربون المدفوع ({})': 'Take the deposit off ({})',
  'يدفع العميل الباقي {}': 'The customer pays the remaining {}',
  'يبقى العربون رصيداً للعميل ويُحصَّل الإجمالي كاملاً':
    'The deposit stays on the customer’s account, and the full total is collected',

  // Host
  'فشل الإقلاع: {}': 'Failed to start: {}',
  'تعذّرت مساهمة الإيصال: {}': 'The receipt lines could not be made: {}',
  'تعذّر تشغيل «{}» هنا': '“{}” could not run here',
  'لا مساهمة للوحدة {} في الفتحة {}': 'Module {} adds nothing to slot {}',
  'بطاقات النشاط': 'Business cards',
  'الإضافة غير متاحة الآن': 'This add-on is not available right now',
  'خطأ: {}': 'Error: {}',
  'فواتير وتنبيهات واتساب': 'WhatsApp invoices and reminders',

  // Add-ons
  'مستشار مالي وتشغيلي ذكي يحلّل المبيعات والمخزون والذمم وضريبة القيمة المضافة بالعربية.':
    'A smart finance and operations adviser that analyzes sales, stock, receivables and VAT in Arabic.',
  'يحتاج المساعد الذكي إلى اتصال بالإنترنت للوصول إلى بوابة الذكاء الاصطناعي.':
    'The AI assistant needs an internet connection.',
  'إرسال ملخص الفاتورة الضريبية للعميل مباشرة بعد البيع وتذكيرات الذمم عبر واتساب بضغطة واحدة.':
    'Sends the tax invoice summary to the customer right after the sale, and debt reminders over WhatsApp with one tap.',
  'يولّد رسالة الفاتورة محلياً ويفتح واتساب؛ جلب قائمة المدينين وحفظ القوالب يحتاجان اتصالاً.':
    'Writes the invoice message on the device and opens WhatsApp; the list of debtors and saving templates need a connection.',

  // Capabilities
  'عروض تلقائية في الكاشير: نسبة/ثابت، اشترِ X واحصل Y، سعر حزمة، أي N بسعر، شرائح كمية — مع تقرير أدائها وسطر «وفّرت» على الإيصال':
    'Automatic offers at the till: percent or fixed, buy X get Y, bundle price, any N for a price, quantity tiers — with a performance report and a “You saved” line on the receipt',
  'أرقام OEM/البديلة وتوافق القطع مع الماركة/الموديل/السنة ومركبات العميل':
    'OEM and alternative part numbers, fitment by make, model and year, and the customer’s vehicles',
  'تذاكر صيانة من الاستلام حتى التسليم والفوترة مع القطع والأجرة والضمان':
    'Repair tickets from check-in to delivery and invoicing, with parts, labor and warranty',
  'أطقم تُباع كصنف واحد وتُخصم مكوّناتها من المخزون — محرّر المكوّنات في نموذج المنتج وسطر «طقم يشمل» على الإيصال':
    'Bundles sold as one item while their components leave stock — edited in the product form, with a “Bundle includes” line on the receipt',
  'طلبات مسبقة بعربون وموعد استلام وحالات حتى التسليم والفوترة':
    'Preorders with a deposit, a pickup date and statuses up to delivery and invoicing',
  'فوترة زمنية للطاولات (سعر/ساعة، لكل رأس، حد أدنى) تُضاف بنداً إلى الطلب':
    'Time-based billing of tables (hourly, per head, minimum charge), added to the order as a line',
  'مكوّنات الطبق وخصمها من المخزون عند البيع وحساب التكلفة والهامش':
    'Dish ingredients, taken from stock on each sale, with cost and margin',
  'مجموعات الإضافات والخيارات بفرق سعر تظهر في الكاشير والمطبخ والإيصال':
    'Modifier groups and options with price differences, shown at the till, in the kitchen and on the receipt',
  'شركات التأمين وبوالص المرضى ونسب التحمّل والمطالبات':
    'Insurance companies, patient policies, co-payments and claims',
  'الأطباء ونسب عمولاتهم وربط المواعيد والفواتير بهم':
    'Doctors and their commission rates, linked to appointments and invoices',
  'إصدار الوصفات وصرفها وربطها بالفاتورة، وسجل الأدوية المراقبة':
    'Issue and dispense prescriptions, link them to invoices, and keep the controlled drugs register',
  'أصناف تنتهي صلاحيتها خلال 30/60/90 يوماً — للصيدلية والعيادة والبقالة':
    'Items that expire within 30/60/90 days — for pharmacies, clinics and groceries',
  'عروض أسعار للعملاء (QT-000001) بترقيم رسمي وتحويلها إلى فاتورة في نقطة البيع':
    'Customer quotations (QT-000001) with official numbering, turned into invoices at the till',
  'استعلام ضمان الأجهزة برقمها التسلسلي (IMEI/SN) وطباعة شهادة ضمان للعميل':
    'Look up a device’s warranty by serial number (IMEI/SN) and print a warranty certificate',
  'سندات توصيل مستقلة عن الفاتورة: السائق والمركبة والبنود وحالة التسليم':
    'Delivery notes apart from the invoice: driver, vehicle, items and delivery status',
  'سجل المرضى ومواعيدهم وفوترة الزيارة في نقطة البيع':
    'Patient records and appointments, with visits invoiced at the till',
  'دفعات الإنتاج والهالك للمخابز مع أثرها على المخزون وسجل النشاط — إكمال الدفعة يخصم مكوّنات الوصفة ويحسب تكلفتها، تخطيط يومي وأسباب الهالك':
    'Production batches and waste for bakeries, with their effect on stock — completing a batch takes the recipe’s ingredients and works out its cost; daily planning and waste reasons',
  'طابور المطبخ: الأصناف المعلّقة وقيد التحضير بمراحلها وإضافاتها، فلتر المحطة بالقسم، بدء التحضير وجاهز، تذكرة المطبخ، والزمن المنقضي بعتبات التلوين':
    'The kitchen queue: waiting and preparing items with courses and modifiers, station filter by category, start and ready, kitchen tickets, and elapsed time in colors',
  'طاولات الصالة (خريطة بالمناطق) وطلبات الصالة/السفري/التوصيل بمراحل وإضافات، تقسيم الفاتورة ورسوم الخدمة، وتحويلها إلى فاتورة في نقطة البيع':
    'A floor map of tables by zone; dine-in, takeaway and delivery orders with courses and modifiers; split bills, service charge, and invoicing at the till',

  // What of them works offline
  'العروض السارية تُطبَّق من الكاش بلا اتصال؛ إدارتها وتقريرها يحتاجان اتصالاً.':
    'Running offers apply offline; managing them and their report need a connection.',
  'البحث بالتوافق وبرقم القطعة RPC حيّ يحتاج اتصالاً؛ حقول الصنف والعميل تُحفظ مع النموذج.':
    'Searching by fitment or part number needs a connection; item and customer fields are saved with their form.',
  'قائمة التذاكر من الكاش؛ الاستلام وتغيير الحالة والبنود والعربون تحتاج اتصالاً (الترقيم من الخادم).':
    'The ticket list works offline; check-in, status changes, lines and deposits need a connection (the server gives the numbers).',
  'بيع الطقم من اللقطة بلا اتصال (المكوّنات تُخصم محلياً)؛ تعريف الطقم يحتاج اتصالاً.':
    'Bundles sell offline (their components leave the local stock); defining one needs a connection.',
  'القائمة من الكاش؛ إنشاء الطلب وقبض العربون وتغيير الحالة يحتاج اتصالاً.':
    'The list works offline; creating orders, taking deposits and status changes need a connection.',
  'الجلسات النشطة والسجل من الكاش؛ البدء والإيقاف (حساب المبلغ وإضافة البند على الطلب) يحتاجان اتصالاً.':
    'Running sessions and the history work offline; starting and stopping (the charge and its order line) need a connection.',
  'الوصفات والتكاليف من الكاش؛ حفظ الوصفة يحتاج اتصالاً.':
    'Recipes and costs work offline; saving a recipe needs a connection.',
  'المجموعات من الكاش؛ الحفظ والربط بالأصناف يحتاجان اتصالاً. اختيار الإضافات على بند السلة يحتاج اتصالاً لقراءة مجموعات الصنف.':
    'The groups work offline; saving them and linking items need a connection, and so does choosing modifiers in the cart.',
  'يعمل على البيانات المخبّأة؛ الحفظ يحتاج اتصالاً.': 'Works on saved data; saving needs a connection.',
  'تُعرض من كاش المنتجات إن وُجد؛ التحديث يحتاج اتصالاً.':
    'Shown from the products saved on this device; refreshing needs a connection.',
  'القائمة من الكاش؛ إنشاء/تعديل/تحويل عرض السعر يحتاج اتصالاً (الترقيم من الخادم).':
    'The list works offline; creating, editing and converting quotations need a connection (the server gives the numbers).',
  'الاستعلام عن الضمان يحتاج اتصالاً — النتائج تأتي من الخادم مباشرة.':
    'Warranty look-ups need a connection — they come straight from the server.',
  'السندات من الكاش؛ إنشاء السند وتعديله وتغيير حالته يحتاج اتصالاً.':
    'Delivery notes work offline; creating, editing and status changes need a connection.',
  'سجل المرضى والمواعيد من الكاش؛ الإضافة والتعديل والفوترة تحتاج اتصالاً.':
    'Patients and appointments work offline; adding, editing and invoicing need a connection.',
  'الدفعات والملخص من الكاش؛ إضافة/تعديل/حذف دفعة يحتاج اتصالاً (أثر المخزون وخصم المكوّنات يُرحَّلان في القاعدة).':
    'Batches and the summary work offline; adding, editing and deleting a batch need a connection (they change the stock).',
  'الطابور من الكاش (يتجدّد كل N ثانية متصلاً — إعداد المطبخ)؛ «بدء التحضير» و«جاهز» يحتاجان اتصالاً.':
    'The queue works offline (it refreshes every N seconds online — a kitchen setting); “Start” and “Ready” need a connection.',
  'الطاولات والطلبات النشطة والسجل من الكاش؛ إنشاء الطلب وتعديله وإرساله للمطبخ وتقسيمه يحتاج اتصالاً.':
    'Tables, open orders and the history work offline; creating, editing, sending to the kitchen and splitting need a connection.',
}
