/*
 * Fetches the code and opens the local database at the first input on the page, so that the
 * sign-in finds them ready.
 */
import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { openOfflineDb } from '#src/offline/database.ts'

/** Loads the application while somebody types their password: a cheap till needs seconds for it. */
export function useLoadingWhileTyping(): void {
  const from = (useLocation().state as { from?: unknown } | null)?.from
  useEffect(() => {
    const load = () => void loadApplication(from)
    // Input events bubble, so any field sets it off, once per effect run.
    document.addEventListener('input', load, { once: true })
    return () => document.removeEventListener('input', load)
  }, [from])
}

async function loadApplication(goal: unknown): Promise<void> {
  try {
    // Only the first two results are used; the others are there to be loaded.
    const [{ loadPage }, { pageKey }] = await Promise.all([
      import('../routes/route-table.ts'),
      import('#src/extensions/menu-tree.ts'),
      import('../routes/authenticated-routes.tsx'),
      import('./open-store.ts'),
      openOfflineDb(),
    ])
    if (typeof goal === 'string') await loadPage(pageKey(goal))
  } catch (failure) {
    console.warn('The application is loaded after the sign-in', failure)
  }
}
