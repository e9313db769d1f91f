import { ApiError, apiErrorMessage } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { sessionTenantId } from '#src/core/session.ts'

/**
 * The server books to the store that the token names, so one store's work never goes out under a session of another.
 * Nor is it tried without a session: the refusals would only make it wait longer after the next sign-in.
 */
export function missingSession(tenantId: string): ApiError | null {
  const { session } = useAppStore.getState()
  const sessionStore = session && sessionTenantId(session)
  if (session && (!sessionStore || sessionStore === tenantId)) return null
  return new ApiError(apiErrorMessage(401), 401, 'no_session')
}
