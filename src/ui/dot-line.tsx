import { Children, isValidElement, type ReactNode } from 'react'

/**
 * What else there is to say of a record, in one quiet line with dots between. Names give way first; whichever way they are
 * read, each dot stands before its fact.
 */
export function DotLine({ children }: { children: ReactNode }) {
  return (
    <div className="flex min-w-0 items-baseline text-secondary text-xs">
      {Children.toArray(children)
        .filter((fact) => fact !== '')
        .map((fact, place) => (
          <span
            key={isValidElement(fact) ? fact.key : String(fact)}
            className="flex shrink-0 whitespace-nowrap has-[.name]:min-w-0 has-[.name]:shrink has-[.name]:first:shrink-[9]"
          >
            {place > 0 && (
              <span aria-hidden className="px-1.5">
                ·
              </span>
            )}
            {fact}
          </span>
        ))}
    </div>
  )
}
