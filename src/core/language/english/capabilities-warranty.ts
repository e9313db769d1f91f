/**
 * Holds the English for serial number look-up, warranty certificates, warranty reports, the
 * product’s warranty field and its settings. Zero and an empty field mean different things in
 * these texts: 0 is no warranty, while an empty field is saved with the store default. Units
 * differ too, months for the length of a warranty and days for the “ending soon” notice. The
 * request for a valid number of months exists with and without the note on 0, and each Arabic
 * wording needs its own entry. The text starting “and to print” is half a sentence, so it stays in
 * lower case to read on from the text before it.
 */
export const texts: Record<string, string> = {
  // Look-up
  'امسح أو اكتب الرقم التسلسلي (IMEI/SN)...': 'Scan or type the serial number (IMEI/SN)…',
  'ابحث برقم الجهاز التسلسلي لعرض حالة الضمان': 'Search by the device’s serial number to see its warranty',
  'وطباعة شهادة الضمان للعميل': 'and to print the customer’s warranty certificate',
  'لا نتائج — تأكد من الرقم التسلسلي': 'No results — check the serial number',
  'الشراء:': 'Sold:',
  'طباعة شهادة ضمان': 'Print warranty certificate',
  'اضغط على الرقم التسلسلي لطباعة شهادة الضمان': 'Press a serial number to print its warranty certificate',
  'انتهاء الضمان': 'Warranty ends',
  'بلا ضمان': 'No warranty',
  'الضمان ساري': 'Under warranty',
  'الضمان منتهي': 'Warranty expired',

  // Dashboard and reports
  الاستعلام: 'Look-up',
  'تعذّر تحميل الضمانات': 'Warranties could not be loaded',
  'تنتهي خلال {} يوماً': 'Ending within {} {1:day|days}',
  'ضمانات سارية': 'Active warranties',
  'مطالبات مفتوحة': 'Open claims',
  'الضمانات — الحال الآن': 'Warranties — as of now',
  'تعذّر تحميل تقرير الضمانات': 'The warranty report could not be loaded',
  سارية: 'Active',
  'مطالبات ضمان (مفتوحة)': 'Warranty claims (open)',
  'ضمانات تنتهي خلال {} يوماً': 'Warranties ending within {} {1:day|days}',

  // Product
  'مدة الضمان (أشهر)': 'Warranty (months)',
  'افتراضي المتجر: {}': 'Store default: {}',
  '0 = بلا ضمان': '0 = no warranty',
  'أدخل عدد أشهر صحيحاً (0 = بلا ضمان)': 'Enter a valid number of months (0 = no warranty)',
  'ضمان {} — يظهر على الإيصال وفي الاستعلام بالرقم التسلسلي':
    'Warranty: {} — shown on the receipt and when the serial number is looked up',
  'بلا ضمان لهذا الصنف': 'No warranty for this product',
  'يُحفظ {} — افتراضي المتجر (الإعدادات ⇐ الضمانات)':
    'Saved as {} — the store default (Settings → Warranties)',
  'بلا ضمان — اكتب المدة هنا أو اضبط افتراضي المتجر من الإعدادات ⇐ الضمانات':
    'No warranty — enter one here, or set the store default in Settings → Warranties',

  // Settings
  'أدخل عدد أشهر صحيحاً': 'Enter a valid number of months',
  'حفظ إعدادات الضمان': 'Save warranty settings',
  'تم حفظ إعدادات الضمان': 'Warranty settings saved',
  'مدة الضمان الافتراضية (أشهر)': 'Default warranty (months)',
  'تُحفظ في الصنف حين يُترك حقل «مدة الضمان» فارغاً':
    'Saved with a product whose “Warranty” field is left empty',
  'تنبيه «تنتهي قريباً» قبل (أيام)': 'Counts as “ending soon” this many days before',
  'نصّ شهادة الضمان': 'Text of the warranty certificate',
}
