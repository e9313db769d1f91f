/**
 * Translates the application frame: start-up, navigation, lock screen, banners, attendance and
 * notifications. Near-identical keys are deliberate entries, since a final full stop or an added
 * bracket makes a different key, so removing one leaves that Arabic wording without English. The
 * lock text with two Arabic slots takes a number and its noun; English uses {1} and
 * {1:minute|minutes} and drops the second value, so 5 gives “5 minutes” with no Arabic noun left
 * in it. The Arabic word for fingerprint also names the stored password check, which is why the
 * offline lines say “password saved on this device”. Keep those two meanings apart.
 */
export const texts: Record<string, string> = {
  شاشة: 'Screen',
  // Start-up
  'جارٍ تشغيل نظام فانتو…': 'Starting Vantu…',
  'تعذّر تشغيل النظام': 'The system could not start',
  'لم يُعثر على المتجر «{}»': 'Store “{}” not found',
  'هذا العنوان لا يخصّ متجراً — استخدم رابط متجرك': 'This address belongs to no store — use your store’s link',
  'هذا العنوان لا يخصّ متجراً — استخدم رابط متجرك (مثل demo.{})':
    'This address belongs to no store — use your store’s link (such as demo.{})',
  'جارٍ تحميل نظامك…': 'Loading your system…',
  'مسار الكاشير غير مطابق لهذا المتجر': 'This till address belongs to another store',
  'استخدم رابط نظام الكاشير المعتمد الخاص بمتجر «{}»': 'Use the till link of “{}”',
  'استخدم رابط نظام الكاشير المعتمد الخاص بمتجر «{}».': 'Use the till link of “{}”.',
  'فتح نظام الكاشير الصحيح': 'Open the right till',

  // Pages
  'هذه الشاشة لم تُحمَّل على هذا الجهاز بعد — ستفتح تلقائياً عند عودة الاتصال.':
    'This screen has not been loaded on this device yet — it opens automatically when the connection returns.',
  'تعذّر تحميل الشاشة': 'The screen could not be loaded',
  'حدّث الصفحة لتحميل الشاشة من جديد (يحدث بعد انقطاع الإنترنت أو بعد تحديث النظام).':
    'Refresh the page to load it again (this happens after an internet outage or a system update).',
  'حدث خطأ في هذه الشاشة': 'Something went wrong on this screen',
  'تحديث الصفحة': 'Refresh page',
  'في سلة نقطة البيع أصناف لم تُبَع': 'The till’s cart still holds items',
  'تحديث الصفحة يُفرغ السلة. أكمل البيع أو علّق الفاتورة أولاً.':
    'Refreshing the page empties the cart. Finish or hold the sale first.',
  'لا تملك صلاحية فتح «{}»': 'You do not have permission to open “{}”',
  '«{}» غير مفعّلة في هذا المتجر': '“{}” is not switched on in this store',
  '«{}» لا تخصّ نشاط هذا المتجر': '“{}” is not for this kind of business',
  'الصفحة غير موجودة': 'Page not found',
  'قيد النقل': 'In transit',
  'شاشة {}': '{} screen',
  'لم تُنقل بعد إلى النسخة الجديدة — تبقى متاحة في الكاشير الحالي.':
    'is not in the new version yet — it stays available in the current till.',
  'شاشة «{}» لم تُنقل بعد إلى النسخة الجديدة — تبقى متاحة في الكاشير الحالي.':
    'The “{}” screen is not in the new version yet — it stays available in the current till.',

  // Frame
  'متصل بالمنصّة السحابية': 'Connected to the cloud',
  'وضع عدم الاتصال — البيع مستمر والفواتير تُرحَّل عند العودة':
    'Offline — selling goes on; invoices are posted when the connection returns',
  'يرحّل فواتير الأوفلاين إلى المنصّة…': 'Posting offline invoices to the cloud…',
  الشامل: 'Full mode',
  شامل: 'Full mode',
  المبسّط: 'Simple mode',
  مبسّط: 'Simple mode',
  'إظهار نظام المحاسبة والموارد البشرية وكافة الأدوات': 'Show accounting, HR and all tools',
  'العودة للوضع المبسّط السريع': 'Back to the quick simple mode',
  'إظهار الوضع الشامل': 'Switch to full mode',
  'العودة للوضع المبسّط': 'Back to simple mode',
  'توسيع القائمة الجانبية': 'Expand the sidebar',
  'طيّ القائمة الجانبية': 'Collapse the sidebar',
  'حساب المستخدم: {}': 'User account: {}',
  'حساب المستخدم': 'User account',
  'يفتح في لسان جديد': 'Opens in a new tab',
  '{} — يفتح في لسان جديد': '{} — opens in a new tab',
  اختصارات: 'Shortcuts',
  'قفل الشاشة (Ctrl+Shift+L)': 'Lock screen (Ctrl+Shift+L)',
  'قفل الشاشة': 'Lock screen',
  'إغلاق القائمة': 'Close menu',
  'التنقل السفلي للهاتف والتابلت': 'Bottom navigation',
  'القائمة العلوية': 'Top menu',
  'القائمة الجانبية': 'Sidebar',
  'التبديل إلى القائمة العلوية بالألسنة': 'Switch to the top menu with tabs',
  'التبديل إلى القائمة العلوية': 'Switch to the top menu',
  'التبديل إلى القائمة الجانبية (لوحة النهار)': 'Switch to the sidebar',
  'التبديل إلى القائمة الجانبية': 'Switch to the sidebar',
  'تم التبديل إلى القائمة العلوية بالألسنة': 'Top menu with tabs is on',
  'تم التبديل إلى القائمة الجانبية (لوحة النهار)': 'Sidebar is on',
  'تم تفعيل الوضع الشامل — ظهرت المحاسبة والموارد البشرية وكافة القوائم المتقدمة':
    'Full mode is on — accounting, HR and all advanced menus are shown',
  'تم تفعيل الوضع المبسّط — قوائم يومية مركّزة وسريعة': 'Simple mode is on — just the everyday menus',
  'الوضع المبسّط مفعّل — انقر لإظهار الوضع الشامل (+{} أداة متقدمة ومحاسبية)':
    'Simple mode is on — click for full mode (+{} advanced and accounting tools)',
  'الوضع المبسّط مفعّل — انقر لإظهار الوضع الشامل': 'Simple mode is on — click for full mode',
  'الوضع الشامل مفعّل — انقر للعودة للوضع المبسّط': 'Full mode is on — click for simple mode',
  'ملء الشاشة (F11)': 'Full screen (F11)',
  'الخروج من ملء الشاشة (Esc)': 'Exit full screen (Esc)',
  'لا وردية مفتوحة — افتح وردية من شاشة الورديات': 'No open shift — open one under Shifts',
  'وردية مفتوحة — فتح شاشة الورديات': 'Shift open — go to Shifts',
  'وردية {}': 'Shift {}',
  '{} س {} د': '{} h {} min',
  'الإصدار {}': 'Version {}',
  الإصدار: 'Version',
  'هذا الجهاز: {} — انقر للتسمية': 'This device: {} — click to name it',
  'غير مسجَّل': 'Not registered',
  'هذا الجهاز غير مسجَّل بعد — يُسجَّل تلقائياً عند تحديث الجلسة أو من «الأمان ▸ الأجهزة»':
    'This device is not registered yet — it registers automatically with the next session, or under “Security ▸ Devices”',

  // Lock screen
  'الشاشة مقفلة': 'Screen locked',
  'تأكيد كلمة المرور': 'Confirm your password',
  'يطلب الخادم كلمة المرور مرة أخرى، وكل شيء باقٍ كما تركته':
    'The server asks for your password again. Everything is as you left it',
  'قُفلت الشاشة يدوياً': 'Locked by hand',
  'قُفلت الشاشة بعد {} من الخمول': 'Locked after {#} without activity',
  'قُفلت الشاشة بعد {} {} من الخمول': 'Locked after {1} {1:minute|minutes} without activity',
  'بلا اتصال — يُفكّ القفل بالبصمة المحلية لكلمة المرور على هذا الجهاز.':
    'Offline — unlock with the password saved on this device.',
  'بلا اتصال — لا بصمة محلية بعد؛ يلزم اتصال بالخادم لفكّ القفل.':
    'Offline — no password is saved on this device yet; unlocking needs a connection.',
  'فكّ القفل بالبصمة': 'Unlock with fingerprint',
  'فكّ القفل': 'Unlock',
  'تبديل الموظف أو تسجيل الخروج': 'Switch employee or sign out',
  'تعذّر التحقق بلا اتصال على هذا الجهاز — حاول حين يعود الاتصال':
    'This device cannot check the password offline — try again when the connection returns',
  'لا اتصال بالخادم ولا بصمة محلية بعد على هذا الجهاز — يلزم اتصال لفكّ القفل (أو سجّل الخروج)':
    'No connection, and no password is saved on this device yet — unlocking needs a connection (or sign out)',
  'كلمة المرور غير صحيحة': 'Wrong password',
  'تعذّر التحقق من كلمة المرور': 'The password could not be checked',
  'تعذّر التحقق من البصمة': 'The fingerprint could not be checked',

  // Banners
  لاحقاً: 'Later',
  'وضع معاينة الدعم الفني (قراءة فقط) — الجلسة مؤقتة ولا تسمح بأي تعديل أو بيع':
    'Support preview (read-only) — a temporary session without changes or sales',
  'إنهاء المعاينة': 'End preview',
  'غير متصل بالخادم — تُعرض آخر البيانات المحفوظة وتُحدَّث تلقائياً عند العودة.':
    'Offline — showing the last saved data; it refreshes when the connection returns.',
  'غير متصل بالخادم — تُعرض آخر البيانات المحفوظة وتُحدَّث تلقائياً عند العودة. {} فاتورة تنتظر الترحيل.':
    'Offline — showing the last saved data; it refreshes when the connection returns. {} {1:invoice|invoices} waiting to be posted.',
  '{} فاتورة تنتظر الترحيل.': '{} {1:invoice|invoices} waiting to be posted.',
  'إعادة المحاولة خلال {} ث': 'Retrying in {} s',
  'إعادة المحاولة الآن': 'Retry now',
  'إغلاق الإشعار': 'Dismiss',
  'فعّل الدخول السريع بالبصمة لحسابك على هذا الجهاز للدخول بلمسة واحدة بلا كلمة مرور.':
    'Turn on fingerprint sign-in on this device: one touch, no password.',
  'تفعيل البصمة الآن': 'Turn on now',
  'تم تفعيل الدخول السريع بالبصمة لحسابك بنجاح': 'Fingerprint sign-in is on for your account',
  'لم يكتمل تفعيل البصمة — يمكنك المحاولة من صفحة الأمان':
    'The fingerprint was not set up — try again under Security',
  'انقطع الاتصال بالخادم — البيع مستمر وتُحفظ الفواتير محلياً ثم تُرحَّل تلقائياً':
    'Connection lost — selling goes on; invoices are kept here and posted later',
  'عاد الاتصال — تُرحَّل {} فاتورة الآن': 'Back online — posting {} {1:invoice|invoices} now',
  'عاد الاتصال بالخادم': 'Back online',

  // Clocking in and out
  'حاضر {} · انصراف': 'Present {} · clock out',
  'حاضر منذ {}': 'Present since {}',
  '{} · الوردية المقررة {}': '{} · scheduled {}',
  'حاضر منذ {} · الوردية المقررة {}': 'Present since {} · scheduled {}',
  'حاضر منذ {} — اضغط لتسجيل الانصراف': 'Present since {} — tap to clock out',
  'حاضر منذ {} · الوردية المقررة {} — اضغط لتسجيل الانصراف':
    'Present since {} · scheduled {} — tap to clock out',
  'حاضر منذ {} (تأخير {} د) — اضغط لتسجيل الانصراف': 'Present since {} ({} min late) — tap to clock out',
  'حاضر منذ {} · الوردية المقررة {} (تأخير {} د) — اضغط لتسجيل الانصراف':
    'Present since {} · scheduled {} ({} min late) — tap to clock out',
  '· الوردية المقررة {}': '· scheduled {}',
  '(تأخير {} د)': '({} min late)',
  '— اضغط لتسجيل الانصراف': '— tap to clock out',
  انصرف: 'Clocked out',
  'انصرف ({})': 'Clocked out ({})',
  'تم تسجيل الانصراف ({}) — اضغط لاستئناف الدوام عند وجود فترة ثانية':
    'Clocked out ({}) — tap to resume for a second period',
  'تم تسجيل الانصراف — اضغط لاستئناف الدوام عند وجود فترة ثانية':
    'Clocked out — tap to resume for a second period',
  'حضور (متأخر {} د)': 'Clock in ({} min late)',
  'تسجيل حضور ({})': 'Clock in ({})',
  'تسجيل حضور': 'Clock in',
  'موعد ورديتك اليوم {} — اضغط لتسجيل حضور بداية الدوام': 'Your shift today: {} — tap to clock in',
  'تسجيل حضور بداية الدوام بضغطة واحدة': 'Clock in with one tap',
  'تسجيل انصراف نهاية الدوام': 'Clock out',
  'تسجيل الانصراف': 'Clock out',
  'هل تريد تسجيل انصرافك الآن؟ (مدة الدوام الحالية: {})': 'Clock out now? (worked so far: {})',
  'هل تريد تسجيل انصرافك الآن؟ (مدة الدوام الحالية: {} · موعد الوردية: {})':
    'Clock out now? (worked so far: {} · schedule: {})',
  '· موعد الوردية: {}': '· schedule: {}',
  'تم تسجيل انصرافك بنجاح — يعطيك العافية': 'You are clocked out — well done today',
  'تعذّر تسجيل الانصراف': 'Could not clock out',
  'استئناف الدوام لهذا اليوم': 'Resume today’s work',
  'سجّلت انصرافاً مسبقاً اليوم. هل تريد استئناف الدوام (فترة ثانية)؟':
    'You have already clocked out today. Resume for a second period?',
  'استئناف الدوام': 'Resume work',
  'تم استئناف الدوام بنجاح': 'You are clocked in again',
  'تعذّر استئناف الدوام': 'Could not resume work',
  'تم تسجيل حضورك بنجاح — دواماً موفقاً': 'You are clocked in — have a good day',
  'تعذّر تسجيل الحضور': 'Could not clock in',

  // Notifications
  '{}: الكمية {} (الحد الأدنى {})': '{}: {} left (minimum {})',
  'تحذير سقف ديون': 'Credit limit warning',
  '{}: الرصيد {} من أصل {}': '{}: balance {} of {}',
  'الإشعارات — {} غير مقروء': 'Notifications — {} unread',
  'قراءة الكل': 'Mark all as read',
  'لا توجد إشعارات': 'No notifications',
  'منذ {} د': '{} min ago',
  'منذ {} س': '{} h ago',

  // Native shells
  'تم تجهيز التحديث الجديد (v{}) في الخلفية — سيُطبَّق تلقائياً عند إعادة التحميل':
    'The new version (v{}) is ready — it applies at the next reload',
  'تم تنزيل تحديث جديد للنظام — سيُفعَّل تلقائياً عند الفتح القادم':
    'An update has been downloaded — it applies the next time you open the app',
  'تم تنزيل تحديث جديد للنظام {} — سيُفعَّل تلقائياً عند الفتح القادم':
    'Update {} has been downloaded — it applies the next time you open the app',
  'تهيئة أذونات التطبيق لمرة واحدة': 'One-time app permissions',
  'لتشغيل كافة أدوات الكاشير والطباعة بسلاسة دون سؤال متكرر':
    'So that the till and printing work smoothly without asking again',
  'إذن الكاميرا (مسح الباركود)': 'Camera (scanning barcodes)',
  'لقراءة باركود الأصناف والفواتير مباشرةً بكاميرا الهاتف أو التابلت.':
    'To read item and invoice barcodes with the phone’s or tablet’s camera.',
  'إذن البلوتوث والإشعارات (الطباعة الصامتة)': 'Bluetooth and notifications (silent printing)',
  'للاتصال الفوري بالطابعات الحرارية المحمولة وإشعارات المزامنة التلقائية.':
    'To connect to portable receipt printers and to tell you about syncing.',
  'منح الأذونات لمرة واحدة والمتابعة': 'Allow and continue',
  'تخطّي الآن (يمكن تفعيلها لاحقاً من الإعدادات)': 'Skip for now (turn them on later in Settings)',
  'تخطّي الآن': 'Skip for now',
  'تعذّرت قراءة بيانات المتجر — تحقق من الاتصال ثم أعد تحميل الصفحة':
    'The store’s details could not be read — check your connection, then reload the page',
}

/**
 * Lists the forms of counted nouns, where the position in the row carries the meaning: Arabic
 * singular, dual and plural, then English singular and plural. English has no dual, so the second
 * and third Arabic forms both correspond to the last cell: أداة is “tool”, while أداتان (two) and
 * أدوات (several) are both “tools”. The dual contains its number within the word, so English has
 * to state the 2 separately. The type string[][] does not fix the row length; a row with a missing
 * or swapped cell still compiles and shifts the languages against each other.
 */
export const counts: string[][] = [
  ['إشعار', 'إشعاران', 'إشعارات', 'notification', 'notifications'],
  ['أداة', 'أداتان', 'أدوات', 'tool', 'tools'],
]
