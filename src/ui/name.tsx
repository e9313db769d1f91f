import { classNames } from './class-names.ts'

/** What people typed: names of products, customers, staff and accounts, notes. Never translated, cut at its own end. */
export function Name({ children, className }: { children: string | null | undefined; className?: string }) {
  return (
    <bdi className={classNames('inline-block max-w-full truncate align-bottom', className)}>{children}</bdi>
  )
}
