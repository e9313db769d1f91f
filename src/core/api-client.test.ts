/*
 * Checks how the API client builds requests, limits their time and sorts failures, with the global
 * fetch replaced by a stub. Each test sets what the stub answers, makes a call and looks at the
 * recorded requests, the result or the listeners that were told. Fake timers stand in for long
 * waits. The shared record and answer are reset before each test, and the stubs and timers are
 * undone after it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { ApiClient, type ApiClientOptions } from './api-client.ts'
import { offlineOperationMessage, parseApiError } from './api-error.ts'
import type { PlatformConfig } from './config.ts'

/**
 * With an empty base address the recorded URLs start at the path, which is how the tests compare
 * them.
 */
const cfg = { anonKey: 'anon', apiUrl: '', restUrl: '/rest/v1', authUrl: '/auth/v1' } as PlatformConfig

type Sent = { url: string; init: RequestInit & { headers: Record<string, string> } }
let sent: Sent[] = []
/**
 * Receives the request's abort signal, so a test can imitate a fetch that fails when it is
 * aborted.
 */
let answer: (signal: AbortSignal) => Response | Promise<Response>

beforeEach(() => {
  sent = []
  answer = () => new Response('[]')
  vi.stubGlobal('fetch', async (url: string, init: Sent['init']) => {
    // Recorded before answering, so a request counts as sent even if its answer never comes.
    sent.push({ url, init })
    return answer(init.signal as AbortSignal)
  })
})
afterEach(() => {
  // Without this, a test after one with fake timers would wait on a clock that nobody moves.
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const client = (options: ApiClientOptions = {}, token: string | null = null) =>
  new ApiClient(cfg, () => token, options)

/**
 * Gives a function, not a response, because a response body can be read once and some tests make
 * two calls. Text goes out as it is, which allows bodies that are not valid JSON.
 */
const reply =
  (body: unknown, status = 200, headers?: Record<string, string>) =>
  () =>
    new Response(typeof body === 'string' ? body : JSON.stringify(body), { status, headers })

describe('a request ends in time', () => {
  /** Answers at once, then sends a piece of the list each time so many milliseconds have passed. */
  const slowly = (pieces: readonly string[], everyMs: number) => (signal: AbortSignal) =>
    new Response(
      new ReadableStream({
        async start(line) {
          // An aborted request must break the body as well, or the reader would go on waiting for
          // the next piece.
          signal.addEventListener('abort', () => line.error(signal.reason))
          for (const piece of pieces) {
            await new Promise((resolve) => setTimeout(resolve, everyMs))
            // The stream has already failed by then, and adding to it would throw.
            if (signal.aborted) return
            line.enqueue(new TextEncoder().encode(piece))
          }
          line.close()
        },
      }),
    )

  // The limit is 20 seconds for each wait, not for the whole. Pieces at 15, 30 and 45 seconds are
  // all read although the total is far above it; with 25 seconds between pieces the first wait is
  // already too long.
  it.each([
    ['a long list that keeps arriving is read to its end', 15_000, 'read'],
    ['an answer that stops half-way is given up', 25_000, 'network'],
  ])('%s', async (_rule, everyMs, outcome) => {
    vi.useFakeTimers()
    answer = slowly(['[1,', '2,', '3]'], everyMs)
    // Both outcomes are turned into a word at once, so a rejection during the clock's advance
    // already has its handler.
    const reading = client({ timeoutMs: 20_000 })
      .select('products')
      .then(
        () => 'read',
        (error) => error.code,
      )
    // Long enough for either case: three pieces 25 seconds apart need 75.
    await vi.advanceTimersByTimeAsync(80_000)
    expect(await reading).toBe(outcome)
  })
})

describe('requests', () => {
  it('asks for rows in the order select, filters, order, limit, and leaves operators readable', async () => {
    // Letters and spaces are percent-encoded in the expected URL, while the brackets, commas and
    // asterisks of the filter stay as they are.
    const filters = { or: '(name.ilike.*أ ب*,id.eq.1)' }
    await client().select('sales', { order: 'created_at.desc', limit: 1, filters })
    expect(sent[0]?.url).toBe(
      '/rest/v1/sales?select=*&or=(name.ilike.*%D8%A3%20%D8%A8*,id.eq.1)&order=created_at.desc&limit=1',
    )
    // With no session token the anonymous key is sent in its place.
    expect(sent[0]?.init.headers.Authorization).toBe('Bearer anon')
  })

  it('reads a page with its total, which the server may not know', async () => {
    answer = reply([{ id: 1 }], 200, { 'Content-Range': '0-24/130' })
    expect(await client().page('sales', { from: 0, to: 24 })).toEqual({ rows: [{ id: 1 }], total: 130 })
    expect(sent[0]?.init.headers).toMatchObject({ Range: '0-24', Prefer: 'count=exact' })
    // An asterisk after the slash means the total is unknown. The page passes that on as null,
    // while the count makes it 0.
    answer = reply([], 200, { 'Content-Range': '*/*' })
    expect(await client().page('sales', { from: 0, to: 24 })).toEqual({ rows: [], total: null })
    expect(await client().count('sales')).toBe(0)
  })

  it('asks for the written rows back, also when it merges', async () => {
    // The server answers with a single object here, and the insert still returns a list.
    answer = reply({ id: 1 }, 201)
    expect(await client({}, 'token').insert('sales', { id: 1 }, { upsert: true })).toEqual([{ id: 1 }])
    expect(sent[0]?.init.headers).toMatchObject({
      Authorization: 'Bearer token',
      'Content-Profile': 'public',
      Prefer: 'return=representation,resolution=merge-duplicates',
    })
  })

  it('never changes a whole table', async () => {
    // The client is offline as well, so the error code shows that the missing filter is noticed
    // before the offline gate is asked.
    const api = client({ offlineGate: () => true })
    await expect(api.update('sales', { total: 0 }, {})).rejects.toMatchObject({
      code: 'no_filter',
      status: 400,
    })
    await expect(api.delete('sales', {})).rejects.toMatchObject({ code: 'no_filter' })
    expect(sent).toEqual([])
  })
})

describe('failures', () => {
  // Fresh mocks for each test, named like the client's options so that they can be passed as they
  // are.
  const listeners = () => ({
    onNetworkFailure: vi.fn(),
    onFailureBehind: vi.fn(),
    onNetworkSuccess: vi.fn(),
    onUnauthorized: vi.fn(),
  })

  it('does not start while the device is known to be offline', async () => {
    const api = client({ offlineGate: () => true })
    await expect(api.rpc('post_sale')).rejects.toMatchObject({
      code: 'offline',
      status: null,
      message: offlineOperationMessage,
    })
    // Signing in has its own wording for the same condition.
    await expect(api.auth('/token')).rejects.toMatchObject({
      message: 'تعذّر الاتصال بخادم الدخول — لا يوجد اتصال بالإنترنت',
    })
    expect(sent).toEqual([])
  })

  it('reports a time-out as a lost network', async () => {
    vi.useFakeTimers()
    answer = (signal) =>
      new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
    // The expectation is attached before the clock moves, so the rejection is never left without a
    // handler. No limit is passed, so this also shows that the default is no longer than 20
    // seconds.
    const heard = listeners()
    const call = expect(client(heard).rpc('post_sale')).rejects.toMatchObject({
      code: 'network',
      status: null,
    })
    await vi.advanceTimersByTimeAsync(20_000)
    await call
    expect(heard.onNetworkFailure).toHaveBeenCalledOnce()
  })

  it('hands the caller’s own abort back as it is', async () => {
    answer = (signal) =>
      new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
    const heard = listeners()
    const own = new AbortController()
    const call = client(heard).select('sales', { signal: own.signal })
    // The reason given to abort comes back unchanged, and the network is not blamed for a request
    // the caller ended.
    own.abort(new Error('left the page'))
    await expect(call).rejects.toThrow('left the page')
    expect(heard.onNetworkFailure).not.toHaveBeenCalled()
  })

  it('counts any answer as a working network, and tells of an ended session', async () => {
    // A 401 proves that the server was reached, so it counts as network success and as an ended
    // session together.
    answer = reply('', 401)
    const heard = listeners()
    await expect(client(heard).select('sales')).rejects.toMatchObject({ isUnauthorized: true })
    expect(heard.onNetworkSuccess).toHaveBeenCalledOnce()
    expect(heard.onUnauthorized).toHaveBeenCalledOnce()
    await expect(client(heard).auth('/token', {})).rejects.toMatchObject({ status: 401 })
    // Still once after the second call: a 401 while signing in does not report an ended session.
    expect(heard.onUnauthorized).toHaveBeenCalledOnce()
  })

  // What counts is whether the service itself gave a readable answer. Status 200 doesn't help when
  // the body is a web page or JSON cut short, and a 503 is refused even with a well-formed body.
  it.each([
    ['502: the server behind the proxy is down', '', 502],
    ['503: its database is down', '{"code":"unavailable"}', 503],
    ['520: the proxy could not read what it said', '', 520],
    ['a page of some other system', '<html>', 200],
    ['an answer that was cut', '{"id":"a', 200],
  ])('takes for no answer: %s', async (_case, body, status) => {
    answer = reply(body, status)
    const heard = listeners()
    await expect(client(heard).rpc('post_sale')).rejects.toMatchObject({ isNetwork: true })
    await expect(client(heard).auth('/token', {})).rejects.toMatchObject({ isNetwork: true })
    // One report from the data call and one from the sign-in call.
    expect(heard.onNetworkFailure).toHaveBeenCalledTimes(2)
    expect(heard.onNetworkSuccess).not.toHaveBeenCalled()
  })

  it('waits as long for each piece of an answer as for its beginning, and no longer', async () => {
    vi.useFakeTimers()
    answer = (signal) => {
      let pieces = 0
      const body = new ReadableStream({
        start: (stream) => signal.addEventListener('abort', () => stream.error(signal.reason)),
        async pull(stream) {
          pieces += 1
          // Three pieces come, at 15, 30 and 45 seconds. Then the stream stays open but silent.
          if (pieces > 3) return
          await new Promise((resolve) => setTimeout(resolve, 15_000))
          stream.enqueue(new TextEncoder().encode('['))
        },
      })
      return new Response(body)
    }
    const outcome = vi.fn()
    client().select('sales').catch(outcome)
    // The last piece at 45 seconds starts a new wait of 20, which runs out at 65. So nothing has
    // failed at 64, and the call is given up by 66.
    await vi.advanceTimersByTimeAsync(64_000)
    expect(outcome).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(2_000)
    expect(outcome).toHaveBeenCalledWith(expect.objectContaining({ isNetwork: true }))
  })

  it('does not take the device offline for work behind the scenes', async () => {
    answer = reply('', 504)
    const heard = listeners()
    // The caller still gets the network error; what differs is the listener that hears of it.
    await expect(client(heard).behind.rpc('pos_offline_snapshot')).rejects.toMatchObject({ isNetwork: true })
    expect(heard.onNetworkFailure).not.toHaveBeenCalled()
    expect(heard.onFailureBehind).toHaveBeenCalledOnce()
  })
})

// Each row gives a status, a body, and the message and code expected. The first two share a status
// and a code: Arabic words from the server are trimmed and shown, while other words give way to
// the fixed text for that code. The code may also come as error_code and the words as msg, and a
// numeric code becomes text.
it.each([
  [
    'the server’s Arabic words win',
    409,
    { code: '23505', message: ' رصيد غير كافٍ ' },
    'رصيد غير كافٍ',
    '23505',
  ],
  [
    'the code comes before the status',
    409,
    { code: '23505', message: 'dup' },
    'هذا السجل موجود مسبقاً',
    '23505',
  ],
  [
    'a server fault hides its words',
    502,
    { message: 'boom' },
    'خطأ في الخادم — حاول مرة أخرى بعد قليل',
    undefined,
  ],
  ['other words are shown as they came', 400, { error_code: 'weak', msg: 'Too short' }, 'Too short', 'weak'],
  ['a number is a code too', 400, { code: 7, message: 'x' }, 'x', '7'],
  ['a text is a message', 400, 'plain words', 'plain words', undefined],
  ['nothing said', 418, '', 'خطأ غير متوقع (418)', undefined],
])('explains an answer: %s', (_rule, status, body, message, code) => {
  // Plain texts are passed without JSON quoting, so the parser meets a body that is not JSON, or
  // an empty one.
  const error = parseApiError(status, typeof body === 'string' ? body : JSON.stringify(body))
  expect({ message: error.message, code: error.code }).toEqual({ message, code })
})
