/*
 * Sends questions through `askModel` to a service that is started once for all the tests, and
 * checks which options `readAiService` accepts. The wording of a question picks how that service
 * behaves, so a case is little more than a sentence and the outcome it must have. `console.error`
 * is silenced and recorded throughout, which lets the tests read the log as well.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type StandInAi, startAiService } from '#tests/harness/ai-service.ts'
import { type AiService, askModel, readAiService } from './service.ts'

let standIn: StandInAi
beforeAll(async () => {
  standIn = await startAiService()
  vi.spyOn(console, 'error').mockReturnValue()
})
afterAll(() => standIn.stop())

/**
 * The signal gives up after 300 ms, which is what turns 'never answer' into `ai_too_slow`.
 */
const ask = (content: string, service: Partial<AiService> = {}) =>
  askModel(
    { address: standIn.origin, model: 'small', key: 'secret', ...service },
    [{ role: 'user', content }],
    { tokens: 50, signal: AbortSignal.timeout(300) },
  )

it.each([
  ['never answer', 424, 'ai_too_slow'],
  ['another page', 424, 'ai_unreachable'],
  ['status 307', 424, 'ai_unreachable'],
  // Its key is wrong, which is nothing that the person could mend by signing in again.
  ['status 401', 424, 'ai_unreachable'],
  ['status 500', 424, 'ai_unreachable'],
  ['status 429', 429, 'ai_busy'],
  ['status 400', 422, 'ai_refused'],
])('“%s” is a refusal in words: %i %s', async (question, status, code) => {
  await expect(ask(question)).rejects.toMatchObject({ status, code, message: expect.stringMatching(/الذكي/) })
})

it('a service that knows the limit by its old name is asked again', async () => {
  // The first body carries `max_completion_tokens`; once that is turned down, the second carries
  // `max_tokens` as min(50, 4000) = 50.
  expect(JSON.parse(await ask('what have you heard? (old name)'))).toMatchObject({ max_tokens: 50 })
})

it('the log says why there is no answer, and nothing of the question', async () => {
  const log = vi.mocked(console.error)
  // The spy is shared, and the refusals above have logged too.
  log.mockClear()
  await expect(ask('my secret, status 400')).rejects.toThrow()
  await expect(ask('my secret, status 429')).rejects.toThrow()
  expect(await ask('my secret: think for 50 tokens')).toBe('')
  // Status 400 is posted twice but logged once, because `askModel` logs only after its second try.
  expect(log.mock.calls.flat()).toEqual([
    expect.stringContaining('status 400'),
    expect.stringContaining('status 429'),
    expect.stringContaining('cut its answer off'),
  ])
  // The word is in each question and is also the key, so one check covers both.
  expect(JSON.stringify(log.mock.calls)).not.toContain('secret')
})

it('nobody at the address is a refusal too, and the key stays out of the log', async () => {
  await expect(ask('hello', { address: 'http://127.0.0.1:9' })).rejects.toMatchObject({ status: 424 })
  expect(JSON.stringify(vi.mocked(console.error).mock.calls)).not.toContain('secret')
})

it('the server tells at its start what is wrong with the options', () => {
  expect(readAiService({ AI_KEY: 'k', AI_MODEL: 'm' })).toBeNull()
  // `post` appends `/chat/completions`, so a trailing slash has to go.
  expect(readAiService({ AI_URL: 'https://ai.example/v1/', AI_MODEL: 'm' })).toEqual({
    address: 'https://ai.example/v1',
    model: 'm',
    key: '',
  })
  expect(() => readAiService({ AI_URL: 'ai.example', AI_MODEL: 'm' })).toThrow('AI_URL')
  expect(() => readAiService({ AI_URL: 'https://ai.example' })).toThrow('AI_MODEL')
})
