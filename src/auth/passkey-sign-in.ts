/*
 * Signs in with a browser passkey in three steps: fetch a challenge, let the browser sign it, send
 * the result back for checking. The `challenge_id` from the first answer ties the last call to it,
 * and failures on the browser's side become `ApiError`s with a message for the user.
 */
import { z } from 'zod'
import { ApiError } from '#src/core/api-error.ts'
import { readAnswer } from './read-answer.ts'
import type { SignInCall } from './sign-in-call.ts'
import { getAssertion, type RequestOptionsJson } from './webauthn.ts'

const loginOptions = z.object({
  options: z.custom<RequestOptionsJson>(
    (value) => typeof (value as { challenge?: unknown } | null)?.challenge === 'string',
  ),
  challenge_id: z.string().min(1),
  scoped: z.boolean().nullish(),
  credential_count: z.number().nullish(),
})

/** Signs in with a passkey of the browser; answers what the service said. Without an e-mail any of the store's serves. */
export async function passkeySignIn(call: SignInCall, email = ''): Promise<unknown> {
  if (typeof globalThis.PublicKeyCredential !== 'function') {
    throw new ApiError('هذا المتصفح لا يدعم مفاتيح المرور', 400, 'unsupported')
  }
  const typed = email.trim()
  const { options, challenge_id, scoped, credential_count } = readAnswer(
    loginOptions,
    await call('/passkeys/login/options', typed ? { email: typed } : {}),
  )
  // Stops before the browser's prompt when the store has no keys at all. A missing count is not
  // zero and goes on.
  if (scoped && credential_count === 0) {
    throw new ApiError(
      'لا مفاتيح مرور مسجَّلة لمستخدمي هذا المتجر — ادخل بكلمة المرور ثم أضف مفتاحاً من «الأمان»',
      400,
      'no_passkeys',
    )
  }
  const response = await getAssertion(options).catch((failure) => {
    throw assertionError(failure)
  })
  if (!response) throw new ApiError('لم يُختر مفتاح', 400, 'cancelled')
  return call('/passkeys/login/verify', { challenge_id, response }, { withDevice: true })
}

const messages: Record<string, string> = {
  NotAllowedError: 'أُلغيت العملية أو انتهت مهلتها — حاول مرة أخرى',
  SecurityError: 'المتصفح رفض العملية لهذا النطاق — افتح المتجر عبر HTTPS',
}

function assertionError(failure: unknown): ApiError {
  // The error's name picks the message and also serves as the code; anything that is not an
  // `Error` gets the general message and no code.
  const name = failure instanceof Error ? failure.name : ''
  return new ApiError(messages[name] ?? 'تعذّر استخدام مفتاح المرور', 400, name || undefined)
}
