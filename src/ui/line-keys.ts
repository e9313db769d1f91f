/** The page's controls inside lines carry `data-cell`, their line `data-line`. */
const controls = 'input:not(:disabled), select:not(:disabled), textarea:not(:disabled), button:not(:disabled)'

export type CellMove = 'next' | 'previous' | 'above' | 'below'

/**
 * Where a key leads from a cell, as in a spreadsheet: Enter onwards, Shift+Enter back, the arrows to the neighbour.
 * Nothing when the key belongs to the control: a caret inside its text, a list that is open, a choice of a `select`.
 */
export function cellMove(event: KeyboardEvent): CellMove | null {
  const control = event.target as HTMLElement
  if (event.defaultPrevented || event.isComposing || event.ctrlKey || event.metaKey || event.altKey)
    return null
  if (event.key === 'Enter') {
    if (control instanceof HTMLButtonElement || control instanceof HTMLTextAreaElement) return null
    return event.shiftKey ? 'previous' : 'next'
  }
  if (event.shiftKey || control instanceof HTMLTextAreaElement) return null
  if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
    const own = control instanceof HTMLSelectElement || control.getAttribute('role') === 'combobox'
    if (own) return null
    return event.key === 'ArrowUp' ? 'above' : 'below'
  }
  if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return null
  if (control instanceof HTMLInputElement && !leavesText(control, event.key)) return null
  const line = control.closest('[data-line]') ?? control
  const onwards = getComputedStyle(line).direction === 'rtl' ? 'ArrowLeft' : 'ArrowRight'
  return event.key === onwards ? 'next' : 'previous'
}

/** A text that is marked whole counts as one figure: the arrow passes over it. End or a click goes into it. */
function leavesText(input: HTMLInputElement, key: string): boolean {
  const { selectionStart: start, selectionEnd: end, value } = input
  if (start === null || end === null) return true // A tick or the like has no text.
  if (start === 0 && end === value.length) return true
  const towardsStart = (key === 'ArrowLeft') === (getComputedStyle(input).direction === 'ltr')
  return start === end && start === (towardsStart ? 0 : value.length)
}

/** The control that the move leads to; nothing past the first and the last. */
export function cellAfter(from: HTMLElement, move: CellMove): HTMLElement | null {
  const line = from.closest<HTMLElement>('[data-line]')
  const cell = from.closest<HTMLElement>('[data-cell]')
  if (!line || !cell) return null
  if (move === 'above' || move === 'below') {
    for (let other = neighbour(line, move); other; other = neighbour(other, move)) {
      const control = controlOf(other.querySelector(`[data-cell="${cell.dataset.cell}"]`))
      if (control) return control
    }
    return null
  }
  const within = cellsOf(line)
  const beside = within[within.indexOf(cell) + (move === 'next' ? 1 : -1)]
  if (beside) return controlOf(beside)
  for (let other = neighbour(line, move); other; other = neighbour(other, move)) {
    const cells = cellsOf(other)
    const control = controlOf(move === 'next' ? cells[0] : cells.at(-1))
    if (control) return control
  }
  return null
}

export const firstControl = (line: Element | null | undefined): HTMLElement | null =>
  line ? controlOf(cellsOf(line)[0]) : null

export function focusCell(control: HTMLElement | null): void {
  control?.focus()
  if (control instanceof HTMLInputElement && control.selectionStart !== null) control.select()
}

const cellsOf = (line: Element) =>
  [...line.querySelectorAll<HTMLElement>('[data-cell]')].filter((cell) => controlOf(cell))

const controlOf = (cell: Element | null | undefined) => cell?.querySelector<HTMLElement>(controls) ?? null

const neighbour = (line: Element, move: CellMove) =>
  (move === 'above' || move === 'previous'
    ? line.previousElementSibling
    : line.nextElementSibling) as HTMLElement | null
