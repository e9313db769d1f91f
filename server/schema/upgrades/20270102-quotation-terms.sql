-- The standard terms called the prices of quotations inclusive of tax, which is added to them. Terms of a shop's own stay.
update settings
   set value = 'الأسعار صالحة حتى التاريخ المذكور. التسليم بعد تأكيد الطلب.' -- untranslated: printed on quotations
 where key = 'quotations_terms_text'
   and value = 'الأسعار شاملة الضريبة وصالحة حتى التاريخ المذكور. التسليم بعد تأكيد الطلب.'; -- untranslated: as it was stored
