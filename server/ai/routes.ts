import { Hono } from 'hono'
import { z } from 'zod'
import { answerWithin } from '#src/core/answer-within.ts'
import { type Caller, can, isManager } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { signedIn } from '../identity/sessions.ts'
import { type Identity, readBody } from '../identity/visit.ts'
import { forbidden, Refusal } from '../refusal.ts'
import { catalogMessages, readCatalogTexts } from './catalog-texts.ts'
import { type AiMessage, type AiService, askModel, tooSlow } from './service.ts'

/** The page waits for 30 seconds, the way there and back included, and then believes that it is offline. */
const patience = 25_000

/** What one question may cost. An answer comes back with the next question, and so may be as long as a message. */
export const limits = {
  messages: 12,
  /** Characters of a message and of an answer. */
  length: 8000,
  productName: 300,
  /** Requests a day. */
  person: 150,
  store: 500,
}

/**
 * The longest answer to each kind of request, in the service's own measure. Models that think first spend most of it before
 * the first word; many can't write more than 8000.
 */
const tokens = { chat: 6000, accounting_deep: 8000, catalog_seo: 6000 }

const asked = z.object({
  task: z.enum(['chat', 'accounting_deep', 'catalog_seo']).default('chat'),
  messages: z
    .array(z.object({ role: z.enum(['system', 'user', 'assistant']), content: z.string() }))
    .default([]),
  product_name: z.string().trim().default(''),
  category_name: z.string().trim().default(''),
})
type Asked = z.output<typeof asked>

/** The assistant's way to the AI service, to be mounted at `/auth/v1/ai`. The key stays on the server. */
export function aiRoutes(identity: Identity, service: AiService | null): Hono {
  return new Hono().post('/chat/completions', async (c) => {
    const late = AbortSignal.timeout(patience)
    const answer = async () => {
      const caller = await signedIn(identity, c)
      const request = await readBody(c, asked)
      if (!mayAsk(caller, request)) throw forbidden()
      if (!service) {
        throw new Refusal('المساعد الذكي غير مفعّل على هذا الخادم', { status: 424, code: 'ai_off' })
      }
      const messages = messagesOf(request)
      // Postings and whoever closes days hold the books meanwhile: a question waits for neither, as this role does not.
      await identity.database.as(caller, 'platform', (db) => countRequest(db, caller))
      // Whoever leaves the page ends the work, too.
      const signal = AbortSignal.any([late, c.req.raw.signal])
      const said = await askModel(service, messages, { tokens: tokens[request.task], signal })
      return request.task === 'catalog_seo' ? readCatalogTexts(said) : said.slice(0, limits.length)
    }
    const content = await answerWithin(patience, answer(), null)
    if (content === null) throw tooSlow()
    return c.json({ choices: [{ message: { role: 'assistant', content } }] })
  })
}

const mayAsk = (caller: Caller, { task }: Asked): boolean =>
  isManager(caller) || (task === 'catalog_seo' && can(caller, 'products'))

function messagesOf({ task, messages, product_name, category_name }: Asked): AiMessage[] {
  if (task === 'catalog_seo') {
    if (!product_name) throw new Refusal('أدخل اسم الصنف أولاً', { code: 'ai_nothing_asked' })
    if (Math.max(product_name.length, category_name.length) > limits.productName) {
      throw new Refusal('اسم الصنف أطول من أن يُكتب له وصف', { code: 'ai_too_long' })
    }
    return catalogMessages(product_name, category_name)
  }
  if (messages.at(-1)?.role !== 'user') throw new Refusal('اكتب سؤالك أولاً', { code: 'ai_nothing_asked' })
  if (messages.length > limits.messages || messages.some(({ content }) => content.length > limits.length)) {
    throw new Refusal('السؤال أطول من المسموح — اختصره', { code: 'ai_too_long' })
  }
  return messages
}

/** Before the service is asked: what it is asked for costs money, whatever becomes of the answer. */
async function countRequest(db: Db, { userId, storeId }: Caller): Promise<void> {
  const count = (about: string, most: number) => db.value<boolean>`
    insert into ai_requests as known (about) values (${about})
    on conflict (tenant_id, about) do update
       set day = excluded.day, requests = case when known.day = excluded.day then known.requests else 0 end + 1
     where known.day <> excluded.day or known.requests < ${most}
    returning true`
  const used = (message: string) => new Refusal(message, { status: 429, code: 'ai_limit' })
  if (!(await count(userId, limits.person))) {
    throw used('بلغت حدّ أسئلتك للمساعد الذكي اليوم — يتجدد غداً')
  }
  if (!(await count(storeId, limits.store))) {
    throw used('بلغ المتجر حدّ أسئلته للمساعد الذكي اليوم — يتجدد غداً')
  }
}
