/**
 * The open dialogs in the order in which they opened. Only the last one answers the keyboard, so that
 * Escape over a confirmation does not also close the form below it.
 */
const dialogStack: string[] = []

export function enterDialogStack(id: string): () => void {
  dialogStack.push(id)
  return () => {
    dialogStack.splice(dialogStack.indexOf(id), 1)
  }
}

export const isDialogOpen = (): boolean => dialogStack.length > 0

export function isTopDialog(id: string): boolean {
  return dialogStack.at(-1) === id
}
