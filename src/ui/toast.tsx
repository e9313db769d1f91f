import { create } from 'zustand'
import type { IconName } from '#src/core/icon-names.ts'
import { classNames } from './class-names.ts'
import { Icon } from './icon.tsx'

export type ToastKind = 'info' | 'success' | 'warning' | 'danger'

export interface ToastItem {
  id: number
  message: string
  kind: ToastKind
  /** It is in its language already, and holds what people typed. */
  translate?: 'no'
}

/** A sentence of two lines stays until it is read, but none for ever: it may hold whatever people typed. */
const readingMs = (text: string) => Math.min(text.length * 75, 10_000)

interface ToastState {
  /** At most one: a newer toast replaces the shown one. */
  items: ToastItem[]
  push: (toast: Omit<ToastItem, 'id'>) => void
  remove: (id: number) => void
}

export const toastStore = create<ToastState>()((set, get) => ({
  items: [],
  push: (toast) => {
    const id = Date.now() + Math.random()
    set({ items: [{ ...toast, id }] })
    const least = toast.kind === 'danger' ? 4500 : 2600
    setTimeout(() => get().remove(id), Math.max(least, readingMs(toast.message)))
  },
  remove: (id) => set(({ items }) => ({ items: items.filter((item) => item.id !== id) })),
}))

const push =
  (kind: ToastKind) =>
  (message: string, look: Pick<ToastItem, 'translate'> = {}) =>
    toastStore.getState().push({ kind, message, ...look })

/** Reports the outcome of an action. */
export const toast = {
  info: push('info'),
  success: push('success'),
  warning: push('warning'),
  error: (error: unknown) => push('danger')(error instanceof Error ? error.message : String(error)),
}

const look: Record<ToastKind, { ground: string; icon: IconName }> = {
  info: { ground: 'bg-primary', icon: 'info' },
  success: { ground: 'bg-primary-dark', icon: 'check_circle' },
  warning: { ground: 'bg-primary-light', icon: 'warning' },
  danger: { ground: 'bg-danger', icon: 'error' },
}

/** Draws the toast; mounted once beside the router. */
export function ToastHost() {
  const items = toastStore((state) => state.items)
  return (
    <div
      aria-live="polite"
      className="pointer-events-none fixed inset-x-0 top-[max(12px,env(safe-area-inset-top))] z-95 flex justify-center px-4"
    >
      {items.map(({ id, kind, message, translate }) => (
        <div
          key={id}
          role="status"
          className={classNames(
            'pointer-events-auto flex max-w-lg animate-drop-in items-center gap-2.5 rounded-xl px-4 py-2.5 font-bold text-sm text-white shadow-lg',
            look[kind].ground,
          )}
        >
          <Icon name={look[kind].icon} />
          <span translate={translate}>{message}</span>
        </div>
      ))}
    </div>
  )
}
