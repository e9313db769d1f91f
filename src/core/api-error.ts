export const offlineOperationMessage =
  'لا يوجد اتصال بالإنترنت — هذه العملية تحتاج اتصالاً (البيع وحده يستمر بلا اتصال وتُرحَّل فواتيره عند العودة)'

/** The one error type of everything that talks to the server. Its message is meant for the user. */
export class ApiError extends Error {
  /** The HTTP status; null when no answer came (no network, time-out, or known to be offline). */
  readonly status: number | null
  /** The server's code, or the client's own: `network`, `offline`, `no_filter`. */
  readonly code: string | undefined
  readonly details: unknown

  constructor(message: string, status: number | null = null, code?: string, details?: unknown) {
    super(message)
    this.name = 'ApiError'
    this.status = status
    this.code = code
    this.details = details
  }

  get isNetwork(): boolean {
    return this.status === null
  }

  get isUnauthorized(): boolean {
    return this.status === 401
  }
}

const messageByCode: Record<string, string> = {
  invalid_credentials: 'بيانات الدخول غير صحيحة',
  PGRST301: 'ليس لديك صلاحية لهذه العملية',
  '42501': 'ليس لديك صلاحية لهذه العملية',
  '23505': 'هذا السجل موجود مسبقاً',
  '23503': 'لا يمكن الحذف — السجل مرتبط بسجلات أخرى',
  PGRST116: 'السجل غير موجود',
}

const messageByStatus: Record<number, string> = {
  401: 'انتهت الجلسة — أعد تسجيل الدخول',
  403: 'ليس لديك صلاحية لهذه العملية',
  404: 'المسار أو السجل غير موجود',
  409: 'تعارض في البيانات — أعد التحميل ثم حاول مجدداً',
  429: 'محاولات كثيرة — انتظر قليلاً ثم أعد المحاولة',
}

/** What the user reads: the server's own words when they are Arabic, else ours by code, then by status. */
export function apiErrorMessage(status: number, code?: string, serverMessage?: string): string {
  const own = serverMessage?.trim() ?? ''
  if (/[\u0600-\u06FF]/.test(own)) return own
  if (code !== undefined && Object.hasOwn(messageByCode, code)) return messageByCode[code] as string
  const known = messageByStatus[status]
  if (known) return known
  if (status >= 500) return 'خطأ في الخادم — حاول مرة أخرى بعد قليل'
  return own || `خطأ غير متوقع (${status})`
}

/** Builds the error of an answer outside 200-299 from its status and body. */
export function parseApiError(status: number, body: string): ApiError {
  const answer = readObject(body)
  if (!answer) {
    return new ApiError(apiErrorMessage(status, undefined, body), status)
  }
  const code =
    typeof answer.code === 'string' ? answer.code : firstPresent(answer.error_code, answer.code)?.toString()
  const said = firstPresent(answer.message, answer.msg, answer.error_description, answer.error)
  const message = said === undefined ? undefined : typeof said === 'string' ? said : JSON.stringify(said)
  const details = firstPresent(answer.details, answer.hint) ?? answer
  return new ApiError(apiErrorMessage(status, code, message), status, code, details)
}

function readObject(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text)
    return typeof value === 'object' && value !== null && !Array.isArray(value)
      ? (value as Record<string, unknown>)
      : null
  } catch {
    return null
  }
}

function firstPresent(...values: unknown[]): NonNullable<unknown> | undefined {
  return values.find((value) => value !== undefined && value !== null) as NonNullable<unknown> | undefined
}
