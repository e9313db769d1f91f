/** The keys that a scanner types; a name has others, and a space. */
export const scannerKeyPattern = /^[0-9A-Za-z.\-\u0660-\u0669\u06F0-\u06F9]$/

export const isScannable = (text: string): boolean =>
  text !== '' && [...text].every((key) => scannerKeyPattern.test(key))

/** The same label is read as UPC-A by one scanner and as EAN-13, with a zero in front, by the next. */
export function upcEanAlternates(code: string): string[] {
  if (/^\d{12}$/.test(code)) return [`0${code}`]
  return /^0\d{12}$/.test(code) ? [code.slice(1)] : []
}
