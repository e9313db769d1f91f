import { useEffect } from 'react'
import { useBlocker } from 'react-router'
import { confirmDialog } from '#src/ui/confirm.tsx'
import { unsavedWork } from '#src/ui/unsaved.ts'

/** Links and the browser's "back" lead away from what was typed after a question only. */
export function LeaveGuard() {
  const blocker = useBlocker(
    ({ currentLocation, nextLocation }) =>
      currentLocation.pathname !== nextLocation.pathname && unsavedWork().length > 0,
  )
  useEffect(() => {
    if (blocker.state !== 'blocked') return undefined
    let isAsked = true
    void mayLeavePage().then((mayLeave) => {
      // Pressed again meanwhile, the question is the newer one's.
      if (!isAsked) return
      if (mayLeave) blocker.proceed()
      else blocker.reset()
    })
    return () => {
      isAsked = false
    }
  }, [blocker])
  return null
}

/** Whether the page may be left, with all that is open on it. */
export async function mayLeavePage(): Promise<boolean> {
  const work = unsavedWork()
  if (work.some(({ busy }) => busy)) return false
  return !work[0] || confirmDialog(work[0].question)
}
