/**
 * Maps Arabic interface and print agent messages to English, with the exact Arabic text as the
 * key: altering a letter, space or dash there makes a lookup by the old text yield undefined,
 * though the type promises a string. Plain {} slots stand in the same order on both sides; “{}
 * Bluetooth {1:printer|printers} found, {} chosen” adds singular and plural forms between its two.
 * Some values are pieces of a sentence, so their open brackets, quotes and leading dashes must
 * stay: “silent till shortcut opens a quote that the next entry closes. Labels quoted inside
 * instructions, such as “Refresh printers”, must change together with their own entries.
 */
export const texts: Record<string, string> = {
  // Printer settings
  '58mm — طابعة حرارية صغيرة': '58 mm — small thermal printer',
  '80mm — طابعة حرارية عادية': '80 mm — standard thermal printer',
  'A5 — نصف ورقة مكتبية': 'A5 — half an office sheet',
  'A4 — ورقة مكتبية كاملة': 'A4 — full office sheet',
  'الطباعة في النسخة السحابية تتم من المتصفح: حوار الطباعة القياسي، أو طابعة حرارية عبر بلوتوث/USB بإذن المتصفح — اختر الطريقة في بطاقة «الطباعة من المتصفح» أدناه. لا حاجة لعنوان IP أو تعريفات طابعة.':
    'The cloud version prints from the browser: with its usual print dialog, or on a thermal printer over Bluetooth or USB that you allow it to use. Choose how under “Printing from the browser” below. No IP address or printer driver is needed.',
  'حجم ورق الطابعة': 'Paper size',
  'طباعة تلقائية بعد البيع': 'Print after each sale',
  'طباعة الفاتورة تلقائياً بدون تأكيد': 'The receipt prints automatically, without a question',
  'فتح درج النقدية تلقائياً (ESC p)': 'Open the cash drawer (ESC p)',
  'إرسال نبضة فتح درج النقدية مع طباعة الإيصال عبر وكيل الطباعة أو USB أو المنفذ التسلسلي':
    'The drawer opens with each receipt that goes through the print agent, USB or the serial port',
  'تحديد يوم البيع في الكاشير': 'Choose the day of sale at the till',
  'يظهر حقل التاريخ في شاشة الدفع فيسجّل الكاشير بيع يوم سابق أو قادم. الفواتير والقيود المحاسبية تُسجَّل بالتاريخ المختار.':
    'Checkout shows a date, so that the cashier can enter a sale of an earlier or later day. Invoices and journal entries get the chosen date.',
  'الطباعة من المتصفح': 'Printing from the browser',
  'اطبع الفواتير مباشرة على طابعة حرارية عبر وكيل الطباعة الصامتة للشبكة (TCP 9100)، أو كابل USB، أو البلوتوث، أو المنفذ التسلسلي (ESC/POS نقطي بخط عربي سليم)، أو عبر حوار طباعة المتصفح.':
    'Print receipts directly on a thermal printer through the silent print agent (network, TCP 9100), a USB cable, Bluetooth or a serial port, or use the browser’s print dialog.',
  'طريقة الطباعة': 'How to print',
  'المتصفح (مع دعم الطباعة الصامتة التلقائية': 'Browser (silent with',
  'يعمل في كل المتصفحات؛ ومع اختصار الكاشير الصامت يطبع تلقائياً على الطابعة الافتراضية بلا نافذة معاينة':
    'Works in every browser; opened from the silent till shortcut, it prints on the default printer without a preview',
  'وكيل الطباعة الصامتة (تحديد أي طابعة USB/ويندوز أو شبكة + درج النقدية)':
    'Silent print agent (any USB, Windows or network printer, and the cash drawer)',
  'اختر طابعتك من قائمة طابعات الجهاز أو عبر IP ليطبع النظام تلقائياً وبصمت تام فور إتمام البيع':
    'Choose one of this computer’s printers, or one by its IP address: receipts print silently as soon as a sale is done',
  'كابل USB مباشر (WebUSB)': 'USB cable (WebUSB)',
  'ربط مباشر لمرة واحدة بالطابعة الحرارية عبر WebUSB في Chrome/Edge':
    'Link the thermal printer once, in Chrome or Edge',
  'بلوتوث (طابعة حرارية)': 'Bluetooth (thermal printer)',
  'طابعة حرارية بلوتوث (BLE) — على الحاسوب في Chrome/Edge وعلى أندرويد في Chrome':
    'Bluetooth thermal printer (BLE) — Chrome or Edge on a computer, Chrome on Android',
  'منفذ تسلسلي (USB/COM)': 'Serial port (USB/COM)',
  'ربط مباشر بمنفذ الطابعة الحرارية USB/COM في Chrome/Edge':
    'Link the thermal printer’s USB/COM port directly, in Chrome or Edge',
  'ملف ESC/POS خام': 'Raw ESC/POS file',
  'تنزيل بايتات الإيصال الحراري كملف': 'Saves what a thermal printer would get as a file:',
  '— غير مدعوم في هذا المتصفح': '— not supported by this browser',
  'عرض الورق الحراري': 'Thermal paper width',
  '58 مم — 384 نقطة': '58 mm — 384 dots',
  '80 مم — 576 نقطة': '80 mm — 576 dots',
  '80 مم — 512 نقطة': '80 mm — 512 dots',
  'سرعة المنفذ (بود)': 'Port speed (baud)',
  'اختبار الطباعة': 'Print a test',
  'تم إرسال إيصال الاختبار بنجاح': 'Test receipt sent',
  'تعذّرت طباعة الاختبار': 'The test receipt could not be printed',
  'فتح درج النقدية': 'Open cash drawer',
  'تم إرسال نبضة فتح درج النقدية': 'The cash drawer was told to open',
  'تعذّر فتح درج النقدية': 'The cash drawer could not be opened',
  'تعذّر فتح درج النقدية ({})': 'The cash drawer could not be opened ({})',
  'كيف تضبط الطباعة الصامتة التلقائية؟': 'How do I set up silent printing?',
  '١) تحديد أي طابعة USB أو شبكة من قائمة الطابعات + درج النقدية':
    '1) Any USB or network printer from the list, and the cash drawer',
  'اختر «وكيل الطباعة الصامتة»، نزّل المشغّل مرّة واحدة، ثم حدّد اسم طابعتك من قائمة «الطابعة المختارة» واضغط حفظ الإعدادات — سيطبع كل طلب بصمت تام ويفتح درج النقدية.':
    'Choose “Silent print agent”, download and run its installer once, pick your printer from the list and save the settings: every order prints silently and opens the drawer.',
  '٢) طباعة صامتة سريعة بدون أي برامج إضافية': '2) Silent printing without further programs',
  'اختر «المتصفح»، فعّل «طباعة تلقائية بعد البيع»، واضبط طابعتك كافتراضية في ويندوز، ثم افتح الكاشير عبر «اختصار الكاشير الصامت':
    'Choose “Browser”, switch on “Print after each sale”, make your printer the default one in Windows, and open the till from the “silent till shortcut',
  '» ليطبع فوراً بلا نافذة تأكيد.': '”: it prints at once, without a dialog.',
  '٣) ربط عتادي مباشر من المتصفح (WebUSB / COM)': '3) Straight from the browser (WebUSB / COM)',
  'لطابعات الكابل المباشر في Chrome أو Edge، اختر WebUSB أو منفذ COM واضغط «اختيار وربط الطابعة» مرّة واحدة فقط ليحفظ المتصفح إذنها دائماً.':
    'For printers on a cable, in Chrome or Edge: choose WebUSB or the COM port and link the printer once. The browser remembers it.',

  // Silent printing without the agent
  'تفعيل الطباعة الصامتة التلقائية بدون نوافذ (لويندوز)': 'Silent printing without dialogs (Windows)',
  'الطباعة التلقائية مفعّلة': 'Automatic printing is on',
  'فعّل «طباعة تلقائية بعد البيع» أعلاه': 'Switch on “Print after each sale” above',
  'لطباعة كل فاتورة تلقائياً فور تأكيد البيع دون ظهور نافذة معاينة المتصفح: اضبط طابعتك كطابعة افتراضية في إعدادات ويندوز، ثم نزّل اختصار الكاشير الصامت وشغّل منه النظام.':
    'To print each receipt as soon as the sale is confirmed, without the browser’s preview: make your printer the default one in Windows, then download the silent till shortcut and open the till from it.',
  'تنزيل اختصار الكاشير الصامت': 'Download the silent till shortcut',
  'تم تنزيل اختصار الكاشير الصامت (vantu-silent-cashier.cmd) — افتحه للطباعة التلقائية بلا نوافذ':
    'Silent till shortcut downloaded (vantu-silent-cashier.cmd) — open the till from it to print without dialogs',

  // USB, serial port, Bluetooth
  'ربط طابعة USB المباشرة (لمرة واحدة)': 'Link a USB printer (once)',
  'الطابعة المربوطة حالياً': 'Linked printer',
  '— جاهزة للطباعة التلقائية الصامتة': '— ready to print silently',
  'اضغط لاختيار الطابعة الحرارية ومنح المتصفح إذن الطباعة المباشرة':
    'Choose the thermal printer and allow the browser to print on it',
  'تغيير طابعة USB': 'Change USB printer',
  'اختيار وربط طابعة USB': 'Choose USB printer',
  'تم ربط الطابعة ({}) بنجاح': 'Printer linked ({})',
  'تعذّر ربط طابعة USB': 'The USB printer could not be linked',
  'ربط المنفذ التسلسلي للطابعة (USB/COM)': 'Link the printer’s serial port (USB/COM)',
  'تم ربط منفذ الطابعة التسلسلي ({}) — جاهز للطباعة الصامتة':
    'Serial port linked ({}) — ready to print silently',
  'اضغط لاختيار منفذ COM الخاص بالطابعة الحرارية لمرة واحدة': 'Choose the thermal printer’s COM port once',
  'تغيير منفذ الطابعة': 'Change printer port',
  'اختيار وربط منفذ COM': 'Choose COM port',
  'تم ربط المنفذ التسلسلي للطابعة بنجاح': 'Serial port linked',
  'تعذّر ربط المنفذ التسلسلي': 'The serial port could not be linked',
  'إعداد وربط طابعة البلوتوث الحرارية (الهاتف / التابلت / Sunmi)':
    'Bluetooth thermal printer (phone, tablet or Sunmi)',
  'الطابعة المختارة': 'Chosen printer',
  مقترنة: 'paired',
  'يدعم طابعات البلوتوث الحرارية القياسية (Xprinter / Rongta / HPRT) وطابعة أجهزة Sunmi المدمجة':
    'Works with common Bluetooth thermal printers (Xprinter, Rongta, HPRT) and the printer built into Sunmi devices',
  'بحث ومنح إذن البلوتوث': 'Allow Bluetooth and search',
  'إقران طابعة بلوتوث': 'Pair Bluetooth printer',
  'اختر طابعة البلوتوث المقترنة': 'Paired Bluetooth printer',
  '— طابعة الجهاز المدمجة': '— built into this device',
  'طابعة بلوتوث المتصفح': 'Browser’s Bluetooth printer',
  'تم العثور على {} طابعة بلوتوث واختيار ({})': '{} Bluetooth {1:printer|printers} found, {} chosen',
  'لا توجد طابعة بلوتوث مقترنة — اقترن بالطابعة من إعدادات بلوتوث الهاتف أولاً ثم اضغط بحث':
    'No Bluetooth printer is paired — pair it in the phone’s Bluetooth settings first, then search again',
  'تعذّر فحص طابعات البلوتوث': 'Could not search for Bluetooth printers',
  'تم إقران طابعة البلوتوث بنجاح': 'Bluetooth printer paired',
  'تعذّر إقران طابعة البلوتوث': 'The Bluetooth printer could not be paired',
  'متصفحك لا يدعم طباعة البلوتوث (Web Bluetooth) — استخدم تطبيق فانتو للأندرويد أو Chrome/Edge':
    'This browser can’t print over Bluetooth — use the Vantu app for Android, Chrome or Edge',
  'لا توجد قناة كتابة مدعومة على طابعة البلوتوث':
    'This Bluetooth printer takes nothing that can be sent to it',
  'تعذّر الاتصال بطابعة البلوتوث': 'Could not connect to the Bluetooth printer',
  'متصفحك لا يدعم منفذ الطابعة التسلسلي (Web Serial) — استخدم Chrome أو Edge أو وكيل الطباعة المحلي':
    'This browser can’t use a serial port — use Chrome, Edge or the print agent',
  'متصفحك لا يدعم المنفذ التسلسلي (Web Serial) — استخدم Chrome أو Edge':
    'This browser can’t use a serial port — use Chrome or Edge',
  'المنفذ التسلسلي غير قابل للكتابة': 'Nothing can be written to the serial port',
  'متصفحك لا يدعم WebUSB — استخدم Chrome أو Edge أو وكيل الطباعة المحلي':
    'This browser can’t use a USB printer — use Chrome, Edge or the print agent',
  'لم يُعثر على منفذ إرسال USB للطابعة الحرارية': 'This USB device takes nothing that can be printed',
  'الطابعة مثبّتة على هذا الجهاز، فلا يستطيع المتصفح فتحها مباشرة — اختر «وكيل الطباعة الصامتة» ثم اسم الطابعة':
    'The printer is installed on this computer, so the browser can’t open it directly — choose “Silent print agent”, then the printer’s name',
  'انقطع إرسال الإيصال إلى طابعة USB': 'The receipt did not reach the USB printer completely',
  'طابعة USB مرتبطة': 'Linked USB printer',
  'طابعة USB ({}:{})': 'USB printer ({}:{})',

  // Print agent
  'إعدادات وكيل الطباعة الصامتة وتحديد الطابعة (vantu-print-agent)':
    'Silent print agent and its printer (vantu-print-agent)',
  'متصل وجاهز ({})': 'Connected and ready ({})',
  'الوكيل غير مشغّل على هذا الجهاز': 'The agent is not running on this device',
  'لتشغيل الطباعة الصامتة وتحديد أي طابعة USB أو شبكة مثبّتة على جهاز الكاشير:':
    'To print silently on any USB or network printer of this till:',
  'نزّل مشغّل الوكيل مرّة واحدة وافتحه على جهاز الكاشير، ثم اضغط «تحديث الطابعات» لتظهر جميع طابعاتك هنا وتختار منها مباشرةً.':
    'Download the agent’s installer once and open it on the till, then press “Refresh printers”: all your printers are listed here to choose from.',
  'تنزيل مشغّل الطباعة الصامتة لويندوز': 'Download the installer for Windows',
  'تم تنزيل مشغّل وكيل الطباعة الصامتة (install-vantu-print-agent.cmd)':
    'Print agent installer downloaded (install-vantu-print-agent.cmd)',
  'الطابعة المختارة للطباعة التلقائية الصامتة': 'Printer for silent printing',
  'تحديث الطابعات': 'Refresh printers',
  'الطابعة الافتراضية للنظام (تلقائي — USB أو معرفة على ويندوز)':
    'The system’s default printer (automatic — USB or installed in Windows)',
  '(افتراضية)': '(default)',
  '[غير متصلة]': '[offline]',
  '{} (محفوظة على هذا الجهاز)': '{} (saved on this device)',
  'طابعة شبكة مباشرة عبر عنوان IP (TCP Raw 9100)': 'Network printer by its IP address (TCP Raw 9100)',
  'عنوان الوكيل المحلي': 'Address of the agent',
  'عنوان IP طابعة الشبكة (اختياري عند عدم اختيار طابعة ويندوز)': 'Network printer’s IP address',
  'منفذ TCP': 'TCP port',
  'أدخل عنوان IP لطابعة الشبكة (مثل 192.168.1.200) أو اختر «بلوتوث» لطابعات الجوال المحمولة':
    'Enter the network printer’s IP address (as 192.168.1.200), or choose “Bluetooth” for a mobile printer',
  'فشل الاتصال بوكيل الطباعة': 'The print agent failed',
  'فشل الاتصال بوكيل الطباعة ({})': 'The print agent failed ({})',
  'وكيل الطباعة لا يردّ على هذا الجهاز — شغّله ثم أعد المحاولة، وإن سألك المتصفح عن الوصول إليه فاسمح به':
    'The print agent does not answer on this device — start it and try again. If the browser asks for access to it, allow it',
  'لم يردّ وكيل الطباعة في الوقت المتوقّع — تحقّق من الطابعة قبل إعادة الطباعة':
    'The print agent took too long — look at the printer before you print again',

  // What the agent itself says
  'عنوان IP غير مسموح به لطابعة الشبكة (يرجى إدخال عنوان الشبكة المحلية مثل 192.168.x.x)':
    'Not a network printer’s IP address (enter one of your network, as 192.168.x.x)',
  'انتهت مهلة الاتصال بالطابعة {}': 'The printer does not answer: {}',
  'انتهت مهلة إرسال الطباعة إلى {}': '{} took too long to print',
  'انتهت مهلة الطباعة عبر lp ({})': 'Printing through lp took too long ({})',
  'فشل الطباعة على {}': 'Printing on {} failed',
  'فشل lp ({})': 'lp failed ({})',
  'فشل الاتصال بالطابعة': 'Could not connect to the printer',
  'حجم بيانات الطباعة كبير جداً': 'This is too much to print at once',
  'لا توجد طابعة افتراضية محددة في النظام — اختر اسم الطابعة من القائمة':
    'The system has no default printer — choose one from the list',
  'تعذّر فتح الطابعة ({}) Win32={}': 'Printer {} could not be opened (Win32 {})',
  'تعذّر بدء مهمة الطباعة الخام Win32={}': 'Printing could not begin (Win32 {})',
  'تعذّر إرسال البايتات إلى الطابعة Win32={}': 'The receipt could not be sent to the printer (Win32 {})',

  // Camera
  'مسح الباركود بالكاميرا': 'Scan barcode with the camera',
  'إيقاف الفلاش': 'Light off',
  'تشغيل الفلاش': 'Light on',
  'جارٍ تشغيل الكاميرا وطلب الإذن...': 'Starting the camera…',
  'الكاميرا غير مدعومة في هذا المتصفح أو تتطلب اتصالاً آمناً (HTTPS).':
    'This browser has no camera access, or needs a secure connection (HTTPS) for it.',
  'تم رفض إذن الكاميرا — يرجى السماح بالكاميرا من إعدادات التطبيق أو المتصفح ثم المحاولة مجدداً.':
    'Camera access was refused — allow it in the settings of the app or the browser and try again.',
  'تعذّر تشغيل الكاميرا على هذا الجهاز — يمكنك إدخال رقم الباركود أدناه مباشرة.':
    'The camera could not be started on this device — you can type the barcode below.',
  'محرك القراءة التلقائية غير مفعّل في هذا المتصفح — استخدم تطبيق فانتو للهاتف/الويندوز أو أدخل الباركود أدناه مباشرة.':
    'This browser can’t read barcodes — use the Vantu app for phones or Windows, or type the barcode below.',
  'رقم الباركود': 'Barcode number',
  'أو اكتب / الصق رقم الباركود يدوياً...': 'Or type or paste the barcode…',
  إدخال: 'Enter',
  'الطابعة {} لا تردّ — تأكد أنها تعمل وموصولة بالشبكة وأن عنوانها صحيح':
    'Printer {} does not answer — check that it is on, connected to the network, and that its address is right',
}
