/**
 * Provides the English for patients, their appointments, and the billing of a visit at the till.
 * The billing texts follow a fallback: a product set on the appointment goes into the cart,
 * otherwise the service is matched by name, and if that finds nothing or no service was named, the
 * cashier chooses. Two search hints differ only in their closing dots and are separate keys, so
 * tidying the dots breaks one of them. A prefix of P turns 'Example: {}-000001' into “Example:
 * P-000001”. The limits of 1 to 4 characters and 5 to 480 minutes are plain words here and don't
 * follow a change of the rule by themselves.
 */
export const texts: Record<string, string> = {
  'دُفع — بانتظار المزامنة': 'Paid — waiting to sync',
  // Patients
  المرضى: 'Patients',
  'بحث عن مريض': 'Search patients',
  'ابحث بالاسم أو الهاتف أو الكود...': 'Search by name, phone or code…',
  'لا يوجد مرضى بعد': 'No patients yet',
  'أضف أول مريض من الزر أعلاه': 'Add the first patient with the button above',
  'هل تريد حذف المريض "{}"؟ سيتم حذف كل مواعيده أيضاً. لا يمكن التراجع عن هذا الإجراء.':
    'Delete the patient “{}”? All their appointments are deleted too. This can’t be undone.',
  'تعذّر حفظ المريض': 'The patient could not be saved',
  'تعديل بيانات المريض': 'Edit patient',
  الجنس: 'Gender',
  'تاريخ الميلاد': 'Date of birth',
  'فصيلة الدم': 'Blood group',
  'اضغط للاختيار': 'Choose',
  الحساسية: 'Allergies',
  'سجل المواعيد': 'Appointments',
  'لا مواعيد سابقة لهذا المريض': 'This patient has had no appointments',

  // Appointments
  'لا توجد مواعيد': 'No appointments',
  'أضف موعداً جديداً من الزر أعلاه': 'Add one with the button above',
  'هل تريد حذف هذا الموعد؟': 'Delete this appointment?',
  فوترة: 'Bill',
  'أضف خدمة الموعد إلى السلة': 'Add the visit’s service to the cart',
  'لا يوجد صنف باسم «{}» ليُضاف تلقائياً — اختر ما يقابله من الكاشير.':
    'No product is called “{}”, so nothing was added — choose the right one at the till.',
  'لم تُحدَّد خدمة لهذا الموعد — اخترها من الكاشير.':
    'This appointment names no service — choose it at the till.',
  'تغيير الحالة': 'Change status',
  'الحالة: {}': 'Status: {}',
  حضر: 'Arrived',
  'لم يحضر': 'No-show',
  'الرجاء اختيار المريض': 'Choose the patient',
  'اختر تاريخ الموعد': 'Choose the day',
  'الطبيب مطلوب (إعداد العيادة)': 'A doctor is required (clinic setting)',
  'تعذّر حفظ الموعد': 'The appointment could not be saved',
  'تعديل الموعد': 'Edit appointment',
  'ابحث بالاسم أو الهاتف أو الكود': 'Search by name, phone or code',
  'تاريخ الموعد': 'Day and time',
  الخدمة: 'Service',
  'الصنف المفوتَر (اختياري — يُضاف إلى السلة عند «فوترة» بدل مطابقة الاسم)':
    'Billed item (optional — goes into the cart with “Bill”, in place of a match by name)',
  'بلا صنف — تُطابَق الخدمة بالاسم': 'None — the service is matched by name',

  // Dashboard and report
  'تعذّر تحميل مواعيد اليوم': 'Today’s appointments could not be loaded',
  'مواعيد اليوم': 'Appointments today',
  'بانتظار الفوترة': 'To be billed',
  'المواعيد — {}': 'Appointments — {}',
  'مواعيد مفوتَرة': 'Billed appointments',
  'إيراد الفواتير المرتبطة': 'Revenue of their invoices',
  مفوتَر: 'Billed',

  // Till
  'العميل ليس مريضاً مسجَّلاً': 'The customer is not a registered patient',
  'بلا مريض — اختر عميلاً مريضاً أو ابحث هنا': 'No patient — choose a customer who is one, or search here',
  'ربط مريض بالفاتورة': 'Link a patient to the invoice',
  'ربط مريض بالفاتورة (اسم/هاتف/كود)': 'Link a patient to the invoice (name, phone or code)',
  'تم تحديد المريض «{}» لهذه الفاتورة': 'This invoice is for {}',
  'ابحث عن مريض بالاسم أو الهاتف أو الكود': 'Search patients by name, phone or code',
  'تعذّر تحميل المرضى': 'Patients could not be loaded',
  'لا يوجد مرضى بعد — أضفهم من شاشة المرضى': 'No patients yet — add them on the Patients page',
  'سيُسجَّل المريض على الفاتورة ويُحدَّد عميله في حوار الدفع':
    'The invoice will name the patient, and the payment opens with their customer',
  'إضافة الخدمة': 'Add the service',

  // Settings
  'البادئة من 1 إلى 4 أحرف': 'The prefix has 1 to 4 characters',
  'مدة الموعد بين 5 و480 دقيقة': 'An appointment takes between 5 and 480 minutes',
  'تم حفظ إعدادات المرضى والمواعيد': 'Patient and appointment settings saved',
  'بادئة كود المريض': 'Patient code prefix',
  'مثال: {}-000001': 'Example: {}-000001',
  'مدة الموعد الافتراضية (دقيقة)': 'Default length of an appointment (minutes)',
  'اشتراط تحديد الطبيب عند إنشاء الموعد': 'New appointments need a doctor',
  'لا يُحفظ موعد بلا طبيب': 'No appointment is saved without one',
}
