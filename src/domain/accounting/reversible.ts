/** What no document has posted, and so nothing but its reversal undoes: the server and the page ask the same. */
export const isReversible = (entry: { is_manual: boolean; source_type?: string | null }): boolean =>
  entry.is_manual || entry.source_type === 'opening' || entry.source_type === 'recurring'
