import type { KeyboardEvent } from 'react'

/**
 * Arrows, Home and End walk through choices that stand side by side, and choose. Tab reaches the chosen one only.
 * The choices carry `data-choice`.
 */
export function arrowChoice(event: KeyboardEvent<HTMLElement>): void {
  const choices = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-choice]:not(:disabled)')]
  const at = choices.indexOf(event.target as HTMLElement)
  if (at < 0) return
  const inward = getComputedStyle(event.currentTarget).direction === 'rtl' ? 'ArrowLeft' : 'ArrowRight'
  const to = {
    [inward]: (at + 1) % choices.length,
    [inward === 'ArrowLeft' ? 'ArrowRight' : 'ArrowLeft']: (at || choices.length) - 1,
    Home: 0,
    End: choices.length - 1,
  }[event.key]
  if (to === undefined) return
  event.preventDefault()
  choices[to]?.focus()
  choices[to]?.click()
}
