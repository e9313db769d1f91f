/**
 * Pairs Arabic messages, largely refusals and failures about records, uploads and requests, with
 * the English shown in their place. A key has to repeat the Arabic message letter for letter,
 * dashes and diacritics included; a message reworded elsewhere no longer finds its entry and can
 * stay Arabic. `{}` stands for a value that changes, and the same mark in the English says where
 * it goes: a picture limit of 4096 gives “One side of the product’s picture is longer than 4096
 * dots”. Figures written out, such as 100,000, belong to the key, so another limit in the message
 * needs another key here.
 */
export const texts: Record<string, string> = {
  'لا يمكن حذف تذكرة صدرت فاتورتها': 'A ticket that was invoiced cannot be deleted',
  'هذا الملف ليس صورة يمكن عرضها — اختر صورة PNG أو JPEG أو WebP أو GIF أو SVG':
    'This file is no picture that can be shown — choose a PNG, JPEG, WebP, GIF or SVG',
  'صورة المنتج لا تكون رسماً ولا رابطاً خارجياً — ارفع صورة PNG أو JPEG أو WebP أو GIF أو AVIF':
    'A product’s picture can be no drawing and no outside link — upload a PNG, JPEG, WebP, GIF or AVIF',
  'صورة المنتج أكبر من {} نقطة في أحد ضلعيها — صغّرها ثم ارفعها':
    'One side of the product’s picture is longer than {} dots — make it smaller and upload it again',
  'تغيير العداد بأكثر من 100,000 يحتاج إلى صلاحية الإعدادات':
    'Changing the counter by more than 100,000 takes the right to settings',
  'بادئة الفاتورة أطول من المسموح — اكتبها في {} حرفاً على الأكثر':
    'The invoice prefix is too long — use at most {} characters',
  'القائمة مرتبطة بعملاء — افصلهم أولاً': 'Customers are linked to this list — unlink them first',
  'لا يمكن حذف الفرع الرئيسي': 'The main branch cannot be deleted',
  'لا يمكن حذف الفرع — فيه مخزون': 'This branch cannot be deleted — it holds stock',
  'لا يمكن إلغاء تحويل مكتمل': 'A completed transfer cannot be cancelled',
  'لا يمكن حذف جرد مُتمَّم': 'A completed count cannot be deleted',
  'الجرد مُتمَّم — لا يمكن تعديل كمياته': 'This count is completed — its quantities cannot be changed',
  'لا يمكن حذف أمر شراء بدأ استلامه': 'A purchase order that has begun to arrive cannot be deleted',
  'لا يمكن حذف فاتورة — ألغِها بدلاً من ذلك': 'An invoice cannot be deleted — void it instead',
  'خُصمت مكونات هذه الدفعة من المخزون — أعدها أولاً':
    'The components of this batch were taken out of stock — put them back first',
  'لا يجعل العميل شركة تأمين إلا المدير': 'Only managers can make a customer an insurance company',
  'لا يمكن حذف وصفة مصروفة': 'A dispensed prescription cannot be deleted',
  'لا يمكن تعديل وصفة مصروفة': 'A dispensed prescription can’t be changed',
  'لا يمكن حذف حساب نظامي': 'A system account cannot be deleted',
  'لا يمكن حذف فترة مالية مُقفلة': 'A closed fiscal period cannot be deleted',
  'تاريخ نهاية الكشف قبل بدايته': 'The statement ends before it begins',
  'اختر حساباً بنكياً': 'Choose a bank account',
  'الكشف مُقفَل — لا يقبل التعديل': 'This bank statement is closed — it cannot be changed',
  'البيانات المرسلة أكبر من المسموح': 'The data sent is larger than allowed',
  'الطلب أكبر من أن يُنجز في وقته — ضيّق البحث أو الفترة':
    'This would take too long — narrow the search or the period',
  'الإجراء غير موجود': 'There is no such procedure',
  'المسار غير موجود': 'There is no such address',
  'تعذّر إتمام الطلب في الخادم — حاول مرة أخرى (رقم البلاغ {})':
    'The server could not complete the request — try again (report number {})',
  'السجل المشار إليه غير موجود': 'A record that this one refers to does not exist',
  'هذه جلسة معاينة للدعم الفني: للقراءة فقط ولا تقبل أي تعديل':
    'This is a support preview: it is read-only and accepts no changes',
  'طلب غير مفهوم': 'The request was not understood',
  'الجدول غير موجود': 'There is no such table',
  'العمود غير موجود': 'There is no such column',
  'لا يُعدَّل هذا الحقل مباشرة': 'This field cannot be changed directly',
  'لا تُكتب هذه القيمة مباشرة': 'This value cannot be set directly',
}
