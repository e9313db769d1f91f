import type { CSSProperties } from 'react'

/** By the page's direction: in Arabic `end` is the left edge of the control, `start` its right edge. */
export type PopoverAlign = 'end' | 'start' | 'stretch'

/** Room that a popover keeps from the edges of the window, in px. */
export const popoverViewportMargin = 8

interface PopoverRoom {
  anchor: { top: number; bottom: number; left: number; right: number }
  viewport: { width: number; height: number }
  /** As drawn; all zero while not measured. */
  content: { width: number; height: number }
  align: PopoverAlign
  direction: 'rtl' | 'ltr'
  maxHeight: number
  minWidth?: number
  gap: number
}

/** Below the control, or above it where there is too little room below and more above. */
export function placePopover(room: PopoverRoom): CSSProperties {
  const { anchor, viewport, content, align, direction, maxHeight, minWidth, gap } = room
  const margin = popoverViewportMargin
  const below = viewport.height - anchor.bottom - gap - margin
  const above = anchor.top - gap - margin
  const needed = Math.min(maxHeight, content.height || maxHeight)
  const upwards = needed > below && above > below

  const vertical = {
    maxHeight: Math.round(Math.max(80, Math.min(maxHeight, upwards ? above : below))),
    ...(upwards
      ? { bottom: Math.round(viewport.height - anchor.top + gap) }
      : { top: Math.round(anchor.bottom + gap) }),
  }
  if (align === 'stretch') {
    const width = Math.min(anchor.right - anchor.left, viewport.width - 2 * margin)
    return { ...vertical, left: Math.round(Math.max(margin, anchor.left)), width: Math.round(width) }
  }
  const width = content.width || minWidth || 208
  const fromLeft = (align === 'end') === (direction === 'rtl')
  const wanted = fromLeft ? anchor.left : anchor.right - width
  const left = Math.max(margin, Math.min(wanted, viewport.width - width - margin))
  return { ...vertical, left: Math.round(left), ...(minWidth && { minWidth }) }
}
