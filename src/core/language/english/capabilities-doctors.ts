/**
 * Supplies the English for doctors and their commissions, from the doctor form to the payment
 * dialog and the settings. The amount a commission is based on and the lines that count towards it
 * are separate choices with their own labels, so keep their wording apart. In '{}
 * {1:invoice|invoices} · base amount {}' the numbered form reads the first value again without
 * using up a place: 4 and 900 give “4 invoices · base amount 900”. The range of 0 to 100 is
 * spelled out in two messages under different keys, and a new limit has to reach both. The warning
 * about a missing doctor must not sound like a refusal, since the sale goes on.
 */
export const texts: Record<string, string> = {
  // Doctors
  'ابحث بالاسم أو التخصص أو الهاتف...': 'Search by name, specialty or phone…',
  النشطون: 'Active',
  'لا يوجد أطباء بعد': 'No doctors yet',
  'أضف أول طبيب من الزر أعلاه — تُربط به المواعيد والفواتير وتُحسب عمولته':
    'Add the first one with the button above — appointments and invoices are linked to doctors, and their commission is worked out',
  'هل تريد حذف الطبيب "{}"؟ تبقى فواتيره باسمه، وتُفكّ مواعيده ووصفاته عنه، وتخرج عمولته التي لم تُصرف من التقرير. لا يمكن التراجع.':
    'Delete the doctor “{}”? Their invoices keep the name; appointments and prescriptions are unlinked. This can’t be undone.',
  'عمولة {}% — {}': '{}% commission — {}',
  'الخدمات فقط': 'Services only',
  'تعذّر حفظ الطبيب': 'The doctor could not be saved',
  'تعديل بيانات الطبيب': 'Edit doctor',
  'اسم الطبيب *': 'Doctor’s name *',
  التخصص: 'Specialty',
  'نسبة العمولة %': 'Commission %',
  'أساس العمولة': 'Commission on',
  'نطاق العمولة': 'Which lines count',
  'غير النشط لا يظهر في منتقي الطبيب بالكاشير والمواعيد':
    'Inactive doctors can’t be chosen at the till or for appointments',
  'اسم الطبيب مطلوب': 'Enter the doctor’s name',
  'نسبة العمولة بين 0 و100': 'The commission is between 0 and 100',
  'الصافي (قبل الضريبة والرسوم)': 'Net (before tax and fees)',
  'كل بنود الفاتورة': 'All lines of the invoice',
  'بنود الخدمة فقط': 'Service lines only',

  // Commissions
  العمولات: 'Commissions',
  'تقرير العمولات يحتاج صلاحية التقارير': 'Commissions need the Reports permission',
  'لا أطباء ولا فواتير ضمن الفترة': 'No doctors or invoices in this period',
  الأساس: 'Basis',
  'بنود الخدمة': 'Service lines',
  '{} فاتورة · الوعاء {}': '{} {1:invoice|invoices} · base amount {}',
  'إجمالي العمولات': 'Total commission',
  'عمولات الأطباء — {}': 'Doctors’ commissions — {}',
  'لا فواتير بطبيب ضمن الفترة': 'No invoices with a doctor in this period',

  // Dashboard
  'إيراد الأطباء اليوم': 'Doctors’ revenue today',
  'تعذّر تحميل إيراد الأطباء': 'Doctors’ revenue could not be loaded',
  '{} فاتورة بطبيب': '{} {1:invoice|invoices} with a doctor',
  'لا فواتير بطبيب اليوم': 'No invoices with a doctor today',

  // Payment
  'الطبيب المعالج': 'Treating doctor',
  'لا أطباء نشطون': 'No active doctors',
  'بلا طبيب': 'No doctor',
  'من الموعد:': 'From the appointment:',
  'من الوصفة:': 'From the prescription:',
  'الفاتورة تحوي خدمة بلا طبيب — اختر الطبيب كي تُحسب عمولته':
    'The invoice has a service without a doctor — choose one so that their commission counts',

  // Settings
  'النسبة بين 0 و100': 'The percentage is between 0 and 100',
  'تم حفظ إعدادات الأطباء': 'Doctor settings saved',
  'أساس العمولة الافتراضي': 'Commission on, unless changed',
  'نطاق العمولة الافتراضي': 'Lines that count, unless changed',
  'النسبة الافتراضية %': 'Default commission %',
  'تنبيه في حوار الدفع حين توجد خدمة بلا طبيب': 'Warn at payment about a service without a doctor',
  'تنبيه فقط — لا يمنع البيع': 'Only a warning — the sale goes on',
}
