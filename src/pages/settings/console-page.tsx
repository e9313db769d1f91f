/*
 * Builds the start page of the administration area: a banner with the store's identity above a
 * grid of links to the management screens. The links come from a fixed table, which the page
 * filters by country before rendering. The banner reads the brand, the configuration and the
 * tenant on its own, so the page passes nothing down to it.
 */
import { Link } from 'react-router'
import { openPortalLink } from '#src/auth/external-sign-in.ts'
import { useSetting, useTenant } from '#src/core/app-store.ts'
import { accountPortalUrl, useBrand } from '#src/core/brand/brand.ts'
import { useCountry } from '#src/core/current-country.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { useConfig } from '#src/core/runtime.tsx'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'

/**
 * Shown in this order. `to` doubles as the React key, so it has to be unique; the two tiles that
 * lead to the settings differ in their `tab` parameter. A tile without `saudiOnly` is shown in all
 * countries.
 */
const adminHubTiles: readonly {
  to: string
  icon: IconName
  title: string
  description: string
  saudiOnly?: boolean
}[] = [
  {
    to: '/settings?tab=zatca',
    icon: 'verified',
    title: 'الفوترة الإلكترونية (زاتكا 2)',
    description: 'ربط شهادة CSID، الرقم الضريبي والعنوان الوطني ومتابعة الاعتماد',
    saudiOnly: true,
  },
  {
    to: '/settings?tab=printer',
    icon: 'print',
    title: 'الطابعة الصامتة ودرج النقدية',
    description: 'ربط وكيل الطباعة الحرارية المباشرة وUSB والبلوتوث وفتح الدرج',
  },
  {
    to: '/branches',
    icon: 'store',
    title: 'الفروع والمستودعات',
    description: 'إدارة الفروع ونقاط البيع وتحويلات المخزون بين الفروع',
  },
  {
    to: '/employees',
    icon: 'people',
    title: 'الموظفون ورمز المشرف (PIN)',
    description: 'إدارة الكاشير والصلاحيات ورمز موافقة المدير على الخصم والمرتجع',
  },
  {
    to: '/security',
    icon: 'admin_panel_settings_outlined',
    title: 'الأمان والأجهزة المربوطة',
    description: 'إدارة الأجهزة المصرح لها وقفل الشاشة التلقائي وكلمة المرور',
  },
  {
    to: '/activity-log',
    icon: 'history',
    title: 'سجل النشاط والرقابة',
    description: 'مراجعة العمليات الحساسة وموافقات المشرفين وإلغاء الفواتير',
  },
]

/** Where the administration of a store begins: its account with the platform, and the screens that run the shop. */
export default function ConsolePage() {
  // Decides about tiles marked `saudiOnly`: in Saudi Arabia all six are shown, elsewhere the
  // e-invoicing tile drops out and five remain. This filters the links and does not guard the
  // screens behind them.
  const { isSaudi } = useCountry()
  return (
    <Page>
      <PageHeader title="منطقة الإدارة وإدارة المنشأة" />
      <StoreBanner />
      <nav aria-label="منطقة الإدارة وإدارة المنشأة" className="grid gap-3 sm:grid-cols-2 lg:grid-cols-3">
        {adminHubTiles
          .filter(({ saudiOnly }) => isSaudi || !saudiOnly)
          .map(({ to, icon, title, description }) => (
            <Link
              key={to}
              to={to}
              className="card flex items-start gap-3 p-4 transition-shadow hover:border-accent-ink hover:shadow-sm"
            >
              <span className="flex size-10 shrink-0 items-center justify-center rounded-lg bg-accent-light text-primary">
                <Icon name={icon} />
              </span>
              <span className="min-w-0">
                <span className="block font-bold">{title}</span>
                <span className="block text-secondary text-sm">{description}</span>
              </span>
            </Link>
          ))}
      </nav>
    </Page>
  )
}

/**
 * Copes with a tenant that is not there: the name then comes from the setting or the brand, and
 * the badge with the slug is left out. The slug is wrapped in a left-to-right `bdi` so that its
 * characters keep their order inside the Arabic heading.
 */
function StoreBanner() {
  const brand = useBrand()
  const cfg = useConfig()
  const tenant = useTenant()
  // The first name that is not empty wins: the store's own setting, then the tenant's name, then
  // the short name of the brand. `||` matters here, since a setting saved as an empty string would
  // otherwise leave the heading blank.
  const name = useSetting('business_name') || tenant?.name || brand.shortName
  // The slug may be undefined at this point. When no address comes back, the button is not
  // rendered, so `openPortalLink` is never called without one.
  const portal = accountPortalUrl(brand, cfg, tenant?.slug)
  return (
    <section className="flex flex-wrap items-center gap-4 rounded-xl bg-primary p-5 text-on-primary">
      <Icon name="storefront" size={32} />
      <div className="min-w-0 flex-1 basis-72">
        <h2 className="flex flex-wrap items-center gap-2 font-extrabold text-lg">
          <Name>{name}</Name>
          {tenant?.slug && (
            <Badge>
              <bdi dir="ltr">{tenant.slug}</bdi>
            </Badge>
          )}
        </h2>
        <p className="text-sm opacity-90">
          من منطقة الإدارة يمكنك متابعة حالة متجرك، إدارة الموظفين والأجهزة المصرّح لها، تخصيص ميزات النشاط،
          والتواصل المباشر مع فريق الدعم.
        </p>
      </div>
      {portal && (
        <Button icon="open_in_new" onClick={() => void openPortalLink(portal)}>
          فتح منطقة الإدارة السحابية
        </Button>
      )}
    </section>
  )
}
