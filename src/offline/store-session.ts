import { isSupportPreview } from '#src/auth/support-preview.ts'
import { ApiClient } from '#src/core/api-client.ts'
import { ApiError, apiErrorMessage } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { isConfirmed, type Session, sessionTenantId } from '#src/core/session.ts'
import { type TillRights, tillRights } from '#src/core/till-rights.ts'
import type { OutboxOp } from './outbox-op.ts'

const rightsOnline = (): TillRights =>
  tillRights({ session: useAppStore.getState().session, line: true, locked: false, serving: false })

/** False for somebody whom this device alone has recognised: the till works on its own until they give their password. */
export const isWelcome = (): boolean => rightsOnline().works !== 'device'

/**
 * The server books to the store that the token names, so one store's work never goes out under a session of another.
 * Nor is it tried without a session: the refusals would only make it wait longer after the next sign-in.
 */
export function missingSession(tenantId: string): ApiError | null {
  const { session } = useAppStore.getState()
  const sessionStore = session && sessionTenantId(session)
  if (rightsOnline().posts && !isSupportPreview(session) && (!sessionStore || sessionStore === tenantId))
    return null
  return new ApiError(apiErrorMessage(401), 401, 'no_session')
}

/**
 * Nobody is signed in, or somebody whom this device alone has recognised, and who has still to give their password. Until
 * then nobody's session posts what waits; what its makers have signed goes out on their word alone.
 */
export function speaksByWordAlone(tenantId: string): boolean {
  const { session } = useAppStore.getState()
  if (session === null) return true
  return !isConfirmed(session) && [null, tenantId].includes(sessionTenantId(session))
}

/** Says nothing of who is signed in, and waits for no session. */
export const asNobody = ({ cfg }: ApiClient): ApiClient => new ApiClient(cfg, () => null)

/**
 * Under whose authority a document goes out. Its maker's session serves best; while somebody else is signed in, the
 * maker's signature does. What nobody signed is tried as it is: an admin may post for others.
 */
export const authorityFor = (
  { userId, signed }: Pick<OutboxOp, 'userId' | 'signed'>,
  session: Session | null,
): 'session' | 'signature' => (signed && userId !== session?.user.id ? 'signature' : 'session')
