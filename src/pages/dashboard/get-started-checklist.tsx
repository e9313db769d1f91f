/*
 * Shows a new store its setup steps, with progress, links to the open steps and a button to
 * dismiss the list. The loaded steps are first narrowed to those that fit the interface mode and
 * the user's access, and all later decisions and counts use that narrowed list. A store that has
 * not sold yet sees the steps at once, while one that sells sees the header and the bar until it
 * unfolds them. Dismissing goes through the API and names the checklist query for refresh.
 */
import { useState } from 'react'
import { Link } from 'react-router'
import { effectiveUiMode } from '#src/access/modes.ts'
import { uiModeStore } from '#src/access/ui-mode.ts'
import { useAccessUser, useBusinessType, useRouteAccess } from '#src/access/use-access.ts'
import { useApi } from '#src/core/runtime.tsx'
import { IconButton } from '#src/ui/button.tsx'
import { ProgressBar } from '#src/ui/charts.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  type GetStartedItem,
  getStartedApi,
  getStartedDoneCount,
  showGetStarted,
  useGetStarted,
  visibleGetStartedItems,
} from './get-started.ts'

/** The steps that lead a new store to its first sale. A store that sells already sees one line until it asks for more. */
export function GetStartedChecklist({ isSelling = false }: { isSelling?: boolean }) {
  const api = useApi()
  const { data } = useGetStarted()
  const { baseKind } = useBusinessType()
  // The stored choice and the kind of business together give the mode. The selector reads uiMode
  // alone from the store.
  const mode = effectiveUiMode(
    uiModeStore((state) => state.uiMode),
    baseKind,
  )
  const can = useRouteAccess()
  const user = useAccessUser()
  // Kept in component state only, so the list is folded again for a selling store whenever the
  // component is mounted anew.
  const [unfolded, setUnfolded] = useState(false)
  // The refresh option is a list of query keys, hence the double brackets: one key with one part.
  const dismissal = useAction({
    call: () => getStartedApi.dismiss(api),
    failure: 'تعذّر حفظ الإخفاء',
    refresh: [['get_started']],
  })

  // Covers both loading and a failed load, so the checklist shows neither a spinner nor an error.
  // It must stay below the hooks, whose order would otherwise change once data arrives.
  if (!data) return null
  // The last argument decides per route whether a step may be offered. With no user known, every
  // route passes.
  const items = visibleGetStartedItems(data.items, mode, (route) => !user || can(route).allowed)
  // items comes after the spread and so replaces the full list: whether to show the checklist is
  // judged by the steps this user can see. The list must not be empty beyond this point, because
  // its length divides the progress below.
  if (!showGetStarted({ ...data, items })) return null
  // Counted over the visible steps, the same list that gives the total. With 2 of 5 done the
  // header reads 2 of 5, the progress role gets 2 with a maximum of 5, and the bar gets 0.4.
  const done = getStartedDoneCount({ items })
  // A store that is not selling always has it open and gets no toggle. For one that sells, open
  // equals unfolded, so the toggle's setUnfolded(!open) simply flips it.
  const open = unfolded || !isSelling
  return (
    <section aria-label="ابدأ من هنا" className="card flex flex-col gap-3 p-3 sm:px-4">
      <header className="flex items-center gap-2.5">
        <Icon name="rocket" className="text-accent-ink" />
        <h2 className="min-w-0 flex-1 truncate font-bold text-primary-ink text-sm">
          ابدأ من هنا — خطوات تجهيز النظام
        </h2>
        <span className="whitespace-nowrap text-secondary text-xs">
          {done} من {items.length}
        </span>
        {isSelling && (
          <IconButton
            icon={open ? 'expand_less' : 'expand_more'}
            title="الخطوات"
            aria-expanded={open}
            onClick={() => setUnfolded(!open)}
          />
        )}
        <IconButton
          icon="close"
          title="إخفاء"
          disabled={dismissal.busy}
          onClick={() => void dismissal.run()}
        />
      </header>
      <div
        role="progressbar"
        aria-label="الخطوات المكتملة"
        aria-valuemin={0}
        aria-valuemax={items.length}
        aria-valuenow={done}
      >
        <ProgressBar value={done / items.length} tone="success" />
      </div>
      {open && (
        <>
          <div className="grid gap-2 sm:grid-cols-2 xl:grid-cols-3">
            {items
              .filter((item) => !item.done)
              .map((item) => (
                <GetStartedItemButton key={item.key} item={item} />
              ))}
          </div>
          {done > 0 && (
            <ul className="flex flex-wrap gap-x-4 gap-y-1 text-secondary text-xs">
              {items
                .filter((item) => item.done)
                .map(({ key, title }) => (
                  <li key={key} className="flex items-center gap-1">
                    <Icon name="check_circle" size={14} className="text-success" />
                    {title}
                  </li>
                ))}
            </ul>
          )}
        </>
      )}
    </section>
  )
}

/**
 * Used only for steps not yet done; finished ones appear as plain text in the list below. Clicking
 * just navigates to the step's route and marks nothing as done, since that state comes from the
 * loaded data.
 */
function GetStartedItemButton({ item }: { item: GetStartedItem }) {
  return (
    <Link
      to={item.route}
      className="flex min-h-14 items-center gap-3 rounded-lg border border-border px-3 py-2 transition-colors hover:border-accent-ink hover:bg-accent-light/40"
    >
      <Icon name={item.icon} className="text-accent-ink" />
      <span className="min-w-0 flex-1">
        <span className="block font-bold text-sm">{item.title}</span>
        <span className="line-clamp-2 text-secondary text-xs">{item.hint}</span>
      </span>
      <Icon name="arrow_forward" size={16} className="text-hint" />
    </Link>
  )
}
