import { useEffect } from 'react'
import { isNativeShell } from '#src/core/config.ts'
import type { ConfirmRequest } from './confirm.tsx'

interface Unsaved {
  /** It is being written: until that has ended, nobody leaves. */
  busy: boolean
  question: ConfirmRequest
}

/** What the open forms and dialogs would lose. */
const unsaved = new Set<Unsaved>()
let isUnasked = false

/**
 * While something has been typed or is being saved, no link, no "back" of the browser and no closed window leaves the
 * page without a question.
 */
export function useUnsaved({
  changed = false,
  busy = false,
  question = loseChanges,
}: Partial<Unsaved> & { changed?: boolean }): void {
  useEffect(() => {
    if (!changed && !busy) return undefined
    const own = { busy, question }
    unsaved.add(own)
    window.addEventListener('beforeunload', askBrowser)
    return () => {
      unsaved.delete(own)
      if (unsaved.size === 0) window.removeEventListener('beforeunload', askBrowser)
    }
  }, [changed, busy, question])
}

function askBrowser(event: BeforeUnloadEvent): void {
  // A native shell has no question of its own: its window would not close, and nobody would know why.
  if (!isNativeShell() || [...unsaved].some(({ busy }) => busy)) event.preventDefault()
}

/** What leaving the page would lose, the latest first. */
export const unsavedWork = (): Unsaved[] => (isUnasked ? [] : [...unsaved].reverse())

/** After a save, or a question that was answered, another page may follow at once, though the form is still there. */
export function leaveUnasked(next: () => void): void {
  isUnasked = true
  try {
    next()
  } finally {
    isUnasked = false
  }
}

/** Asked before what was typed is lost. */
export const loseChanges: ConfirmRequest = {
  title: 'إغلاق بلا حفظ؟',
  body: 'ما كتبته هنا لم يُحفظ بعد.',
  confirmLabel: 'إغلاق بلا حفظ',
  cancelLabel: 'متابعة الكتابة',
  danger: true,
}
