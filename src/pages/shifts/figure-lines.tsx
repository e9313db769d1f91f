/*
 * Small pieces for lines of figures: a row with a coloured dot, a label with its value, a rule,
 * and a wrapper for text that must keep its order. They hold no state and format no amounts, so
 * callers pass values already written out.
 */
import type { ReactNode } from 'react'
import { classNames } from '#src/ui/class-names.ts'
import { sumFigure } from '#src/ui/summary.tsx'
import { inkOfFigure } from '#src/ui/tones.ts'

/**
 * Whole class names are written out because Tailwind finds classes by scanning the source text and
 * would miss names put together at run time. The keys are also the tones that `DotStatRowProps`
 * accepts.
 */
const dots = {
  primary: 'bg-primary',
  danger: 'bg-danger',
  success: 'bg-success',
  warning: 'bg-warning',
  info: 'bg-info',
}

export type DotStatRowProps = {
  label: ReactNode
  value: ReactNode
  tone?: keyof typeof dots
  bold?: boolean
}

/** One figure of a drawer. */
export function DotStatRow({ label, value, tone = 'primary', bold = false }: DotStatRowProps) {
  return (
    <div className={classNames('flex items-center gap-2 py-1 text-sm', bold && 'font-bold')}>
      <span aria-hidden className={classNames('size-2 shrink-0 rounded-full', dots[tone])} />
      <span className="min-w-0 flex-1">{label}</span>
      <span className={classNames(sumFigure, inkOfFigure(tone, value))}>{value}</span>
    </div>
  )
}

export function LabelValueLine({ label, value }: { label: string; value: ReactNode }) {
  return (
    <p className="flex flex-wrap gap-x-2 py-0.5 text-sm">
      <span className="text-secondary">{label}:</span>
      <span className="min-w-0 break-words font-semibold">{value}</span>
    </p>
  )
}

export const Divider = () => <hr className="my-2 border-border" />

/** Dates, times and codes keep their order in a line of Arabic. */
export const Ltr = ({ children }: { children: ReactNode }) => <span className="num">{children}</span>
