/*
 * Checks the pure parts of the assistant without any server: which messages go out with a
 * question, which fourth suggestion a country gets, and how texts that arrive late are merged into
 * a product form that may have changed since.
 */
import { expect, it } from 'vitest'
import { countryProfile } from '#src/core/countries.ts'
import { catalogueTextsFor } from './catalogue-patch.ts'
import { messagesFor, suggestions } from './conversation.ts'
import type { AiChatMessage } from './gateway.ts'

it('a question goes out with who asks and the last six messages', () => {
  // The contents run from '0' to '7', even ones from the user, so the last six begin at '2'.
  const before = Array.from({ length: 8 }, (_, place): AiChatMessage => {
    return { role: place % 2 ? 'assistant' : 'user', content: String(place) }
  })
  // An empty business name makes the instructions fall back to «متجرك», which the pattern below
  // looks for.
  const adviser = { brand: 'كورفان', business: '', country: 'الكويت', currency: 'KWD', summary: 'ملخص.' }
  const [system, ...rest] = messagesFor(adviser, before, 'كم؟')
  expect(rest.map(({ content }) => content)).toEqual(['2', '3', '4', '5', '6', '7', 'كم؟'])
  expect(system?.content).toMatch(/كورفان.*متجرك.*الكويت \(KWD\).* ملخص\.$/)
})

it('only Saudi stores are offered a question on ZATCA', () => {
  const fourth = (country: string) => suggestions(countryProfile(country))[3]?.label
  expect([fourth('SA'), fourth('KW')]).toEqual(['ضريبة القيمة المضافة وزاتكا', 'تحسين هوامش الربح'])
})

const texts = {
  description_ar: 'طازج',
  description_en: 'Fresh',
  seo_title_ar: 'خبز',
  seo_title_en: 'Bread',
  seo_description_ar: '',
  seo_description_en: '',
}
/**
 * `description_ar` never reaches the form under its own name; it becomes the first line of
 * `description`.
 */
const { description_ar: _, ...attributes } = texts
/**
 * A null description reads as empty text, so a form still holding null counts as untouched. Names
 * are compared trimmed, which is why 'خبز ' below is still the same product.
 */
const asked = { name: 'خبز', description: null }

it.each([
  ['fills the form', texts, asked, { ...attributes, description: 'طازج\nEN: Fresh' }],
  [
    'has no English part without English',
    { ...texts, description_en: '' },
    asked,
    { ...attributes, description_en: '', description: 'طازج' },
  ],
  ['leaves what was typed meanwhile', texts, { name: 'خبز ', description: 'بالسمسم' }, attributes],
  ['says nothing about the next product', texts, { name: 'كعك', description: null }, null],
])('a description that arrives %s', (_rule, written, now, patch) => {
  expect(catalogueTextsFor(written, asked, now).patch).toEqual(patch)
})
