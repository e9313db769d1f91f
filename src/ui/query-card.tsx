import type { ReactNode } from 'react'
import { Card } from './card.tsx'
import { classNames } from './class-names.ts'
import { isQueryPending, QueryLoadState, type QueryState } from './query-state.tsx'
import { SectionTitle } from './summary.tsx'

export interface QueryCardProps<Data> {
  title: ReactNode
  /** Beside the title: a link to the full report, a chip. */
  action?: ReactNode
  query: QueryState & { data: Data | undefined }
  /** What stands in place of the content when there is nothing to show. */
  empty?: (data: Data) => ReactNode
  /** In place of what the failure says itself. */
  failure?: string
  children: (data: Data) => ReactNode
  className?: string
}

/** A card that reads for itself: a failure stays inside it, and the page round it goes on. */
export function QueryCard<Data>({
  title,
  action,
  query,
  empty,
  failure,
  children,
  className,
}: QueryCardProps<Data>) {
  const { data, error } = query
  let body: ReactNode
  if (isQueryPending(query)) body = <QueryLoadState q={query} />
  else if (error || data === undefined) {
    body = (
      <p role="alert" className="py-8 text-center text-danger text-sm">
        {failure ?? (error instanceof Error ? error.message : 'خطأ في تحميل البيانات')}
      </p>
    )
  } else {
    const nothing = empty?.(data)
    body = nothing ? <p className="py-8 text-center text-hint text-sm">{nothing}</p> : children(data)
  }
  return (
    <Card className={classNames('flex min-w-0 flex-col gap-3 p-4', className)}>
      <SectionTitle action={action}>{title}</SectionTitle>
      {body}
    </Card>
  )
}
