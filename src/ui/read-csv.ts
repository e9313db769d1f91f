/**
 * The records of a file from any spreadsheet; lines without a text are left out. Its head says whether commas,
 * semicolons or tabs part the cells: a comma in a price must not do so where the file has semicolons.
 */
export function parseCsvText(text: string): string[][] {
  const source = text.startsWith('\uFEFF') ? text.slice(1) : text
  const separator = separatorOf(source)
  const records: string[][] = []
  let record: string[] = []
  let cell = ''
  let quoted = false

  function endRecord(): void {
    record.push(cell)
    if (record.some((value) => value.trim() !== '')) records.push(record)
    record = []
    cell = ''
  }

  for (let at = 0; at < source.length; at++) {
    const character = source[at]
    if (quoted) {
      if (character !== '"') cell += character
      else if (source[at + 1] === '"') {
        cell += '"'
        at += 1
      } else quoted = false
    } else if (character === '"') quoted = true
    else if (character === separator) {
      record.push(cell)
      cell = ''
    } else if (character === '\n' || character === '\r') {
      if (character === '\r' && source[at + 1] === '\n') at += 1
      endRecord()
    } else cell += character
  }
  endRecord()
  return records
}

/** The one that stands most often in the first line, outside quotes. */
export function separatorOf(text: string): string {
  const head =
    text
      .trimStart()
      .replace(/"[^"]*"/g, '')
      .split(/[\r\n]/, 1)[0] ?? ''
  const count = (separator: string) => head.split(separator).length
  return [',', ';', '\t'].reduce((best, other) => (count(other) > count(best) ? other : best))
}
