/** All that the old Arabic code page of Windows can hold. */
const held = new Set(
  new TextDecoder('windows-1256').decode(Uint8Array.from({ length: 256 }, (_, code) => code)),
)

const isHeld = (character: string) => held.has(character)

/**
 * What a spreadsheet makes of a text in that code page: Arabic digits, among others, become «?». Of a picture some programs
 * make one, others two.
 */
export const textsAsSaved = (text: string): string[] => {
  const saved = (characters: string[]) =>
    characters.map((character) => (isHeld(character) ? character : '?')).join('')
  return [...new Set([saved(Array.from(text)), saved(text.split(''))])]
}

/** Whether it is the stored text but for what the file could not hold. */
export const isCopyOf = (written: string, stored: string | null | undefined): boolean =>
  written.includes('?') && textsAsSaved(stored?.trim() ?? '').includes(written)
