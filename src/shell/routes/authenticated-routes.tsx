import { useEffect } from 'react'
import { Navigate, Route, Routes, useLocation } from 'react-router'
import { registeredPagePaths } from '#src/access/routes.ts'
import { useLandingPath, useRouteAccess } from '#src/access/use-access.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { pageKey } from '#src/extensions/menu-tree.ts'
import { preloadIcons } from '#src/ui/icon.tsx'
import { watchForScans } from '#src/ui/scan-guard.ts'
import { LoadingScreen } from '../boot/boot-screens.tsx'
import { Shell } from '../frame/shell.tsx'
import { NotFoundScreen } from './fixed-screens.tsx'
import { RouteGuard } from './route-guard.tsx'

watchForScans()

/** Every address of the application for somebody who is signed in. */
export default function AuthenticatedRoutes() {
  const bootstrapped = useAppStore((state) => state.bootstrapped)
  useEffect(() => {
    preloadIcons().catch(() => undefined) // Icons that are missing ask again.
  }, [])
  if (!bootstrapped) return <LoadingScreen label="جارٍ تحميل نظامك…" />
  return (
    <Routes>
      <Route path="/login" element={<AfterSignIn />} />
      <Route element={<Shell />}>
        {[...registeredPagePaths].map((path) => (
          // The key keeps one page's failure from showing on the next.
          <Route
            key={path}
            path={path === '/' ? path : `${path}/*`}
            element={<RouteGuard key={path} path={path} />}
          />
        ))}
        <Route path="*" element={<NotFoundScreen />} />
      </Route>
    </Routes>
  )
}

/** Back to where the sign-in interrupted, if this person may go there. */
function AfterSignIn() {
  const { state } = useLocation()
  const can = useRouteAccess()
  const landing = useLandingPath()
  const from = (state as { from?: unknown } | null)?.from
  const mayReturn = typeof from === 'string' && /^\/(?!\/)/.test(from) && can(pageKey(from)).allowed
  return <Navigate to={mayReturn ? from : landing} replace />
}
