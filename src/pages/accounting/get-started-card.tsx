/*
 * Shows the steps for setting up the books, with progress and a link for each. Counts from the
 * server and the `entriesCount` prop go into `getStartedSteps`, which says what is done. The card
 * disappears when dismissed, while the counts are missing, and once the visible steps are done.
 */
import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { useRouteAccess } from '#src/access/use-access.ts'
import { useAppStore, useSetting } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { storeSettings } from '#src/domain/settings/store-settings.ts'
import { IconButton } from '#src/ui/button.tsx'
import { ProgressBar } from '#src/ui/charts.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { getStartedSteps, type SetupStep } from './accounting-steps.ts'

const dismissedKey = 'acct_get_started_dismissed'

/** Leads a new store through the setting up of its books, until that is done or somebody has had enough of it. */
export function GetStartedCard({ entriesCount }: { entriesCount: number }) {
  const api = useApi()
  const can = useRouteAccess()
  const isDismissed = useSetting(dismissedKey) === '1'
  const { data: counts } = useQuery({
    queryKey: ['get_started', 'accounting'],
    // The three counts don't depend on each other, so they run at once; if one fails, there are no
    // counts and the card stays hidden.
    queryFn: async () => {
      const [accounts, openings, periods] = await Promise.all([
        api.count('accounts', { is_active: 'is.true' }),
        api.count('journal_entries', { source_type: 'eq.opening' }),
        api.count('fiscal_periods'),
      ])
      // For the opening entry only its existence matters, so the count becomes a yes or no.
      return { accounts, opening: openings > 0, periods }
    },
    staleTime: 60_000,
    enabled: !isDismissed,
  })
  if (isDismissed || !counts) return null
  // Open steps that the user has no access to are dropped, as they could never be finished by this
  // user; done ones stay and count. With four steps, two done and one of the others barred, the
  // card says 2 / 3.
  const steps = getStartedSteps({ ...counts, entries: entriesCount }).filter(
    ({ path, done }) => done || can(path).allowed,
  )
  const done = steps.filter((step) => step.done).length
  // This also catches an empty list, 0 being equal to 0, so the division for the progress bar
  // below never has a zero under it.
  if (done === steps.length) return null

  // Catches its own failure, which is why the button can call it without waiting for it.
  async function dismiss(): Promise<void> {
    try {
      await storeSettings.set(api, dismissedKey, '1')
    } catch {
      // It is in the way now: it comes back at the next start, and can be hidden for good then.
      useAppStore.getState().patchSetting(dismissedKey, '1')
    }
  }

  return (
    <section
      aria-label="ابدأ من هنا — المحاسبة"
      className="card flex flex-col gap-3 p-3 sm:px-4 print:hidden"
    >
      <header className="flex items-center gap-2.5">
        <Icon name="rocket" className="text-accent-ink" />
        <h2 className="min-w-0 flex-1 truncate font-bold text-primary-ink text-sm">
          ابدأ من هنا — تجهيز الدفتر
        </h2>
        <span className="num text-secondary text-xs">
          {done} / {steps.length}
        </span>
        <IconButton icon="close" title="إخفاء" onClick={() => void dismiss()} />
      </header>
      <ProgressBar value={done / steps.length} tone="success" />
      <div className="grid gap-2 sm:grid-cols-2 xl:grid-cols-4">
        {steps.map((step) => (
          <Step key={step.key} step={step} />
        ))}
      </div>
    </section>
  )
}

/**
 * A done step remains a link, so the user can go back to what was set up.
 */
const Step = ({ step: { title, hint, icon, path, done } }: { step: SetupStep }) => (
  <Link
    to={path}
    className={classNames(
      'flex min-h-14 items-center gap-3 rounded-lg border px-3 py-2 transition-colors hover:border-accent-ink',
      done ? 'border-success/30 bg-success-light' : 'border-border',
    )}
  >
    <Icon name={done ? 'check_circle' : icon} className={done ? 'text-success' : 'text-accent-ink'} />
    <span className="min-w-0 flex-1">
      <span className="block font-bold text-sm">{title}</span>
      <span className="line-clamp-2 text-secondary text-xs">{hint}</span>
    </span>
  </Link>
)
