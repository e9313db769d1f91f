/*
 * Pairs patterns for Arabic interface texts with functions that build the English text. Rules that
 * capture a count, a number or a list copy the captured part as it stands. Those wrapped in around
 * first hand the part to the translate function they are given. Order matters: a text that begins
 * with إضافة and ends in جديد becomes "Add …", because that rule stands before the one for "New
 * …".
 */
import type { TranslationRule } from './english-data.ts'

/** The first rule whose pattern fits decides, also when the part that it captures has no English. */
export const translationRules: TranslationRule[] = [
  [/^معلق\s*\(([^)]+)\)$/, (_, part) => `Held (${part})`],
  [/^إظهار الحسابات المخفية\s*\(([^)]+)\)$/, (_, part) => `Show Hidden Accounts (${part})`],
  [/^فواتير:\s*([\s\S]+)$/, (_, part) => `Invoices: ${part}`],
  [/^سندات\/مصروفات:\s*([\s\S]+)$/, (_, part) => `Vouchers/Expenses: ${part}`],
  [/^ورديات:\s*([\s\S]+)$/, (_, part) => `Shifts: ${part}`],
  [/^استرجاع\s*\(([^)]+)\)$/, (_, part) => `Recall (${part})`],
  [/^متوفر\s*\(([^)]+)\)$/, (_, part) => `In Stock (${part})`],
  [/^منخفض\s*\(([^)]+)\)$/, (_, part) => `Low Stock (${part})`],
  [/^تحديد الكل كمقروء\s*\(([^)]+)\)$/, (_, part) => `Mark all as read (${part})`],
  [/^([0-9]+)\s+تذكرة دعم بردّ جديد$/, (_, part) => `${part} support ticket(s) with new reply`],
  [/^فاتورة\s*#([\s\S]+)$/, (_, part) => `Invoice #${part}`],
  [/^طلب\s*#([\s\S]+)$/, (_, part) => `Order #${part}`],
  [/^قيد\s*#([\s\S]+)$/, (_, part) => `Entry #${part}`],
  [/^إغلاق\s+([\s\S]+)$/, around((part) => `Close ${part}`)],
  [/^حذف\s+([\s\S]+)$/, around((part) => `Delete ${part}`)],
  [/^إضافة\s+([\s\S]+)$/, around((part) => `Add ${part}`)],
  [/^إنشاء\s+([\s\S]+)$/, around((part) => `Create ${part}`)],
  [/^تعديل\s+([\s\S]+)$/, around((part) => `Edit ${part}`)],
  [/^عرض\s+([\s\S]+)$/, around((part) => `View ${part}`)],
  [/^اختر\s+([\s\S]+)$/, around((part) => `Select ${part}`)],
  [/^([\s\S]+)\s+جديدة?$/, around((part) => `New ${part}`)],
  [/^بحث\s+(?:في|عن)\s+([\s\S]+)$/, around((part) => `Search ${part}`)],
  [/^لا توجد\s+([\s\S]+)$/, around((part) => `No ${part.toLowerCase()} found`)],
  [/^لا يوجد\s+([\s\S]+)$/, around((part) => `No ${part.toLowerCase()}`)],
  [/^جارٍ\s+([\s\S]+?)(?:…|\.{3})?$/, around((part) => `${part}…`)],
  [/^تم\s+([\s\S]+)\s+بنجاح\.?$/, around((part) => `${part} completed successfully.`)],
]

/**
 * Has to stay a hoisted function declaration: the table above calls it while the module loads,
 * when a const down here would not be initialised yet.
 */
function around(produce: (part: string) => string): TranslationRule[1] {
  return (whole, part, translate) => {
    const translated = translate(part)
    // Without a translation for the part, the whole text goes back unchanged, so no half-English
    // phrase is built. Only undefined counts as missing; an empty translation still reaches
    // produce.
    return translated === undefined ? whole : produce(translated)
  }
}
