/*
 * Draws framed notices, small inline labels, figure pills and the offline message, all without
 * state of their own. A tone name is looked up in the class tables of the tones module, and a
 * caller's `className` is joined last, after the classes of the component. The three labels that
 * follow a text or figure pass through one shared drawing and differ in shape and in the tones
 * they accept. The larger offline message is built on the plain notice and changes its role. Which
 * element carries a live role decides what a screen reader announces, so roles must not be doubled
 * when these pieces are nested.
 */
import type { ComponentProps, ReactNode } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { classNames } from './class-names.ts'
import { Icon } from './icon.tsx'
import { inkOfFigure, type Tone, toneFrame, toneInk, toneMark, toneTint } from './tones.ts'

export type NoticeKind = 'info' | 'success' | 'warning' | 'danger'

/**
 * The `title` of a div is a plain string for a tooltip; it is left out here so that the same name
 * can take any node as the heading.
 */
export interface NoticeProps extends Omit<ComponentProps<'div'>, 'title'> {
  kind?: NoticeKind
  title?: ReactNode
}

/** Says something important in the place where it matters; read out as soon as it appears. */
export function Notice({ kind = 'info', title, children, className, ...rest }: NoticeProps) {
  // `role` stands before the spread, so a caller can replace it, as `OfflineNotice` does with
  // `none`. `className` was taken out of `rest` and is merged instead, so a caller adds to the
  // classes and doesn't wipe them out.
  return (
    <div
      role={kind === 'danger' ? 'alert' : 'status'}
      {...rest}
      className={classNames(
        'rounded-lg border px-3.5 py-2.5 text-sm',
        toneTint[kind],
        toneFrame[kind],
        kind === 'danger' ? 'text-danger' : 'text-primary-ink',
        className,
      )}
    >
      {title && <p className="font-bold">{title}</p>}
      {children}
    </div>
  )
}

export type WidgetTone = 'primary' | 'success' | 'danger' | 'warning' | 'muted'

export interface NoticeBoxProps extends ComponentProps<'div'> {
  tone?: WidgetTone
  icon?: IconName
}

/** A `Notice` with an icon for standing explanations: it is not read out by itself. */
export function NoticeBox({ tone = 'primary', icon = 'info', children, className, ...rest }: NoticeBoxProps) {
  // No `role` is set here, but one passed by the caller reaches the div through `rest`.
  return (
    <div
      {...rest}
      className={classNames(
        'flex items-start gap-2.5 rounded-lg border px-3.5 py-2.5 text-sm',
        toneTint[tone],
        toneFrame[tone],
        className,
      )}
    >
      <Icon name={icon} size={16} className={classNames('mt-0.5', toneInk[tone])} />
      <div className="min-w-0 flex-1">{children}</div>
    </div>
  )
}

interface TagProps extends ComponentProps<'span'> {
  tone?: Tone
}

/** The one drawing of small inline labels. */
function Tag({ tone = 'neutral', className, ...rest }: TagProps) {
  // The children arrive inside `rest`, which is why the span has no content of its own here.
  return (
    <span
      {...rest}
      className={classNames(
        'inline-flex items-center gap-1 whitespace-nowrap px-2 align-middle font-bold text-3xs',
        toneTint[tone],
        toneInk[tone],
        className,
      )}
    />
  )
}

export interface BadgeProps extends ComponentProps<'span'> {
  tone?: 'neutral' | 'primary' | 'danger' | 'success' | 'warning' | 'info'
}

export function Badge({ tone = 'neutral', className, ...rest }: BadgeProps) {
  // The shape goes in as `className`, which `Tag` appends after its own classes. Spreading `rest`
  // last can't undo that, since `className` and `tone` are no longer in it.
  return <Tag tone={tone} className={classNames('rounded-full py-0.5', className)} {...rest} />
}

/** A `Badge` in the tones of the accounting widgets. */
export function ToneBadge({
  tone = 'muted',
  className,
  ...rest
}: ComponentProps<'span'> & { tone?: WidgetTone }) {
  return <Tag tone={tone} className={classNames('rounded-full py-0.5', className)} {...rest} />
}

/** A framed tag that follows a text. */
export function Pill({
  tone = 'primary',
  className,
  ...rest
}: ComponentProps<'span'> & { tone?: 'primary' | 'warning' | 'danger' | 'muted' }) {
  // `border` sets only the width; the colour comes from `toneFrame`. `ms-1` is a margin on the
  // start side, so the gap to the text before it is right in both reading directions.
  return (
    <Tag tone={tone} className={classNames('ms-1 rounded-sm border', toneFrame[tone], className)} {...rest} />
  )
}

export interface StatPillProps {
  label: ReactNode
  value: ReactNode
  tone?: 'primary' | 'warning' | 'danger' | 'muted' | 'success'
  selected?: boolean
  onClick?: () => void
}

/** A figure above a list; with `onClick` it also filters the list. */
export function StatPill({ label, value, tone = 'primary', selected = false, onClick }: StatPillProps) {
  // The tone colours the pill itself only while it is selected; `border-current` then takes the
  // text colour that `toneInk` sets. Unselected, just the figure may carry the tone.
  const className = classNames(
    'inline-flex h-9 shrink-0 items-center gap-1.5 whitespace-nowrap rounded-full border px-3.5',
    selected ? classNames(toneTint[tone], toneInk[tone], 'border-current') : 'border-border bg-surface',
  )
  // Built once for both forms below, so the plain pill and the pressable one can't drift apart.
  // The ink of the figure depends on the value as well as on the tone.
  const content = (
    <>
      <span className="text-2xs text-secondary">{label}: </span>
      <span className={classNames('num font-bold text-sm', inkOfFigure(tone, value))}>{value}</span>
      {selected && <Icon name="tune" size={12} className={toneInk[tone]} />}
    </>
  )
  // Without a handler it stays a span: no tab stop and no `aria-pressed`, so `selected` is then
  // only visible and not announced.
  if (!onClick) return <span className={className}>{content}</span>
  return (
    <button
      type="button"
      aria-pressed={selected}
      onClick={onClick}
      className={classNames(className, 'touch-target transition-colors hover:border-accent-ink')}
    >
      {content}
    </button>
  )
}

export interface OfflineNoticeProps {
  className?: string
  /** Replaces the standard text. */
  children?: ReactNode
  /** One quiet line in place of the framed block. */
  slim?: boolean
}

export function OfflineNotice({ className, children, slim = false }: OfflineNoticeProps) {
  if (slim) {
    // `??` falls back to the standard text for null and undefined only; an empty string would
    // leave just the icon.
    return (
      <p role="status" className={classNames('flex items-center gap-2 text-secondary text-sm', className)}>
        <Icon name="cloud_off" size={16} />
        {children ?? 'بانتظار الاتصال لتحميل هذه البيانات…'}
      </p>
    )
  }
  // `none` takes away the `status` role that `Notice` would set, because the span inside holds it.
  // Otherwise one live region would sit inside another, and the text could be read out twice.
  return (
    <Notice kind="warning" role="none" className={classNames('flex items-center gap-2.5', className)}>
      <Icon name="cloud_off" size={16} className={toneMark.warning} />
      <span role="status">
        {children ?? 'لا يوجد اتصال بالإنترنت — ستُحمَّل البيانات تلقائياً عند عودة الاتصال'}
      </span>
    </Notice>
  )
}
