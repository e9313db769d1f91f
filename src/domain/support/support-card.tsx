/*
 * Renders a card with the support contacts of the current brand. `contactRows` fixes which
 * contacts can appear and in what order, and `useSupportContact` supplies their values.
 * `BrandName` is exported for other places that show the brand, and wraps it according to the
 * brand's kind.
 */
import { useBrand, useSupportContact } from '#src/core/brand/brand.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { SectionCard } from '#src/ui/card.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'

/**
 * Each `key` is also the field read from the support contact, so a new row here needs a field of
 * that name there.
 */
const contactRows: readonly {
  key: 'whatsapp' | 'phone' | 'email' | 'website'
  caption: string
  icon: IconName
}[] = [
  { key: 'whatsapp', caption: 'واتساب', icon: 'whatsapp' },
  { key: 'phone', caption: 'اتصال', icon: 'phone' },
  { key: 'email', caption: 'البريد الإلكتروني', icon: 'email' },
  { key: 'website', caption: 'الموقع الإلكتروني', icon: 'language_outlined' },
]

/** Whom the store turns to: the contacts of the brand that it runs under. */
export function SupportCard() {
  const support = useSupportContact()
  // A contact without a value gets no tile. With a phone and an email alone there are two tiles;
  // with nothing at all a notice takes the place of the grid. The support hours don't count as a
  // contact and are shown below in either case.
  const contacts = contactRows.filter(({ key }) => support[key])
  return (
    <SectionCard
      icon="support_agent"
      title={
        <>
          الدعم الفني — <BrandName>{support.companyName}</BrandName>
        </>
      }
    >
      {contacts.length === 0 && <p className="text-secondary text-sm">لم تُضبط بيانات التواصل بعد</p>}
      {contacts.length > 0 && (
        <div className="grid gap-3 sm:grid-cols-2">
          {contacts.map(({ key, caption, icon }) => (
            <div key={key} className="flex min-w-0 items-center gap-3">
              <span className="flex size-9 shrink-0 items-center justify-center rounded-md bg-accent-light text-primary">
                <Icon name={icon} size={18} />
              </span>
              <div className="min-w-0">
                <p className="text-hint text-xs">{caption}</p>
                <p dir="ltr" className="select-all break-all text-start font-semibold text-sm">
                  {support[key]}
                </p>
              </div>
            </div>
          ))}
        </div>
      )}
      {support.hours && (
        <p className="text-secondary text-sm">
          ساعات الدعم: <Name>{support.hours}</Name>
        </p>
      )}
    </SectionCard>
  )
}

/** The platform's own name has its English; those of resellers stay as they are. */
export const BrandName = ({ children }: { children: string }) =>
  useBrand().kind === 'reseller' ? <Name>{children}</Name> : <bdi>{children}</bdi>
