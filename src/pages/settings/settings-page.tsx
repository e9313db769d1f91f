/*
 * Puts the settings tabs around one shared form with a single save. `useSettingsForm` supplies the
 * values, the setter, the errors and the save; the page hands them to the open tab and counts the
 * errors on the tab labels. Pressing save runs the check, then either saves or brings the first
 * marked field into view. The open tab follows the address until the user presses another.
 */
import { type ComponentType, lazy, Suspense, useRef, useState } from 'react'
import { useSearchParams } from 'react-router'
import { useBusinessType } from '#src/access/use-access.ts'
import { useFeatures } from '#src/core/app-store.ts'
import { useCountry } from '#src/core/current-country.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { SupportCard } from '#src/domain/support/support-card.tsx'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { Tabs } from '#src/ui/segmented.tsx'
import { LoadingBlock } from '#src/ui/states.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useUnsaved } from '#src/ui/unsaved.ts'
import { useAction } from '#src/ui/use-action.ts'
import { AboutCard } from './about-cards.tsx'
import { InvoicesTab } from './invoices-tab.tsx'
import type { PrinterFields } from './printer-settings.ts'
import { type SettingsErrors, settingsFormToStore } from './settings-form.ts'
import { StoreTab } from './store-tab.tsx'
import { useSettingsForm } from './use-settings-form.ts'
import { WalletsTab } from './wallets-tab.tsx'
import type { UnitDraft } from './zatca-unit-form.tsx'

/**
 * `lazy` expects a module with a default export, while these tabs are exported by name, so the
 * named one is wrapped as `default`. The code of a tab is loaded when it is first rendered.
 */
const onDemand = <Name extends string, Props>(
  name: Name,
  load: () => Promise<Record<Name, ComponentType<Props>>>,
) => lazy(async () => ({ default: (await load())[name] }))

/**
 * These stay at module level: made inside the component, each render would give a new component
 * type and the tab would lose its state.
 */
const FeaturesTab = onDemand('FeaturesTab', () => import('./features-tab.tsx'))
const PrinterTab = onDemand('PrinterTab', () => import('./printer-tab.tsx'))
const PosSettingsTab = onDemand('PosSettingsTab', () => import('./pos-tab.tsx'))
const ZatcaTab = onDemand('ZatcaTab', () => import('./zatca-tab.tsx'))

type SettingsTab = 'store' | 'features' | 'invoices' | 'printer' | 'pos' | 'zatca' | 'wallets' | 'system'

const settingsTabs: readonly { value: SettingsTab; label: string; icon: IconName }[] = [
  { value: 'store', label: 'التاجر', icon: 'store' },
  { value: 'features', label: 'الميزات', icon: 'tune' },
  { value: 'invoices', label: 'الفواتير', icon: 'receipt_long' },
  { value: 'printer', label: 'الطابعة', icon: 'print' },
  { value: 'pos', label: 'الكاشير', icon: 'point_of_sale' },
  { value: 'zatca', label: 'زاتكا', icon: 'verified' },
  { value: 'wallets', label: 'المحافظ', icon: 'account_balance_wallet' },
  { value: 'system', label: 'النظام', icon: 'dns' },
]

/** How the store works. Everything typed here waits for the one save; the tabs that save by themselves say so. */
export default function SettingsPage() {
  const features = useFeatures()
  const { form, set, errors, changed, check, save } = useSettingsForm()
  const { tabs, tab, setTab } = useSettingsTab()
  const fields = { form, set, errors }
  const page = useRef<HTMLFormElement>(null)
  const saving = useAction({
    call: save,
    success: 'تم حفظ الإعدادات',
    onError: (error) => toast.error(`تعذّر حفظ الإعدادات: ${error instanceof Error ? error.message : ''}`),
  })

  // That tab has a button of its own.
  const [unit, setUnit] = useState<UnitDraft['draft']>({})
  // The unit draft counts as unsaved too, though the page's save does not write it. It is held
  // here because `ZatcaTab` is unmounted when another tab opens.
  useUnsaved({ changed: changed || Object.keys(unit).length > 0, busy: saving.busy })

  function submit(): void {
    // This mark is found on the elements themselves, not in `errors`, so only what is mounted now
    // can hold back the save.
    const isRead = !page.current?.querySelector('[data-unchosen]')
    // `check()` stands first so that it runs even when an unchosen field already blocks the save.
    if (check() && isRead) {
      void saving.run()
      return
    }
    toast.error('لم يتم الحفظ — تحقق من الحقول المظللة بالأحمر')
    // Waits for the next frame so the fields can be drawn with their new errors. If the faults are
    // on another tab, nothing is found here and the counts on the tabs point to them.
    requestAnimationFrame(() => {
      const marked = page.current?.querySelector<HTMLElement>('[aria-invalid=true]')
      marked?.scrollIntoView({ block: 'center' })
      // The field has just been centred; focusing without `preventScroll` could move the view
      // again.
      marked?.focus({ preventScroll: true })
    })
  }

  return (
    <Page>
      {/* The tabs are long: the one save stays in reach. */}
      <div className="sticky top-0 z-10 -mx-3 bg-background px-3 py-1.5 lg:-mx-5 lg:px-5">
        <PageHeader
          title="الإعدادات"
          actions={
            (changed || tab !== 'zatca') && (
              <Button size="sm" variant="primary" icon="save" loading={saving.busy} onClick={submit}>
                حفظ الإعدادات
              </Button>
            )
          }
        />
      </div>
      <form
        ref={page}
        noValidate
        onSubmit={(event) => {
          event.preventDefault()
          // Forms of dialogs that a tab has opened report here too.
          if (event.target === event.currentTarget) submit()
        }}
        className="flex min-w-0 flex-col gap-4"
      >
        <Tabs
          label="تبويبات الإعدادات"
          value={tab}
          onChange={setTab}
          className="[&>button]:scroll-mt-16"
          tabs={tabs.map((each) => ({ ...each, count: faultsOn(each.value, errors) || undefined }))}
        >
          <Suspense fallback={<LoadingBlock />}>
            {tab === 'store' && <StoreTab {...fields} onCustomize={() => setTab('features')} />}
            {tab === 'features' && <FeaturesTab />}
            {tab === 'invoices' && <InvoicesTab {...fields} />}
            {tab === 'printer' && (
              <PrinterTab
                form={form}
                set={set as PrinterFields['set']}
                settings={settingsFormToStore(form)}
              />
            )}
            {tab === 'pos' && <PosSettingsTab {...fields} features={features} />}
            {tab === 'zatca' && <ZatcaTab draft={unit} onDraft={setUnit} />}
            {tab === 'wallets' && <WalletsTab {...fields} />}
            {tab === 'system' && <SupportCard />}
          </Suspense>
        </Tabs>
        <AboutCard />
        {/* Enter in a text field presses it. */}
        <button type="submit" hidden disabled={saving.busy} />
      </form>
    </Page>
  )
}

/** The tab that the address names, until another one is pressed. */
function useSettingsTab() {
  const { isSaudi } = useCountry()
  const { baseKind } = useBusinessType()
  const [params] = useSearchParams()
  const asked = params.get('tab')
  // The address is kept with the press, so the press holds only while the address still asks for
  // the same tab.
  const [pressed, setPressed] = useState<{ tab: SettingsTab; asked: string | null }>()
  const tabs = settingsTabs.filter(
    ({ value }) => (value !== 'zatca' || isSaudi) && (value !== 'pos' || baseKind !== 'accounting'),
  )
  const visible = (wanted: string | null | undefined) => tabs.find(({ value }) => value === wanted)?.value
  // With `?tab=invoices`, pressing 'pos' opens it; a later link to `?tab=printer` no longer
  // matches the press, and 'printer' opens. A tab that is filtered out, such as 'zatca' outside
  // Saudi Arabia, gives way to 'store', which the filter never removes.
  const tab = (pressed?.asked === asked && visible(pressed.tab)) || visible(asked) || 'store'
  return { tabs, tab, setTab: (next: SettingsTab) => setPressed({ tab: next, asked }) }
}

/** How many marked fields wait on a tab: they may be out of sight. */
function faultsOn(tab: SettingsTab, errors: SettingsErrors): number {
  // Goes by the start of the name: `tax_rate` counts on 'store', `weight_prefix` on 'pos', and
  // everything else on 'invoices'. A checked field placed on another tab needs a case here.
  const tabOf = (field: string) =>
    field.startsWith('tax_') ? 'store' : field.startsWith('weight_') ? 'pos' : 'invoices'
  return Object.entries(errors).filter(([field, message]) => message && tabOf(field) === tab).length
}
