import { normalizeDigits } from '#src/core/numbers.ts'
import { parseCsvText } from '#src/ui/read-csv.ts'
import type { Account, AccountType } from './accounts.ts'

/** One line of a chart of accounts that comes as a file. */
export interface ChartImportRow {
  /** Its place in the file. */
  line: number
  code: string
  name: string
  /** As written where it is none that the chart knows. */
  type: string
  parentCode: string | null
  /** Why the account can't be made. */
  problem: string | null
}

// untranslated: letters that people write for one another
/** Texts that people write in different ways: with and without hamza, with ta marbuta or ha, in capitals. */
export const normalizeChartText = (text: string): string =>
  text.trim().toLowerCase().replace(/[أإآ]/g, 'ا').replaceAll('ة', 'ه').replace(/\s+/g, ' ')

// untranslated: what people call the types in their files
const accountTypeSynonyms: Readonly<Record<AccountType, readonly string[]>> = {
  asset: ['asset', 'assets', 'أصول', 'الأصول'],
  liability: ['liability', 'liabilities', 'خصوم', 'الخصوم', 'التزامات'],
  equity: ['equity', 'حقوق ملكية', 'حقوق الملكية'],
  revenue: ['revenue', 'income', 'إيرادات', 'الإيرادات'],
  expense: ['expense', 'expenses', 'مصروفات', 'المصروفات'],
}

const typeByName = new Map(
  Object.entries(accountTypeSynonyms).flatMap(([type, names]) =>
    names.map((name) => [normalizeChartText(name), type as AccountType] as const),
  ),
)

// untranslated: the heads of columns that files may have
const columnNames = {
  code: ['الكود', 'رمز', 'code'],
  name: ['الاسم', 'اسم الحساب', 'name'],
  type: ['النوع', 'نوع الحساب', 'type'],
  parent: ['الأب', 'الحساب الأب', 'كود الأب', 'parent', 'parent_code'],
}

type Known = Pick<Account, 'code' | 'type' | 'parent_code'>

/**
 * Reads the text of a spreadsheet; every row that can't become an account says why. `moved` holds the codes of the accounts that
 * entries name.
 */
export function parseChartCsv(
  text: string,
  existing: readonly Known[],
  moved: ReadonlySet<string>,
): { rows: ChartImportRow[]; error: string | null } {
  const [head, ...records] = parseCsvText(text)
  if (!head || records.length === 0) return { rows: [], error: 'الملف فارغ أو بلا صفوف بيانات' }
  const heads = head.map(normalizeChartText)
  const column = (names: readonly string[]) => {
    const wanted = names.map(normalizeChartText)
    return heads.findIndex((name) => wanted.includes(name))
  }
  const [codeAt, nameAt, typeAt, parentAt] = Object.values(columnNames).map(column) as [
    number,
    number,
    number,
    number,
  ]
  if (codeAt < 0 || nameAt < 0 || typeAt < 0) {
    const error = 'رأس الأعمدة غير مفهوم — المطلوب: الكود، الاسم، النوع (والأب اختياري)'
    return { rows: [], error }
  }

  const types = new Map<string, string>(existing.map(({ code, type }) => [code, type]))
  const parents = new Set(existing.map(({ parent_code: parent }) => parent))
  const met = new Set<string>()
  const rows = records.map((record, index): ChartImportRow => {
    const cell = (at: number) => record[at]?.trim() ?? ''
    const code = normalizeDigits(cell(codeAt))
    const type = typeByName.get(normalizeChartText(cell(typeAt)))
    const problem =
      (!code && 'الكود مطلوب') ||
      (met.has(code) && 'مكرر في الملف') ||
      (types.has(code) && 'موجود، سيُتخطى') ||
      (!cell(nameAt) && 'الاسم مفقود') ||
      (!type && `نوع غير صالح: ${cell(typeAt)}`) ||
      null
    met.add(code)
    return {
      line: index + 2,
      code,
      name: cell(nameAt),
      type: type ?? cell(typeAt),
      parentCode: normalizeDigits(cell(parentAt)) || null,
      problem,
    }
  })

  for (const { code, type, problem } of rows) if (!problem) types.set(code, type)
  for (const row of rows) {
    const { parentCode: parent } = row
    if (row.problem || !parent) continue
    if (!types.has(parent)) row.problem = `الأب ${parent} غير موجود`
    else if (types.get(parent) !== row.type) row.problem = `الأب ${parent} من نوع آخر`
    // Nobody could book to it any more, and its recurring entries would fail.
    else if (moved.has(parent) && !parents.has(parent)) row.problem = `الأب ${parent} عليه حركات`
  }
  const isUsable = rows.some(({ problem }) => !problem)
  return { rows, error: isUsable ? null : 'لا توجد صفوف صالحة في الملف' }
}

/** Each account after the one that it stands under. What has no place, as two that name each other, fails. */
export function orderChartRows(
  rows: readonly ChartImportRow[],
  existing: readonly Pick<Account, 'code'>[],
): { ordered: ChartImportRow[]; failed: string[] } {
  const known = new Set(existing.map(({ code }) => code))
  const ordered: ChartImportRow[] = []
  let pending = rows.filter(({ problem }) => !problem)
  for (let placed = -1; placed !== ordered.length; ) {
    placed = ordered.length
    pending = pending.filter((row) => {
      if (row.parentCode && !known.has(row.parentCode)) return true
      ordered.push(row)
      known.add(row.code)
      return false
    })
  }
  const failed = pending.map(({ code, parentCode }) => `${code}: تعذّر ترتيبه — الأب ${parentCode} مفقود`)
  return { ordered, failed }
}
