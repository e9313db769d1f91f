/** The first segment of a store's till address: `noorpos` for the store `noor`. */
export function tillPathSegment(slug: string): string {
  return `${slug.toLowerCase().replace(/[^a-z0-9]/g, '') || 'store'}pos`
}

/** `/demopos` for the address `/demopos/sales`; empty where the address has no such beginning. */
export function posBasePath(path: string = window.location.pathname): string {
  return /^\/[a-z0-9-]+pos(?=\/|$)/i.exec(path)?.[0].toLowerCase() ?? ''
}
