/*
 * Feeds short product lists to `groupVariantEntries` and compares the entries in a compact form.
 * In the expected lists a plain string is a product by itself, and an array is a group: its name
 * first, then its variants in order.
 */
import { expect, it } from 'vitest'
import { posProduct } from '#src/domain/catalogue/records.ts'
import { groupVariantEntries } from './catalog-entries.ts'

type Row = [name: string, color?: string, size?: string]

/**
 * The name doubles as the id, so names within one case have to differ.
 */
const product = ([name, color, size]: Row) => posProduct.parse({ id: name, name, color, size })

it.each<[string, Row[], (string | string[])[]]>([
  [
    'colours and sizes fold into one, where the first of them stood',
    [
      ['Shirt - Red - M', 'Red', 'M'],
      ['Socks'],
      ['Shirt - Red - L', 'Red', 'L'],
      ['Shirt - Blue - M', 'Blue', 'M'],
    ],
    [['Shirt', 'Shirt - Red - M', 'Shirt - Red - L', 'Shirt - Blue - M'], 'Socks'],
  ],
  [
    'one alone stays itself',
    [
      ['Scarf - Red', 'Red'],
      ['Belt', undefined, 'L'],
    ],
    ['Scarf - Red', 'Belt'],
  ],
  [
    'a namesake without colour and size is no variant',
    [['Cup - S', undefined, 'S'], ['Cup']],
    ['Cup - S', 'Cup'],
  ],
  [
    'only the end of a name is cut',
    [
      ['L - Shirt', undefined, 'L'],
      ['L - Shirt - M', undefined, 'M'],
    ],
    [['L - Shirt', 'L - Shirt', 'L - Shirt - M']],
  ],
])('%s', (_rule, rows, expected) => {
  // In the last case "L - Shirt" keeps its name, because the size stands at its start, and "L -
  // Shirt - M" loses " - M". Both come to "L - Shirt" and fold into one group.
  const entries = groupVariantEntries(rows.map(product)).map((entry) =>
    entry.kind === 'single' ? entry.product.name : [entry.name, ...entry.variants.map(({ name }) => name)],
  )
  expect(entries).toEqual(expected)
})
