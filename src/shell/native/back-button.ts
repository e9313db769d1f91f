/** Dialogs, the phone's drawer and open menus: they close on Escape. */
export const layerSelector = '[role="dialog"], dialog[open], [data-testid="mobile-day-drawer"], [role="menu"]'

/** Screens from which "back" leaves the application, also below a store's till path. */
export function isRootScreen(path: string): boolean {
  return ['/', '/pos', '/login'].includes(path) || /^\/[a-z0-9-]+pos\/(pos|login)?$/i.test(path)
}
