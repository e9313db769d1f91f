/*
 * Catches what a screen throws while it is drawn and shows a notice with a retry in its place. A
 * retry, from the button or the `online` event, notes who asked in `retriedBy` and calls
 * `onRetry`; the owner must answer with a new `attempt`, which clears the failure and draws the
 * children again. If a module file is still missing then, `componentDidCatch` uses the note to ask
 * for a reload of the page.
 */
import { Component, type ReactNode } from 'react'
import { useOnline } from '#src/core/app-store.ts'
import { Button } from '#src/ui/button.tsx'
import { confirmDialog } from '#src/ui/confirm.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { isPageInUse, isReloadSafe, reloadUnlessInUse } from './module-reload.ts'

/** True for what browsers say when a file of the application could not be fetched. */
export function isModuleLoadError(error: unknown): boolean {
  // Browsers word this differently, so parts of their messages are matched in any case: "Importing
  // a module script failed" is true, a thrown value that is no Error is false.
  const said =
    /dynamically imported module|loading chunk|importing a module script failed|failed to fetch|load failed|networkerror/i
  return error instanceof Error && said.test(error.message)
}

interface Props {
  /** Counted up by a retry: the error of an earlier attempt is forgotten. */
  attempt: number
  onRetry: () => void
  children: ReactNode
}

interface State {
  /**
   * Wrapped in an object, so that even a thrown null or undefined counts as a failure.
   */
  failure: { error: unknown } | null
  attempt: number
}

/** Keeps a broken screen from taking the rest of the application with it. */
export class RouteErrorBoundary extends Component<Props, State> {
  override state: State = { failure: null, attempt: this.props.attempt }

  static getDerivedStateFromError(error: unknown): Partial<State> {
    return { failure: { error } }
  }

  static getDerivedStateFromProps({ attempt }: Props, state: State): Partial<State> | null {
    // Runs before each drawing. A failure at attempt 0 stays while the owner passes 0, and goes
    // when it passes 1.
    return attempt === state.attempt ? null : { failure: null, attempt }
  }

  override componentDidMount() {
    window.addEventListener('online', this.retryAfterFailure)
  }

  override componentWillUnmount() {
    window.removeEventListener('online', this.retryAfterFailure)
  }

  override componentDidCatch(error: unknown) {
    // Some browsers remember a file that they could not load, and don't ask for it again.
    if (this.retriedBy && isModuleLoadError(error)) void reloadUnlessInUse(this.retriedBy)
    // The note serves one failure only; a first failure, with no retry before it, asks for no
    // reload.
    this.retriedBy = null
  }

  /** The line is back, or a person has pressed the button. */
  private retriedBy: 'line' | 'person' | null = null

  private retry(by: 'line' | 'person') {
    this.retriedBy = by
    this.props.onRetry()
  }

  /**
   * An arrow function in a field keeps `this` and is one and the same function for adding and
   * removing the listener.
   */
  private readonly retryAfterFailure = () => {
    if (this.state.failure) this.retry('line')
  }

  override render() {
    const { failure } = this.state
    return failure ? (
      <FailedScreen error={failure.error} onRetry={() => this.retry('person')} />
    ) : (
      this.props.children
    )
  }
}

function FailedScreen({ error, onRetry }: { error: unknown; onRetry: () => void }) {
  useOnline() // A connection that goes or comes has this drawn again.
  const missesFile = isModuleLoadError(error)
  // `navigator.onLine` is read while drawing and tells React nothing of a change, which is why
  // `useOnline` is called above.
  const mayReload = navigator.onLine && isReloadSafe()
  return (
    <div
      role="alert"
      data-testid="route-error"
      className="mx-auto flex w-full max-w-lg flex-col items-center gap-4 px-4 py-16 text-center"
    >
      <FailureNotice error={error} missesFile={missesFile} mayReload={mayReload} />
      <div className="flex flex-wrap justify-center gap-2">
        <Button size="sm" icon="refresh" onClick={onRetry}>
          إعادة المحاولة
        </Button>
        {missesFile && mayReload && (
          <Button size="sm" onClick={() => void reloadPage()}>
            تحديث الصفحة
          </Button>
        )}
      </div>
    </div>
  )
}

function FailureNotice({
  error,
  missesFile,
  mayReload,
}: {
  error: unknown
  missesFile: boolean
  mayReload: boolean
}) {
  // Anything but a missing file shows its own message, as a reload is no remedy to suggest for it.
  if (!missesFile) {
    return (
      <Notice kind="danger" role="none" title="حدث خطأ في هذه الشاشة">
        {error instanceof Error ? error.message : String(error)}
      </Notice>
    )
  }
  const look = navigator.onLine
    ? ({ kind: 'danger', title: 'تعذّر تحميل الشاشة' } as const)
    : ({ kind: 'warning', title: 'لا يوجد اتصال بالإنترنت' } as const)
  return (
    <Notice role="none" {...look}>
      {mayReload
        ? 'حدّث الصفحة لتحميل الشاشة من جديد (يحدث بعد انقطاع الإنترنت أو بعد تحديث النظام).'
        : 'هذه الشاشة لم تُحمَّل على هذا الجهاز بعد — ستفتح تلقائياً عند عودة الاتصال.'}
    </Notice>
  )
}

async function reloadPage(): Promise<void> {
  // With nothing in use the question is skipped. Unlike `reloadUnlessInUse` this neither reads nor
  // writes the note for the path, so a person may reload repeatedly.
  const mayReload =
    !isPageInUse() ||
    (await confirmDialog({
      title: 'في سلة نقطة البيع أصناف لم تُبَع',
      body: 'تحديث الصفحة يُفرغ السلة. أكمل البيع أو علّق الفاتورة أولاً.',
      confirmLabel: 'تحديث الصفحة',
      danger: true,
    }))
  if (mayReload) window.location.reload()
}
