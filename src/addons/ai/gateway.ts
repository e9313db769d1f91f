import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { toNumber } from '#src/core/numbers.ts'

export interface AiChatMessage {
  role: 'system' | 'user' | 'assistant'
  content: string
}

/** The server chooses by it how long an answer may be. */
export type AiTask = 'chat' | 'accounting_deep'

const text = z.string().catch('')
const catalogSeoTexts = z.object({
  description_ar: text,
  description_en: text,
  seo_title_ar: text,
  seo_title_en: text,
  seo_description_ar: text,
  seo_description_en: text,
})
export type CatalogSeoTexts = z.output<typeof catalogSeoTexts>

const completion = z.object({
  choices: z.array(z.object({ message: z.object({ content: z.string().nullish() }) })),
})

/** Longer than the server waits for the AI service: without an answer the device would believe that it is offline. */
const patience = { chat: 35_000, catalogue: 30_000 }

export async function aiChat(
  api: ApiClient,
  messages: readonly AiChatMessage[],
  task: AiTask = 'chat',
): Promise<string> {
  const content = await ask(api, { messages, task }, patience.chat)
  return content || 'لم يصل نص من المساعد الذكي.'
}

/** The product's description and what search engines show of it, in both languages. */
export async function aiCatalogSeo(
  api: ApiClient,
  productName: string,
  categoryName = '',
): Promise<CatalogSeoTexts> {
  const name = productName.trim()
  const body = {
    task: 'catalog_seo',
    product_name: name,
    category_name: categoryName.trim(),
    messages: [{ role: 'user', content: name }],
  }
  const texts = catalogSeoTexts.parse(JSON.parse((await ask(api, body, patience.catalogue)) || '{}'))
  return {
    ...texts,
    seo_title_ar: texts.seo_title_ar || productName,
    seo_title_en: texts.seo_title_en || productName,
  }
}

async function ask(api: ApiClient, body: object, timeoutMs: number): Promise<string> {
  const answer = completion.safeParse(await api.auth('/ai/chat/completions', body, { timeoutMs }))
  if (!answer.success) throw new ApiError('رد غير صالح من بوابة الذكاء الاصطناعي', 502, 'bad_ai_json')
  return answer.data.choices[0]?.message.content?.trim() ?? ''
}

const newestSales = {
  select: 'total,tax,payment_method',
  filters: { status: 'eq.completed' },
  order: 'created_at.desc',
  limit: 25,
}

/** One sentence about the store, for the assistant and not for people. What can't be read counts as nothing. */
export async function storeSummaryForAi(api: ApiClient): Promise<string> {
  const [products, customers, sales] = await Promise.all([
    api.count('products', { is_active: 'eq.true' }).catch(() => 0),
    api.count('customers').catch(() => 0),
    api.select('sales', newestSales).catch(() => []),
  ])
  const sum = (column: 'total' | 'tax') =>
    (sales as Record<string, string | number | null>[])
      .reduce((all, sale) => all + toNumber(sale[column]), 0)
      .toFixed(2)
  // untranslated: the assistant reads it, and answers in the language of the question
  return `ملخص المتجر الحالي: عدد الأصناف النشطة=${products}، عدد العملاء=${customers}، آخر ${sales.length} فاتورة مكتملة بإجمالي ${sum('total')} وضريبة ${sum('tax')}.`
}
