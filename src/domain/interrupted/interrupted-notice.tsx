import { useQuery } from '@tanstack/react-query'
import { Fragment, type ReactNode, useEffect } from 'react'
import { useStore } from 'zustand'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { IconButton } from '#src/ui/button.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { salesApi } from '../sales/sales.ts'
import { type Interrupted, interruptedStore, readInterrupted } from './interrupted-store.ts'
import { type NoticeLine, noticeLines } from './notice-lines.ts'

interface InterruptedNoticeProps {
  /** The button beside what is told; sales that share a line share it. */
  action?: (ones: readonly Interrupted[]) => ReactNode
  /** Further lines, which the same press puts away. */
  children?: ReactNode
  onClose?: () => void
}

/** What became of payments, refunds and closings that were cut off, before somebody does them again. */
export function InterruptedNotice({ action, children, onClose }: InterruptedNoticeProps) {
  const told = useStore(interruptedStore, (state) => state.told)
  useVoidedSince(told)
  if (told.length === 0 && !children) return null
  const close = () => {
    readInterrupted(told).catch((failure) => console.warn('It will be told once more', failure))
    onClose?.()
  }
  return (
    <Notice kind="warning" className="flex items-start gap-2 py-1 pe-1">
      <div className="min-w-0 flex-1 py-1.5 font-semibold">
        {noticeLines(told).map(({ message, values, ones }) => (
          <InterruptedLine key={ones[0]?.id} message={message} values={values}>
            {action?.(ones)}
          </InterruptedLine>
        ))}
        {children}
      </div>
      <IconButton icon="close" title="إغلاق" onClick={close} />
    </Notice>
  )
}

/** A sale that was voided since, on whatever device, may well be entered again. */
function useVoidedSince(told: readonly Interrupted[]): void {
  const api = useApi()
  const posted = told.filter(({ sold }) => sold?.pending === false).map(({ id }) => id)
  const { data: voided } = useQuery({
    queryKey: queryKeys.list('sales', { voidedOf: posted }),
    queryFn: () => salesApi.voidedOf(api, posted),
    enabled: posted.length > 0,
    refetchInterval: 20_000,
  })
  useEffect(() => {
    const { told: present } = interruptedStore.getState()
    const gone = present.filter(({ id }) => voided?.includes(id))
    readInterrupted(gone).catch((failure) => console.warn('It will be told once more', failure))
  }, [voided])
}

interface InterruptedLineProps extends Pick<NoticeLine, 'message' | 'values'> {
  children: ReactNode
}

export const InterruptedLine = ({ message, values = [], children }: InterruptedLineProps) => (
  <div className="flex flex-wrap items-center gap-2">
    <p className="min-w-40 flex-1">
      {message}
      {values.map((value, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two sales may have the same sum
        <Fragment key={place}>
          {place > 0 ? ' · ' : ' '}
          <bdi className="whitespace-nowrap">{value}</bdi>
        </Fragment>
      ))}
    </p>
    {children}
  </div>
)
