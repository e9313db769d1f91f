import type { ReactNode } from 'react'

interface TransportBlockProps {
  title: ReactNode
  badge?: ReactNode
  /** Below the title. */
  text?: ReactNode
  children: ReactNode
}

/** What the chosen way of printing needs on this device. */
export const TransportBlock = ({ title, badge, text, children }: TransportBlockProps) => (
  <section className="flex flex-col gap-3 rounded-lg border border-border bg-surface-variant/40 p-4">
    <header className="flex flex-wrap items-center justify-between gap-2">
      <h3 className="font-bold text-sm">{title}</h3>
      {badge}
    </header>
    {text && <p className="text-secondary text-sm">{text}</p>}
    {children}
  </section>
)
