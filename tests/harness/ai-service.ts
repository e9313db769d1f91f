/*
 * Runs a small local HTTP server that replies in the shape of a chat completion. The last message
 * of a request decides what happens: certain phrases bring an error status, silence, delay, a web
 * page or an answer cut short, and other texts are echoed. Nothing is remembered between requests,
 * so one instance can serve several tests at once. Whoever starts it gets its address and must
 * stop it.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'

/** Plays the AI service. What it does stands in the question, so that tests run side by side. */
export interface StandInAi {
  origin: string
  /**
   * Resolves when the server has closed, also if requests are still waiting for an answer.
   */
  stop(): Promise<void>
}

interface Asked {
  model: string
  messages: { role: string; content: string }[]
  /**
   * The limit may come under this name or the older one below; if both are sent, this one counts.
   */
  max_completion_tokens?: number
  max_tokens?: number
}

export async function startAiService(): Promise<StandInAi> {
  const server = createServer(async (request, response) => {
    const asked = (await json(request)) as Asked
    // Earlier messages have no influence on the behaviour. Without any message the question is
    // empty.
    const question = asked.messages.at(-1)?.content ?? ''
    // Plays a service that knows only max_tokens: a question with "old name" gets 422 until the
    // caller leaves out max_completion_tokens.
    const refusesNewName = /old name/.test(question) && asked.max_completion_tokens !== undefined
    // "status 503" in a question gives 503. Without such words it is 200.
    const status = refusesNewName ? 422 : Number(/status (\d+)/.exec(question)?.[1] ?? 200)
    // The connection stays open without a reply until the caller gives up or stop() cuts it.
    if (question === 'never answer') return
    // Only a delay: after 1.5 seconds the question is answered like any other.
    if (question === 'take your time') await sleep(1500)
    // A web page with status 200, for callers that must not take every good status for JSON.
    if (question === 'another page') return void response.end('<!doctype html>')
    const thought = Number(/think for (\d+) tokens/.exec(question)?.[1] ?? 0)
    // Thinking uses up the limit. "think for 500 tokens" with a limit of 500 leaves an empty
    // answer with reason "length", while a limit of 501 lets the answer through. A request without
    // a limit counts as 0 and is cut off too.
    const isCutOff = thought >= (asked.max_completion_tokens ?? asked.max_tokens ?? 0)
    const content = isCutOff ? '' : answerTo(question, asked, request.headers.authorization)
    const finish_reason = isCutOff ? 'length' : 'stop'
    response.writeHead(status, { 'Content-Type': 'application/json' })
    response.end(
      JSON.stringify({
        id: 'x',
        choices: [{ index: 0, message: { role: 'assistant', content }, finish_reason }],
      }),
    )
  })
  // Port 0 lets the system choose a free one, so several instances don't collide.
  server.listen(0, '127.0.0.1')
  // The port is known only once the server listens.
  await once(server, 'listening')
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async stop() {
      // Without this, a request that is never answered would hold its connection open and the
      // close event would not come.
      server.closeAllConnections()
      server.close()
      await once(server, 'close')
    },
  }
}

function answerTo(question: string, asked: Asked, authorization: string | undefined): string | null {
  // Content that is null, unlike the empty text of an answer cut short.
  if (question === 'say nothing') return null
  // Returns the request itself with its authorization header, so a test can see what the caller
  // really sent.
  if (question.startsWith('what have you heard?')) return JSON.stringify({ ...asked, authorization })
  // A question that is a JSON object is taken as a request for catalogue texts and must be valid
  // JSON.
  if (question.startsWith('{')) return catalogueTexts(JSON.parse(question).product)
  // The space in front and the line break at the end are there for the caller to trim.
  return ` سمعت: ${question}\n`
}

function catalogueTexts(product: string): string {
  // A plain sentence where JSON is expected: it says that the product isn't known.
  if (product === 'without sense') return 'لا أعرف هذا الصنف'
  const texts = {
    description_ar: `${product} طازج كل صباح`,
    description_en: 'Fresh every morning',
    seo_title_ar: `${product} طازج`,
    seo_title_en: 'Fresh',
    seo_description_ar: 'يصلك اليوم',
  }
  // Wrapped in a code fence labelled in capitals, so a caller must unwrap it before parsing.
  return `\`\`\`JSON\n${JSON.stringify(texts)}\n\`\`\``
}
