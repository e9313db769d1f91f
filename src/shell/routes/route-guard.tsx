import { useEffect } from 'react'
import { Navigate } from 'react-router'
import type { AccessReason } from '#src/access/routes.ts'
import { useCanAccess, useLandingPath } from '#src/access/use-access.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { pageTitle } from '#src/extensions/menu-tree.ts'
import { toast } from '#src/ui/toast.tsx'
import { UnportedScreen } from './fixed-screens.tsx'
import { LazyScreen } from './lazy-page.tsx'
import { routeTable } from './route-table.ts'

/** The page of a path for those who may open it; anybody else is taken to their first screen. */
export function RouteGuard({ path }: { path: string }) {
  const { allowed, reason } = useCanAccess(path)
  const landing = useLandingPath()
  if (!allowed) {
    if (reason === 'not_logged_in') return <Navigate to="/login" replace />
    return <Refused {...{ path, reason, landing }} />
  }
  const page = routeTable.get(path)
  return page ? <LazyScreen page={page} props={{}} /> : <UnportedScreen path={path} />
}

function Refused({ path, reason, landing }: { path: string; reason: AccessReason; landing: string }) {
  useEffect(() => {
    const text = refusalText(path, reason)
    if (text) toast.warning(text)
  }, [path, reason])
  return <Navigate to={landing} replace />
}

function refusalText(path: string, reason: AccessReason): string | null {
  // The bare address of the store asks for no page: everybody begins there.
  if (path === '/') return null
  const title = pageTitle(path) || path
  // Without the store's profile nobody knows what is switched on.
  if (reason === 'feature_off' && !useAppStore.getState().profile)
    return 'تعذّرت قراءة بيانات المتجر — تحقق من الاتصال ثم أعد تحميل الصفحة'
  if (reason === 'role_denied') return `لا تملك صلاحية فتح «${title}»`
  if (reason === 'feature_off') return `«${title}» غير مفعّلة في هذا المتجر`
  return reason === 'not_for_business_type' ? `«${title}» لا تخصّ نشاط هذا المتجر` : null
}
