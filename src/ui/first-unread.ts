/**
 * The first field whose text means nothing yet: a name that was typed and not chosen, a day or a figure that nobody can
 * read. Of figures a form's own check may speak first, since it knows what they are for: `skipFigures` leaves them out.
 */
export const firstUnread = (root: ParentNode | null, skipFigures = false): HTMLElement | null =>
  root?.querySelector<HTMLElement>(
    skipFigures ? '[data-unchosen]:not([data-figure="amount"], [data-figure="quantity"])' : '[data-unchosen]',
  ) ?? null

/** Opens the section in which it may be folded away. */
export function goToField(field: HTMLElement): void {
  field.closest('details')?.setAttribute('open', '')
  field.focus()
}
