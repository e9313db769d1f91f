/**
 * Carries the English for prescriptions, the controlled drugs register, the till and the medicine
 * fields of a product. A draft becomes an invoice by dispensing, and separate messages cover a
 * status changed elsewhere and an offline dispensing whose invoice still waits to be posted. In
 * '{} {1:entry|entries} · {2} {2:unit|units}' the second value is named by position: 1 and 10 give
 * “1 entry · 10 units”. Labels such as “Dispense” and “Controlled” are quoted inside longer hints,
 * so rename them together. The request to choose a patient and one search hint are also keys in
 * capabilities-patients.ts with the same English, so keep both copies in step.
 */
export const texts: Record<string, string> = {
  // List
  'ابحث برقم الوصفة أو المريض أو الطبيب...': 'Search by prescription no., patient or doctor…',
  '{} دواء': '{} {1:medicine|medicines}',
  'فلتر الحالة': 'Status filter',
  'لا توجد وصفات بعد': 'No prescriptions yet',
  'لا وصفات مطابقة': 'No matching prescriptions',
  'أصدر وصفة جديدة من الزر أعلاه ثم «صرف» لتحويلها إلى فاتورة':
    'Issue one with the button above, then turn it into an invoice with “Dispense”',
  'خيارات الوصفة': 'Prescription options',
  'طباعة الوصفة': 'Print prescription',
  'إعادة إلى مسودة': 'Back to draft',
  'أصناف غير متاحة في الكاشير: {}': 'Not available at the till: {}',
  'هل تريد حذف الوصفة {}؟ لا يمكن التراجع.': 'Delete prescription {}? This can’t be undone.',
  'لم تعد هذه الوصفة مسودة — حدّث القائمة': 'This prescription is no longer a draft — refresh the list',
  'صُرفت هذه الوصفة على هذا الجهاز بلا اتصال — فاتورتها تنتظر الترحيل':
    'This device has dispensed it without a connection — its invoice waits to be posted',
  'تغيّرت حالة الوصفة من مكان آخر — لم يُحفظ شيء':
    'The prescription’s status was changed elsewhere — nothing was saved',
  مصروفة: 'Dispensed',
  صُرفت: 'Dispensed',
  الدواء: 'Medicine',
  'بلا جرعة محددة': 'No dose given',

  // Dialog
  'تعديل الوصفة {}': 'Edit prescription {}',
  'إصدار الوصفة': 'Issue prescription',
  'صدرت الوصفة {}': 'Prescription {} issued',
  'تعذّر حفظ الوصفة': 'The prescription could not be saved',
  'لم يُرجِع الخادم الوصفة المُنشأة': 'The server did not return the new prescription',
  'الرجاء اختيار المريض': 'Choose the patient',
  'ابحث بالاسم أو الهاتف أو الكود': 'Search by name, phone or code',
  حساسية: 'Allergies',
  'أضف دواءً — اكتب الاسم أو الاسم العلمي أو امسح الباركود':
    'Add a medicine — type its name or generic name, or scan it',
  'أضف دواءً واحداً على الأقل': 'Add at least one medicine',
  'كمية كل دواء يجب أن تكون أكبر من صفر': 'Every medicine needs a quantity above zero',
  'لا أدوية بعد': 'No medicines yet',
  'حذف الدواء': 'Remove medicine',
  مراقَب: 'Controlled',
  'مثال: حبة': 'e.g. 1 tablet',
  التكرار: 'How often',
  'مثال: 3 مرات يومياً': 'e.g. 3 times a day',
  'مثال: 5 أيام': 'e.g. 5 days',

  // Register
  'سجل الأدوية المراقبة — {}': 'Controlled drugs register — {}',
  'لا صرف لأدوية مراقبة ضمن الفترة': 'No controlled drugs were dispensed in this period',
  'يظهر هنا كل بند بيع لصنف موسوم «مراقَب» في نموذج المنتج':
    'Every sold line of a product marked “Controlled” in its form appears here',
  الصارف: 'Dispensed by',
  'تعذّر تحميل سجل الأدوية المراقبة': 'The controlled drugs register could not be loaded',
  '{} عملية صرف · {} وحدة': '{} {1:entry|entries} · {2} {2:unit|units}',
  'و{} عملية أخرى — الكامل في شاشة الوصفات ⇒ سجل الأدوية المراقبة':
    'and {} more — all of them under Prescriptions → Controlled drugs register',

  // Till
  'الجرعة · وصفة': 'Dose · Rx',
  'الجرعة — {}': 'Dose — {}',
  'مثال: حبة كل 8 ساعات — 5 أيام': 'e.g. 1 tablet every 8 hours — 5 days',
  بدائل: 'Alternatives',
  'بدائل «{}»': 'Alternatives to “{}”',
  'لا بدائل بنفس المادة الفعّالة ({})': 'Nothing else has the same active ingredient ({})',
  'لا اسم علمي لهذا الصنف — أضِفه في نموذج المنتج لعرض البدائل':
    'This product has no generic name — add it in the product form to see alternatives',
  'إضافة البديل إلى الفاتورة': 'Add to the invoice',
  'نفد من المخزون': 'Out of stock',
  'اضغط البديل لإضافته إلى الفاتورة': 'Press one to add it to the invoice',
  'فكّ الربط': 'Unlink',
  'تحتاج وصفة طبية: {}': 'Needs a prescription: {}',
  'ربط وصفة مسودة (رقم الوصفة أو المريض)': 'Link a draft prescription (number or patient)',
  'ربط وصفة مسودة': 'Link a draft prescription',
  'تعذّر تحميل الوصفات': 'Prescriptions could not be loaded',
  'لا وصفات مسودة مطابقة': 'No matching drafts',

  // Product
  'بيانات الدواء': 'Medicine',
  'ينبّه الكاشير حين يُباع بلا وصفة مرتبطة': 'Warns the cashier when it is sold without one',
  'يُسجَّل كل صرف له في سجل الأدوية المراقبة': 'Every sale appears in the controlled drugs register',
  'الشكل الدوائي': 'Dosage form',
  أقراص: 'Tablets',
  كبسولات: 'Capsules',
  شراب: 'Syrup',
  حقن: 'Injections',
  مرهم: 'Ointment',
  كريم: 'Cream',
  قطرة: 'Drops',
  بخاخ: 'Spray',
  تحاميل: 'Suppositories',
  أكياس: 'Sachets',
  التركيز: 'Strength',
  'مثال: 500mg': 'e.g. 500mg',
  'الجرعة الافتراضية': 'Default dose',
  'مثال: حبة كل 8 ساعات': 'e.g. 1 tablet every 8 hours',

  // Settings
  'اشتراط الوصفة للأصناف الموسومة «يحتاج وصفة»': 'Prescription-only products need a prescription',
  'لن تُصرف أصناف «تحتاج وصفة» بلا وصفة مرتبطة':
    'Prescription-only products are no longer sold without a prescription',
  'الصرف بلا وصفة يُنبّه فقط': 'Selling without a prescription only gives a warning',
  'حوار الدفع يعرض تنبيهاً أحمر حين يُباع الصنف بلا وصفة مرتبطة':
    'The payment is refused while such a product has no prescription',
  'حوار الدفع يحذّر فقط ويتيح ربط وصفة مسودة':
    'The payment only warns, and offers to link a draft prescription',
  'حقول الدواء (يحتاج وصفة، مراقَب، الشكل، التركيز، الجرعة الافتراضية) في نموذج المنتج ⇒ قسم «بيانات الدواء».':
    'The medicine’s fields (prescription only, controlled, form, strength, default dose) are in the product form → “Medicine”.',
}
