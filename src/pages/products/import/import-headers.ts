// untranslated file: the words by which the columns of people's own spreadsheets are known

/** In this order: a head that fits two fields belongs to the first that has no column yet. */
export const productCsvHeaderAliases = {
  name: ['الاسم', 'اسم المنتج', 'المنتج', 'الصنف', 'اسم الصنف'],
  barcode: ['الباركود', 'باركود', 'الرمز', 'رمز المنتج', 'sku'],
  category: ['القسم', 'التصنيف', 'المجموعة', 'الفئة'],
  cost_price: ['سعر الشراء', 'التكلفة', 'سعر التكلفة', 'الشراء', 'شراء', 'سعر الجمله للشراء'],
  sell_price: ['سعر البيع', 'البيع', 'بيع', 'السعر', 'سعر التجزئه'],
  wholesale_price: ['سعر الجمله', 'الجمله', 'جمله'],
  stock_qty: ['الكميه', 'المخزون', 'الرصيد', 'الكميه الافتتاحيه', 'الكميه المتوفره', 'كميه'],
  min_stock: ['الحد الادني', 'حد الطلب', 'اقل كميه', 'حد اعاده الطلب'],
  unit: ['الوحده', 'وحده القياس', 'وحده'],
  expiry_date: ['تاريخ الانتهاء', 'الانتهاء', 'الصلاحيه', 'انتهاء'],
  scientific_name: ['الاسم العلمي', 'الماده الفعاله', 'التركيب'],
  warranty_months: ['الضمان', 'مده الضمان', 'ضمان بالاشهر', 'الكفاله'],
  color: ['اللون', 'لون'],
  size: ['المقاس', 'الحجم', 'مقاس', 'اللون والمقاس', 'المقاس واللون', 'اللون/المقاس', 'المقاس/اللون'],
  season: ['الموسم', 'المجموعه', 'موسم'],
  brand: ['الماركه', 'العلامه التجاريه', 'ماركه', 'البراند'],
  description: ['الوصف', 'ملاحظات', 'تفاصيل', 'وصف'],
} as const

/** The codes of a list that has no column for barcodes. Beside one they are the supplier's own. */
const codeHeads = ['كود الصنف', 'كود المنتج']

export type ImportField = keyof typeof productCsvHeaderAliases

const sameLetters: Record<string, string> = { إ: 'ا', أ: 'ا', آ: 'ا', ى: 'ي', ة: 'ه', ؤ: 'و', ئ: 'ي' }

/** One form for all ways in which people write a head or a category: `سعر البيع (ر.س)*` is `سعر البيع`. */
export const normalizeArabicHeader = (text: string): string =>
  text
    .toLowerCase()
    // The stretching stroke and the vowel marks.
    .replace(/[\u0640\u064B-\u0652]/g, '')
    .replace(/[إأآىةؤئ]/g, (letter) => sameLetters[letter] ?? letter)
    // One that nobody closes is looked through once, and stays.
    .replace(/\*|\([^)]*(\))?/g, (found, end) => (end || found === '*' ? ' ' : found))
    .replace(/\s+/g, ' ')
    .trim()

const fields = (Object.keys(productCsvHeaderAliases) as ImportField[]).map((field) => ({
  field,
  heads: new Set(productCsvHeaderAliases[field].map(normalizeArabicHeader)),
}))

const tax = String.raw`(?:(?:ال)?ضريبه|vat\b|tax\b)`
const including = String.raw`inc(?:l\w*)?\b`
const excluding = String.raw`ex(?:c|cl\w*)?\b`

/** What the head of a price may say behind its name, also without brackets. */
const aboutTax = new RegExp(
  ` (?:(?:غير )?شامله?(?: .*)?|(?:لا )?[يت]شمل ${tax}.*|(?:قبل|بدون|بعد|مع|with|without|before|after) ${tax}.*|` +
    `بالضريبه|(?:${including}|${excluding}).*)$`,
)

/** In which column each field stands; of two that fit, the leftmost. */
export function mapImportHeaders(header: readonly string[]): Map<ImportField, number> {
  const columns = new Map<ImportField, number>()
  for (const [index, cell] of header.entries()) {
    const head = normalizeArabicHeader(cell).replace(aboutTax, '')
    const free = fields.find(({ field, heads }) => heads.has(head) && !columns.has(field))
    if (free) columns.set(free.field, index)
  }
  const code = header.findIndex((cell) => codeHeads.includes(normalizeArabicHeader(cell)))
  if (code >= 0 && !columns.has('barcode')) columns.set('barcode', code)
  return columns
}

const prices: readonly ImportField[] = ['cost_price', 'sell_price', 'wholesale_price']

const saysWithTax = (head: string): boolean => {
  const words = normalizeArabicHeader(head.replace(/[()]/g, ' '))
  return withTax.test(words) && !withoutTax.test(words)
}
const withTax = new RegExp(`شامل|[يت]شمل|بالضريبه|(?:بعد|مع|with|after) ${tax}|\\b${including}`)
const withoutTax = new RegExp(`غير|لا [يت]شمل|\\bnot\\b|\\b${excluding}`)

/** The prices whose heads say that the tax is in them. */
export const pricesWithTax = (
  header: readonly string[],
  columns: ReadonlyMap<ImportField, number>,
): ReadonlySet<ImportField> =>
  new Set(prices.filter((field) => saysWithTax(header[columns.get(field) ?? -1] ?? '')))

/**
 * What stands below a list of goods or a part of it, beside its sums: `الإجمالي`, `إجمالي المشروبات`, `المجموع الفرعي`,
 * `صافي القيمة`, `ضريبة القيمة المضافة 15%`; and what programs print below their pages.
 */
export const isTotal = (text: string): boolean => totals.test(normalizeArabicHeader(text))

const totals = new RegExp(
  `^(?:${[
    '(?:ال)?اجمالي(?:[ :].*)?',
    '(?:ال)?مجموع(?: (?:ال.*|عام|كلي)| ?: ?[\\d٠-٩].*)?',
    'عدد (?:ال)?(?:اصناف|منتجات|مواد)(?:[ :].*)?',
    'صفحه [\\d٠-٩]+(?: ?(?:من|/) ?[\\d٠-٩]+)?',
    'تاريخ الطباعه.*',
    '(?:ال)?صافي (?:ال)?(?:قيمه|مبلغ|فاتوره)(?: .*)?',
    '(?:ال)?(?:قيمه|مبلغ) .*ضريبه.*',
    '(?:ال)?ضريبه(?: (?:ال)?قيمه (?:ال)?مضافه)?',
    '(?:grand |sub[- ]?|net )?total',
    'vat|tax',
  ].join('|')})(?: [\\d٠-٩.٫]+ ?[%٪])? ?:?$`,
)
