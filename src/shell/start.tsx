/*
 * Mounts the application in the `root` element, once per page. A loading screen is drawn first,
 * and the same React root later shows either `Application` or the reason the start failed. In
 * between, the configuration is loaded, the cached brand applied and the runtime created, each
 * step needing the one before it. `boot` then runs beside the rendered tree, which follows it
 * through `useBootState`.
 */
import { IsRestoringProvider, QueryClientProvider } from '@tanstack/react-query'
import { useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { createBrowserRouter, RouterProvider, useRouteError } from 'react-router'
import { createSessionManager } from '#src/auth/session-manager.ts'
import { applyCachedBrand } from '#src/core/brand/brand.ts'
import { isNativeShell, loadPlatformConfig } from '#src/core/config.ts'
import { LanguageRoot } from '#src/core/language/language-root.ts'
import { queryClient } from '#src/core/query-client.ts'
import { createRuntime, type Runtime, RuntimeContext } from '#src/core/runtime.tsx'
import { posBasePath } from '#src/core/till-path.ts'
import { ConfirmDialogHost } from '#src/ui/confirm.tsx'
import { ToastHost } from '#src/ui/toast.tsx'
import { boot } from './boot/boot.ts'
import { BootGate } from './boot/boot-gate.tsx'
import { LoadingScreen, StartFailureScreen } from './boot/boot-screens.tsx'
import { useBootState } from './boot/boot-state.ts'
import { LeaveGuard } from './routes/leave-guard.tsx'

/** From an empty page to the boot gate. Resolves when the gate, or the reason why there is none, is on the screen. */
export async function startApp(): Promise<void> {
  const page = globalThis as { __vantuPosRoot?: Root }
  const place = document.getElementById('root')
  if (!place) return
  // Kept on `globalThis` because a second copy of this module would have its own variables and
  // could not see the first root.
  if (page.__vantuPosRoot) {
    // The entry was loaded a second time: two applications must not share a page.
    window.location.reload()
    return
  }
  navigator.storage?.persist?.().catch(() => undefined) // A wish; the browser may say no.
  const root = createRoot(place)
  page.__vantuPosRoot = root
  root.render(
    <LanguageRoot>
      <LoadingScreen label="جارٍ تشغيل نظام فانتو…" />
    </LanguageRoot>,
  )
  try {
    // Awaited before the configuration is read, so the vault has been restored by then.
    if (isNativeShell()) await prepareNativeShell()
    // Nobody waits for the network on a device that knows its server.
    const cfg = await loadPlatformConfig({ savedFirst: true })
    applyCachedBrand(cfg)
    const runtime = createRuntime(cfg, createSessionManager)
    // Not awaited: the gate is drawn while boot is still under way.
    void boot(runtime)
    root.render(<Application runtime={runtime} basePath={posBasePath()} />)
  } catch (error) {
    root.render(
      <LanguageRoot>
        <StartFailureScreen message={error instanceof Error ? error.message : String(error)} />
      </LanguageRoot>,
    )
  }
}

async function prepareNativeShell(): Promise<void> {
  // Imported on demand, so a plain browser never runs these modules; the two load side by side,
  // but binding comes before restoring.
  const [{ bindNativeShell }, { restoreRecoveryVault }] = await Promise.all([
    import('./native/native-binding.ts'),
    import('#src/offline/recovery-vault.ts'),
  ])
  bindNativeShell()
  await restoreRecoveryVault()
}

function Application({ runtime, basePath }: { runtime: Runtime; basePath: string }) {
  const restoring = useBootState((state) => state.restoringQueries)
  // The initializer runs on the first render only. A router built anew whenever `restoring`
  // changes would lose its navigation state, so later `runtime` or `basePath` props do not reach
  // it.
  const [router] = useState(() => {
    const element = (
      <>
        <BootGate runtime={runtime} basePath={basePath} />
        <LeaveGuard />
      </>
    )
    // One catch-all route; an empty base path becomes undefined, which leaves the router at its
    // default.
    return createBrowserRouter([{ path: '*', element, errorElement: <BrokenScreen /> }], {
      basename: basePath || undefined,
    })
  })
  return (
    <RuntimeContext.Provider value={runtime}>
      <QueryClientProvider client={queryClient}>
        <IsRestoringProvider value={restoring}>
          <LanguageRoot>
            <RouterProvider router={router} />
            <ConfirmDialogHost />
            <ToastHost />
          </LanguageRoot>
        </IsRestoringProvider>
      </QueryClientProvider>
    </RuntimeContext.Provider>
  )
}

function BrokenScreen() {
  const error = useRouteError()
  // Anything can be thrown, so a value that is no `Error` is shown as text.
  return <StartFailureScreen message={error instanceof Error ? error.message : String(error)} />
}
