import { createContext, useContext } from 'react'
import { ApiClient } from './api-client.ts'
import { ApiError, offlineOperationMessage } from './api-error.ts'
import { useAppStore } from './app-store.ts'
import type { PlatformConfig } from './config.ts'
import { compareClocks } from './server-clock.ts'
import { isSessionExpiring } from './session.ts'
import type { SessionManager } from './session-manager.ts'
import { getSyncEngine } from './sync-status.ts'

export type Runtime = { cfg: PlatformConfig; api: ApiClient; auth: SessionManager }

/** Joins the page's configuration, server client and session manager. The manager is built by the caller: it lives above the core. */
export function createRuntime(
  cfg: PlatformConfig,
  buildSessionManager: (api: ApiClient, tenantSlug: string | null) => SessionManager,
): Runtime {
  const store = useAppStore.getState
  let auth: SessionManager | null = null

  async function renewSession() {
    // The cart hangs on the session: whoever has lost it stays, and gives the password when the customer has gone. Only
    // one that could never be renewed ends here.
    const outcome = await auth?.refresh()
    if (outcome === 'refused' && auth?.accessToken) await auth.signOut(false)
  }

  async function prepareSession() {
    if (auth?.accessToken) await auth.refresh()
    // The server would refuse whom it has not confirmed. As without a connection, the till can go on by itself.
    if (auth?.session && !auth.accessToken && getSyncEngine()) {
      throw new ApiError(offlineOperationMessage, null, 'offline')
    }
  }

  const api = new ApiClient(cfg, () => auth?.accessToken ?? null, {
    beforeRequest: () =>
      auth?.session && (!auth.accessToken || isSessionExpiring(auth.session)) ? prepareSession() : undefined,
    onUnauthorized: () => void renewSession(),
    onNetworkFailure: () => store().setOnline(false),
    onFailureBehind: () => void getSyncEngine()?.makeSure(),
    onNetworkSuccess: (response, askedAt) => {
      compareClocks(response.headers.get('Date'), askedAt)
      if (!store().online) store().setOnline(true)
    },
    // Without an engine nobody would notice the connection's return, so requests themselves must find out.
    offlineGate: () => getSyncEngine() !== null && !store().online,
  })

  auth = buildSessionManager(api, cfg.tenantSlug)
  auth.subscribe((session) => store().setSession(session))
  return { cfg, api, auth }
}

export const RuntimeContext = createContext<Runtime | null>(null)

export function useRuntime(): Runtime {
  const runtime = useContext(RuntimeContext)
  if (!runtime) throw new Error('RuntimeContext مفقود — غلّف الشجرة بـ <RuntimeContext.Provider>')
  return runtime
}

export const useApi = (): ApiClient => useRuntime().api

export const useAuth = (): SessionManager => useRuntime().auth

export const useConfig = (): PlatformConfig => useRuntime().cfg
