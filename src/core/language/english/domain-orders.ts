/**
 * Translates order, table and course labels; “starters” and “desserts” are lower case to follow a
 * dash, as in “Course 1 — starters”.
 */
export const texts: Record<string, string> = {
  'سُلّم — بانتظار المزامنة': 'Delivered — waiting to sync',
  'المرحلة {}': 'Course {}',
  'المرحلة {} — {}': 'Course {} — {}',
  'المرحلة {} — رئيسي': 'Course {} — mains',
  مقبّلات: 'starters',
  حلويات: 'desserts',
  مسبق: 'Preorder',
  'رسوم خدمة {}%': 'Service charge {}%',
  'طاولة {}': 'Table {}',
}
