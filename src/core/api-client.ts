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
  onNetworkSuccess?: () => void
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

type Reply = { data: unknown; response: Response }

const json = 'application/json; charset=utf-8'

/**
 * So answers a proxy while the server behind it is down, and the server while its database is. Nobody has decided
 * anything, and a posting may have been done: it is as if no answer had come.
 */
const assertAnswered = ({ status }: Response) => {
  if (status >= 502 && status <= 504) throw new Error(`The server is out of reach (${status})`)
}

/** Every exchange with the server passes through here. It never retries: the query cache does. */
export class ApiClient {
  readonly cfg: PlatformConfig
  private readonly token: () => string | null
  private readonly beforeRequest: ApiClientOptions['beforeRequest']
  private readonly onUnauthorized: (() => void) | undefined
  private readonly onNetworkFailure: (() => void) | undefined
  private readonly onNetworkSuccess: (() => void) | undefined
  private readonly offlineGate: (() => boolean) | undefined
  private readonly timeoutMs: number

  constructor(cfg: PlatformConfig, token: () => string | null, options: ApiClientOptions = {}) {
    this.cfg = cfg
    this.token = token
    this.beforeRequest = options.beforeRequest
    this.onUnauthorized = options.onUnauthorized
    this.onNetworkFailure = options.onNetworkFailure
    this.onNetworkSuccess = options.onNetworkSuccess
    this.offlineGate = options.offlineGate
    this.timeoutMs = options.timeoutMs ?? 20_000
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
  async send(
    method: string,
    url: string,
    body?: unknown,
    extraHeaders: Record<string, string> = {},
    signal?: AbortSignal,
  ): Promise<Reply> {
    if (this.offlineGate?.()) throw new ApiError(offlineOperationMessage, null, 'offline')
    const renewal = this.beforeRequest?.()
    if (renewal) await renewal
    const limit = timeLimit(this.timeoutMs, signal)
    try {
      const response = await fetch(url, {
        method,
        headers: this.headers(method !== 'GET', extraHeaders),
        signal: limit.signal,
        ...(body !== undefined && { body: JSON.stringify(body) }),
      })
      assertAnswered(response)
      this.onNetworkSuccess?.()
      if (!response.ok) {
        const error = parseApiError(response.status, await bodyOrNothing(response))
        if (error.isUnauthorized) this.onUnauthorized?.()
        throw error
      }
      if (response.status === 204) return { data: undefined, response }
      const text = await readText(response, limit.startAgain)
      return { data: text === '' ? null : JSON.parse(text), response }
    } catch (failure) {
      if (failure instanceof ApiError || failure instanceof SyntaxError || signal?.aborted) throw failure
      this.onNetworkFailure?.()
      throw new ApiError(offlineOperationMessage, null, 'network', failure)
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

  /** A call of the sign-in service. A 401 here is a refused sign-in, so it does not end the session. */
  async auth(path: string, body?: unknown, options: AuthOptions = {}): Promise<unknown> {
    const response = await this.authResponse(path, body, options)
    if (!response.ok) throw parseApiError(response.status, await bodyOrNothing(response))
    const text = await response.text().catch((failure) => this.signInUnreachable(failure))
    return text === '' ? null : JSON.parse(text)
  }

  async authResponse(path: string, body?: unknown, options: AuthOptions = {}): Promise<Response> {
    if (this.offlineGate?.()) {
      throw new ApiError('تعذّر الاتصال بخادم الدخول — لا يوجد اتصال بالإنترنت', null, 'offline')
    }
    const token = options.jwt === undefined ? this.token() : options.jwt
    const limit = timeLimit(options.timeoutMs ?? this.timeoutMs)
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
      // The copy keeps what it reads for the caller, who then waits for nothing more.
      await response.clone().text()
      this.onNetworkSuccess?.()
      return response
    } catch (failure) {
      return this.signInUnreachable(failure)
    } finally {
      limit.release()
    }
  }

  private signInUnreachable(failure: unknown): never {
    this.onNetworkFailure?.()
    throw new ApiError('تعذّر الاتصال بخادم الدخول', null, 'network', failure)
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

/** The status says enough when the line breaks before the explanation has arrived. */
const bodyOrNothing = (response: Response): Promise<string> => response.text().catch(() => '')

/** The limit is for silence: a long list may take its time on a slow line while something still arrives. */
async function readText(response: Response, onPiece: () => void): Promise<string> {
  const reader = response.body?.getReader()
  if (!reader) return response.text()
  const decoder = new TextDecoder()
  let text = ''
  for (;;) {
    const { done, value } = await reader.read()
    if (done) return text + decoder.decode()
    onPiece()
    text += decoder.decode(value, { stream: true })
  }
}

/** Aborts after the time-out, or with the caller's own signal. Older tablets lack `AbortSignal.any`. */
function timeLimit(timeoutMs: number, callerSignal?: AbortSignal) {
  const controller = new AbortController()
  const start = () =>
    setTimeout(() => controller.abort(new DOMException('Timed out', 'TimeoutError')), timeoutMs)
  let timer = start()
  const abort = () => controller.abort(callerSignal?.reason)
  if (callerSignal?.aborted) abort()
  callerSignal?.addEventListener('abort', abort)
  return {
    signal: controller.signal,
    startAgain() {
      clearTimeout(timer)
      timer = start()
    },
    release() {
      clearTimeout(timer)
      callerSignal?.removeEventListener('abort', abort)
    },
  }
}
