/**
 * Supplies the English for account closure, passwords, devices, screen lock, passkeys and
 * two-factor sign-in, looked up by the exact Arabic text. Some sentences are stored in pieces that
 * surround something shown between them: the closure request ends one piece with “(” and starts
 * the next with “)”, and the screen lock text resumes with a full stop. Such pieces have to be
 * changed together, keeping their outer punctuation, or the joined sentence breaks. Each {} stands
 * for a value, so “({} of {} active)” with 2 and 5 reads “(2 of 5 active)”; swapping the two would
 * reverse the meaning.
 */
export const texts: Record<string, string> = {
  'عرض كل الأجهزة ({})': 'Show all devices ({})',
  'إغلاق الحساب وحذف البيانات (خاص بمالك المتجر)': 'Close the account and delete its data (store owner only)',
  'بصفتك مالك المتجر الأصلي، يمكنك طلب إغلاق المنشأة وحذف بيانات الحساب نهائياً بعد المراجعة الأمنية وتصدير نسخك الاحتياطية.':
    'As the store’s owner you can ask to close the business and delete the account’s data for good, after a security review and once you have exported your backups.',
  'طلب حذف الحساب': 'Request account deletion',
  'سياسة حذف البيانات': 'Data deletion policy',
  'تم إرسال طلب إغلاق الحساب رسمياً إلى إدارة المنصة وفتح تذكرة متابعة لبريدك.':
    'Your request to close the account was sent to the platform, and a ticket was opened for your email address.',
  'تأكيد طلب إغلاق الحساب وحذف البيانات': 'Confirm closing the account and deleting its data',
  'تأكيد إرسال طلب الحذف': 'Send the deletion request',
  'سيتم رفع طلب رسمي من مالك المتجر (': 'A formal request will be made by the store’s owner (',
  ') لإغلاق المنشأة وحذف البيانات المرتبطة بها نهائياً بعد التحقق الأمني خلال ١٤ يوم عمل.':
    ') to close the business and delete its data for good, after a security check within 14 working days.',
  'سبب إغلاق الحساب (اختياري)': 'Reason for closing the account (optional)',
  'مثال: إغلاق النشاط التجاري أو نقل المتجر…': 'Example: the business closes or moves…',
  'ننصح بتصدير نسخة احتياطية من التقارير والفواتير بصيغة Excel/CSV قبل إتمام الإغلاق النهائي.':
    'We advise you to export your reports and invoices as Excel/CSV before the account is closed for good.',
  'الحد الأدنى {} أحرف': 'At least {} characters',
  'غير متطابقة': 'Does not match',
  'تم تعيين كلمة المرور بنجاح — يمكنك الدخول بها الآن أيضاً': 'Password set — you can sign in with it too',
  'تعيين كلمة مرور للحساب': 'Set a password for the account',
  'حفظ كلمة المرور': 'Save password',

  'تأكيد كلمة المرور الجديدة': 'Confirm new password',
  'إظهار كلمات المرور': 'Show passwords',
  'منطقة الإدارة': 'Management area',
  'لوحة الأدمن': 'Admin panel',
  خامل: 'Idle',
  مُنهى: 'Signed out',
  'تطبيق مثبَّت': 'Installed app',
  'تعذّر تحميل حالة الأجهزة': 'Could not load the devices',
  'هذا الجهاز': 'This device',
  'لم يُسجَّل هذا الجهاز بعد — يُسجَّل تلقائياً عند تحديث الجلسة (خلال ساعة على الأكثر) أو الآن بالزر':
    'This device is not registered yet — it will be when the session is renewed (within an hour), or at once with the button',
  '· أول دخول': '· First sign-in',
  'تسمية الجهاز': 'Name the device',
  'تسجيل هذا الجهاز الآن': 'Register this device now',
  'تعذّر تسجيل الجهاز — تحقق من الاتصال ثم أعد المحاولة':
    'Could not register the device — check the connection and try again',
  'انتهت الجلسة — سجّل الدخول مجدداً من هذا الجهاز ليُسجَّل':
    'The session has ended — sign in again on this device to register it',
  'سُجِّل هذا الجهاز «{}»': 'This device was registered as “{}”',
  'جُدِّدت الجلسة لكن لم يُسجَّل الجهاز — سجّل الخروج ثم ادخل مجدداً من هذا الجهاز':
    'The session was renewed but the device was not registered — sign out and in again on this device',
  'قفل الشاشة تلقائياً على هذا الجهاز': 'Lock the screen automatically on this device',
  'بعد مدة خمول تُقفل الشاشة وتُفكّ بكلمة مرور الحساب (السلة والفواتير المعلّقة تبقى). القفل الفوري: زر القفل في الشريط أو':
    'After some time without activity the screen locks, and opens with the account’s password (the cart and held sales stay). To lock at once: the lock button in the toolbar or',
  '. بلا اتصال يُفكّ بالبصمة المحلية التي تُحفظ عند أول تحقق ناجح.':
    '. Offline, the device checks the password itself once it has been used here.',
  'مدة الخمول قبل القفل': 'Idle time before locking',
  'إنهاء جهاز «{}»؟': 'Sign out device “{}”?',
  'يخرج {} من هذا الجهاز فوراً: يرفضه الخادم عند أول طلب منه.': '{} is signed out of this device at once.',
  'إنهاء الجهاز': 'Sign out device',
  'أُنهي جهاز «{}»': 'Device “{}” signed out',
  'حذف جهاز «{}» من القائمة؟': 'Remove device “{}” from the list?',
  'يبقى سجل نشاطه، ويُسجَّل مجدداً كجهاز جديد إن دخل منه أحد.':
    'Its activity stays on record, and it is registered as a new device if somebody signs in on it.',
  'حُذف الجهاز من القائمة': 'Device removed from the list',
  'أجهزة المتجر': 'The store’s devices',
  '({} نشط من {})': '({} of {} active)',
  'تعذّر تحميل الأجهزة': 'Could not load the devices',
  'لا أجهزة مسجَّلة بعد — تظهر الأجهزة هنا مع أول دخول من الكاشير الجديد.':
    'No devices registered yet — they appear here with their first sign-in.',
  تسمية: 'Rename',
  'بلا وصف': 'No description',
  'آخر ظهور': 'Last seen',
  '· آخر استعمال': '· Last used',
  'تعذّر تحميل المفاتيح': 'Could not load the passkeys',
  'أُضيف «{}» — تستطيع الدخول به من شاشة الدخول بلا كلمة مرور':
    '“{}” was added — you can sign in with it without a password',
  'حذف مفتاح المرور': 'Delete passkey',
  'حذف «{}»؟ لن تستطيع الدخول به بعد الآن.': 'Delete “{}”? You won’t be able to sign in with it any more.',
  'تعذّر حذف المفتاح': 'Could not delete the passkey',
  'الدخول بمفاتيح المرور غير مفعّل على المنصة حالياً.':
    'Signing in with passkeys is switched off on this platform.',
  'ادخل إلى الكاشير بالبصمة أو الوجه أو رمز الجهاز بلا كلمة مرور — ويمكن لأكثر من موظف على نفس الجهاز تسجيل بصمته للدخول السريع إلى حسابه مباشرةً.':
    'Sign in to the till with your fingerprint, your face or the device’s PIN, without a password — several people may register on the same device, each for their own account.',
  'لم تُفعَّل بصمة الإصبع أو Windows Hello في إعدادات الجهاز بعد.':
    'Neither a fingerprint nor Windows Hello is set up on this device yet.',
  'فتح إعدادات البصمة في الجهاز': 'Open the device’s fingerprint settings',
  'لا يوجد مستشعر بصمة/وجه على هذا الجهاز — يمكنك استعمال مفتاح أمان USB/NFC أو جوالك عبر QR.':
    'This device reads neither fingerprints nor faces — you can use a USB/NFC security key, or your phone through a QR code.',
  'إضافة مفتاح من هذا الجهاز': 'Add a passkey from this device',
  'لا مفاتيح بعد. أضف مفتاحاً من جوالك أو حاسوبك — يحتاج ثوانٍ.':
    'No passkeys yet. Add one from your phone or computer — it takes seconds.',
  أُضيف: 'Added',
  '· مُزامَن سحابياً': '· Synced to the cloud',

  'أدخل اسماً للجهاز': 'Enter a name for the device',
  'الاسم حتى 60 حرفاً': 'At most 60 characters',
  'سُمّي الجهاز «{}»': 'The device is called “{}”',
  'اسم الجهاز': 'Device name',
  'أحداث الأمان الأخيرة': 'Recent security events',
  'أحداث الأمان': 'Security events',
  'السجل الكامل': 'Full log',
  'لا أحداث أمان ضمن الفترة المحددة': 'No security events in this period',
  'الجلسة الحالية': 'Current session',
  'مفاتيح المرور (بصمة / وجه)': 'Passkeys (fingerprint / face)',
  'التحقق الثنائي (تطبيق المصادقة)': 'Two-factor authentication (authenticator app)',
  'الحماية المفعّلة': 'Protection in force',
  'كلمات المرور مجزّأة داخل القاعدة (scrypt) — لا تُخزَّن نصاً أبداً، والدخول عبر خادم الهوية بجلسات موقّعة (JWT)':
    'Passwords are hashed in the database (scrypt) — never stored as text; the identity server signs every session (JWT)',
  'عزل المتجر على مستوى الصفوف (RLS): كل استعلام مقيَّد بمتجرك تلقائياً':
    'Stores are kept apart row by row (RLS): every query is confined to your store',
  'سجل النشاط محفوظ داخل قاعدة المتجر السحابية — لا يُعدَّل ولا يُحذف من المتصفح':
    'The activity log is kept in the store’s cloud database — no browser can change or delete it',
  'طبقة حماية إضافية فوق كلمة المرور: رمز متغيّر من تطبيق مصادقة (Google Authenticator، Microsoft Authenticator، Authy…) يُطلب عند كل دخول بكلمة المرور. الدخول بمفتاح المرور من هذا الجهاز لا يحتاج الرمز.':
    'A second layer on top of the password: a changing code from an authenticator app (Google Authenticator, Microsoft Authenticator, Authy…), asked for at every sign-in with the password. A passkey needs no code.',
  'تعذّر قراءة حالة التحقق الثنائي': 'Could not read the state of two-factor authentication',
  'التحقق الثنائي غير مفعّل — كلمة المرور وحدها تكفي للدخول إلى حسابك.':
    'Two-factor authentication is off — the password alone opens your account.',
  فُعِّل: 'Switched on',

  'إضافة تطبيق آخر': 'Add another app',
  'أدخل الرمز المكوّن من {} أرقام': 'Enter the code of {} digits',
  'فُعِّل التحقق الثنائي — سيُطلب رمز التطبيق عند كل دخول بكلمة المرور':
    'Two-factor authentication is on — the app’s code will be asked for at every sign-in with the password',
  'افتح تطبيق المصادقة على جوالك واختر «إضافة حساب».':
    'Open the authenticator app on your phone and choose “Add account”.',
  'امسح الرمز أو أدخل السرّ يدوياً.': 'Scan the code or type in the secret.',
  'أدخل الرمز المكوّن من {} أرقام الظاهر في التطبيق.': 'Enter the code of {} digits that the app shows.',
  'رمز QR للتحقق الثنائي': 'QR code for two-factor authentication',
  'السرّ (للإدخال اليدوي)': 'Secret (to type in)',
  'رمز التطبيق': 'Code from the app',
  'أُلغي عامل التحقق': 'The app was removed',
  'تعذّر إلغاء العامل': 'Could not remove the app',
  'إلغاء العامل': 'Remove app',
  'سيعود الدخول إلى كلمة المرور وحدها.': 'The password alone will open the account again.',
  'رمز حالي من التطبيق لتأكيد الحذف': 'A current code from the app, to confirm',
  'تم تغيير كلمة المرور بنجاح': 'Password changed',
  'حذف من القائمة': 'Remove from the list',
}
