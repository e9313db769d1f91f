import { isPassing } from '../database/outage.ts'
import { logLine } from '../log.ts'
import { Refusal } from '../refusal.ts'

/** What every failed request answers: the client tells failures apart by status and code. */
export interface Failure {
  status: number
  body: { code: string; message: string; details: unknown; hint: null }
}

/** What the log says beside a failure. */
export interface Asked {
  /** The request's own number, which the caller may quote to us. */
  id: string
  /** The name in the store's address. */
  store: string
  request: string
  /** Nobody has sent anything: the server posts by itself, and whatever the database refuses is ours to mend. */
  isOwnWork?: boolean
  /** The log has the reason already. */
  isTold?: boolean
}

export function failureOf(error: unknown, asked: Asked): Failure {
  const refusal = error instanceof Refusal ? error : refusedByDatabase(error as DatabaseError)
  if (refusal) {
    const { code, message, details } = refusal
    const isOurs = asked.isOwnWork || (asked.request.includes('/rpc/') && oursToMend.test(code))
    if (refusal !== error && isOurs) log(error, asked)
    return { status: refusal.status, body: { code, message, details, hint: null } }
  }
  if (!asked.isTold) log(error, asked)
  const mayPass = isPassing(error)
  return {
    status: mayPass ? 503 : 500,
    body: {
      code: mayPass ? 'unavailable' : 'internal',
      message: `تعذّر إتمام الطلب في الخادم — حاول مرة أخرى (رقم البلاغ ${asked.id})`,
      details: null,
      hint: null,
    },
  }
}

interface DatabaseError {
  code?: string
  message?: string
  severity?: string
  table?: string
  column?: string
  constraint?: string
  where?: string
  stack?: string
}

/** Procedures check what they are sent: a value that the database still refuses came out of their own statements. */
const oursToMend = /^(22|23502|23514|54)/

function refusedByDatabase(error: DatabaseError): Refusal | null {
  const code = error?.severity ? (error.code ?? '') : ''
  const details = error?.column ?? error?.constraint ?? null
  switch (code) {
    case '23505':
      return new Refusal('هذا السجل موجود مسبقاً', { status: 409, code, details })
    case '23503':
      return new Refusal(
        /^insert or update/.test(error.message ?? '')
          ? 'السجل المشار إليه غير موجود'
          : 'لا يمكن الحذف — السجل مرتبط بسجلات أخرى',
        { status: 409, code, details },
      )
    case '55P03':
      return new Refusal('الدفاتر مشغولة بعملية طويلة — حاول بعد قليل', { status: 409, code: 'books_busy' })
    case 'VS401':
      return new Refusal('انتهت الجلسة — أعد تسجيل الدخول', { status: 401, code: 'session_ended' })
    case '42501':
      return new Refusal('ليس لديك صلاحية لهذه العملية', { status: 403, code })
    case '57014':
      return new Refusal('الطلب أكبر من أن يُنجز في وقته — ضيّق البحث أو الفترة', { status: 422, code })
    case 'P0001':
      return new Refusal(error.message ?? '', { code, details })
  }
  // A text too long for its index, or JSON too deep to be read.
  if (code.startsWith('54')) return new Refusal('البيانات المرسلة أكبر من المسموح', { code, details })
  return /^(21|22|23)/.test(code) ? new Refusal('البيانات المرسلة غير صالحة', { code, details }) : null
}

const log = (error: unknown, { id, store, request }: Asked) =>
  logLine(`[${id}] ${store} ${request}`, describe(error))

/** What is known of the failure without the values that the request carried. */
function describe(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  const { code, table, column, constraint, where } = error as DatabaseError
  const facts = { code, table, column, constraint, where: where?.split('\n')[0] }
  const known = Object.entries(facts).flatMap(([name, value]) => (value ? [`${name}=${value}`] : []))
  // `invalid input syntax for type numeric: "…"`
  const [plain = ''] = code ? error.message.split(': "') : [error.message]
  const trace = error.stack?.replace(error.message, () => plain) ?? plain
  return [trace, ...known].join('\n  ')
}
