/**
 * Translates messages about production batches, recipes and option groups from their Arabic keys.
 * In “New batch: {} — {}{}” the last two slots touch, so any space between them has to come with
 * the value; adding one to the template would leave a stray blank when the last value is empty.
 * The limits message states two conditions: a minimum of 2 with a maximum of 1 breaks the first,
 * and 0 with 0 breaks the second. Changing those numbers here alters only the wording, not what is
 * accepted.
 */
export const texts: Record<string, string> = {
  'الدفعة غير موجودة': 'The batch no longer exists',
  'الدفعة لم تُنتَج بعد': 'Nothing of the batch has been made yet',
  'لا وصفة لهذا الصنف': 'This item has no recipe',
  'إنتاج: {}': 'Production: {}',
  'مكوّنات إنتاج: {}': 'Ingredients for: {}',
  'تسوية إنتاج: {}': 'Production corrected: {}',
  'هالك إنتاج: {}': 'Production waste: {}',
  'تصحيح هالك إنتاج: {}': 'Production waste corrected: {}',
  'دفعة إنتاج جديدة: {} — {}{}': 'New batch: {} — {}{}',
  '(خُصمت {} مكوّنات بتكلفة {})': '({} ingredients taken, cost {})',
  'تعديل دفعة إنتاج: {} — {}': 'Batch changed: {} — {}',
  'حذف دفعة إنتاج: {}': 'Batch deleted: {}',

  'لا يمكن أن يكون الطبق مكوّناً في وصفته': 'A dish can’t be an ingredient of its own recipe',
  'مكوّن مكرّر في الوصفة — اجمع كميته في سطر واحد':
    'An ingredient appears in the recipe twice — put its quantity into one line',
  '{} — تعديل الوصفة': '{} — recipe changed',
  '{} — حذف الوصفة': '{} — recipe deleted',

  'حدود الاختيار غير صالحة — الأدنى ≤ الأقصى والأقصى ≥ 1':
    'Invalid limits: the minimum can’t be more than the maximum, and the maximum is at least 1',
  'اسم المجموعة مطلوب': 'The group needs a name',
  'أضِف خياراً واحداً على الأقل': 'Add at least one option',
  'حُذف {}': '{} deleted',
}
