/*
 * Renders one card about the application: the brand's name and picture, the version, and its legal
 * links where the brand has them. Everything but the version comes from `useBrand`, so the card
 * holds no state.
 */
import { appVersion } from '#src/core/app-version.ts'
import { useBrand } from '#src/core/brand/brand.ts'
import { brandLogoUrl } from '#src/core/brand/theme.ts'
import { BrandName } from '#src/domain/support/support-card.tsx'
import { Card } from '#src/ui/card.tsx'
import { Icon } from '#src/ui/icon.tsx'

/**
 * Spread into both legal links. `noopener` keeps the opened page from reaching this window, and
 * `as const` keeps the values as literal types.
 */
const outside = { target: '_blank', rel: 'noopener noreferrer' } as const

export function AboutCard() {
  const brand = useBrand()
  // Either address may be missing. The paragraph is rendered when at least one is there, and each
  // link checks its own, so a brand with terms but no privacy page gets a single link.
  const { termsUrl, privacyUrl } = brand.legal
  return (
    <Card className="flex flex-wrap items-center gap-x-4 gap-y-2 px-5 py-3.5">
      <span className="flex size-9 shrink-0 items-center justify-center overflow-hidden rounded-md bg-accent-light text-primary">
        {brand.kind === 'reseller' ? (
          <img src={brandLogoUrl(brand)} alt="" className="size-full object-contain" />
        ) : (
          <Icon name="cloud_outlined" size={18} />
        )}
      </span>
      <div className="min-w-0 flex-1 basis-56">
        <p className="font-bold text-sm">
          عن النظام — <BrandName>{brand.name}</BrandName>
        </p>
        <p className="text-secondary text-xs">
          الإصدار الحالي: <span className="num">{appVersion}</span>
          {brand.showPoweredBy && ` · ${brand.poweredByText}`}
        </p>
        {(termsUrl || privacyUrl) && (
          <p className="flex gap-3 text-accent-ink text-xs [&_a]:underline">
            {termsUrl && (
              <a {...outside} href={termsUrl}>
                الشروط والأحكام
              </a>
            )}
            {privacyUrl && (
              <a {...outside} href={privacyUrl}>
                سياسة الخصوصية
              </a>
            )}
          </p>
        )}
      </div>
      <p className="text-hint text-xs">نسخة المتصفح — تُحمَّل أحدث نسخة تلقائياً عند إعادة التحميل</p>
    </Card>
  )
}
