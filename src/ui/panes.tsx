import { type ReactNode, useRef, useState } from 'react'
import { classNames } from './class-names.ts'
import type { IconProps } from './icon.tsx'
import { Tabs } from './segmented.tsx'
import { useTooNarrow } from './use-too-narrow.ts'

export interface Pane<Key extends string> {
  key: Key
  /** The pane's tab where they don't fit side by side. */
  label: string
  icon?: IconProps['name']
  /** A track of a grid, as `240px` or `3fr`; equal shares unless given. */
  width?: string
  /** Stays in view while its longer neighbours scroll: a preview. */
  sticky?: boolean
  content: ReactNode
}

export interface PanesProps<Key extends string> {
  label: string
  panes: readonly Pane<Key>[]
  /** The pane that a narrow screen shows; left out, the panes keep it themselves and begin with the first. */
  value?: Key
  onChange?: (key: Key) => void
}

/** Options and their preview side by side; with less than 800 px one at a time, with what was typed in the other kept. */
export function Panes<Key extends string>({ label, panes, value, onChange }: PanesProps<Key>) {
  const place = useRef<HTMLDivElement>(null)
  const narrow = useTooNarrow(place, 800)
  const [own, setOwn] = useState(panes[0]?.key)
  const shown = value ?? own
  return (
    <div ref={place} className="flex flex-col gap-4">
      {narrow && shown && (
        <Tabs
          label={label}
          value={shown}
          onChange={(key) => {
            setOwn(key)
            onChange?.(key)
          }}
          tabs={panes.map(({ key, label: text, icon }) => ({ value: key, label: text, icon }))}
        />
      )}
      <div
        className="grid items-start gap-4"
        style={{
          gridTemplateColumns: narrow
            ? 'minmax(0, 1fr)'
            : panes.map(({ width = '1fr' }) => `minmax(0, ${width})`).join(' '),
        }}
      >
        {panes.map(({ key, label: text, sticky, content }) => (
          <section
            key={key}
            aria-label={text}
            hidden={narrow && key !== shown}
            className={classNames('min-w-0', sticky && !narrow && 'sticky top-4')}
          >
            {content}
          </section>
        ))}
      </div>
    </div>
  )
}
