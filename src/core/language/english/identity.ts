/**
 * Supplies the English for signing in and proving who one is: refused sign-ins, passkeys and
 * fingerprints, entries of the activity log, devices, supervisors and staff accounts. Each Arabic
 * sentence is the key to its English one, so both the messages shown to a user and the phrases
 * written for the log are found by their exact Arabic text. Most refusals also say what to do
 * next, and that advice is part of the message to be kept when rewording.
 */
export const texts: Record<string, string> = {
  'هذا العنوان يخص متجراً آخر — افتح متجرك من رابطه ثم سجّل الدخول':
    'This address belongs to another store — open your store by its link, then sign in',
  'ما دخلت به من متجر آخر ولا يفتح غيره — ادخل هنا بحساب Google أو Microsoft، ثم عيّن كلمة مرورك من صفحة «الأمان»':
    'What you signed in with is from another store and opens only that one — sign in here with Google or Microsoft, then set your password on the Security page',
  'بريد لا يخص أحداً من موظفي المتجر': 'An address that none of the store’s staff has',
  'أدخل كلمة مرورك الحالية أولاً لتأكيد هويتك': 'Enter your current password first to confirm that it is you',
  'سجّل الخروج ثم ادخل من جديد لتأكيد هويتك، وأعد المحاولة خلال خمس دقائق':
    'Sign out and in again to confirm that it is you, then try again within five minutes',
  // Refused sign-ins
  'هذا المتجر موقوف — تواصل مع الدعم الفني': 'This store is suspended — contact support',
  'محاولات كثيرة — أعد المحاولة بعد {}': 'Too many attempts — try again in {#}',
  'هذا الحساب ليس من مستخدمي هذا المتجر': 'This account does not belong to this store',
  'حسابك في أكثر من متجر — افتح رابط المتجر الذي تريده ثم سجّل الدخول':
    'Your account works in several stores — open the link of the one you want, then sign in',
  'هذه الجلسة تخص متجراً آخر': 'This session belongs to another store',
  'البيانات أكبر من المسموح': 'The data is too large',

  // Passkeys and fingerprints
  'انتهت مهلة التحقق — حاول مرة أخرى': 'The verification timed out — try again',
  'مفتاح المرور هذا غير مسجَّل — ادخل بكلمة المرور': 'This passkey is not registered — use your password',
  'تعذّر التحقق من مفتاح المرور': 'The passkey could not be verified',
  'مفاتيح المرور لا تعمل على هذا العنوان — افتح المتجر من نطاقه':
    'Passkeys do not work at this address — open the store at its own domain',
  'مفتاح البصمة غير صالح': 'The fingerprint key is not valid',
  'فشل التحقق من البصمة — ادخل بكلمة المرور': 'The fingerprint could not be verified — use your password',
  'مفتاح مرور': 'Passkey',
  'بصمة الجهاز': 'Device fingerprint',
  'تطبيق المصادقة': 'Authenticator app',

  // What the activity log says
  'بكلمة المرور': 'With a password',
  'برمز التحقق الثنائي': 'With a verification code',
  'بمفتاح مرور': 'With a passkey',
  بالبصمة: 'By fingerprint',
  'بحساب خارجي': 'With an external account',
  'من منطقة الإدارة': 'From the admin area',
  'غيّر {} كلمة مروره': '{} changed their password',
  'أُضيف مفتاح مرور «{}»': 'Passkey “{}” added',
  'حُذف مفتاح مرور «{}»': 'Passkey “{}” deleted',
  'تفعيل التحقق الثنائي (تطبيق المصادقة)': 'Two-factor authentication turned on (authenticator app)',
  'إلغاء التحقق الثنائي «{}»': 'Two-factor authentication “{}” removed',

  // Supervisors and devices
  'المشرف غير موجود': 'Supervisor not found',
  'هذا الرمز لا يصلح — اختر رمزاً آخر': 'This PIN cannot be used — choose another',
  'الجهاز غير موجود': 'Device not found',
  'جهاز غير معروف': 'Unknown device',
  'لم يُسجَّل هذا الجهاز بعد': 'This device is not registered yet',
  'هذا جهازك الحالي — سجّل الخروج منه بدلاً من إنهائه':
    'This is the device you are using — sign out of it instead',
  'الجهاز نشط — أنهِه أولاً ثم احذفه': 'This device is active — sign it out first, then delete it',
  'طلب إغلاق الحساب متاح لمالك المتجر فقط': 'Only the store owner can ask to close the account',

  // Staff accounts
  'هذا البريد مضاف إلى موظفي المتجر من قبل': 'This email already belongs to a member of staff',
  'أُلغي معها تطبيق المصادقة': 'the authenticator app went with the old one',
  'أُلغيت معها مفاتيح المرور والبصمات': 'passkeys and fingerprints went with the old one',
  'هذا الموظف مرتبط بمنشأة أخرى بنفس البريد — يغيّر كلمة مروره بنفسه فقط':
    'This employee also works for another business — only they can change their password',
  'كلمة مرور مالك المتجر يغيّرها بنفسه فقط': 'Only the store owner can change their own password',
  'لا يمكن تعطيل مالك المتجر أو حسابك الحالي': 'The store owner and your own account cannot be deactivated',
  'الموظف غير موجود': 'Employee not found',
}
