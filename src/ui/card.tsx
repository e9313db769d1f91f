import { type ComponentProps, type CSSProperties, isValidElement, type ReactNode } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import { IconButton } from './button.tsx'
import { classNames } from './class-names.ts'
import { Icon } from './icon.tsx'
import type { WidgetTone } from './notice.tsx'
import { type Tone, toneInk, toneMark, toneOfFigure, toneTint } from './tones.ts'

/** Has no padding of its own, so that tables and bands reach its edge: give it `p-4`. */
export function Card({ className, ...rest }: ComponentProps<'div'>) {
  return <div {...rest} className={classNames('card', className)} />
}

/**
 * The outermost block of every page: header, figures, filters, list. A `ListBody` directly in it takes the height that
 * is left and scrolls inside it, so that all the rest stays in view.
 */
export function Page({ className, ...rest }: ComponentProps<'div'>) {
  return <div {...rest} className={classNames('page', className)} />
}

export interface PageHeaderProps {
  /** On phones the bar above the page shows its name; there the title is drawn only beside a way back. */
  title: ReactNode
  /** One line; cut where there is no room for it, and left out on phones. */
  subtitle?: ReactNode
  /** Buttons at the end of the row, the main one last. On phones those with an icon lose their words beside it. */
  actions?: ReactNode
  /** For a screen below another one: a button before the title that leads back to it. */
  onBack?: () => void
  backLabel?: string
}

export function PageHeader({ title, subtitle, actions, onBack, backLabel = 'رجوع' }: PageHeaderProps) {
  return (
    <header className="flex items-center gap-x-4 gap-y-2 max-md:flex-wrap md:min-h-9">
      {onBack && <IconButton icon="arrow_back" title={backLabel} onClick={onBack} className="-me-3" />}
      <div
        className={classNames(
          'flex min-w-0 flex-1 items-baseline gap-x-3',
          !onBack && 'page-name max-md:sr-only',
        )}
      >
        <h1 className="shrink-0 truncate font-extrabold text-lg text-primary-ink max-md:shrink md:text-xl">
          {title}
        </h1>
        {subtitle && (
          <div className="flex min-w-0 items-baseline gap-x-3 truncate text-secondary text-xs max-md:hidden">
            {typeof subtitle === 'string' ? <span className="truncate">{subtitle}</span> : subtitle}
          </div>
        )}
      </div>
      {actions && <div className="page-actions flex shrink-0 items-center gap-2 print:hidden">{actions}</div>}
    </header>
  )
}

export interface SectionCardProps {
  icon: IconName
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

export interface SectionHeadingProps {
  children: ReactNode
  /** 2 directly below the title of a page; a dialog's title is a 2 itself. */
  level?: 2 | 3
}

/** Divides a long form or detail view. */
export function SectionHeading({ children, level = 3 }: SectionHeadingProps) {
  const Heading = `h${level}` as const
  return (
    <Heading className="mt-4 border-border border-b pb-1.5 font-extrabold text-base text-primary first:mt-0">
      {children}
    </Heading>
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

/** What a list is searched and filtered by. On phones its chips have a line of their own. */
export function FilterBar({ className, ...rest }: ComponentProps<'div'>) {
  return <div {...rest} className={classNames('filter-bar', className)} />
}

/** The figures above a list: cards where there is room, otherwise one slim line. */
export function Figures({ className, ...rest }: ComponentProps<'section'>) {
  const { phone } = useViewport()
  return (
    <section
      aria-label="الأرقام"
      {...rest}
      // On a phone it scrolls sideways, which the arrow keys must be able to do.
      tabIndex={phone ? 0 : undefined}
      className={classNames('figures', className)}
    />
  )
}

interface FigureProps {
  icon?: IconName
  iconSize: number
  label: ReactNode
  value: ReactNode
  note?: ReactNode
  noteClass: string
  tone: Tone
}

/** The one drawing of figure cards. */
function Figure({ icon, iconSize, label, value: given, note, noteClass, tone: kind }: FigureProps) {
  const value = typeof given === 'number' ? given.toLocaleString('en') : given
  const tone = toneOfFigure(kind, value)
  return (
    <>
      {icon && (
        <span className={classNames('figure-icon', toneTint[tone], toneMark[tone])}>
          <Icon name={icon} size={iconSize} />
        </span>
      )}
      <span className="figure-text">
        <span className="figure-label">{label}</span>
        <span className={classNames('figure-value', toneInk[tone])} style={widthInEm(value)}>
          <span className="num">{value}</span>
        </span>
        {note && <span className={classNames('figure-note', noteClass)}>{note}</span>}
      </span>
    </>
  )
}

/** Lets the style sheet choose a size at which the figure fits its card: digits never part from one another. */
function widthInEm(value: ReactNode): CSSProperties {
  const narrow = /[.,:\s]/
  const em = [...textOf(value)].reduce((sum, character) => sum + (narrow.test(character) ? 0.32 : 0.66), 0)
  return { '--em': Math.max(1, em) } as CSSProperties
}

function textOf(node: ReactNode): string {
  if (typeof node === 'string' || typeof node === 'number') return String(node)
  if (Array.isArray(node)) return node.map(textOf).join('')
  return isValidElement<{ children?: ReactNode }>(node) ? textOf(node.props.children) : ''
}

const figureCard = 'card figure-card'

export interface StatCardProps {
  icon: IconName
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
  icon?: IconName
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
