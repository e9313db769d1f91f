import { useCallback } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '#src/core/runtime.tsx'
import { teardownExtensions } from '#src/extensions/boot.ts'
import { shellTabsStore } from './tabs-store.ts'

/** The one way out of the application, for every button that signs out. */
export function useShellSignOut(): () => Promise<void> {
  const auth = useAuth()
  const navigate = useNavigate()
  return useCallback(async () => {
    teardownExtensions()
    await auth.signOut()
    shellTabsStore.getState().resetForLogout()
    await navigate('/login', { replace: true })
  }, [auth, navigate])
}
