/*
 * Checks `addLine` as a plain function, without React: each case compares the whole array that
 * comes back, so keys and order count as much as quantities.
 */
import { expect, it } from 'vitest'
import { addLine, type Keyed, type MergeLines } from './use-lines.ts'

interface Line {
  product: string
  price: string
  qty: number
}

const line = (key: string, product: string, price: string, qty: number): Keyed<Line> => ({
  key,
  product,
  price,
  qty,
})

/**
 * Answers false for lines that stay apart, else a patch with the summed quantity alone, which
 * leaves the present line's key untouched.
 */
const sameProductAndPrice: MergeLines<Line> = (present, added) =>
  present.product === added.product && present.price === added.price && { qty: present.qty + added.qty }

it('joins a line that belongs to one already there, which keeps its key and place', () => {
  const lines = [line('a', 'rice', '5', 1), line('b', 'tea', '3', 2)]
  // 1 + 4 gives 5 under key `a`; key `c` is dropped.
  expect(addLine(lines, line('c', 'rice', '5', 4), sameProductAndPrice)).toEqual([
    line('a', 'rice', '5', 5),
    line('b', 'tea', '3', 2),
  ])
})

it('appends a line that belongs to none, or when nothing is joined', () => {
  const lines = [line('a', 'rice', '5', 1)]
  const dearer = line('b', 'rice', '6', 1)
  expect(addLine(lines, dearer, sameProductAndPrice)).toEqual([...lines, dearer])
  const same = line('b', 'rice', '5', 1)
  expect(addLine(lines, same)).toEqual([...lines, same])
})
