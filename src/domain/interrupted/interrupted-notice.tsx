import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { IconButton } from '#src/ui/button.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { type Interrupted, interruptedStore, readInterrupted } from './interrupted-store.ts'

interface InterruptedNoticeProps {
  /** The button beside what is told. */
  action?: (one: Interrupted) => ReactNode
  /** Further lines, which the same press puts away. */
  children?: ReactNode
  onClose?: () => void
}

/** What became of payments, refunds and closings that were cut off, before somebody does them again. */
export function InterruptedNotice({ action, children, onClose }: InterruptedNoticeProps) {
  const told = useStore(interruptedStore, (state) => state.told)
  if (told.length === 0 && !children) return null
  const close = () => {
    readInterrupted(told).catch((failure) => console.warn('It will be told once more', failure))
    onClose?.()
  }
  return (
    <Notice kind="warning" className="flex items-start gap-2 py-1 pe-1">
      <div className="min-w-0 flex-1 py-1.5 font-semibold">
        {told.map((one) => (
          <InterruptedLine key={one.id} message={one.message}>
            {action?.(one)}
          </InterruptedLine>
        ))}
        {children}
      </div>
      <IconButton icon="close" title="إغلاق" onClick={close} />
    </Notice>
  )
}

export const InterruptedLine = ({ message, children }: { message: string; children: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-2">
    <p className="min-w-40 flex-1">{message}</p>
    {children}
  </div>
)
