/**
 * Supplies English wording for permission names, business types with their descriptions, and the
 * terms a trade uses for its goods, keyed by the Arabic text. The file name has none of the
 * prefixes `pages-`, `capabilities-` or `addons-`, so the eager glob in `english-texts.ts` picks
 * it up and it is there before `englishOf` is first called. That function hands the whole module
 * to `prepareEnglish` along with the other areas loaded so far. Renaming the file to one of those
 * prefixes would turn it into an area that loads only when a screen names its place.
 */
export const texts: Record<string, string> = {
  // Permissions
  'رؤية مبيعات كل الموظفين': 'See the sales of all staff',
  'تعديل السعر والخصم في الكاشير': 'Change prices and discounts at the till',
  'سجل أخطاء التكامل': 'Integration Error Log',

  // Business types
  بقالة: 'Grocery',
  سوبرماركت: 'Supermarket',
  'ملابس وأحذية': 'Clothing & Shoes',
  'أزياء وعبايات وبوتيك': 'Fashion, Abayas & Boutique',
  'مجوهرات وساعات وهدايا': 'Jewelry, Watches & Gifts',
  'عناية وتجميل ومكياج': 'Beauty & Cosmetics',
  'أثاث وديكور ومستلزمات منزل': 'Furniture, Decor & Home',
  مكتبة: 'Bookstore & Stationery',
  جملة: 'Wholesale',
  'قطع غيار': 'Spare Parts',
  'مواد بناء': 'Building Materials',
  صيدلية: 'Pharmacy',
  'إلكترونيات وجوالات': 'Electronics & Phones',
  'معسّلات وشيش': 'Tobacco & Hookah',
  مطاعم: 'Restaurants',
  كافيهات: 'Cafés',
  'لاونج ومقهى شيشة': 'Lounge & Hookah Café',
  'قهوة مختصة وتمور وعسل': 'Specialty Coffee, Dates & Honey',
  مخابز: 'Bakeries',
  'مستشفيات وعيادات': 'Hospitals & Clinics',
  'محل عطور': 'Perfume Shop',
  'نشاط عام يشمل كل الميزات': 'A general business with all features',
  'مواد غذائية وتموينات': 'Food and groceries',
  'مواد غذائية ومنزلية': 'Food and household goods',
  'ألبسة وأحذية بكل الأنواع والمقاسات': 'Clothes and shoes of every kind and size',
  'محلات عبايات وأزياء راقية بمصفوفة مقاسات وألوان وباقات أطقم وخدمات تعديل':
    'Abaya and fashion shops with a size and color matrix, bundles and alterations',
  'محلات مجوهرات وساعات وتنسيق هدايا مع تتبّع الأرقام التسلسلية والضمان وعروض الأسعار':
    'Jewelry, watch and gift shops with serial numbers, warranties and quotations',
  'محلات العناية بالبشرة والشعر ومستحضرات التجميل مع تتبّع الصلاحية ومجموعات التوفير':
    'Skin, hair and cosmetics shops with expiry tracking and value sets',
  'معارض أثاث وتحف وديكور ومفروشات مع عروض أسعار وطلبات تفصيل وسندات توصيل وتركيب':
    'Furniture and decor showrooms with quotations, custom orders, delivery notes and assembly',
  'كتب وأدوات مكتبية ومدرسية': 'Books, office and school supplies',
  'بيع بالجملة والتوزيع': 'Wholesale and distribution',
  'قطع غيار سيارات وجميع الأنواع': 'Spare parts for cars and everything else',
  'مواد ومستلزمات البناء والمقاولات': 'Building and contracting materials',
  'أدوية ومستلزمات طبية': 'Medicines and medical supplies',
  'أجهزة إلكترونية وجوالات وإكسسوارات': 'Electronics, phones and accessories',
  'محل بيع المعسّل والأراكيل والفحم والنكهات وأجهزة الفيب بالتجزئة':
    'Retail of hookah tobacco, hookahs, charcoal, flavors and vapes',
  'مطاعم ووجبات — أطباق بأحجام وإضافات وطلبات توصيل':
    'Restaurants — dishes with sizes, modifiers and delivery orders',
  'كافيهات ومشروبات — أحجام وإضافات وعروض ترويجية': 'Cafés and drinks — sizes, modifiers and promotions',
  'لاونج واستراحة ومقهى شيشة — طاولات وجلسات بالساعة ومشروبات وطلبات تحضير':
    'Lounges and hookah cafés — tables, hourly sessions, drinks and kitchen orders',
  'محامص قهوة مختصة وتمور فاخرة وعسل طبيعي بالوزن والعبوة وتتبّع التحميص والدفعات':
    'Coffee roasters, fine dates and natural honey by weight and pack, with roast and batch tracking',
  'مخابز وحلويات — بيع بالوزن مع تتبّع الصلاحية': 'Bakeries and sweets — sold by weight, with expiry tracking',
  'مستشفيات وعيادات — أدوية ومستلزمات وخدمات طبية':
    'Hospitals and clinics — medicines, supplies and medical services',
  'نظام محاسبي متكامل: قيود، أستاذ، تسويات، تقارير مالية':
    'A full accounting system: entries, ledger, adjustments, financial reports',
  'عطور وبخور ومستحضرات تجميل — بيع بالمل، تسترات، وأطقم هدايا':
    'Perfume, incense and cosmetics — sold by the milliliter, testers and gift sets',

  // What each trade calls its goods
  'خدمة تعديل (بلا مخزون)': 'Alteration (no stock)',
  'تفصيل أو تعديل أو كي — يُفوتر دائماً ولا يُخصم من المخزون':
    'Tailoring, alteration or ironing — always invoiced, never taken from stock',
  'التصميم / العباية': 'Design / abaya',
  'تعديل مقاس / تغليف هدية': 'Alteration / gift wrapping',
  'خدمة تفصيل خاص أو تغليف فاخر — تُفوتر بلا خصم مخزون':
    'Custom tailoring or luxury wrapping — invoiced without taking stock',
  'القطعة / الهدية': 'Piece / gift',
  'تغليف وبطاقة إهداء': 'Gift wrap and card',
  'تنسيق تغليف فاخر أو نقش خاص أو صيانة ساعة': 'Luxury wrapping, engraving or watch repair',
  'المقاس / العيار': 'Size / karat',
  المستحضر: 'Product',
  'استشارة عناية': 'Care consultation',
  'جلسة عناية أو استشارة تجميلية': 'Care session or beauty consultation',
  'الحجم / الدرجة': 'Size / shade',
  'القطعة / الطقم': 'Piece / set',
  'خدمة تركيب وتوصيل': 'Assembly and delivery',
  'تركيب الأثاث أو التوصيل الخاص للمنزل': 'Furniture assembly or home delivery',
  'المقاس / الأبعاد': 'Size / dimensions',
  'أجرة عمل (بلا مخزون)': 'Labor (no stock)',
  'أجرة تركيب أو فحص أو صيانة — تُفوتر دائماً ولا مخزون لها':
    'Fitting, inspection or repair labor — always invoiced, has no stock',
  'خدمة نقل (بلا مخزون)': 'Haulage (no stock)',
  'نقل أو تحميل أو أجرة معدّات — تُفوتر دائماً ولا مخزون لها':
    'Haulage, loading or equipment hire — always invoiced, has no stock',
  'خدمة طبية (بلا مخزون)': 'Medical service (no stock)',
  'خدمة كقياس الضغط أو الحقن أو التوصيل — تُباع دائماً ولا مخزون لها':
    'A service such as blood pressure, injections or delivery — always sold, has no stock',
  'خدمة صيانة (بلا مخزون)': 'Repair service (no stock)',
  'صيانة أو تركيب أو برمجة — تُفوتر دائماً ولا تُخصم من المخزون':
    'Repair, installation or setup — always invoiced, never taken from stock',
  'المعسّل / الصنف': 'Tobacco / item',
  'بند خدمة (بلا مخزون)': 'Service item (no stock)',
  'خدمة توصيل أو تجهيز — تُفوتر بلا خصم مخزون': 'Delivery or preparation — invoiced without taking stock',
  'الوزن / العبوة': 'Weight / pack',
  الطبق: 'Dish',
  الضيف: 'Guest',
  'طبق يُحضَّر (بلا مخزون)': 'Made to order (no stock)',
  'طبق أو مشروب يُحضَّر عند الطلب — يُباع دائماً': 'A dish or drink made to order — always sold',
  'المشروب/الطبق': 'Drink/dish',
  'مشروب يُحضَّر (بلا مخزون)': 'Made to order (no stock)',
  'مشروب أو صنف يُعدّ عند الطلب — يُباع دائماً': 'A drink or item made to order — always sold',
  'الطلب / الصنف': 'Order / item',
  'رأس شيشة / مشروب يُحضَّر': 'Hookah head / drink made to order',
  'رأس شيشة أو مشروب يُحضَّر عند الطلب — يُباع دائماً ولا يُخصم من المخزون':
    'A hookah head or drink made to order — always sold, never taken from stock',
  'الحجم / النوع': 'Size / kind',
  'المحصول / الصنف': 'Crop / item',
  'تغليف ضيافة': 'Hospitality packaging',
  'تجهيز وتنسيق بوكس ضيافة وإهداء': 'Preparing hospitality and gift boxes',
  'الوزن / الطحنة': 'Weight / grind',
  'طلب خاص (بلا مخزون)': 'Custom order (no stock)',
  'طلب خاص أو رسوم تجهيز وتزيين — يُفوتر دائماً':
    'Custom order, preparation or decoration fee — always invoiced',
  'الدواء/الخدمة': 'Medicine/service',
  'جلسة أو فحص أو عملية أو استشارة — تُفوتر دائماً':
    'A session, examination, procedure or consultation — always invoiced',
  العطر: 'Perfume',
  'خدمة تغليف (بلا مخزون)': 'Wrapping service (no stock)',
  'تغليف هدايا أو تعبئة — تُفوتر دائماً ولا تُخصم من المخزون':
    'Gift wrapping or filling — always invoiced, never taken from stock',
}
