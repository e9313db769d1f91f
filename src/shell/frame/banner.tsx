/*
 * Lays out a tinted row with an icon, a message and optional buttons at its end, hidden in print;
 * the callers decide when it appears.
 */
import type { ReactNode } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { toneFrame, toneMark, toneTint } from '#src/ui/tones.ts'

interface BannerProps {
  /**
   * The tone is the key into all three tone tables: tint, frame and icon mark.
   */
  tone: 'warning' | 'info' | 'primary'
  icon: IconName
  'data-testid': string
  /**
   * With 'status', screen readers announce the text politely when it changes. It reaches the
   * element through the rest props, together with the test id.
   */
  role?: 'status'
  children: ReactNode
  /** Buttons at the end. */
  actions?: ReactNode
}

/** One line above the page about the state of the system. */
export function Banner({ tone, icon, children, actions, ...rest }: BannerProps) {
  return (
    <div
      {...rest}
      className={classNames(
        'flex items-center gap-x-3 rounded-xl border py-1 ps-3 pe-1.5 text-ink text-xs max-sm:flex-wrap sm:text-sm print:hidden',
        toneTint[tone],
        toneFrame[tone],
      )}
    >
      <Icon name={icon} size={18} className={toneMark[tone]} />
      <div className="flex min-h-8 min-w-0 flex-1 basis-40 flex-wrap items-center gap-x-2.5">{children}</div>
      {actions && <div className="page-actions ms-auto flex shrink-0 items-center gap-1">{actions}</div>}
    </div>
  )
}
