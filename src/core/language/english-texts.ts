import { curatedDictionary } from './curated-dictionary.ts'
import { type AreaTexts, type EnglishData, prepareEnglish } from './english-data.ts'
import { translationRules } from './translation-rules.ts'
import { wordTable } from './word-table.ts'

/** What any screen may say. */
const shared = import.meta.glob<AreaTexts>(
  ['./english/*.ts', '!./english/*.test.ts', '!./english/{pages,capabilities,addons}-*.ts'],
  { eager: true },
)
/** What one group of pages or one extension says, and nobody else. */
const own = import.meta.glob<AreaTexts>('./english/{pages,capabilities,addons}-*.ts')

const areas = new Map(Object.entries(shared))
let prepared: { data: EnglishData; areas: number } | undefined

/** The English texts that all screens share, with those of these places: `pages-sales`, `capabilities-kitchen`. */
export async function englishOf(places: Iterable<string>): Promise<EnglishData> {
  const wanted = [...places]
  const missing = Object.entries(own).filter(([file]) => {
    const name = file.slice('./english/'.length, -'.ts'.length)
    return !areas.has(file) && wanted.some((place) => name === place || name.startsWith(`${place}-`))
  })
  // Whatever cannot be had now is asked for again with the next screen.
  const loaded = await Promise.allSettled(missing.map(async ([file, load]) => areas.set(file, await load())))
  for (const { status } of loaded) if (status === 'rejected') console.warn('Some English texts are missing')
  if (prepared?.areas !== areas.size) {
    const sources = { curated: curatedDictionary, rules: translationRules, words: wordTable }
    prepared = { data: prepareEnglish({ areas: [...areas.values()], ...sources }), areas: areas.size }
  }
  return prepared.data
}
