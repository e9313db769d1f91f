import { Navigate, Route, Routes, useLocation } from 'react-router'
import type { LoginPageProps } from '#src/auth/login/login-page.tsx'
import { useAppStore, useTenant } from '#src/core/app-store.ts'
import type { Runtime } from '#src/core/runtime.tsx'
import { tillPathSegment } from '#src/core/till-path.ts'
import { NativePermissionsPrompt } from '../native/permissions-prompt.tsx'
import { LazyScreen, lazyPage } from '../routes/lazy-page.tsx'
import { findStore } from './boot.ts'
import { LoadingScreen, WrongTillScreen } from './boot-screens.tsx'
import { useBootState } from './boot-state.ts'
import { useLoadingWhileTyping } from './load-while-typing.ts'
import { useSendingWhatWaits } from './send-what-waits.ts'

const loginPage = lazyPage<LoginPageProps>(async () => ({
  default: (await import('#src/auth/login/login-page.tsx')).LoginPage,
}))
const authenticatedRoutes = lazyPage(() => import('../routes/authenticated-routes.tsx'))

/** Stands between the address and the application until the store and the session are known. */
export function BootGate({ runtime, basePath }: { runtime: Runtime; basePath: string }) {
  const phase = useBootState((state) => state.phase)
  const tenant = useTenant()
  const session = useAppStore((state) => state.session)
  if (phase === 'boot') return <LoadingScreen label="جارٍ تحميل نظامك…" />
  if (tenant && basePath && !isTillOf(basePath, tenant.slug)) return <WrongTillScreen tenant={tenant} />
  if (session) {
    const loading = <LoadingScreen label="جارٍ تحميل نظامك…" />
    return <LazyScreen page={authenticatedRoutes} props={{}} loading={loading} />
  }
  return (
    <Routes>
      <Route path="/login" element={<LoginRoute runtime={runtime} />} />
      <Route path="*" element={<ToLogin />} />
    </Routes>
  )
}

function isTillOf(basePath: string, slug: string): boolean {
  return [tillPathSegment(slug), `${slug.toLowerCase()}pos`].includes(basePath.slice(1))
}

function ToLogin() {
  const { pathname, search } = useLocation()
  return <Navigate to="/login" replace state={{ from: pathname + search }} />
}

function LoginRoute({ runtime }: { runtime: Runtime }) {
  useLoadingWhileTyping()
  const tenant = useTenant()
  useSendingWhatWaits(runtime.api, tenant?.id)
  const tenantError = useBootState((state) => state.tenantError)
  const props: LoginPageProps = {
    tenant,
    tenantError,
    onRetryTenant: () => findStore(runtime),
    onLoggedIn: async () => (await import('./open-store.ts')).openStore(runtime, 1500),
  }
  return (
    <>
      <LazyScreen page={loginPage} props={props} loading={<LoadingScreen label="جارٍ تحميل نظامك…" />} />
      <NativePermissionsPrompt />
    </>
  )
}
