import type { KeyboardEvent, MouseEvent } from 'react'

/**
 * Makes a table row or a card open what it stands for. Buttons, links and fields in it keep their own clicks, and
 * marking a number to copy it opens nothing. The arrows walk from row to row, so Tab need not pass through them all.
 */
export function rowPress(onPress: () => void) {
  return {
    onClick({ currentTarget, target }: MouseEvent<HTMLElement>) {
      const inner = (target as Element).closest('button, a, input, select, textarea, label, [role="menu"]')
      if (inner && inner !== currentTarget) return
      if (window.getSelection()?.type !== 'Range') onPress()
    },
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const { currentTarget: row, key } = event
      if (event.target !== row) return
      if (key === 'Enter' || key === ' ') {
        event.preventDefault()
        onPress()
      }
      const next = { ArrowDown: row.nextElementSibling, ArrowUp: row.previousElementSibling }[key]
      if (next instanceof HTMLElement && next.tabIndex >= -1 && next.hasAttribute('tabindex')) {
        event.preventDefault()
        next.focus()
      }
    },
  }
}
