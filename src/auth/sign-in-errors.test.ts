/*
 * Runs one table of failures through loginErrorInfo and a few codes through oauthErrorInfo. The
 * table passes 'ثم' as the fallback, so a row that expects it shows that neither the code nor the
 * failure had words of its own. toMatchObject compares just the fields a row names, which is why
 * several rows check the kind alone.
 */
import { expect, it } from 'vitest'
import { ApiError } from '#src/core/api-error.ts'
import { loginErrorInfo, oauthErrorInfo } from './sign-in-errors.ts'

it.each<[string, unknown, object]>([
  [
    'the finer code in the answer wins',
    new ApiError('', 400, 'invalid_grant', { error_code: 'mfa_token_invalid' }),
    { kind: 'mfa_expired', focus: 'password', message: 'انتهت مهلة التحقق — أعد تسجيل الدخول' },
  ],
  ['known to be offline', new ApiError('x', null, 'offline'), { kind: 'offline' }],
  ['no answer', new ApiError('x', null, 'network'), { kind: 'network' }],
  ['a broken service', new ApiError('x', 503, 'whatever'), { kind: 'server' }],
  ['a refusal without words', new ApiError('', 422), { kind: 'unknown', message: 'ثم' }],
  ['a failure of the page', new Error(''), { kind: 'unknown', message: 'ثم' }],
  ['no error at all', undefined, { kind: 'unknown', message: 'ثم' }],
  [
    "the service's own words",
    new ApiError('حتى 10:30', 429, 'account_locked'),
    { kind: 'locked', message: 'حتى 10:30' },
  ],
  [
    'a code that every record has',
    new ApiError('قال', 400, 'constructor'),
    { kind: 'unknown', message: 'قال' },
  ],
])('%s', (_rule, failure, info) => {
  expect(loginErrorInfo(failure, 'ثم')).toMatchObject(info)
})

it('explains an outside sign-in that came back without a ticket', () => {
  expect(oauthErrorInfo('')).toBeNull()
  expect(oauthErrorInfo('state_mismatch')?.kind).toBe('mfa_expired')
  // Every object inherits toString, so a plain lookup would find a function here; the own-key
  // check leads to the default instead.
  expect(oauthErrorInfo('toString')?.kind).toBe('unknown')
})
