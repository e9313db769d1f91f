import type { ReactNode } from 'react'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { toneFrame, toneMark, toneTint } from '#src/ui/tones.ts'

interface BannerProps {
  tone: 'warning' | 'info' | 'primary'
  icon: string
  'data-testid': string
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
        'flex flex-wrap items-center gap-x-3 gap-y-1.5 rounded-xl border py-1.5 max-sm:pt-2.5 ps-3.5 pe-1.5 text-ink text-sm print:hidden',
        toneTint[tone],
        toneFrame[tone],
      )}
    >
      <Icon name={icon} size={18} className={toneMark[tone]} />
      <div className="flex min-h-8 min-w-0 flex-1 flex-wrap items-center gap-x-2.5 max-sm:basis-[70%]">
        {children}
      </div>
      {actions && <div className="ms-auto flex shrink-0 items-center gap-1">{actions}</div>}
    </div>
  )
}
