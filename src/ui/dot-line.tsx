import { Children, isValidElement, type ReactNode } from 'react'

/**
 * What else there is to say of a record, in one quiet line with dots between. Names give way first; whichever way they are
 * read, each dot stands before its fact. With `wraps` everything is said, in as many lines as that needs.
 */
export function DotLine({ children, wraps = false }: { children: ReactNode; wraps?: boolean }) {
  const facts = Children.toArray(children).filter((fact) => fact !== '')
  const keyOf = (fact: (typeof facts)[number]) => (isValidElement(fact) ? fact.key : String(fact))
  if (wraps) {
    return (
      <div className="overflow-x-clip text-secondary text-xs">
        {/* The dot before the first fact of a line lies outside. */}
        <div className="-ms-4 flex flex-wrap items-baseline">
          {facts.map((fact) => (
            <span key={keyOf(fact)} className="flex min-w-0 max-w-full">
              <span aria-hidden className="w-4 shrink-0 text-center">
                ·
              </span>
              {fact}
            </span>
          ))}
        </div>
      </div>
    )
  }
  return (
    <div className="flex min-w-0 items-baseline text-secondary text-xs">
      {facts.map((fact, place) => (
        <span
          key={keyOf(fact)}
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
