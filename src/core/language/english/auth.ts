/**
 * Supplies the English wording for signing in, from passwords, two-factor codes, passkeys and
 * fingerprints to supervisor approval and the automatic lock. It belongs to the shared areas,
 * which are imported eagerly, so the messages about a lost connection need no further download at
 * the moment the connection is gone. `englishOf` passes it to `prepareEnglish` whichever places a
 * screen names. Since the glob's type argument isn't checked against the file, the export has to
 * keep the name `texts` that the other areas use.
 */
export const texts: Record<string, string> = {
  // Sign-in failures
  'هذا الحساب محمي بالتحقق الثنائي — سجّل الدخول من منطقة الإدارة أولاً':
    'This account uses two-factor authentication — sign in through the admin area first',
  'هذا الحساب محمي بالتحقق الثنائي — أدخل رمز تطبيق المصادقة':
    'This account uses two-factor authentication — enter the code from your authenticator app',
  'هذا المتصفح لا يدعم مفاتيح المرور': 'This browser does not support passkeys',
  'لا مفاتيح مرور مسجَّلة لمستخدمي هذا المتجر — ادخل بكلمة المرور ثم أضف مفتاحاً من «الأمان»':
    'No passkeys are registered for this store — sign in with your password, then add one under “Security”',
  'أُلغيت العملية أو انتهت مهلتها — حاول مرة أخرى': 'Cancelled or timed out — try again',
  'المتصفح رفض العملية لهذا النطاق — افتح المتجر عبر HTTPS':
    'The browser refused this address — open the store over HTTPS',
  'تعذّر استخدام مفتاح المرور': 'The passkey could not be used',
  'لم يُختر مفتاح': 'No passkey was chosen',
  'حدث خطأ أثناء تسجيل الدخول': 'Something went wrong while signing in',
  'لا يوجد اتصال بالإنترنت': 'No internet connection',
  'الدخول الجديد يحتاج اتصالاً. من دخل بكلمة مروره على هذا الجهاز من قبل يدخل بها الآن أيضاً.':
    'A new sign-in needs a connection. If you have used your password on this device before, it works now too.',
  'الدخول على هذا الجهاز يحتاج اتصالاً.': 'Signing in on this device needs a connection.',
  'تحقق من الإنترنت ثم أعد المحاولة. من دخل بكلمة مروره على هذا الجهاز من قبل يدخل بها الآن أيضاً.':
    'Check your internet connection and try again. If you have used your password on this device before, it works now too.',
  'تحقق من الإنترنت ثم أعد المحاولة': 'Check your internet connection and try again',
  'البريد الإلكتروني أو كلمة المرور غير صحيحة': 'Incorrect email or password',
  'تأكد من لغة لوحة المفاتيح وحالة الأحرف': 'Check the keyboard language and Caps Lock',
  'هذا الحساب موقوف — تواصل مع مالك المتجر': 'This account is suspended — contact the store owner',
  'هذا الحساب موقوف — تواصل مع مالك المتجر.': 'This account is suspended — contact the store owner.',
  'انتهت صلاحية تذكرة الدخول الفوري — سجّل الدخول بالبريد أو عبر Google':
    'The instant sign-in link has expired — sign in with email or Google',
  'الرمز غير صحيح أو منتهٍ': 'The code is wrong or has expired',
  'أدخل الرمز الحالي من تطبيق المصادقة (6 أرقام)':
    'Enter the current code from your authenticator app (6 digits)',
  'انتهت مهلة التحقق — أعد تسجيل الدخول': 'The verification timed out — sign in again',
  'تم إلغاء عملية تسجيل الدخول الخارجي.': 'The external sign-in was cancelled.',
  'الدخول عبر Google غير مفعّل حالياً في إعدادات المنصة.': 'Signing in with Google is currently turned off.',
  'الدخول عبر Microsoft غير مفعّل حالياً في إعدادات المنصة.':
    'Signing in with Microsoft is currently turned off.',
  'هذا البريد غير مسجّل بعد في هذا المتجر — اطلب من مالك المتجر إضافتك في قسم الموظفين أولاً.':
    'This email is not registered with this store yet — ask the store owner to add you under Staff first.',
  'انتهت مهلة جلسة التحقق — يرجى إعادة المحاولة.': 'The verification session timed out — please try again.',
  'تعذّر إتمام المصادقة الخارجية — حاول مجدداً.': 'The external sign-in could not be completed — try again.',
  'تعذّر إتمام تسجيل الدخول الخارجي': 'The external sign-in could not be completed',
  'تعذّر إتمام الدخول الخارجي': 'The external sign-in could not be completed',
  'تعذّر الدخول الفوري — سجّل الدخول بالبريد أو عبر Google':
    'Instant sign-in failed — sign in with email or Google',
  'معاينة الدعم الفني': 'Support preview',

  // Biometrics
  'جسر البصمة الأصلي غير متوفر': 'Biometrics are not available',
  'جسر البصمة الأصلي غير متوفر على هذا الجهاز': 'Biometrics are not available on this device',
  'لم يُنتج مستشعر البصمة توقيعاً صالحاً': 'The fingerprint sensor gave no valid signature',
  'أُلغيت عملية التحقق من البصمة': 'Fingerprint check cancelled',
  'هذا الجهاز لا يحتوي على مستشعر بصمة أو مصادقة بيومترية مدعومة':
    'This device has no supported fingerprint sensor or other biometrics',
  'خدمة Windows Hello غير مفعّلة بعد — فعّل البصمة أو رمز PIN من إعدادات ويندوز ثم أعد المحاولة':
    'Windows Hello is not set up yet — turn on fingerprint or PIN in Windows settings and try again',
  'لم يتم تسجيل بصمة إصبع أو قفل شاشة على هذا الهاتف بعد — أضف بصمتك من إعدادات الجهاز أولاً':
    'This phone has no fingerprint or screen lock yet — add your fingerprint in the device settings first',
  'تم إلغاء قراءة البصمة': 'Fingerprint reading cancelled',
  'الدخول بالبصمة بدون إنترنت متوقف حالياً بقرار إدارة المنصة — ادخل بكلمة المرور المحفوظة أو اتصل بالإنترنت':
    'Offline fingerprint sign-in is currently turned off by the platform — use your saved password or go online',
  'الدخول بالبصمة دون إنترنت يتطلب بصمة الجهاز المفعّلة لهذا الموظف — أو ادخل بكلمة المرور المحفوظة على الجهاز':
    'Offline fingerprint sign-in needs this employee’s fingerprint on the device — or use the saved password',
  'يلزم دخول هذا الموظف بالاتصال مرة واحدة على الأقل لتجهيز خزنته المحلية للعمل بلا إنترنت':
    'This employee has to sign in online once before working offline on this device',
  'فشل التحقق التشفيري من البصمة على هذا الجهاز': 'The fingerprint could not be verified on this device',

  // Passkeys
  'هذا الجهاز لا يدعم مفاتيح المرور أو البصمة': 'This device supports neither passkeys nor fingerprints',
  'لم يُنشأ مفتاح': 'No passkey was created',
  'مفتاح مرور': 'Passkey',
  '{} — مفتاح مرور': '{} — passkey',
  'هذا الجهاز مسجَّل مسبقاً لحسابك': 'This device is already registered for your account',
  'هذا الجهاز لا يدعم إنشاء مفتاح مرور': 'This device cannot create a passkey',
  'تعذّر إضافة المفتاح': 'The passkey could not be added',

  // Supervisor approval
  'أدخل رمز مشرف مكوّناً من 4 إلى 8 أرقام': 'Enter a supervisor PIN of 4 to 8 digits',
  'موافقة المشرف مطلوبة': 'Supervisor approval required',
  '{} موافقة المشرف مطلوبة': '{} Supervisor approval required',
  'رمز المشرف / المدير (PIN)': 'Supervisor / manager PIN',
  'يُسجَّل اسم المشرف المعتمد وتوقيت الموافقة تلقائياً في سجل التدقيق الأمني.':
    'The supervisor’s name and the time of approval go into the security audit log.',
  'اعتماد العملية': 'Approve',
  'أدخل رمز المشرف (4 إلى 8 أرقام)': 'Enter the supervisor PIN (4 to 8 digits)',
  'رمز المشرف غير صحيح': 'Wrong supervisor PIN',
  'تمت موافقة {}': 'Approved by {}',
  'تعذّر التحقق من رمز المشرف': 'The supervisor PIN could not be checked',

  // Auto-lock
  'بعد دقيقة': 'After 1 minute',
  'بعد دقيقتَين': 'After 2 minutes',
  'بعد {} دقائق': 'After {} minutes',
  'بعد {} دقيقة': 'After {} minutes',

  // The login screen
  'أدخل بريداً إلكترونياً صحيحاً': 'Enter a valid email address',
  'تغيير المتجر': 'Change store',
  'بواسطة {}': 'By {}',
  'تسجيل الدخول للنظام': 'Sign in',
  'أدخل بيانات حسابك للمتابعة إلى شاشة الكاشير والمحاسبة.':
    'Enter your details to continue to the till and back office.',
  'منصة الكاشير والمحاسبة وإدارة المخزون السحابية': 'Cloud point of sale, accounting and inventory',
  'تثبيت تطبيق الكاشير على الآيفون / الآيباد': 'Install the till on your iPhone / iPad',
  'اضغط زر المشاركة': 'Tap Share',
  'اضغط زر المشاركة {}': 'Tap Share {}',
  'في Safari ثم اختر': 'in Safari, then choose',
  '«إضافة إلى الشاشة الرئيسية»': '“Add to Home Screen”',
  'ليعمل بملء الشاشة وبدون إنترنت.': 'to run it full screen and offline.',
  'يعمل بكفاءة متصلاً وبلا إنترنت مع مزامنة تلقائية': 'Works online and offline, and syncs automatically',
  'كاشير سريع ومحاسبة دقيقة لكل وردية.': 'A fast till and exact books for every shift.',
  'فوترة فورية وباركود': 'Instant invoices and barcodes',
  'مصروفات وسندات بلا إنترنت': 'Expenses and vouchers offline',
  'تقارير مالية لحظية': 'Live financial reports',
  'ربط التطبيق بمتجرك السحابي': 'Connect the app to your store',
  'أدخل معرّف متجرك (مثل demo) أو الصق رابط متجرك مرة واحدة؛ تُحفظ الأصناف والفواتير والسندات محلياً ليعمل الجهاز حتى بدون إنترنت.':
    'Enter your store code (such as demo) or paste your store link once; items, invoices and vouchers are kept on the device so that it works offline too.',
  'رمز المتجر أو رابط الكاشير': 'Store code or till link',
  'demo أو {}': 'demo or {}',
  'ربط المتجر والمتابعة': 'Connect and continue',
  'لديك نسخة استرجاع محفوظة؟ استعد بياناتك من هنا': 'Have a recovery copy? Restore your data here',
  'أدخل رمز المتجر (مثل demo) أو رابط متجرك السحابي الصحيح':
    'Enter your store code (such as demo) or its full link',
  'لم يُحدَّد المتجر لهذا العنوان': 'No store belongs to this address',
  'الإنترنت مقطوع حالياً — يمكن لجميع الموظفين المسجّلين على هذا الجهاز الدخول والتبديل بالبصمة وفتح وإغلاق الورديات والبيع بلا توقف.':
    'The internet is down — staff registered on this device can still sign in and switch by fingerprint, open and close shifts, and sell.',
  'لا يوجد اتصال بالإنترنت — من دخل بكلمة مروره على هذا الجهاز من قبل يدخل بها الآن أيضاً.':
    'No internet connection — if you have used your password on this device before, it works now too.',
  'لا يوجد اتصال بالإنترنت — الدخول على هذا الجهاز يحتاج اتصالاً.':
    'No internet connection — signing in on this device needs one.',
  'البصمة تحتاج اتصالاً على هذا الجهاز': 'Fingerprints need a connection on this device',
  'المتابعة عبر Google': 'Continue with Google',
  'جاري المتابعة عبر Google…': 'Continuing with Google…',
  'المتابعة عبر Microsoft': 'Continue with Microsoft',
  'جاري المتابعة عبر Microsoft…': 'Continuing with Microsoft…',
  'أكمل اختيار حسابك في النافذة المفتوحة للعودة تلقائياً':
    'Choose your account in the open window; you will return here automatically',
  'أو بالبريد الإلكتروني': 'or with email',
  'إظهار كلمة المرور': 'Show password',
  'إخفاء كلمة المرور': 'Hide password',
  'تذكّرني على هذا الجهاز': 'Remember me on this device',
  '(تبقى الجلسة محفوظة بعد إغلاق التطبيق)': '(stay signed in after closing the app)',
  '(تبقى الجلسة بعد إغلاق المتصفح)': '(stay signed in after closing the browser)',
  'نسيت كلمة المرور؟': 'Forgot your password?',
  'سيُسجَّل هذا الجهاز كـ «{}» — يمكن تسميته لاحقاً من «الأمان»':
    'This device will be registered as “{}” — you can rename it later under “Security”',
  'التحقق الثنائي': 'Two-factor authentication',
  'أدخل الرمز الحالي من تطبيق المصادقة على هاتفك.':
    'Enter the current code from the authenticator app on your phone.',
  'أدخل الرمز الحالي من تطبيق المصادقة على هاتفك لحساب {}.':
    'Enter the current code for {} from the authenticator app on your phone.',
  'أو استعمل مفتاح المرور من هذا الجهاز.': 'Or use this device’s passkey.',
  'رمز التحقق': 'Verification code',
  'تحقّق ودخول': 'Verify and sign in',
  'الدخول بمفتاح المرور بدل الرمز': 'Use a passkey instead',
  'بانتظار جهازك…': 'Waiting for your device…',
  'رجوع إلى كلمة المرور': 'Back to password',
  'أدخل كلمة المرور': 'Enter your password',
  'أدخل رمز التحقق المكوّن من 6 أرقام': 'Enter the 6-digit verification code',
  'تعذّر التحقق من الرمز': 'The code could not be checked',
  'هذا الحساب ليس من مستخدمي متجر «{}» — ادخل بحساب موظف في هذا المتجر':
    'This account does not belong to “{}” — sign in with a staff account of this store',
  'واتساب الدعم الفني': 'Support on WhatsApp',
  'الدعم الفني: {}': 'Support: {}',
  'الدعم الفني': 'Support',
  'الشروط والأحكام': 'Terms and conditions',
  'سياسة الخصوصية': 'Privacy policy',

  // Quick sign-in
  'الدخول السريع بالبصمة': 'Quick fingerprint sign-in',
  'اختر حسابك المسجّل للمتابعة فوراً بالبصمة': 'Choose your account and touch the sensor',
  'المس حسابك للدخول فوراً بالبصمة بلا كلمة مرور':
    'Tap your account to sign in by fingerprint, without a password',
  'اختصارات الموظفين مخفية مؤقتاً — يمكنك إظهارها بضغطة زر دون إعادة تسجيل البصمة':
    'The staff shortcuts are hidden for now — show them with one tap, no need to register fingerprints again',
  إدارة: 'Manage',
  دخول: 'Sign in',
  'تحقّق…': 'Checking…',
  'إظهار الحسابات المخفية ({})': 'Show hidden accounts ({})',
  'تعذّر الدخول بالبصمة — حاول مجدداً أو ادخل بكلمة المرور':
    'Fingerprint sign-in failed — try again or use your password',
  'إخفاء اختصار الموظف من شاشة الدخول': 'Hide this employee from the login screen',
  'سيُخفى اختصار «{}» من الشاشة مؤقتاً ولن تُحذف بصمته المسجّلة — يمكنك إظهاره مجدداً بضغطة زر دون إعادة تسجيل البصمة.':
    'The shortcut of “{}” will be hidden for now and the fingerprint kept — show it again with one tap, no need to register again.',
  'إخفاء مؤقت': 'Hide for now',
  'تمت استعادة بطاقات البصمة المخفية فوراً دون الحاجة لإعادة التسجيل':
    'The hidden accounts are back, with their fingerprints',
  'تسجيل وتفعيل الدخول بالبصمة': 'Set up fingerprint sign-in',
  '+ تسجيل حساب موظف آخر بالبصمة': '+ Add another employee’s fingerprint',
  'لديك مفتاح مرور محفوظ مسبقاً؟ ادخل بالبصمة مباشرةً': 'Already have a passkey? Sign in with it',
  'تعذّر الدخول بمفتاح المرور': 'Passkey sign-in failed',
  'ربط حسابك بالدخول السريع بالبصمة': 'Link your account to fingerprint sign-in',
  'أدخل بريدك وكلمة مرورك (أو اختر Google / Microsoft) لمرة واحدة فقط — وسنفعّل بصمتك فوراً للدخول بلمسة واحدة دائماً.':
    'Enter your email and password (or choose Google / Microsoft) just once — from then on one touch signs you in.',
  'فتح إعدادات البصمة في الجهاز أولاً': 'Open the device’s fingerprint settings',
  'تحقّق وسجّل بصمتي الآن': 'Verify and register my fingerprint',
  'تم تسجيل بصمتك بنجاح — يمكنك الدخول بلمسة واحدة من المرة القادمة':
    'Your fingerprint is registered — next time one touch signs you in',
  'تم تسجيل دخولك — لم يكتمل ربط البصمة، يمكنك تفعيلها من الشريط العلوي أو الأمان':
    'You are signed in — the fingerprint was not linked; turn it on from the top bar or under Security',
  'يُصدر لك مالك المتجر أو مديره كلمة مرور جديدة، ويُصدرها للمالك من يدير الخادم.':
    'The store’s owner or administrator gives you a new password; whoever runs the server gives one to the owner.',
  'كلمة المرور الحالية غير صحيحة': 'The current password is wrong',
  'يلزم دخول جديد': 'A new sign-in is needed',
  'تأكيد هويتك': 'Confirm that it is you',
  متابعة: 'Continue',
  'أدخل كلمة مرور حسابك قبل تغيير طريقة الدخول إليه.':
    'Enter your account’s password before you change how it is signed in to.',
  'كلمة المرور الحالية': 'Current password',
}
