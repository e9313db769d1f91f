/**
 * Supplies the English wording for putting together a bundle, loaded when a screen asks for
 * `capabilities-bundles` or `capabilities`. General words such as `متاح` and `تكلفة` stay in the
 * prepared texts after that, so their English should suit later screens too.
 */
export const texts: Record<string, string> = {
  'طقم / حزمة — يُباع كصنف واحد وتُخصم مكوّناته من المخزون':
    'Bundle — sold as one item; its components are taken from stock',
  'الطقم بلا رصيد خاص به: عند البيع يخصم النظام كل مكوّن بكميته، وتكلفة البند = مجموع تكلفة المكوّنات.':
    'A bundle has no stock of its own: each sale takes its components, and its cost is the sum of theirs.',
  'أضف مكوّناً — اكتب الاسم أو امسح الباركود': 'Add a component — type its name or scan its barcode',
  'لا مكوّنات بعد — أضف صنفَين أو أكثر (زجاجة + علبة هدايا…)':
    'No components yet — add two items or more (a bottle, a gift box…)',
  'تكلفة الطقم': 'Cost of the bundle',
  'مجموع الأسعار المفردة': 'Sold one by one',
  'ضع سعر بيع الطقم في «الأسعار» أعلاه': 'The bundle’s selling price is set under “Prices”',
  متاح: 'In stock',
  تكلفة: 'Cost',
  'كمية {}': 'Quantity of {}',
  'إزالة المكوّن': 'Remove',
}
