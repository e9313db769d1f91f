/*
 * Draws the full-page screens for the time when the application itself is not on the page: a wait,
 * a start that failed, and an address with another store's till path. Each puts its own content
 * into one shared frame, which centres it under the brand's logo. What differs from case to case
 * comes in through props, and the ways out are a reload or a plain link.
 */
import type { ReactNode } from 'react'
import { useBrand } from '#src/core/brand/brand.ts'
import { brandLogoUrl } from '#src/core/brand/theme.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { tillPathSegment } from '#src/core/till-path.ts'
import { Button } from '#src/ui/button.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { LoadingBlock } from '#src/ui/states.tsx'

/** What stands on the page while there is no application on it. */
function BootFrame({ children }: { children: ReactNode }) {
  const brand = useBrand()
  return (
    <main className="flex min-h-dvh flex-col items-center justify-center px-5 py-10">
      <img
        src={brandLogoUrl(brand)}
        alt={brand.name}
        width={64}
        height={64}
        className="size-16 rounded-2xl object-contain"
      />
      {children}
    </main>
  )
}

/**
 * The status role makes a screen reader read the label out without interrupting.
 */
export function LoadingScreen({ label }: { label: string }) {
  return (
    <BootFrame>
      <div role="status" className="-mt-4">
        <LoadingBlock label={label} />
      </div>
    </BootFrame>
  )
}

/**
 * The reload throws away everything the page holds in memory, so the start runs again from its
 * beginning.
 */
export function StartFailureScreen({ message }: { message: string }) {
  return (
    <BootFrame>
      <div className="mt-6 flex w-full max-w-sm flex-col items-center gap-4 text-center">
        <Notice kind="danger" title="تعذّر تشغيل النظام" className="w-full">
          {message}
        </Notice>
        <Button variant="primary" icon="refresh" onClick={() => window.location.reload()}>
          إعادة المحاولة
        </Button>
      </div>
    </BootFrame>
  )
}

/** The address begins with another store's till path: what is sold here would go to the wrong shop's link. */
export function WrongTillScreen({ tenant }: { tenant: TenantInfo }) {
  // A plain link, not a router one: the browser loads the page anew, so the start runs again under
  // the right path.
  return (
    <BootFrame>
      <div className="mt-6 flex w-full max-w-sm flex-col items-center gap-2 text-center">
        <h1 className="font-extrabold text-primary-ink text-xl">مسار الكاشير غير مطابق لهذا المتجر</h1>
        <p className="text-balance text-secondary">{`استخدم رابط نظام الكاشير المعتمد الخاص بمتجر «${tenant.name}».`}</p>
        <a href={`/${tillPathSegment(tenant.slug)}/pos`} className="btn btn-primary mt-4">
          فتح نظام الكاشير الصحيح
        </a>
      </div>
    </BootFrame>
  )
}
