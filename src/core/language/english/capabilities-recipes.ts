/**
 * Turns the Arabic for dish recipes, their cost and their margin into English. Quantities are for
 * one unit of the dish, so with 0.2 kg of flour a sale of three takes 0.6 kg. An item without a
 * recipe is taken from its own stock instead, and the text after deleting one says so. The Arabic
 * word for recipe also means prescription, and capabilities-prescriptions.ts uses it in that
 * sense, so check there before adding a short key that could need both meanings. The entry that
 * starts with a dash is the tail of a sentence, and its dash and full stop are part of the key.
 */
export const texts: Record<string, string> = {
  'مكوّنات الطبق تُخصم من المخزون عند البيع وتُحسب منها تكلفته وهامشه':
    'A sale takes the ingredients from the stock; cost and margin follow from them',
  'وصفة جديدة': 'New recipe',
  'أطباق بوصفة': 'Dishes with a recipe',
  'متوسط الهامش': 'Average margin',
  'أقل هامش': 'Lowest margin',
  'الهامش %': 'Margin %',
  'لا وصفات بعد': 'No recipes yet',
  'اختر طبقاً وأضِف مكوّناته (دقيق 0.2 كجم، جبن 0.05 كجم…) — تُخصم عند كل بيع وتظهر تكلفته وهامشه':
    'Choose a dish and add its ingredients (0.2 kg of flour, 0.05 kg of cheese …) — each sale takes them, and you see cost and margin',
  'إنشاء أول وصفة': 'Write the first recipe',
  'تكلفة الوصفات': 'Recipe costs',

  // Editor
  'الكميات لكل وحدة واحدة من الطبق': 'Quantities for one unit of the dish',
  '— تُخصم من المخزون عند البيع وتُحسب منها تكلفة البند.':
    '— a sale takes them from the stock, and the cost follows from them.',
  'إضافة مكوّن': 'Add ingredient',
  'حذف المكوّن': 'Delete ingredient',
  المكوّن: 'Ingredient',
  'لا مكوّنات بعد — اختر الخامات (دقيق، جبن…) وكميتها':
    'No ingredients yet — choose them (flour, cheese …) and how much',
  '· خدمة (بلا مخزون)': '· service (no stock)',
  وحدة: 'unit',
  'أضِف مكوّناً واحداً على الأقل بكمية أكبر من صفر': 'Add at least one ingredient with a quantity above zero',
  'تكلفة الطبق': 'Cost of the dish',
  'نسبة الهامش': 'Margin percent',
  'حفظ الوصفة': 'Save recipe',
  'تم حفظ الوصفة': 'Recipe saved',
  'حذف الوصفة': 'Delete recipe',
  'حُذفت الوصفة': 'Recipe deleted',
  'يُخصم «{}» بعدها من مخزونه مباشرة عند البيع.': 'From then on a sale takes “{}” from its own stock.',

  // Product, dashboard, report
  'الوصفة (المكوّنات)': 'Recipe (ingredients)',
  'تحرير الوصفة': 'Edit recipe',
  'لا وصفة لهذا الصنف — يُخصم من مخزونه مباشرة عند البيع.':
    'No recipe — a sale takes the item from its own stock.',
  '{} مكوّن': '{} {1:ingredient|ingredients}',
  'تكلفة الوحدة {}': 'Unit cost {}',
  'الهامش {}%': 'Margin {}%',
  'احفظ الصنف أولاً ثم أضِف وصفته (المكوّنات التي تُخصم عند البيع وتُحسب منها التكلفة).':
    'Save the item first, then add its recipe (the ingredients that a sale takes, and its cost).',
  'هامش الأطباق': 'Dish margins',
  'تعذّر تحميل تكلفة الوصفات': 'The recipe costs could not be loaded',
  'لا أطباق بوصفة بعد — أضِف الوصفات لتظهر التكلفة والهامش هنا':
    'No dish has a recipe yet — add recipes to see cost and margin here',
  'تكلفة الوصفات والهامش (الحالي — لا يتبع الفترة)': 'Recipe costs and margin (now, whatever the period)',
  'متوسط الهامش {}%': 'Average margin {}%',
  'لا أطباق بوصفة بعد': 'No dish has a recipe yet',
}
