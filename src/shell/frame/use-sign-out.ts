import { useCallback } from 'react'
import { useNavigate } from 'react-router'
import { useLockStore } from '#src/auth/lock-store.ts'
import { useAuth } from '#src/core/runtime.tsx'
import { teardownExtensions } from '#src/extensions/boot.ts'
import { mayLeavePage } from '../routes/leave-guard.tsx'
import { shellTabsStore } from './tabs-store.ts'

/** The one way out of the application, for every button that signs out. */
export function useShellSignOut(): () => Promise<void> {
  const auth = useAuth()
  const navigate = useNavigate()
  return useCallback(async () => {
    // Over a locked screen somebody else decides, who may not see what lies below.
    if (!useLockStore.getState().locked && !(await mayLeavePage())) return
    teardownExtensions()
    await auth.signOut()
    shellTabsStore.getState().resetForLogout()
    await navigate('/login', { replace: true })
  }, [auth, navigate])
}
