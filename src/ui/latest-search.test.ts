import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createLatestSearch } from './latest-search.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A server that answers each text after a time of its own. */
function searchTaking(times: Record<string, number>) {
  const asked: string[] = []
  const search = createLatestSearch<string>({
    delayMs: 200,
    search: async (text) => {
      asked.push(text)
      await new Promise((resolve) => setTimeout(resolve, times[text] ?? 10))
      return [`hit of ${text}`]
    },
  })
  return { search, asked }
}

it('drops the late answer of an earlier text', async () => {
  // The search for "su" starts at 200 ms and answers at 1100. "sugar", typed at 300, starts at 500
  // and answers at 550, so the older answer comes last and must not replace it.
  const { search } = searchTaking({ su: 900, sugar: 50 })
  search.type('su')
  await vi.advanceTimersByTimeAsync(300)
  search.type('sugar')
  await vi.advanceTimersByTimeAsync(2000)
  expect(search.state()).toEqual({ text: 'sugar', hits: ['hit of sugar'], current: true })
})

it('settles on the hits of the text as it stands, without waiting for the rest after typing', async () => {
  const { search, asked } = searchTaking({})
  search.type('su')
  await vi.advanceTimersByTimeAsync(300)
  search.type('sugar')
  expect(search.state()).toMatchObject({ hits: ['hit of su'], current: false })
  const settled = search.settle()
  await vi.advanceTimersByTimeAsync(10)
  await expect(settled).resolves.toEqual(['hit of sugar'])
  // Runs past the 200 ms rest: settling cleared that timer, so "sugar" is asked once.
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked).toEqual(['su', 'sugar'])
})

it('settles on nothing when the text changes meanwhile', async () => {
  const { search } = searchTaking({})
  search.type('su')
  // Sends "su" at once; emptying the box before its answer at 10 ms turns that answer into null.
  const settled = search.settle()
  search.type('')
  await vi.advanceTimersByTimeAsync(1000)
  await expect(settled).resolves.toBeNull()
  expect(search.state()).toEqual({ text: '', hits: [], current: true })
})
