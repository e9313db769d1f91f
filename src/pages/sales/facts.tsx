import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '#src/ui/class-names.ts'

/** What a dialog says of its document before all else, side by side. */
export const Facts = ({ className = 'flex flex-wrap', ...rest }: ComponentProps<'dl'>) => (
  <dl
    {...rest}
    className={classNames('gap-x-8 gap-y-2 rounded-lg bg-surface-variant px-3.5 py-2', className)}
  />
)

export const Fact = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="min-w-0">
    <dt className="text-2xs text-secondary">{label}</dt>
    <dd className="font-semibold text-sm">{children}</dd>
  </div>
)
