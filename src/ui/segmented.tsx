/*
 * Two pickers of one value from a short list. The caller holds `value`: a press only reports the
 * new one through `onChange`, and the choice moves on screen once the caller passes it back.
 * `SegmentedControl` draws a radio group, `Tabs` a tab list with an optional panel below it. Both
 * hand their key presses to `arrowChoice`, and both leave just the chosen button in the order of
 * the Tab key.
 */
import { type ReactNode, useEffect, useId } from 'react'
import { arrowChoice } from './arrow-choice.ts'
import { classNames } from './class-names.ts'
import { Icon, type IconProps } from './icon.tsx'

export interface Choice<Value extends string> {
  /**
   * Must differ from the others in its list: it is the React key of the button, and in `Tabs` also
   * a part of its element id.
   */
  value: Value
  label: string
  icon?: IconProps['name']
}

export interface SegmentedControlProps<Value extends string> {
  value: Value
  onChange: (value: Value) => void
  options: readonly Choice<Value>[]
  /** What is chosen, for screen readers. */
  label?: string
  className?: string
}

/** One of a few, all in view: receipts or payments, 58 or 80 mm. */
export function SegmentedControl<Value extends string>({
  value,
  onChange,
  options,
  label,
  className,
}: SegmentedControlProps<Value>) {
  return (
    <div
      role="radiogroup"
      aria-label={label}
      onKeyDown={arrowChoice}
      className={classNames(
        'scroll-hidden inline-flex max-w-full gap-1 self-start overflow-x-auto rounded-lg bg-surface-variant p-1',
        className,
      )}
    >
      {options.map((option) => {
        // `value` has to be one of the options. The chosen button alone gets tabIndex 0, so
        // without a match the Tab key would reach none of them.
        const chosen = option.value === value
        return (
          // biome-ignore lint/a11y/useSemanticElements: a native radio button could not be pressed again while it is chosen
          <button
            key={option.value}
            type="button"
            role="radio"
            data-choice
            aria-checked={chosen}
            tabIndex={chosen ? 0 : -1}
            onClick={() => onChange(option.value)}
            className={classNames(
              'touch-target inline-flex h-8 grow items-center justify-center gap-1.5 whitespace-nowrap rounded-md px-3.5 font-bold text-xs outline-offset-0 transition-colors',
              chosen ? 'bg-primary text-on-primary shadow-xs' : 'text-secondary hover:text-primary-ink',
            )}
          >
            {option.icon && <Icon name={option.icon} size={13} />}
            {option.label}
          </button>
        )
      })}
    </div>
  )
}

export interface TabsProps<Value extends string> {
  label: string
  value: Value
  onChange: (value: Value) => void
  /** `count` stands behind the label: rows, errors. `badge` says more than a number. */
  tabs: readonly (Choice<Value> & { count?: number; badge?: ReactNode })[]
  /** What the chosen tab shows. */
  children?: ReactNode
  className?: string
}

/** Parts of one screen, of which one shows. */
export function Tabs<Value extends string>({
  label,
  value,
  onChange,
  tabs,
  children,
  className,
}: TabsProps<Value>) {
  // Keeps the element ids of two tab bars on one page apart, even where both have a tab of the
  // same value. The panel's id ends in `-panel`, so `panel` is no value for a tab.
  const id = useId()
  // Runs after the first drawing and whenever `value` changes, also when the caller changes it
  // without a press. `nearest` scrolls nothing if the tab is in full view already.
  useEffect(() => {
    // On a phone the chosen one may lie beyond the edge.
    document.getElementById(`${id}-${value}`)?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [id, value])
  return (
    <>
      <div
        role="tablist"
        aria-label={label}
        onKeyDown={arrowChoice}
        className={classNames('scroll-hidden flex gap-1 overflow-x-auto border-border border-b', className)}
      >
        {tabs.map((tab) => {
          // Only the chosen tab names a panel in `aria-controls`, and only with children: there is
          // one panel at most, and an id that is not on the page would lead nowhere. A `count` of
          // 0 is still drawn, since only undefined hides it.
          const chosen = tab.value === value
          return (
            <button
              key={tab.value}
              id={`${id}-${tab.value}`}
              type="button"
              role="tab"
              data-choice
              aria-selected={chosen}
              aria-controls={chosen && children ? `${id}-panel` : undefined}
              tabIndex={chosen ? 0 : -1}
              onClick={() => onChange(tab.value)}
              className={classNames(
                'inline-flex h-10 shrink-0 items-center gap-2 whitespace-nowrap border-b-2 px-3.5 font-bold text-sm -outline-offset-2 transition-colors',
                chosen
                  ? 'border-accent-ink text-primary-ink'
                  : 'border-transparent text-secondary hover:text-primary-ink',
              )}
            >
              {tab.icon && <Icon name={tab.icon} size={16} />}
              {tab.label}
              {tab.count !== undefined && (
                <span className="num rounded-full bg-surface-variant px-1.5 text-2xs">{tab.count}</span>
              )}
              {tab.badge}
            </button>
          )
        })}
      </div>
      {children && (
        <div id={`${id}-panel`} role="tabpanel" aria-labelledby={`${id}-${value}`}>
          {children}
        </div>
      )}
    </>
  )
}
