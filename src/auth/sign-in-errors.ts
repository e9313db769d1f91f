/*
 * Turns failed sign-ins into what the form shows: a kind, a message, and sometimes a hint and the
 * field to focus. loginErrorInfo takes the thrown failure, picks the finest code it carries and
 * tries offline, network, the table of refusals and the status in that order, so the first match
 * decides. oauthErrorInfo does the same from a bare code, with a table of its own. An answer that
 * asks for a second factor is read by parseMfaChallenge, and MfaRequiredError carries the result
 * as a failure.
 */
import { z } from 'zod'
import { ApiError } from '#src/core/api-error.ts'
import type { LoginErrorInfo, LoginErrorKind, MfaChallenge } from '#src/core/session-manager.ts'
import { failureMessage } from './failure-message.ts'
import { isPasswordEnough } from './offline-ways.ts'

/** The password was right, and a code of the authenticator app is wanted as well. */
export class MfaRequiredError extends ApiError {
  readonly challenge: MfaChallenge

  constructor(challenge: MfaChallenge) {
    // The code has an entry among the refusals without a fixed message, so loginErrorInfo answers
    // with kind 'mfa' and this very text.
    super('هذا الحساب محمي بالتحقق الثنائي — أدخل رمز تطبيق المصادقة', 200, 'mfa_required')
    this.challenge = challenge
  }
}

/**
 * The token alone is required; the rest may be missing or null. A field of the wrong type fails
 * the whole answer.
 */
const mfaAnswer = z.object({
  mfa_token: z.string().min(1),
  methods: z.array(z.string()).nullish(),
  email: z.string().nullish(),
  expires_in: z.number().nullish(),
})

/**
 * Null means that the answer is no challenge. An empty or missing list of methods becomes
 * ['totp'], and a missing lifetime becomes 300, while a lifetime of 0 stays 0.
 */
export function parseMfaChallenge(answer: unknown): MfaChallenge | null {
  const parsed = mfaAnswer.safeParse(answer)
  if (!parsed.success) return null
  const { mfa_token, methods, email, expires_in } = parsed.data
  return {
    mfaToken: mfa_token,
    methods: methods?.length ? methods : ['totp'],
    maskedEmail: email ?? null,
    expiresIn: expires_in ?? 300,
  }
}

/** What a refusal means to the user. Without a `message` the service's own words are shown, `otherwise` if it has none. */
type Refusal = Omit<LoginErrorInfo, 'message'> & { message?: string; otherwise?: string }

const wrongPassword: Refusal = {
  kind: 'credentials',
  message: 'البريد الإلكتروني أو كلمة المرور غير صحيحة',
  hint: 'تأكد من لغة لوحة المفاتيح وحالة الأحرف',
  focus: 'password',
}
/**
 * Has no text of its own, so the service's words are shown, or the caller's fallback if it sent
 * none.
 */
const notMember: Refusal = { kind: 'not_member', focus: 'email' }
const ticketExpired: Refusal = {
  kind: 'mfa_expired',
  otherwise: 'انتهت صلاحية تذكرة الدخول الفوري — سجّل الدخول بالبريد أو عبر Google',
  focus: 'email',
}

/**
 * Keyed by the service's code. Several codes share one object, so a change to wrongPassword,
 * notMember or ticketExpired reaches each code that names it.
 */
const refusals: Record<string, Refusal> = {
  invalid_credentials: wrongPassword,
  invalid_grant: wrongPassword,
  account_locked: { kind: 'locked' },
  over_request_rate_limit: { kind: 'locked' },
  ip_blocked: { kind: 'locked' },
  user_banned: { kind: 'banned', message: 'هذا الحساب موقوف — تواصل مع مالك المتجر' },
  email_not_confirmed: { kind: 'unconfirmed' },
  not_tenant_member: notMember,
  login_scope_denied: notMember,
  portal_staff_not_allowed: notMember,
  pos_staff_not_allowed: notMember,
  login_scope_mismatch: notMember,
  sso_ticket_expired: ticketExpired,
  oauth_ticket_expired: ticketExpired,
  tenant_not_found: { kind: 'tenant_not_found' },
  mfa_required: { kind: 'mfa' },
  mfa_code_invalid: {
    kind: 'mfa_code',
    otherwise: 'الرمز غير صحيح أو منتهٍ',
    hint: 'أدخل الرمز الحالي من تطبيق المصادقة (6 أرقام)',
    focus: 'code',
  },
  mfa_token_invalid: {
    kind: 'mfa_expired',
    otherwise: 'انتهت مهلة التحقق — أعد تسجيل الدخول',
    focus: 'password',
  },
  mfa_locked: { kind: 'locked' },
}

/** Explains any failed sign-in; `fallback` serves when nothing better is known. */
export function loginErrorInfo(failure: unknown, fallback = 'حدث خطأ أثناء تسجيل الدخول'): LoginErrorInfo {
  if (!(failure instanceof ApiError)) return { kind: 'unknown', message: failureMessage(failure, fallback) }
  const code = refusalCode(failure)
  // Asked before isNetwork, so that a failure coded 'offline' gets its own words even if it counts
  // as a network failure too.
  if (code === 'offline') {
    return {
      kind: 'offline',
      message: 'لا يوجد اتصال بالإنترنت',
      hint: isPasswordEnough()
        ? 'الدخول الجديد يحتاج اتصالاً. من دخل بكلمة مروره على هذا الجهاز من قبل يدخل بها الآن أيضاً.'
        : 'الدخول على هذا الجهاز يحتاج اتصالاً.',
    }
  }
  if (failure.isNetwork) {
    return {
      kind: 'network',
      message: 'تعذّر الاتصال بخادم الدخول',
      hint: isPasswordEnough()
        ? 'تحقق من الإنترنت ثم أعد المحاولة. من دخل بكلمة مروره على هذا الجهاز من قبل يدخل بها الآن أيضاً.'
        : 'تحقق من الإنترنت ثم أعد المحاولة',
    }
  }
  // Stands before the status check, so a known code keeps its meaning even with a 503. The own-key
  // check matters because the code comes from outside: 'constructor' would otherwise find an
  // inherited function.
  if (Object.hasOwn(refusals, code)) {
    const { message, otherwise, ...rest } = refusals[code] as Refusal
    // A fixed message beats the service's words, and those beat `otherwise`. So invalid_grant
    // shows the fixed password text whatever was sent, account_locked shows the sent 'حتى 10:30',
    // and mfa_code_invalid with an empty message shows its `otherwise`.
    return { ...rest, message: message ?? (failure.message || otherwise || fallback) }
  }
  // A failure without a status counts as 0 and falls through to 'unknown'.
  if ((failure.status ?? 0) >= 500) {
    return { kind: 'server', message: 'خطأ في الخادم — حاول مرة أخرى بعد قليل' }
  }
  return { kind: 'unknown', message: failure.message || fallback }
}

/** The service knows this person and keeps them out of the store, whatever they type. */
export const isDismissal = (failure: unknown): failure is ApiError =>
  failure instanceof ApiError && ['user_banned', 'not_tenant_member'].includes(refusalCode(failure))

/** The service's finer code, which stands in the answer's body, before the general one. */
function refusalCode({ details, code }: ApiError): string {
  // The body can have any shape, so the finer code counts only as a non-empty string. With code
  // 'invalid_grant' and error_code 'mfa_token_invalid' the result is the latter; without either it
  // is '', which matches no refusal.
  const finer = (details as { error_code?: unknown } | null | undefined)?.error_code
  return (typeof finer === 'string' && finer) || code || ''
}

const timedOut = 'انتهت مهلة جلسة التحقق — يرجى إعادة المحاولة.'

const externalOutcomes: Record<string, [LoginErrorKind, string]> = {
  cancelled: ['unknown', 'تم إلغاء عملية تسجيل الدخول الخارجي.'],
  google_disabled: ['unknown', 'الدخول عبر Google غير مفعّل حالياً في إعدادات المنصة.'],
  microsoft_disabled: ['unknown', 'الدخول عبر Microsoft غير مفعّل حالياً في إعدادات المنصة.'],
  signup_disabled: [
    'not_member',
    'هذا البريد غير مسجّل بعد في هذا المتجر — اطلب من مالك المتجر إضافتك في قسم الموظفين أولاً.',
  ],
  state_expired: ['mfa_expired', timedOut],
  state_mismatch: ['mfa_expired', timedOut],
  user_banned: ['banned', 'هذا الحساب موقوف — تواصل مع مالك المتجر.'],
}

/** Explains the code that a sign-in with Google or Microsoft came back with; nothing for an empty one. */
export function oauthErrorInfo(code: string): LoginErrorInfo | null {
  if (!code) return null
  // For an unlisted code the left side is false, and the default pair is taken apart instead.
  const [kind, message] = (Object.hasOwn(externalOutcomes, code) && externalOutcomes[code]) || [
    'unknown',
    'تعذّر إتمام المصادقة الخارجية — حاول مجدداً.',
  ]
  return { kind: kind as LoginErrorKind, message }
}
