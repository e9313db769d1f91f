/*
 * Times the translating element factory in two ways: making elements against React's `jsx`, and
 * rendering a list in English against Arabic. The English data is set once, ahead of the runs.
 * `fastest` returns its times in the order of the runs, and `ratio` takes the first as the
 * baseline, so the order in each pair matters.
 */
import type { ElementType, Key, ReactElement } from 'react'
import { jsx } from 'react/jsx-runtime'
import { renderToStaticMarkup } from 'react-dom/server'
import { curatedDictionary } from '#src/core/language/curated-dictionary.ts'
import { prepareEnglish } from '#src/core/language/english-data.ts'
import { translatedElement } from '#src/core/language/jsx-runtime.ts'
import { setEnglishData, translateProps } from '#src/core/language/translate.ts'

/**
 * One signature for the three factories, so `create` and `render` can take any of them.
 */
type Factory = (type: ElementType, props: unknown, key?: Key) => ReactElement

/** What `translatedElement` does while the interface is English. */
const englishElement: Factory = (type, props, key) => jsx(type, translateProps(type, props), key)

const texts = Object.keys(curatedDictionary)
const rounds = 60

export async function bench(): Promise<Array<{ name: string; value: string; aim?: string }>> {
  setEnglishData(prepareEnglish({ areas: [], curated: curatedDictionary }))
  const created = fastest([() => create(jsx, 20_000), () => create(translatedElement, 20_000)])
  const rendered = fastest([() => render(translatedElement), () => render(englishElement)])
  return [
    { name: 'Arabic elements, against React’s own factory', value: ratio(created), aim: 'about 1×' },
    { name: 'a page of 500 texts in English, against Arabic', value: ratio(rendered), aim: 'at most 1.3×' },
  ]
}

function create(factory: Factory, count: number): void {
  // 20,000 elements go round 500 places forty times. They are dropped at once, so only their
  // making is timed.
  for (let index = 0; index < count; index += 1)
    factory('span', { children: texts[index % 500], title: 'x' }, index)
}

function render(factory: Factory): void {
  // The text can serve as key, as the names in an object are unique.
  const rows = texts.slice(0, 500).map((text) => {
    const cell = factory('span', { title: text, children: text })
    return factory('li', { className: 'row', children: cell }, text)
  })
  renderToStaticMarkup(factory('ul', { children: rows }))
}

/** The runs take turns, so that a busy machine slows them alike. */
function fastest(runs: Array<() => void>): number[] {
  // Infinity lets the first round win. A run has to be synchronous: a promise would not be waited
  // for.
  const best = runs.map(() => Number.POSITIVE_INFINITY)
  for (let round = 0; round < rounds; round += 1) {
    runs.forEach((run, index) => {
      const start = performance.now()
      run()
      best[index] = Math.min(best[index] ?? 0, performance.now() - start)
    })
  }
  return best
}

const ratio = ([baseline = 1, measured = 0]: number[]) => `${(measured / baseline).toFixed(2)}×`
