import {
  Component,
  type ComponentType,
  lazy,
  type ReactNode,
  Suspense,
  useCallback,
  useEffect,
  useEffectEvent,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react'
import { Badge } from '#src/ui/notice.tsx'
import type { ExtensionManifest } from './manifest.ts'
import {
  type ContributionState,
  createSlotReadiness,
  drawnPart,
  type SlotOutcome,
  type SlotReadiness,
  slotPatience,
} from './slot-readiness.ts'
import { SlotReport } from './slot-report.ts'
import type { SlotContexts, SlotName, SlotProps } from './slots.ts'
import { useSlotProviders } from './use-extensions.ts'

type ExtensionSlotProps<Name extends SlotName> = {
  name: Name
  ctx: SlotContexts[Name]
  /** Shown while a contribution loads. */
  fallback?: ReactNode
  /** From `useSlotWait`, where a screen has to know when the slot has done its part. */
  readiness?: SlotReadiness | undefined
}

/** Draws what the store's extensions contribute to a place of the screen, each fenced off from the others. */
export function ExtensionSlot<Name extends SlotName>({
  name,
  ctx,
  fallback = null,
  readiness,
}: ExtensionSlotProps<Name>): ReactNode {
  const providers = useSlotProviders(name)
  return providers.map((manifest) => (
    <SlotContribution
      key={manifest.key}
      manifest={manifest}
      name={name}
      ctx={ctx}
      fallback={fallback}
      readiness={readiness}
    />
  ))
}

function SlotContribution<Name extends SlotName>({
  manifest,
  name,
  ctx,
  fallback,
  readiness,
}: ExtensionSlotProps<Name> & { manifest: ExtensionManifest }) {
  // The same for as long as it is drawn, whatever became of others.
  const [Contribution] = useState(() => slotComponentFor(manifest, name))
  const report = useCallback(
    (part: string, state: ContributionState | null) =>
      readiness?.report(slotOwner(name, manifest), part, state),
    [readiness, name, manifest],
  )
  return (
    <ExtensionErrorBoundary owner={manifest.name} onFailure={() => report('crashed', 'failed')}>
      <Suspense fallback={fallback}>
        <SlotReport value={readiness && report}>
          <Contribution ctx={ctx} />
        </SlotReport>
        <ReportDrawn report={report} />
      </Suspense>
    </ExtensionErrorBoundary>
  )
}

/** Comes onto the screen together with the contribution beside it, and not before its module has loaded. */
function ReportDrawn({ report }: { report: (part: string, state: ContributionState | null) => void }) {
  useEffect(() => {
    report(drawnPart, 'settled')
    return () => report(drawnPart, null)
  }, [report])
  return null
}

type SlotWait = {
  /** The one wait whose end is told begins when this becomes true, and is given up when it becomes false. */
  active: boolean
  /** Whether the screen's own data has come to rest. */
  settled: boolean
  /** Told once for each such wait. */
  onOutcome: (outcome: SlotOutcome) => void
}

type SlotsInWait = {
  /** For the `ExtensionSlot`s that are on the screen meanwhile, visible or not. */
  readiness: SlotReadiness
  /** Somebody has yet to do their part, and it is not too long yet. */
  isWaiting: boolean
  /** The names of those who failed, or are not ready after all this time. */
  missing: readonly string[]
}

/**
 * Follows whether the screen and all contributions of these slots have done their part for what is on the screen now: with
 * another cart or customer they begin again.
 */
export function useSlotWait(
  names: readonly [SlotName, SlotName],
  { active, settled, onOutcome }: SlotWait,
): SlotsInWait {
  const first = useSlotProviders(names[0])
  const second = useSlotProviders(names[1])
  const [firstName, secondName] = names
  const owners = useMemo(
    () =>
      new Map([
        ...first.map((manifest) => [slotOwner(firstName, manifest), manifest.name] as const),
        ...second.map((manifest) => [slotOwner(secondName, manifest), manifest.name] as const),
      ]),
    [first, second, firstName, secondName],
  )
  const [readiness] = useState(() => createSlotReadiness())
  const tell = useEffectEvent(onOutcome)
  useEffect(() => readiness.expect([screen, ...owners.keys()]), [readiness, owners])
  useEffect(() => readiness.report(screen, drawnPart, settled ? 'settled' : 'loading'), [readiness, settled])
  useEffect(() => (active ? readiness.start((outcome) => tell(outcome)) : undefined), [readiness, active])

  const { loading, failed } = useSyncExternalStore(readiness.subscribe, readiness.pending)
  const isLoading = loading.length > 0
  const [isLate, setLate] = useState(false)
  useEffect(() => {
    setLate(false)
    if (!isLoading) return
    const clock = setTimeout(() => setLate(true), slotPatience)
    return () => clearTimeout(clock)
  }, [isLoading])
  const missing = [...failed, ...(isLate ? loading : [])].flatMap((owner) => owners.get(owner) ?? [])
  return { readiness, isWaiting: isLoading && !isLate, missing: [...new Set(missing)] }
}

/** The screen is waited for like a contribution of its own. */
const screen = ''

/** One extension may fill several slots of a screen. */
const slotOwner = (name: SlotName, { key }: ExtensionManifest) => `${name} ${key}`

type BoundaryProps = { owner: string; onFailure?: () => void; children: ReactNode }

/** Keeps a failing extension from taking the screen and its neighbours along. */
export class ExtensionErrorBoundary extends Component<BoundaryProps, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override componentDidCatch(error: unknown) {
    console.error(`Extension ${this.props.owner}`, error)
    this.props.onFailure?.()
  }

  override render() {
    const { owner, children } = this.props
    if (!this.state.failed) return children
    return (
      <Badge tone="danger" role="status" data-testid={`extension-failed-${owner}`}>
        {`تعذّر تشغيل «${owner}» هنا`}
      </Badge>
    )
  }
}

/** Made once for each extension and slot: a new component at each drawing would lose its state. */
const slotComponentCache = new Map<string, ComponentType<SlotProps<never>>>()

export function slotComponentFor<Name extends SlotName>(
  manifest: ExtensionManifest,
  name: Name,
): ComponentType<SlotProps<Name>> {
  const cacheKey = `${manifest.key}:${name}`
  let component = slotComponentCache.get(cacheKey)
  if (!component) {
    const load = manifest.slots[name]
    if (!load) throw new Error(`لا مساهمة للوحدة ${manifest.key} في الفتحة ${name}`)
    component = lazy(() =>
      (load as () => Promise<{ default: ComponentType<SlotProps<never>> }>)().catch((failure) => {
        // Whoever opens its place next asks again: the line may be back.
        slotComponentCache.delete(cacheKey)
        throw failure
      }),
    )
    slotComponentCache.set(cacheKey, component)
  }
  return component as ComponentType<SlotProps<Name>>
}
