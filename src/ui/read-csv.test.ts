/*
 * Compares the records of parseCsvText with whole expected lists, so a row too many fails as well.
 */
import { expect, it } from 'vitest'
import { parseCsvText } from './read-csv.ts'

// In the first case `,` and the lone space are dropped, as is the empty record after the last line
// end.
it.each([
  [
    'a mark at the start, either line end and blank lines',
    '\uFEFFa,b\r\n1,2\n,\n \n3,4\r\n',
    ['a', 'b'],
    ['1', '2'],
    ['3', '4'],
  ],
  ['semicolons, between which a comma belongs to the price', 'a;b\n1,5;2', ['a', 'b'], ['1,5', '2']],
  ['tabs', 'a\tb\n1;x\t2,5', ['a', 'b'], ['1;x', '2,5']],
  ['a separator in a quoted head', '"a, b";c\n1;2', ['a, b', 'c'], ['1', '2']],
  ['quoted separators, line ends and quotes', 'a,b\n"x, ""y""\nz",2', ['a', 'b'], ['x, "y"\nz', '2']],
])('reads %s', (_case, text, ...records) => {
  expect(parseCsvText(text)).toEqual(records)
})
