/*
 * Lets the user choose a period, either from a row of chips or from one button that opens a
 * popover. The chosen range belongs to the caller: it comes in as `value`, and each choice goes
 * back through `onChange`. Ready-made periods and typed days both pass through `choose`, which
 * also closes the popover, while the typed days stay a draft in the form until it is submitted. A
 * check that runs each minute can replace the range too, and leaves the popover as it is.
 */
import { useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import {
  customDateRange,
  type DatePreset,
  type DateRange,
  datePresetLabels,
  dateRangePreset,
  dateRangeShortLabel,
  dayRange,
  lastDay,
  movedOn,
} from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { useNow } from '#src/core/use-now.ts'
import { Button } from './button.tsx'
import { FilterChip, ScrollRow } from './chips.tsx'
import { classNames } from './class-names.ts'
import { DateField } from './date-field.tsx'
import { Icon } from './icon.tsx'
import { PopoverMenu } from './popover-menu.tsx'

export interface DateRangePickerProps {
  value: DateRange
  onChange: (range: DateRange) => void
  /** One button, for filter bars; otherwise the usual periods stand side by side. */
  dense?: boolean
}

/**
 * The order of the keys in `datePresetLabels` is the order of both the chips and the popover's
 * list.
 */
const presets = Object.keys(datePresetLabels) as (keyof typeof datePresetLabels)[]

/** Chooses the period that a list or a report shows. */
export function DateRangePicker({ value, onChange, dense = false }: DateRangePickerProps) {
  const [open, setOpen] = useState(false)
  // One ref serves both layouts, as only one of the two spans is drawn at a time; the popover is
  // anchored to whichever it is.
  const buttonRef = useRef<HTMLSpanElement>(null)
  const menuId = useId()
  const ownDays = value.preset === 'day' || value.preset === 'range'
  useTheNewDay(value, onChange)

  function choose(range: DateRange): void {
    setOpen(false)
    onChange(range)
  }

  // The dense button takes all of these; the chip takes only `onClick`.
  const trigger = {
    'aria-haspopup': 'dialog' as const,
    'aria-expanded': open,
    'aria-controls': open ? menuId : undefined,
    onClick: () => setOpen(!open),
  }

  return (
    <>
      {dense ? (
        <span ref={buttonRef} className="inline-flex">
          <Button {...trigger} size="sm" icon="calendar" title="الفترة" data-testid="date-range">
            {dateRangeShortLabel(value)}
            <Icon name="expand_more" size={14} className="text-secondary" />
          </Button>
        </span>
      ) : (
        <ScrollRow>
          {presets.map((preset) => (
            <FilterChip
              key={preset}
              label={datePresetLabels[preset]}
              active={value.preset === preset}
              onClick={() => choose(dateRangePreset(preset))}
            />
          ))}
          <span ref={buttonRef} className="inline-flex">
            <FilterChip
              icon="calendar"
              label={ownDays ? dateRangeShortLabel(value) : 'فترة محددة'}
              active={ownDays}
              onClick={trigger.onClick}
            />
          </span>
        </ScrollRow>
      )}
      <PopoverMenu
        id={menuId}
        role="dialog"
        aria-label="الفترة"
        anchorRef={buttonRef}
        open={open}
        onClose={() => setOpen(false)}
        align="start"
        className="w-72 max-w-[calc(100vw-1rem)] p-3"
      >
        {dense && <PresetList value={value.preset} onChange={(preset) => choose(dateRangePreset(preset))} />}
        <OwnDays value={value} onChange={choose} />
      </PopoverMenu>
    </>
  )
}

/** On a screen that stays open over midnight, "today" would go on showing yesterday. */
function useTheNewDay(value: DateRange, onChange: (range: DateRange) => void): void {
  const now = useNow(60_000)
  // An effect event sees the latest `value` and `onChange` without being a dependency, so a new
  // `onChange` on each render does not run the effect again.
  const renew = useEffectEvent(() => {
    const renewed = movedOn(value)
    // Compared by identity: `movedOn` has to hand back the same object while nothing changes, or
    // `onChange` would be called at each tick.
    if (renewed !== value) onChange(renewed)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each minute, a day may have begun
  useEffect(() => renew(), [now])
}

function PresetList({ value, onChange }: { value: DatePreset; onChange: (preset: DatePreset) => void }) {
  return (
    <div className="mb-3 grid grid-cols-2 gap-1.5 border-border border-b pb-3">
      {presets.map((preset) => (
        <button
          key={preset}
          type="button"
          aria-pressed={preset === value}
          onClick={() => onChange(preset)}
          className={classNames(
            'min-h-9 rounded-lg px-3 text-start font-semibold text-sm',
            preset === value ? 'bg-primary text-on-primary' : 'hover:bg-surface-variant',
          )}
        >
          {datePresetLabels[preset]}
        </button>
      ))}
    </div>
  )
}

/** One day, or a first and a last one. */
function OwnDays({ value, onChange }: DateRangePickerProps) {
  // Read only when the form mounts; a later change of `value` does not overwrite what is being
  // typed.
  const [first, setFirst] = useState(value.start ?? todayIso())
  const [last, setLast] = useState(lastDay(value) ?? todayIso())

  function apply(): void {
    // An empty side takes the other's day, so '' and 2026-03-04 give that single day. ISO days
    // sort as text, so 2026-03-09 and 2026-03-04 are swapped into order.
    const [from = '', to = ''] = [first || last, last || first].sort()
    onChange(from === to ? dayRange(from) : customDateRange(from, to))
  }

  return (
    <form
      className="flex flex-col gap-2"
      onSubmit={(event) => {
        event.preventDefault()
        // React passes events up its own tree, even out of a portal, so a form around the picker
        // would otherwise get this submit as well.
        event.stopPropagation()
        if (first || last) apply()
      }}
    >
      <DateField label="من" value={first} onChange={setFirst} />
      <DateField label="إلى" value={last} onChange={setLast} />
      <Button type="submit" size="sm" variant="primary" disabled={!first && !last}>
        تطبيق
      </Button>
    </form>
  )
}
