import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { useApi } from '#src/core/runtime.tsx'
import { insertOnce, tableCrud } from '#src/core/table-crud.ts'
import { isUuid } from '../is-uuid.ts'

const taxRate = z.object({
  id: z.string(),
  name: z.string(),
  /** Percent. */
  rate: numberOrZero,
  kind: textOr('standard'),
  zatca_code: textOr('S'),
  /** Products without a template of their own follow it. */
  is_default: z.boolean().default(false),
  is_active: z.boolean().default(true),
  created_at: z.string().optional(),
  updated_at: optionalText,
})
/** A tax template as it is managed; the till reads less of it. */
export type TaxRate = z.output<typeof taxRate>

export type TaxTemplateInput = { name: string; rate: number; kind: string; isActive: boolean }

export type TaxKind = 'standard' | 'zero' | 'exempt' | 'out_of_scope'

/** The kinds of the tax authority, in the order in which they are offered. */
export const taxKinds: readonly { key: TaxKind; label: string; zatcaCode: string; hint: string }[] = [
  {
    key: 'standard',
    label: 'قياسية',
    zatcaCode: 'S',
    hint: 'خاضعة للضريبة بالنسبة القياسية (مثال 15%).',
  },
  {
    key: 'zero',
    label: 'صفرية',
    zatcaCode: 'Z',
    hint: 'خاضعة بنسبة صفر: تُصرَّح في الإقرار لكن الضريبة عليها 0 (التصدير، النقل الدولي، الأدوية المؤهَّلة).',
  },
  {
    key: 'exempt',
    label: 'معفاة',
    zatcaCode: 'E',
    hint: 'معفاة من الضريبة ولا تُخصم ضريبة مدخلاتها (الخدمات المالية، الإيجار السكني).',
  },
  {
    key: 'out_of_scope',
    label: 'خارج النطاق',
    zatcaCode: 'O',
    hint: 'خارج نطاق الضريبة كلياً (توريدات خارج المملكة أو خارج نشاط المنشأة الخاضع).',
  },
]

const taxKind = (kind: string) => taxKinds.find(({ key }) => key === kind)

export const taxKindLabel = (kind: string): string => taxKind(kind)?.label ?? kind
export const zatcaCodeOfTaxKind = (kind: string): string => taxKind(kind)?.zatcaCode ?? 'S'
/** Only the standard kind has a rate above zero. */
export const taxKindForcesZero = (kind: string): boolean => kind !== 'standard'
/** `15`, `7.5` */
export const formatTaxRate = (rate: number): string => String(rate)

export function validateTaxTemplate({
  name,
  kind,
  rate,
}: Pick<TaxTemplateInput, 'name' | 'kind' | 'rate'>): string | null {
  if (!name.trim()) return 'اسم القالب مطلوب'
  if (!taxKind(kind)) return 'نوع الضريبة غير معروف'
  if (!(rate >= 0 && rate <= 100)) return 'النسبة يجب أن تكون بين 0 و 100'
  if (taxKindForcesZero(kind) && rate !== 0) return `الفئة ${taxKindLabel(kind)} نسبتها صفر إلزاماً`
  return null
}

const refusal = (message: string, code: string) => new ApiError(message, 400, code)

function rowOf({ name, rate, kind, isActive }: TaxTemplateInput) {
  const fault = validateTaxTemplate({ name, kind, rate })
  if (fault) throw refusal(fault, 'validation')
  return { name: name.trim(), rate, kind, zatca_code: zatcaCodeOfTaxKind(kind), is_active: isActive }
}

const rates = tableCrud('tax_rates', taxRate)
const { table } = rates
const usedBy = (id: string) => ({ tax_rate_id: `eq.${id}` })

/** So many identifiers fit into one address. */
const assignedAtOnce = 1000

export const taxRatesApi = {
  table,

  /** The default first, then by rate. */
  list: async (api: ApiClient): Promise<TaxRate[]> =>
    validateRows(taxRate, await api.select(table, { order: 'is_default.desc,rate.desc,name.asc' })),

  get: rates.get,

  /** The identifier is the dialog's own, so that a second press makes no second template. */
  async create(api: ApiClient, input: TaxTemplateInput, id: string): Promise<TaxRate> {
    const [created] = await insertOnce(api, table, { id, ...rowOf(input) })
    return taxRate.parse(created)
  },

  async update(api: ApiClient, existing: TaxRate, input: TaxTemplateInput): Promise<void> {
    const row = rowOf({ ...input, rate: taxKindForcesZero(input.kind) ? 0 : input.rate })
    if (existing.is_default && !input.isActive) {
      throw refusal('لا يمكن تعطيل القالب الافتراضي — عيّن قالباً آخر أولاً', 'default')
    }
    await rates.save(api, existing, row)
  },

  async remove(api: ApiClient, template: TaxRate): Promise<void> {
    if (template.is_default) {
      throw refusal('لا يمكن حذف القالب الافتراضي — عيّن قالباً آخر أولاً', 'default')
    }
    const count = await api.count('products', usedBy(template.id))
    if (count > 0) throw refusal(`لا يمكن الحذف: ${count} صنف يستخدم هذا القالب`, 'used')
    await api.delete(table, { id: `eq.${template.id}` })
  },

  /** The server takes the mark from the template that had it, in the same step. */
  async setDefault(api: ApiClient, template: TaxRate): Promise<void> {
    if (!template.is_active) throw refusal('لا يمكن جعل قالب معطّل افتراضياً', 'inactive')
    await api.update(table, { is_default: true }, { id: `eq.${template.id}` })
  },

  /** How many products name each template, also those that are stopped. */
  async productCounts(api: ApiClient): Promise<Record<string, number>> {
    const templates = (await api.select(table, { select: 'id' })) as Pick<TaxRate, 'id'>[]
    const counts = await Promise.all(
      templates.map(async ({ id }) => [id, await api.count('products', usedBy(id))]),
    )
    return Object.fromEntries(counts)
  },

  /** All active products, to give some of them a template. */
  products: async (api: ApiClient): Promise<TaxedProduct[]> =>
    validateRows(
      taxedProduct,
      await api.select('products', {
        select: 'id,name,barcode,category_id,tax_rate_id',
        filters: { is_active: 'is.true' },
        order: 'name.asc',
      }),
    ),

  /** Answers how many products changed; without a template they follow the default one. */
  async assign(api: ApiClient, productIds: readonly string[], taxRateId: string | null): Promise<number> {
    const ids = productIds.filter(isUuid)
    let changed = 0
    for (let first = 0; first < ids.length; first += assignedAtOnce) {
      const filters = { id: `in.(${ids.slice(first, first + assignedAtOnce).join(',')})` }
      changed += (await api.update('products', { tax_rate_id: taxRateId }, filters)).length
    }
    return changed
  },
}

const taxedProduct = z.object({
  id: z.string(),
  name: z.string(),
  barcode: optionalText,
  category_id: optionalText,
  tax_rate_id: optionalText,
})
export type TaxedProduct = z.output<typeof taxedProduct>

/** What `useAction` refreshes after any change here: the till's rates and every product list show it. */
export const taxRateQueries = [['tax_rates'], ['products']]

export function useTaxRates() {
  const api = useApi()
  return useQuery({ queryKey: queryKeys.list('tax_rates'), queryFn: () => taxRatesApi.list(api) })
}

export function useTaxRateProductCounts() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('products', 'tax_counts'),
    queryFn: () => taxRatesApi.productCounts(api),
  })
}
