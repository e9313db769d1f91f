import { expect, it } from 'vitest'
import { database, newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'
import { type AiChatMessage, aiCatalogSeo, aiChat, storeSummaryForAi } from './gateway.ts'

const question = (content: string): AiChatMessage[] => [{ role: 'user', content }]
/**
 * The message must hold at least one Arabic letter, so a bare technical error doesn't pass as a
 * refusal in words.
 */
const refusal = (status: number, code: string) => ({ status, code, message: expect.stringMatching(/[ء-ي]/) })

it('managers ask, whoever writes products has them described, and nobody else does either', async () => {
  const store = await newStore()
  const clerk = await store.as('cashier', { products: true })
  const cashier = await store.as('cashier', { products: false })
  expect(await aiChat(await store.as('manager'), question('كم بعنا؟'))).toBe('سمعت: كم بعنا؟')
  // The spaces around the name are cut off before it is sent. An empty text, like the last one
  // here, comes back empty; only the two titles fall back to the product's name.
  expect(await aiCatalogSeo(clerk, ' خبز ')).toEqual({
    description_ar: 'خبز طازج كل صباح',
    description_en: 'Fresh every morning',
    seo_title_ar: 'خبز طازج',
    seo_title_en: 'Fresh',
    seo_description_ar: 'يصلك اليوم',
    seo_description_en: '',
  })
  await expect(aiChat(clerk, question('كم بعنا؟'))).rejects.toMatchObject(refusal(403, '42501'))
  await expect(aiCatalogSeo(cashier, 'خبز')).rejects.toMatchObject(refusal(403, '42501'))
  // Goes past `aiChat` to send the request without a session, which must end at 401 before any
  // question of permission.
  await expect(
    cashier.auth('/ai/chat/completions', { messages: question('?') }, { jwt: null }),
  ).rejects.toMatchObject({ status: 401 })
})

it('the service hears the messages as they were sent, with the server’s own key and a limit', async () => {
  const { owner } = await newStore()
  const messages: AiChatMessage[] = [
    { role: 'system', content: 'أنت مستشار' },
    ...question('what have you heard?'),
  ]
  expect(JSON.parse(await aiChat(owner, messages, 'accounting_deep'))).toEqual({
    model: 'stand-in',
    messages,
    max_completion_tokens: 8000,
    authorization: 'Bearer key of the stand-in',
  })
  expect(await aiChat(owner, question('think for 5000 tokens'))).toBe('سمعت: think for 5000 tokens')
  // An empty answer is no error: `aiChat` puts a fixed sentence in its place.
  expect(await aiChat(owner, question('say nothing'))).toBe('لم يصل نص من المساعد الذكي.')
})

// The first two lie just over a limit: 8001 characters in one message, and 13 messages of one
// character each. The third ends without any message from the user.
it.each([
  ['too long', question('x'.repeat(8001)), refusal(400, 'ai_too_long')],
  ['too many', Array.from({ length: 13 }, () => question('x')).flat(), refusal(400, 'ai_too_long')],
  ['no question', [{ role: 'assistant', content: 'x' }] as const, refusal(400, 'ai_nothing_asked')],
  ['the service is away', question('status 503'), refusal(424, 'ai_unreachable')],
])('%s: refused in words', async (_what, messages, refused) => {
  await expect(aiChat((await newStore()).owner, messages)).rejects.toMatchObject(refused)
})

it('texts that make no sense are no description', async () => {
  await expect(aiCatalogSeo((await newStore()).owner, 'without sense')).rejects.toMatchObject(
    refusal(424, 'ai_unreadable'),
  )
})

it('each person and each store has so many requests a day', async () => {
  const store = await newStore()
  const manager = await store.as('manager')
  const ask = (person = store.owner) => aiChat(person, question('؟'))
  // Sets the counters straight in the database instead of asking hundreds of times. The row whose
  // `about` is the store's own id counts for the whole store, the others for one person each;
  // `byStore` picks between them, and `daysAgo` moves the row back.
  const used = (requests: number, byStore: boolean, daysAgo = 0) =>
    database().platform((db) =>
      db.query(
        `update ai_requests set requests = $2, day = day - $4::int where tenant_id = $1 and (about = $1) = $3`,
        [store.id, requests, byStore, daysAgo],
      ),
    )
  // The first question creates the rows that the updates then change.
  await ask()
  // At 149 one more question passes and makes 150; the one after it is refused.
  await used(149, false)
  await ask()
  await expect(ask()).rejects.toMatchObject(refusal(429, 'ai_limit'))
  // The owner's limit is used up, but the manager has a count of their own.
  await ask(manager)
  // Now the store's count stands at 500, which stops the manager although their own is low.
  await used(500, true)
  await expect(ask(manager)).rejects.toMatchObject(refusal(429, 'ai_limit'))
  // The same 500 dated yesterday no longer counts today.
  await used(500, true, 1)
  await ask(manager)
})

it('questions that take long hold up nobody else', async () => {
  const { owner } = await newStore()
  const slow = Array.from({ length: 15 }, () => aiChat(owner, question('take your time')))
  const other = owner.auth('/user', undefined, { method: 'GET' }).then(() => 'the other')
  // The other request starts last and must still finish first, while fifteen questions are waiting
  // for their answers.
  expect(await Promise.race([...slow, other])).toBe('the other')
  // The slow ones must succeed too, and none may run on after the test has ended.
  await Promise.all(slow)
})

it('the assistant is told of the store what can be read of it', async () => {
  const store = await newStore()
  await newProduct(store, { name: 'خبز' })
  expect(await storeSummaryForAi(store.owner)).toBe(
    'ملخص المتجر الحالي: عدد الأصناف النشطة=1، عدد العملاء=0، آخر 0 فاتورة مكتملة بإجمالي 0.00 وضريبة 0.00.',
  )
})
