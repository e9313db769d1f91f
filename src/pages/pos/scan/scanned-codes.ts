/** The same label is read as UPC-A by one scanner and as EAN-13, with a zero in front, by the next. */
export function upcEanAlternates(code: string): string[] {
  if (/^\d{12}$/.test(code)) return [`0${code}`]
  return /^0\d{12}$/.test(code) ? [code.slice(1)] : []
}
