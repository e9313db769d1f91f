import { curatedDictionary } from './curated-dictionary.ts'
import { type AreaTexts, prepareEnglish } from './english-data.ts'
import { translationRules } from './translation-rules.ts'
import { wordTable } from './word-table.ts'

const i18nCatalog = import.meta.glob<AreaTexts>(['./english/*.ts', '!./english/*.test.ts'], { eager: true })

/** Everything that only the English interface needs: loaded as one piece, and never in Arabic. */
export const englishData = prepareEnglish({
  areas: Object.values(i18nCatalog),
  curated: curatedDictionary,
  rules: translationRules,
  words: wordTable,
})
