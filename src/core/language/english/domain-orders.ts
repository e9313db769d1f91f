export const texts: Record<string, string> = {
  'المرحلة {}': 'Course {}',
  'المرحلة {} — {}': 'Course {} — {}',
  مقبّلات: 'starters',
  حلويات: 'desserts',
  مسبق: 'Preorder',
  'رسوم خدمة {}%': 'Service charge {}%',
  'طاولة {}': 'Table {}',
}
