import { useEffect, useState } from 'react'

/** Whole seconds left until a deadline in milliseconds, redrawn every second; nothing while inactive. */
export function useCountdown(deadlineMs: number | null | undefined, active = true): number | undefined {
  const [, setTick] = useState(0)
  const running = active && deadlineMs != null
  useEffect(() => {
    if (!running) return
    const timer = setInterval(() => setTick((tick) => tick + 1), 1000)
    return () => clearInterval(timer)
  }, [running])
  return running ? Math.max(0, Math.ceil((deadlineMs - Date.now()) / 1000)) : undefined
}
