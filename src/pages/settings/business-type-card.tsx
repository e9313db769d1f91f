/*
 * Describes the store's business type and shows its special capabilities as chips, switched on or
 * not. The chips are worked out on each render from two sources, the type's signature capabilities
 * and the features enabled in the store, so nothing here has to be kept in step by hand. Changing
 * them happens elsewhere: the button calls `onCustomize` and is left out without it. Below the
 * card, the extension slot renders what extensions add to the settings.
 */
import { useBusinessType } from '#src/access/use-access.ts'
import { useAppStore, useFeatures } from '#src/core/app-store.ts'
import { enabledCapabilities } from '#src/extensions/capabilities.ts'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import { Button } from '#src/ui/button.tsx'
import { SectionCard } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { businessFamilyLabels, capabilityLabel } from './features-catalogue.ts'

/**
 * Kept outside the component so that the slot receives the same object on each render; a literal
 * in the JSX would be a new one each time.
 */
const noContext = {}

/** What kind of shop this is and what that brings along; below it what the store's extensions have to set. */
export function BusinessTypeCard({ onCustomize }: { onCustomize?: () => void }) {
  const type = useBusinessType()
  // An empty Arabic name in the profile falls through to the name of the business type, as a
  // missing profile does.
  const name = useAppStore((state) => state.profile?.nameAr) || type.nameAr
  const features = useFeatures()
  // Widened to plain strings so that `includes` below accepts the flag of any enabled capability.
  const signature: readonly string[] = type.signatureCapabilities
  // Signature capabilities come first, on or off, followed by enabled ones outside the signature.
  // With a signature of A and B, and A and C enabled, the chips are A on, B struck through and C
  // on. Without the filter A would appear twice, and its flag is the React key. The list is empty
  // when the type has no signature and nothing is enabled, and then the text about basic features
  // takes its place.
  const chips = [
    ...signature.map((flag) => ({
      flag,
      on: features[flag] === true,
      title: features[flag] === true ? 'قدرة مميّزة مفعّلة' : 'قدرة مميّزة للنشاط غير مفعّلة في متجرك',
    })),
    ...enabledCapabilities(features)
      .filter(({ flag }) => !signature.includes(flag))
      .map(({ flag }) => ({ flag, on: true, title: 'مفعّلة في متجرك (تجاوز من لوحة المالك)' })),
  ]
  return (
    <>
      <SectionCard icon={type.icon} title="النشاط التجاري">
        <div className="flex flex-wrap items-center gap-3">
          <span className="flex size-11 shrink-0 items-center justify-center rounded-lg bg-accent-light text-primary">
            <Icon name={type.icon} size={24} />
          </span>
          <div className="min-w-0 flex-1 basis-60">
            <p className="flex flex-wrap items-center gap-2 font-bold">
              {name} <Badge>{businessFamilyLabels[type.group]}</Badge>
              <span className="num font-mono font-normal text-hint text-xs">{type.id}</span>
            </p>
            <p className="text-secondary text-sm">{type.description}</p>
          </div>
          {onCustomize && (
            <Button icon="tune" onClick={onCustomize}>
              تخصيص الميزات والصفحات
            </Button>
          )}
        </div>
        <div>
          <h3 className="mb-2 font-bold text-secondary text-sm">
            القدرات المميّزة لهذا النشاط والمفعّلة فعلاً في متجرك
          </h3>
          {chips.length === 0 && (
            <p className="text-sm">الميزات الأساسية فقط — لا قدرات متخصصة لهذا النشاط.</p>
          )}
          <div className="flex flex-wrap gap-1.5">
            {chips.map(({ flag, on, title }) => (
              <span
                key={flag}
                title={title}
                className={classNames(
                  'inline-flex items-center gap-1 rounded-full border px-2.5 py-1 text-xs',
                  on ? 'border-accent-ink/40 bg-accent-light/50' : 'border-border text-secondary',
                )}
              >
                <Icon name={on ? 'check_circle' : 'block'} size={13} className={on ? 'text-success' : ''} />
                <span className={on ? '' : 'line-through'}>{capabilityLabel(flag)}</span>
              </span>
            ))}
          </div>
        </div>
        <p className="text-hint text-xs">
          يمكنك تفعيل أو إيقاف الميزات الاختيارية والصفحات الإضافية حسب حاجتك من تبويب «الميزات»؛ الخادم يحفظ
          إعدادات متجرك فوراً.
        </p>
      </SectionCard>
      <ExtensionSlot name="settings.panel" ctx={noContext} />
    </>
  )
}
