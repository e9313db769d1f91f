/*
 * Draws the screens that take a page's place when there is none to show. `NotFoundScreen` reads
 * the address from the router and links to the landing path; `UnportedScreen` is told its path by
 * the caller.
 */
import { Link, useLocation } from 'react-router'
import { useLandingPath } from '#src/access/use-access.ts'
import { Card } from '#src/ui/card.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Notice } from '#src/ui/notice.tsx'

export function NotFoundScreen() {
  const { pathname } = useLocation()
  const landing = useLandingPath()
  return (
    <div className="mx-auto flex w-full max-w-lg flex-col items-center gap-4 px-4 py-16 text-center">
      <Notice kind="danger" title="الصفحة غير موجودة" className="w-full">
        <span className="num whitespace-normal break-all font-mono">{pathname}</span>
      </Notice>
      <Link to={landing} className="btn btn-outline">
        الرئيسية
      </Link>
    </div>
  )
}

/** A screen that the application names and does not have yet. */
export function UnportedScreen({ path }: { path: string }) {
  // `RouteGuard` passes the registered path, not the address that was typed: with `/sales`
  // registered, `/sales/5` is named here as `/sales`.
  return (
    <div className="px-4 py-16">
      <Card className="mx-auto flex max-w-md flex-col items-center gap-2 px-6 py-10 text-center">
        <span className="mb-2 text-border-strong">
          <Icon name="hourglass_empty" size={36} />
        </span>
        <h1 className="font-bold text-lg text-primary-ink">قيد النقل</h1>
        <p className="text-balance text-secondary text-sm">
          شاشة <span className="num font-mono">{path}</span> لم تُنقل بعد إلى النسخة الجديدة — تبقى متاحة في
          الكاشير الحالي.
        </p>
      </Card>
    </div>
  )
}
