/*
 * Lets a store choose its display mode, its features and the pages in its menus. `FeaturesTab`
 * works out once which features the business type offers and which of them are on, and passes that
 * view to the four cards. The cards for screens and pages take their lists from the navigation
 * context instead, so that access rules and menu choices count there. Changes go through the one
 * `shape` object, whose `busy` set tells each row whether its own change is still running.
 */
import type { ReactNode } from 'react'
import { featureLabels, isCapabilityAvailable } from '#src/access/features.ts'
import {
  effectiveUiMode,
  isNavPathOffered,
  isPathVisible,
  isSystemVisible,
  type UiMode,
} from '#src/access/modes.ts'
import { useBusinessType } from '#src/access/use-access.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { enabledCapabilities } from '#src/extensions/capabilities.ts'
import { useNavContext } from '#src/extensions/use-nav-context.ts'
import { Button } from '#src/ui/button.tsx'
import { SectionCard } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Badge, NoticeBox } from '#src/ui/notice.tsx'
import { FeatureToggleRow } from './feature-toggle-row.tsx'
import {
  capabilityLabel,
  coreCapabilities,
  type FeatureRow,
  featureCatalog,
  type OptionalPage,
  optionalPageSectionLabels,
  optionalPagesCatalog,
} from './features-catalogue.ts'
import { featuresReset, menusReset, useStoreShape } from './use-store-shape.ts'

/** Where a store fits the application to its trade. Each change is saved as it is made. */
export function FeaturesTab() {
  const type = useBusinessType()
  // The profile may be missing. Overrides and features then count as empty: no feature is on, none
  // is marked as the store's own, and the name comes from the business type.
  const profile = useAppStore((state) => state.profile)
  const shape = useStoreShape()
  const businessName = profile?.nameAr || type.nameAr
  const overrides = profile?.overrides ?? {}
  const features = profile?.features ?? {}
  // The features now in force and the overrides go into this test along with the type. What it
  // rejects appears in neither `on` nor `off`, even when its feature is true.
  const available = featureCatalog.filter(({ key }) =>
    isCapabilityAvailable(type.id, type.baseKind, key, features, overrides),
  )
  // `on` and `off` split `available` without a gap: a feature that is missing from `features`
  // counts as off, since it has to be exactly `true` to be on.
  const view = {
    businessName,
    shape,
    // Asks whether an override exists, not what it says. With overrides of `{ kitchen: false }`
    // the kitchen is the store's own choice, which is how the tab tells a feature stopped by hand
    // from one that was never on.
    isOwn: (flag: string) => Object.hasOwn(overrides, flag),
    on: available.filter(({ key }) => features[key] === true),
    off: available.filter(({ key }) => features[key] !== true),
  }
  return (
    <div className="flex flex-col gap-4">
      <SummaryCard {...view} />
      {available.length > 0 && <FeaturesCard {...view} ownCount={Object.keys(overrides).length} />}
      <SpecialScreensCard {...view} />
      <OptionalPagesCard {...view} />
    </div>
  )
}

/**
 * What the tab hands to each card. It is built once there so that the cards agree on the name, the
 * lists and the one `shape` they save through.
 */
interface FeaturesView {
  businessName: string
  /**
   * Must be the object created in `FeaturesTab`, not a second call of the hook in a card, so that
   * the cards share the same `busy` set.
   */
  shape: ReturnType<typeof useStoreShape>
  /** The store has a value of its own in place of what its business type starts with. */
  isOwn: (flag: string) => boolean
  on: readonly FeatureRow[]
  off: readonly FeatureRow[]
}

/**
 * `mode` is the value that is saved on a click and the one compared with the mode in force, so the
 * titles can change freely but the modes cannot.
 */
const modeCards: readonly { mode: UiMode; icon: IconName; title: string; text: string }[] = [
  {
    mode: 'simple',
    icon: 'bolt',
    title: 'الوضع المبسّط السريع',
    text: 'يركّز على شاشات البيع والتشغيل اليومية لنشاطك وما تختار إظهاره أدناه',
  },
  {
    mode: 'full',
    icon: 'apps',
    title: 'الوضع الشامل الكامل',
    text: 'يُظهر كافة القوائم المتقدمة والمحاسبة وشؤون الموظفين دفعةً واحدة',
  },
]

/**
 * Counts and names what is active, then offers the two display modes. An accounting business gets
 * a short text instead, without counts or a choice of mode.
 */
function SummaryCard({ businessName, shape, isOwn, on, off }: FeaturesView) {
  const { icon, baseKind } = useBusinessType()
  const { mode, features } = useNavContext()
  // Core capabilities have no switch in the catalogue, so they are looked up separately and added
  // to the count. With two of them active and three features in `on`, the badge says 5; `off` is
  // counted in a badge of its own.
  const core = coreCapabilities.filter((flag) => features[flag] === true)
  const count = core.length + on.length
  const title = `ملخص ميزات نشاط «${businessName}»`
  // Comes after the hooks above, so their number stays the same whichever branch is rendered.
  if (baseKind === 'accounting') {
    return (
      <SectionCard icon={icon} title={title}>
        <p className="text-sm">
          نشاطك مخصّص للمحاسبة المالية المتكاملة (قيود، أستاذ، ميزان مراجعة، وتسويات بنكية) دون قوائم كاشير أو
          مخزون.
        </p>
      </SectionCard>
    )
  }
  return (
    <SectionCard icon={icon} title={title}>
      <div className="flex flex-wrap items-center gap-2">
        <p className="min-w-0 flex-1 basis-80 text-sm">
          {`تم ضبط هذه الشاشة لعرض الميزات والصفحات الخاصة بنشاط «${businessName}» فقط دون إزعاجك بميزات الأنشطة الأخرى.`}
        </p>
        <Badge tone="success">{`${count} مفعّلة لنشاطك`}</Badge>
        {off.length > 0 && <Badge>{`${off.length} إضافية متاحة`}</Badge>}
      </div>
      {count > 0 && (
        <div className="flex flex-wrap items-center gap-1.5">
          <span className="font-bold text-secondary text-xs">المفعّل حالياً في منشأتك:</span>
          {core.map((flag) => (
            <Chip key={flag} icon="verified" note="(أساسي للنشاط)">
              {capabilityLabel(flag)}
            </Chip>
          ))}
          {on.map(({ key }) => (
            <Chip key={key} icon="check_circle" note={isOwn(key) && '(مخصّص)'}>
              {featureLabels[key]}
            </Chip>
          ))}
        </div>
      )}
      <div className="grid gap-3 sm:grid-cols-2">
        {modeCards.map((card) => {
          // Compares with the mode that results for this kind of business, not with the stored
          // one, so the highlighted card is the one in effect even where the two differ.
          const chosen = card.mode === effectiveUiMode(mode, baseKind)
          return (
            <button
              key={card.mode}
              type="button"
              aria-pressed={chosen}
              onClick={() => shape.setStoreUiMode(card.mode)}
              className={classNames(
                'flex items-start gap-3 rounded-lg border px-3.5 py-3 text-start transition-colors',
                chosen ? 'border-accent-ink bg-accent-light/60' : 'border-border hover:border-accent-ink',
              )}
            >
              <Icon name={card.icon} className="mt-0.5 text-primary" />
              <span className="min-w-0 flex-1">
                <span className="block font-bold text-sm">
                  {card.title} {chosen && <Badge tone="success">مفعّل</Badge>}
                </span>
                <span className="block text-secondary text-xs">{card.text}</span>
              </span>
            </button>
          )
        })}
      </div>
    </SectionCard>
  )
}

/**
 * `note` may be `false`, which is what `isOwn(key) && …` gives for a feature without an override;
 * the chip then shows no note.
 */
const Chip = ({ icon, note, children }: { icon: IconName; note: ReactNode; children: ReactNode }) => (
  <span className="inline-flex items-center gap-1 rounded-full border border-border bg-surface px-2.5 py-1 text-xs">
    <Icon name={icon} size={13} className="text-success" />
    {children}
    {note && <span className="text-hint">{note}</span>}
  </span>
)

/**
 * `ownCount` is the number of all overrides, including those for features that are not listed
 * here. The reset button can therefore show 4 while three rows are marked as the store's own.
 */
function FeaturesCard({
  businessName,
  shape,
  isOwn,
  on,
  off,
  ownCount,
}: FeaturesView & { ownCount: number }) {
  // The badge depends on two questions, whether the feature is on and whether the store has an
  // override. On with one is marked as customised, on without one as the default of the trade, and
  // off with one as stopped by hand. Off without an override spreads `false`, which adds no props
  // and so no badge. `onToggle` receives the new state from the row and passes it on under the
  // same key.
  const row = ({ key, ...texts }: FeatureRow, isOn: boolean) => (
    <FeatureToggleRow
      key={key}
      label={featureLabels[key]}
      {...texts}
      on={isOn}
      disabled={!shape.mayEditFeatures}
      busy={shape.busy.has(key)}
      {...(isOn
        ? isOwn(key)
          ? { badge: 'مخصّص' }
          : { badge: 'افتراضي النشاط', badgeTone: 'success' }
        : isOwn(key) && { badge: 'موقوف يدوياً', badgeTone: 'neutral' })}
      onToggle={(next) => shape.toggleStoreFeature(key, next)}
    />
  )
  // The reset button is shown when there is an override to remove and the user may edit features.
  // Its spinner follows `featuresReset`, a key of its own in `busy`, so a reset does not make a
  // single row look busy.
  return (
    <SectionCard icon="auto_awesome" tone="success" title={`ميزات الأصناف والبيع لنشاط «${businessName}»`}>
      <div className="flex flex-wrap items-center gap-3">
        <p className="min-w-0 flex-1 basis-80 text-sm">
          تظهر هنا فقط الميزات المرتبطة بنشاط <b>{businessName}</b>. أي تعديل يُحفظ فوراً عبر جميع أجهزة منشأتك.
        </p>
        {ownCount > 0 && shape.mayEditFeatures && (
          <Button
            size="sm"
            icon="refresh"
            loading={shape.busy.has(featuresReset)}
            onClick={() => shape.resetStoreFeatures(businessName)}
          >
            {`استعادة افتراضيات النشاط (${ownCount})`}
          </Button>
        )}
      </div>
      {on.length > 0 && (
        <Rows title={`المفعّل حالياً لنشاطك (${on.length})`}>{on.map((each) => row(each, true))}</Rows>
      )}
      {off.length > 0 && (
        <Rows title={`ميزات إضافية متاحة لنشاط «${businessName}» (${off.length})`}>
          {off.map((each) => row(each, false))}
        </Rows>
      )}
    </SectionCard>
  )
}

/**
 * Without a title the heading is left out, which is how the card of special screens uses it.
 */
const Rows = ({ title, children }: { title?: string; children: ReactNode }) => (
  <section>
    {title && <h3 className="mb-2 font-bold text-secondary text-sm">{title}</h3>}
    <div className="grid gap-2 lg:grid-cols-2">{children}</div>
  </section>
)

/**
 * Lists the screens that come with enabled capabilities, so the card grows and shrinks with the
 * features. The switch sets whether a screen is in the menu and leaves the capability as it is.
 */
function SpecialScreensCard({ businessName, shape }: FeaturesView) {
  const context = useNavContext()
  // A capability with two menu entries yields two rows, both with its description as the hint.
  // Entries of other systems and pages the user may not open are dropped next, and then a path
  // that occurs twice keeps its first entry. The order matters: if duplicates went first, an entry
  // of another system could push out the retail one with the same path and then be dropped itself,
  // leaving no row.
  const screens = enabledCapabilities(context.features)
    .flatMap(({ nav, description }) => nav.map((entry) => ({ ...entry, hint: description })))
    .filter(({ system, path }) => system === 'retail' && context.can(path).allowed)
    .filter(({ path }, index, all) => all.findIndex((screen) => screen.path === path) === index)
  // Leaves out the whole card, heading included, when no screen remains.
  if (screens.length === 0) return null
  return (
    <SectionCard icon="tune" tone="info" title={`شاشات التشغيل المتخصصة (${businessName})`}>
      <p className="text-sm">
        هذه الشاشات مفعّلة لنشاطك؛ يمكنك إظهارها أو إخفاؤها من شريط القوائم حسب طريقة عملك اليومية.
      </p>
      <Rows>
        {screens.map(({ path, label, hint, icon, group }) => (
          <FeatureToggleRow
            key={path}
            {...{ icon, label, hint }}
            badge={group}
            on={isPathVisible(path, effectiveUiMode(context.mode, context.baseKind), context)}
            busy={shape.busy.has(path)}
            onToggle={(visible) => shape.setMenuPageVisible(path, visible)}
          />
        ))}
      </Rows>
    </SectionCard>
  )
}

/**
 * Answers two separate questions for each page of the catalogue: `offered` decides whether there
 * is a row, `isShown` whether its switch is on. A page can thus be listed and switched off at the
 * same time.
 */
function OptionalPagesCard({ businessName, shape }: FeaturesView) {
  const context = useNavContext()
  const { businessType, baseKind, features, enabledPaths, hiddenPaths } = context
  // Access is tested with the path, which defaults to the key, while the test of whether the trade
  // offers the page gets the key itself. For `sys:employees` that means `/staff` in the first test
  // and `sys:employees` in the second.
  const offered = optionalPagesCatalog.filter(
    ({ key, path = key }) =>
      context.can(path).allowed && isNavPathOffered(businessType, baseKind, key, features, enabledPaths),
  )
  // A system key is cut down to its id, so `sys:accounting` asks about `accounting`. That test
  // takes the stored mode, whereas the one for single pages is given the mode worked out by
  // `effectiveUiMode`; the two arguments are not interchangeable.
  const isShown = ({ key }: OptionalPage) =>
    key.startsWith('sys:')
      ? isSystemVisible(key.slice('sys:'.length), 'retail', context.mode, context)
      : isPathVisible(key, effectiveUiMode(context.mode, baseKind), context)
  // Without this, a store that is offered none of the pages would see a card with a notice and no
  // rows. The reset button further down needs at least one page that was shown or hidden by
  // choice, so one enabled path is enough.
  if (offered.length === 0) return null
  return (
    <SectionCard icon="layers_outlined" tone="violet" title="الصفحات والأنظمة الاختيارية">
      <div className="flex flex-wrap items-center gap-3">
        <NoticeBox className="min-w-0 flex-1 basis-80">
          {`تظهر هنا فقط الصفحات والأنظمة الإضافية المتوافقة مع نشاط «${businessName}».`}
        </NoticeBox>
        {enabledPaths.size + hiddenPaths.size > 0 && (
          <Button
            size="sm"
            icon="refresh"
            loading={shape.busy.has(menusReset)}
            onClick={shape.resetMenuPages}
          >
            إعادة ضبط القوائم الافتراضية
          </Button>
        )}
      </div>
      {Object.entries(optionalPageSectionLabels).map(([section, title]) => {
        // The headings follow the order in which `optionalPageSectionLabels` is written, and the
        // pages below them the order of the catalogue.
        const pages = offered.filter((page) => page.section === section)
        // A section in which nothing is offered is skipped, so no heading stands above an empty
        // grid.
        if (pages.length === 0) return null
        return (
          <Rows key={section} title={title}>
            {pages.map((page) => (
              <FeatureToggleRow
                key={page.key}
                {...{ icon: page.icon, label: page.label, hint: page.hint }}
                on={isShown(page)}
                busy={shape.busy.has(page.key)}
                onToggle={(visible) => shape.setMenuPageVisible(page.key, visible)}
              />
            ))}
          </Rows>
        )
      })}
    </SectionCard>
  )
}
