/** Joins the parts that are present: `classNames('card', active && 'bg-accent-light', className)`. */
export function classNames(...parts: (string | false | null | undefined)[]): string {
  return parts.filter(Boolean).join(' ')
}
