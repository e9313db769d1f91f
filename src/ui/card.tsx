import type { ComponentProps, ReactNode } from 'react'
import { classNames } from './class-names.ts'
import { Icon } from './icon.tsx'
import type { WidgetTone } from './notice.tsx'
import { type Tone, toneInk, toneTint } from './tones.ts'

/** Has no padding of its own, so that tables and bands reach its edge: give it `p-4`. */
export function Card({ className, ...rest }: ComponentProps<'div'>) {
  return <div {...rest} className={classNames('card', className)} />
}

export interface PageHeaderProps {
  title: ReactNode
  subtitle?: ReactNode
  /** Buttons at the end of the row. */
  actions?: ReactNode
}

export function PageHeader({ title, subtitle, actions }: PageHeaderProps) {
  return (
    <header className="flex flex-wrap items-center justify-between gap-x-6 gap-y-3">
      <div className="min-w-0">
        <h1 className="font-extrabold text-primary-ink text-xl">{title}</h1>
        {subtitle && (
          <div className="flex flex-wrap items-center gap-x-3 gap-y-1 text-secondary text-xs">{subtitle}</div>
        )}
      </div>
      {actions && <div className="flex flex-wrap items-center gap-2">{actions}</div>}
    </header>
  )
}

export interface SectionCardProps {
  icon: string
  title: ReactNode
  tone?: 'primary' | 'success' | 'warning' | 'danger' | 'info' | 'violet'
  children?: ReactNode
  id?: string
  actions?: ReactNode
}

/** A titled part of a settings or detail screen; its children stand 16 px apart. */
export function SectionCard({ icon, title, tone = 'primary', children, id, actions }: SectionCardProps) {
  return (
    <section id={id} className="card overflow-hidden">
      <header className={classNames('flex items-center gap-3 px-5 py-2.5', toneTint[tone], toneInk[tone])}>
        <span className="flex size-8 shrink-0 items-center justify-center rounded-md bg-surface/75">
          <Icon name={icon} />
        </span>
        <h2 className="min-w-0 flex-1 truncate font-bold text-base">{title}</h2>
        {actions}
      </header>
      <div className="flex flex-col gap-4 p-5">{children}</div>
    </section>
  )
}

/** Divides a long form or detail view. */
export function SectionHeading({ children }: { children: ReactNode }) {
  return (
    <h3 className="mt-4 border-border border-b pb-1.5 font-extrabold text-base text-primary first:mt-0">
      {children}
    </h3>
  )
}

export interface InfoRowProps {
  label: ReactNode
  value: ReactNode
  ltr?: boolean
  tone?: 'danger' | 'success'
}

export function InfoRow({ label, value, ltr = false, tone }: InfoRowProps) {
  return (
    <div className="flex gap-3 py-1 text-sm">
      <span className="w-28 shrink-0 font-bold text-secondary">{label}:</span>
      <span className={classNames('min-w-0 flex-1 break-words', tone && `font-bold ${toneInk[tone]}`)}>
        {ltr ? <span className="num whitespace-normal">{value}</span> : value}
      </span>
    </div>
  )
}

interface FigureProps {
  icon?: string
  iconSize: number
  label: ReactNode
  value: ReactNode
  note?: ReactNode
  noteClass: string
  tone: Tone
}

/** The one drawing of figure cards. */
function Figure({ icon, iconSize, label, value, note, noteClass, tone }: FigureProps) {
  return (
    <>
      {icon && (
        <span
          className={classNames(
            'flex size-9 shrink-0 items-center justify-center rounded-lg',
            toneTint[tone],
            toneInk[tone],
          )}
        >
          <Icon name={icon} size={iconSize} />
        </span>
      )}
      <span className="min-w-0 flex-1">
        <span className="block break-words text-2xs text-secondary">{label}</span>
        <span className={classNames('block break-words font-bold text-lg sm:text-xl', toneInk[tone])}>
          <span className="num whitespace-normal">{value}</span>
        </span>
        {note && <span className={classNames('block break-words text-2xs', noteClass)}>{note}</span>}
      </span>
    </>
  )
}

const figureCard = 'card flex w-full min-w-0 items-start gap-3 p-3.5 text-start'

export interface StatCardProps {
  icon: string
  label: ReactNode
  value: ReactNode
  sub?: ReactNode
  tone?: 'primary' | 'success' | 'warning' | 'danger' | 'muted'
}

export function StatCard({ icon, label, value, sub, tone = 'primary' }: StatCardProps) {
  return (
    <div className={figureCard}>
      <Figure icon={icon} iconSize={18} {...{ label, value, tone }} note={sub} noteClass="text-secondary" />
    </div>
  )
}

export interface KpiCardProps {
  label: ReactNode
  value: ReactNode
  icon?: string
  tone?: WidgetTone
  /** Makes the whole card a button. */
  onClick?: () => void
  hint?: ReactNode
}

export function KpiCard({ label, value, icon, tone = 'primary', onClick, hint }: KpiCardProps) {
  const figure = (
    <Figure icon={icon} iconSize={20} {...{ label, value, tone }} note={hint} noteClass="text-hint" />
  )
  if (!onClick) return <div className={figureCard}>{figure}</div>
  return (
    <button
      type="button"
      onClick={onClick}
      className={classNames(figureCard, 'transition-shadow hover:border-accent-ink hover:shadow-sm')}
    >
      {figure}
    </button>
  )
}
