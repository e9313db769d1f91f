/** What a colour says, whichever control wears it. */
export type Tone = 'primary' | 'success' | 'warning' | 'danger' | 'info' | 'violet' | 'muted' | 'neutral'

/** Tinted backgrounds. */
export const toneTint: Record<Tone, string> = {
  primary: 'bg-accent-light',
  success: 'bg-success-light',
  warning: 'bg-warning-light',
  danger: 'bg-danger-light',
  info: 'bg-info-light',
  violet: 'bg-surface-variant',
  muted: 'bg-surface-variant',
  neutral: 'bg-surface-variant',
}

/** Text and icons on the tint of the same tone, and on white. The inks are readable under every brand. */
export const toneInk: Record<Tone, string> = {
  primary: 'text-primary-ink',
  success: 'text-primary-ink',
  warning: 'text-warning-ink',
  danger: 'text-danger',
  info: 'text-accent-ink',
  violet: 'text-primary-dark',
  muted: 'text-secondary',
  neutral: 'text-secondary',
}

/** Nothing to worry about: a nought in red would be looked at before all that matters. */
export const toneOfFigure = (tone: Tone, value: unknown): Tone => {
  const isZero =
    (typeof value === 'string' || typeof value === 'number') && /^[^1-9]*0[^1-9]*$/.test(`${value}`)
  return (tone === 'danger' || tone === 'warning') && isZero ? 'muted' : tone
}

export const inkOfFigure = (tone: Tone, value: unknown): string => toneInk[toneOfFigure(tone, value)]

/** Frames of tinted blocks, and the icons that tell their kinds apart. */
export const toneFrame: Record<Tone, string> = {
  primary: 'border-accent/35',
  success: 'border-success/30',
  warning: 'border-warning/40',
  danger: 'border-danger/30',
  info: 'border-info/25',
  violet: 'border-border',
  muted: 'border-border',
  neutral: 'border-border',
}

export const toneMark: Record<Tone, string> = {
  primary: 'text-accent-ink',
  success: 'text-success',
  warning: 'text-warning',
  danger: 'text-danger',
  info: 'text-info',
  violet: 'text-primary-dark',
  muted: 'text-secondary',
  neutral: 'text-secondary',
}
