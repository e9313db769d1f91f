import { type ComponentType, type LazyExoticComponent, lazy, type ReactNode, Suspense, useState } from 'react'
import { LoadingBlock } from '#src/ui/states.tsx'
import { RouteErrorBoundary } from './route-error-boundary.tsx'

export type PageLoader<Props = object> = () => Promise<{ default: ComponentType<Props> }>

/** A screen whose code is loaded when it is first shown. */
export type LazyPage<Props = object> = {
  load: PageLoader<Props>
  /** Replaced after a failure: a component that could not be loaded once stays that way. */
  component: LazyExoticComponent<ComponentType<Props>>
}

export const lazyPage = <Props,>(load: PageLoader<Props>): LazyPage<Props> => ({
  load,
  component: lazy(load),
})

export interface LazyScreenProps<Props> {
  page: LazyPage<Props>
  props: Props
  loading?: ReactNode
}

/** Shows the screen, and offers to try again when it cannot be loaded or breaks. */
export function LazyScreen<Props extends object>({ page, props, loading }: LazyScreenProps<Props>) {
  const [attempt, setAttempt] = useState(0)
  const Page = page.component
  const retry = () => {
    page.component = lazy(page.load)
    setAttempt(attempt + 1)
  }
  return (
    <RouteErrorBoundary attempt={attempt} onRetry={retry}>
      <Suspense fallback={loading ?? <LoadingBlock />}>
        <Page {...props} />
      </Suspense>
    </RouteErrorBoundary>
  )
}
