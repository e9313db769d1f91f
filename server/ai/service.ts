import { z } from 'zod'
import { Refusal } from '../refusal.ts'
import { StartProblem } from '../start-problem.ts'

/** Where the AI service is, which of its models answers, and the key that opens it. */
export interface AiService {
  address: string
  model: string
  key: string
}

export interface AiMessage {
  role: 'system' | 'user' | 'assistant'
  content: string
}

/** `AI_URL`, `AI_MODEL` and `AI_KEY`. Without an address there is no assistant on this server. */
export function readAiService({ AI_URL, AI_MODEL, AI_KEY }: NodeJS.ProcessEnv): AiService | null {
  if (!AI_URL) return null
  const address = URL.parse(AI_URL)
  if (!address || !/^https?:$/.test(address.protocol)) {
    throw new StartProblem('AI_URL is no address of an AI service: give one that begins with https://.')
  }
  if (!AI_MODEL)
    throw new StartProblem('AI_URL needs AI_MODEL beside it: the name of the model that answers.')
  return { address: AI_URL.replace(/\/+$/, ''), model: AI_MODEL, key: AI_KEY ?? '' }
}

/** Every service that speaks this protocol reads it; some add much else. */
const completion = z.object({
  choices: z.array(z.object({ message: z.object({ content: z.string().nullish() }) })).min(1),
})

/** What the model says to these messages, in at most so many tokens. Whatever goes wrong is a refusal in words. */
export async function askModel(
  { address, model, key }: AiService,
  messages: readonly AiMessage[],
  { tokens, signal }: { tokens: number; signal: AbortSignal },
): Promise<string> {
  let said: { status: number; answer: unknown }
  try {
    const response = await fetch(`${address}/chat/completions`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...(key && { Authorization: `Bearer ${key}` }) },
      body: JSON.stringify({ model, messages, max_completion_tokens: tokens }),
      // The key is for this address alone.
      redirect: 'manual',
      signal,
    })
    const text = await response.text()
    said = { status: response.status, answer: response.ok ? readJson(text) : null }
  } catch (error) {
    if (signal.aborted) throw tooSlow()
    const { message, cause } = error as Error & { cause?: { code?: string } }
    throw unreachable(cause?.code ?? message)
  }
  const { status, answer } = said
  if (status === 429) throw busy()
  // What the service says of a question may repeat it, and stays out of the log.
  if (status === 400 || status === 422) throw turnedDown()
  const parsed = completion.safeParse(answer)
  if (!parsed.success) throw unreachable(`status ${status}`)
  return parsed.data.choices[0]?.message.content?.trim() ?? ''
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

export const tooSlow = () =>
  new Refusal('لم يُجب المساعد الذكي في وقته — أعد المحاولة أو اسأل سؤالاً أقصر', {
    status: 424,
    code: 'ai_too_slow',
  })

const busy = () => new Refusal('المساعد الذكي مشغول الآن — حاول بعد دقيقة', { status: 429, code: 'ai_busy' })

const turnedDown = () =>
  new Refusal('لم يقبل المساعد الذكي هذا الطلب — أعد صياغته', { status: 422, code: 'ai_refused' })

function unreachable(reason: string): Refusal {
  console.error('The AI service gave no answer:', reason)
  return new Refusal('تعذّر الوصول إلى المساعد الذكي — حاول بعد قليل', {
    status: 424,
    code: 'ai_unreachable',
  })
}
