import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { isDismissal } from './sign-in-errors.ts'

/**
 * Asks the service whether the password is right, without a new session. It fails when the service cannot say, and when
 * it keeps the person out of the store.
 */
export async function verifyPassword(
  api: ApiClient,
  email: string,
  password: string,
  tenantSlug?: string | null,
): Promise<boolean> {
  try {
    await api.auth('/token?grant_type=password', {
      email,
      password,
      surface: 'pos',
      ...(tenantSlug && { tenant_slug: tenantSlug }),
      verify_only: true,
    })
    return true
  } catch (failure) {
    if (isDismissal(failure)) throw failure
    if (failure instanceof ApiError && [400, 401, 403].includes(failure.status ?? 0)) return false
    throw failure
  }
}
