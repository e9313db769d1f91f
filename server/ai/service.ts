import { z } from 'zod'
import { logLine } from '../log.ts'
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
  choices: z
    .array(
      z.object({
        message: z.object({ content: z.string().nullish() }),
        finish_reason: z.string().nullish(),
      }),
    )
    .min(1),
})

/** What the model says to these messages, in at most so many tokens. Whatever goes wrong is a refusal in words. */
export async function askModel(
  service: AiService,
  messages: readonly AiMessage[],
  { tokens, signal }: { tokens: number; signal: AbortSignal },
): Promise<string> {
  let said = await post(service, { messages, max_completion_tokens: tokens }, signal)
  if (isTurnedDown(said)) {
    // Older services know the limit by its old name, and older models refuse one that is higher than they can write.
    said = await post(service, { messages, max_tokens: Math.min(tokens, 4000) }, signal)
  }
  const { status, answer } = said
  // What the service says of a question may repeat it, and stays out of the log.
  if (status === 429 || isTurnedDown(said)) {
    logLine(`The AI service has refused a request: status ${status}`)
    throw status === 429 ? busy() : turnedDown()
  }
  const parsed = completion.safeParse(answer)
  if (!parsed.success) throw unreachable(`status ${status}`)
  const [choice] = parsed.data.choices
  if (choice?.finish_reason === 'length') {
    logLine('The AI service has cut its answer off: the model had used up all the tokens that it may')
  }
  return choice?.message.content?.trim() ?? ''
}

interface Said {
  status: number
  answer: unknown
}

const isTurnedDown = ({ status }: Said) => status === 400 || status === 422

async function post({ address, model, key }: AiService, body: object, signal: AbortSignal): Promise<Said> {
  try {
    const response = await fetch(`${address}/chat/completions`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...(key && { Authorization: `Bearer ${key}` }) },
      body: JSON.stringify({ model, ...body }),
      // The key is for this address alone.
      redirect: 'manual',
      signal,
    })
    const text = await response.text()
    return { status: response.status, answer: response.ok ? readJson(text) : null }
  } catch (error) {
    if (signal.aborted) throw tooSlow()
    const { message, cause } = error as Error & { cause?: { code?: string } }
    throw unreachable(cause?.code ?? message)
  }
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
  logLine(`The AI service gave no answer: ${reason}`)
  return new Refusal('تعذّر الوصول إلى المساعد الذكي — حاول بعد قليل', {
    status: 424,
    code: 'ai_unreachable',
  })
}
