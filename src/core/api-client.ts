import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { ApiError, offlineOperationMessage, parseApiError } from './api-error.ts'
import type { PlatformConfig } from './config.ts'

export type ProcedureName = keyof ProcedureArgs

/**
 * Column → operator text: `eq.5`, `is.true`, `in.(pending,deposited)`, `not.is.null`, `ilike.*rice*`.
 * The keys `or` and `and` hold a list of conditions in parentheses.
 */
export type Filters = Record<string, string>

export type SelectOptions = {
  select?: string
  filters?: Filters
  order?: string
  limit?: number
  offset?: number
  signal?: AbortSignal
}

export type PageOptions = {
  select?: string
  filters?: Filters
  order?: string
  /** Indexes of the first and the last row, counted from 0. */
  from: number
  to: number
  signal?: AbortSignal
}

export type ApiClientOptions = {
  /** Awaited before each request of tables and procedures: renews a token that the server would refuse. */
  beforeRequest?: () => Promise<unknown> | undefined
  onUnauthorized?: () => void
  onNetworkFailure?: () => void
  /** The same of a request behind the scenes. */
  onFailureBehind?: () => void
  /** `askedAt` is this device's time before the request left. */
  onNetworkSuccess?: (response: Response, askedAt: number) => void
  /** True while requests must not start. */
  offlineGate?: () => boolean
  timeoutMs?: number
}

export type AuthOptions = {
  /** Null sends the anonymous key; left out, the signed-in user's token is sent. */
  jwt?: string | null
  method?: string
  timeoutMs?: number
}

/** How long anybody waits for the server. */
export const answerLimitMs = 20_000

type Reply = { data: unknown; response: Response }

/** Sends a request as `fetch` does. */
export type Asker = (url: string, request: RequestInit) => Promise<Response>

type Call = {
  method: string
  url: string
  body: unknown
  extraHeaders?: Record<string, string>
  signal?: AbortSignal | undefined
}

const json = 'application/json; charset=utf-8'

/**
 * So answers a proxy while the server behind it is down, and the server while its database is. Nobody has decided
 * anything, and a posting may have been done: it is as if no answer had come. So is a page that is no JSON.
 */
const assertAnswered = ({ status }: Response) => {
  if (status >= 502) throw new Error(`The server is out of reach (${status})`)
}

const parseAnswer = (text: string): unknown => (text === '' ? null : JSON.parse(text))

/** Every exchange with the server passes through here. It never retries: the query cache does. */
export class ApiClient {
  readonly cfg: PlatformConfig
  private readonly token: () => string | null
  private readonly options: ApiClientOptions

  constructor(cfg: PlatformConfig, token: () => string | null, options: ApiClientOptions = {}) {
    this.cfg = cfg
    this.token = token
    this.options = options
  }

  /** The same, for work that nobody waits for: that it fails does not take the device offline. */
  get behind(): ApiClient {
    const { onNetworkFailure, onFailureBehind, ...options } = this.options
    return new ApiClient(this.cfg, this.token, {
      ...options,
      ...(onFailureBehind && { onNetworkFailure: onFailureBehind }),
    })
  }

  get apiOrigin(): string {
    return this.cfg.apiUrl
  }

  headers(write = false, extra: Record<string, string> = {}): Record<string, string> {
    return {
      apikey: this.cfg.anonKey,
      Authorization: `Bearer ${this.token() || this.cfg.anonKey}`,
      Accept: 'application/json',
      'Accept-Profile': 'public',
      'Content-Type': json,
      ...(write && { 'Content-Profile': 'public', Prefer: 'return=representation' }),
      ...extra,
    }
  }

  /** The request that all others are made of. `data` is undefined for 204 and null for an empty body. */
  send(
    method: string,
    url: string,
    body?: unknown,
    extraHeaders: Record<string, string> = {},
    signal?: AbortSignal,
  ): Promise<Reply> {
    return this.exchange({ method, url, body, extraHeaders, signal }, async (response, limit) => ({
      data: response.status === 204 ? undefined : parseAnswer(await readBody(response, limit)),
      response,
    }))
  }

  private async exchange<T>(
    { method, url, body, extraHeaders, signal }: Call,
    read: (response: Response, limit: TimeLimit) => Promise<T>,
    ask: Asker = fetch,
  ): Promise<T> {
    if (this.options.offlineGate?.()) throw new ApiError(offlineOperationMessage, null, 'offline')
    const renewal = this.options.beforeRequest?.()
    if (renewal) await renewal
    const limit = timeLimit(this.options.timeoutMs, signal)
    const askedAt = Date.now()
    try {
      const response = await ask(url, {
        method,
        headers: this.headers(method !== 'GET', extraHeaders),
        signal: limit.signal,
        ...(body !== undefined && { body: JSON.stringify(body) }),
      })
      assertAnswered(response)
      if (!response.ok) {
        this.options.onNetworkSuccess?.(response, askedAt)
        const error = parseApiError(response.status, await readBody(response, limit).catch(nothing))
        if (error.isUnauthorized) this.options.onUnauthorized?.()
        throw error
      }
      const answer = await read(response, limit)
      this.options.onNetworkSuccess?.(response, askedAt)
      return answer
    } catch (failure) {
      if (failure instanceof ApiError || signal?.aborted) throw failure
      throw this.unanswered(offlineOperationMessage, failure)
    } finally {
      limit.release()
    }
  }

  async select(table: string, options: SelectOptions = {}): Promise<unknown[]> {
    const { select = '*', filters = {}, order, limit, offset, signal } = options
    const query = encodeQuery({
      select,
      ...filters,
      ...(order && { order }),
      ...(limit !== undefined && { limit }),
      ...(offset !== undefined && { offset }),
    })
    const { data } = await this.send('GET', `${this.cfg.restUrl}/${table}?${query}`, undefined, {}, signal)
    return asList(data)
  }

  async page(table: string, options: PageOptions): Promise<{ rows: unknown[]; total: number | null }> {
    const { select = '*', filters = {}, order, from, to, signal } = options
    const query = encodeQuery({ select, ...filters, ...(order && { order }) })
    const { data, response } = await this.send(
      'GET',
      `${this.cfg.restUrl}/${table}?${query}`,
      undefined,
      countedRange(from, to),
      signal,
    )
    return { rows: asList(data), total: totalOf(response) }
  }

  async count(table: string, filters: Filters = {}): Promise<number> {
    const query = encodeQuery({ select: 'id', ...filters })
    const { response } = await this.send(
      'GET',
      `${this.cfg.restUrl}/${table}?${query}`,
      undefined,
      countedRange(0, 0),
    )
    return totalOf(response) ?? 0
  }

  async insert(
    table: string,
    rows: object | readonly object[],
    options: { upsert?: boolean } = {},
  ): Promise<unknown[]> {
    const headers: Record<string, string> = options.upsert
      ? { Prefer: 'return=representation,resolution=merge-duplicates' }
      : {}
    const { data } = await this.send('POST', `${this.cfg.restUrl}/${table}`, rows, headers)
    if (Array.isArray(data)) return data
    return typeof data === 'object' && data !== null ? [data] : []
  }

  async update(table: string, patch: object, filters: Filters): Promise<unknown[]> {
    assertFiltered(filters, 'تحديث بلا شرط مرفوض')
    const { data } = await this.send('PATCH', `${this.cfg.restUrl}/${table}?${encodeQuery(filters)}`, patch)
    return asList(data)
  }

  /** Answers how many rows went. */
  async delete(table: string, filters: Filters): Promise<number> {
    assertFiltered(filters, 'حذف بلا شرط مرفوض')
    const { data } = await this.send('DELETE', `${this.cfg.restUrl}/${table}?${encodeQuery(filters)}`)
    return asList(data).length
  }

  /**
   * The reply as it came: a row, a list, a scalar; null for an empty body. A posting whose arguments carry no
   * identifier of their own passes a key, made once per confirmed dialog: a repeat then posts nothing twice.
   */
  async rpc<Name extends ProcedureName>(
    name: Name,
    args?: ProcedureArgs[Name],
    signal?: AbortSignal,
    idempotencyKey?: string,
  ): Promise<unknown> {
    const headers: Record<string, string> = idempotencyKey ? { 'Idempotency-Key': idempotencyKey } : {}
    const { data } = await this.send('POST', `${this.cfg.restUrl}/rpc/${name}`, args ?? {}, headers, signal)
    return data
  }

  /**
   * A procedure whose answer is too long for the page: `ask` sends the request from elsewhere, and `read` waits for what
   * becomes of the answer there. It calls `goesOn` whenever a part has come, or the time runs out.
   */
  rpcElsewhere<T>(name: ProcedureName, ask: Asker, read: (goesOn: () => void) => Promise<T>): Promise<T> {
    const call = { method: 'POST', url: `${this.cfg.restUrl}/rpc/${name}`, body: {} }
    return this.exchange(call, (_, limit) => read(limit.startAnew), ask)
  }

  /** A call of the sign-in service. A 401 here is a refused sign-in, so it does not end the session. */
  async auth(path: string, body?: unknown, options: AuthOptions = {}): Promise<unknown> {
    const response = await this.authResponse(path, body, options)
    const text = await response.text()
    if (!response.ok) throw parseApiError(response.status, text)
    return parseAnswer(text)
  }

  /** The answer has arrived whole by then, and is the sign-in service's own. */
  async authResponse(path: string, body?: unknown, options: AuthOptions = {}): Promise<Response> {
    if (this.options.offlineGate?.()) {
      throw new ApiError('تعذّر الاتصال بخادم الدخول — لا يوجد اتصال بالإنترنت', null, 'offline')
    }
    const token = options.jwt === undefined ? this.token() : options.jwt
    const limit = timeLimit(options.timeoutMs ?? this.options.timeoutMs)
    const askedAt = Date.now()
    try {
      const response = await fetch(`${this.cfg.authUrl}${path}`, {
        method: options.method ?? 'POST',
        headers: {
          apikey: this.cfg.anonKey,
          Authorization: `Bearer ${token || this.cfg.anonKey}`,
          'Content-Type': json,
          Accept: 'application/json',
        },
        signal: limit.signal,
        ...(body !== undefined && { body: JSON.stringify(body) }),
      })
      assertAnswered(response)
      const text = await readBody(response, limit)
      if (response.ok) parseAnswer(text)
      this.options.onNetworkSuccess?.(response, askedAt)
      return new Response(text || null, response)
    } catch (failure) {
      throw this.unanswered('تعذّر الاتصال بخادم الدخول', failure)
    } finally {
      limit.release()
    }
  }

  private unanswered(message: string, failure: unknown): ApiError {
    this.options.onNetworkFailure?.()
    return new ApiError(message, null, 'network', failure)
  }
}

/** Operator texts such as `in.(a,b)` and `ilike.*x*` travel literally; everything else is percent-encoded. */
export function encodeQuery(entries: Record<string, string | number>): string {
  const encode = (text: string | number) =>
    encodeURIComponent(text).replace(/%2C|%3A/g, (code) => (code === '%2C' ? ',' : ':'))
  return Object.entries(entries)
    .map(([key, value]) => `${encode(key)}=${encode(value)}`)
    .join('&')
}

function assertFiltered(filters: Filters, message: string): void {
  if (Object.keys(filters).length === 0) throw new ApiError(message, 400, 'no_filter')
}

const countedRange = (from: number, to: number) => ({
  Prefer: 'count=exact',
  'Range-Unit': 'items',
  Range: `${from}-${to}`,
})

/** The number after the slash of `0-24/130`; null when the server did not count. */
function totalOf(response: Response): number | null {
  const text = response.headers.get('Content-Range')?.split('/').at(-1) ?? ''
  return /^\d+$/.test(text) ? Number(text) : null
}

const asList = (data: unknown): unknown[] => (Array.isArray(data) ? data : [])

/** For a refusal: its status says enough when the line breaks before the explanation has arrived. */
const nothing = () => ''

/** A long list may take its time on a slow line, but no piece of it longer than the limit. */
async function readBody(response: Response, limit: TimeLimit): Promise<string> {
  const reader = response.body?.getReader()
  const decoder = new TextDecoder()
  let text = ''
  for (;;) {
    const { done, value } = (await reader?.read()) ?? { done: true }
    if (done) return text + decoder.decode()
    text += decoder.decode(value, { stream: true })
    limit.startAnew()
  }
}

type TimeLimit = ReturnType<typeof timeLimit>

/** Aborts after the time-out, or with the caller's own signal. Older tablets lack `AbortSignal.any`. */
function timeLimit(timeoutMs = answerLimitMs, callerSignal?: AbortSignal) {
  const controller = new AbortController()
  const start = () =>
    setTimeout(() => controller.abort(new DOMException('Timed out', 'TimeoutError')), timeoutMs)
  let timer = start()
  const abort = () => controller.abort(callerSignal?.reason)
  if (callerSignal?.aborted) abort()
  callerSignal?.addEventListener('abort', abort)
  return {
    signal: controller.signal,
    startAnew() {
      clearTimeout(timer)
      timer = start()
    },
    release() {
      clearTimeout(timer)
      callerSignal?.removeEventListener('abort', abort)
    },
  }
}
