import type { ExtensionValues } from '#src/extensions/slots.ts'
import type { CatalogSeoTexts } from './gateway.ts'

/** What the form held when the texts were asked for, and what it holds now that they are here. */
export const namedIn = (values: ExtensionValues): string => String(values.name ?? '').trim()
export const describedIn = (values: ExtensionValues): string => String(values.description ?? '').trim()

export type WrittenTexts = {
  /** Null: by now the form is about something else. */
  patch: ExtensionValues | null
  /** Somebody has written a description meanwhile, which stays. */
  keepsDescription: boolean
}

/** The texts as the form takes them. They come after half a minute, and write over nothing that was typed meanwhile. */
export function catalogueTextsFor(
  texts: CatalogSeoTexts,
  asked: ExtensionValues,
  now: ExtensionValues,
): WrittenTexts {
  if (namedIn(now) !== namedIn(asked)) return { patch: null, keepsDescription: true }
  const { description_ar, ...attributes } = texts
  const { description_en } = texts
  const description = [description_ar, description_en && `EN: ${description_en}`].filter(Boolean).join('\n')
  const keepsDescription = describedIn(now) !== describedIn(asked)
  return { patch: { ...attributes, ...(!keepsDescription && { description }) }, keepsDescription }
}
