/// <reference lib="webworker" />

import type { FromWorker, ToWorker } from './snapshot-reader.ts'
import { type CatalogueCopy, storeSnapshot } from './snapshot-store.ts'

/**
 * Fetches the catalogue, hands it to the page in bites, and writes it to the disk when the page says so: on a cheap till
 * each of these would keep the cashier waiting for seconds.
 */
declare const self: DedicatedWorkerGlobalScope

/** Products that the page reads at once, between two keys of the cashier. */
const biteRows = 250

let lists: Pick<CatalogueCopy, 'products' | 'categories' | 'customers' | 'taxRates'> | undefined

const tell = (message: FromWorker) => self.postMessage(message)

self.addEventListener('message', ({ data }: MessageEvent<ToWorker>) => {
  const work = 'url' in data ? fetchCatalogue(data) : store(data)
  work.catch((failure) => tell({ failure: String(failure) }))
})

async function fetchCatalogue({ url, request }: Extract<ToWorker, { url: string }>): Promise<void> {
  const response = await fetch(url, request)
  const { ok, status } = response
  tell({ status, headers: [...response.headers], refusal: ok ? null : await response.text() })
  if (!ok) return
  const answer = JSON.parse(await readText(response))
  const { products = [], ...rest } = Array.isArray(answer) ? answer[0] : answer
  // The page reads text faster than it takes over objects.
  for (let start = 0; start < products.length; start += biteRows)
    tell({ products: JSON.stringify(products.slice(start, start + biteRows)) })
  const { categories = [], customers = [], tax_rates: taxRates = [] } = rest
  lists = { products, categories, customers, taxRates }
  tell({ rest: JSON.stringify(rest) })
}

async function readText(response: Response): Promise<string> {
  const reader = response.body?.getReader()
  const decoder = new TextDecoder()
  let text = ''
  let told = performance.now()
  for (;;) {
    const { done, value } = (await reader?.read()) ?? { done: true }
    if (done) return text + decoder.decode()
    text += decoder.decode(value, { stream: true })
    if (performance.now() - told < 1_000) continue
    tell({ goesOn: true })
    told = performance.now()
  }
}

async function store({ tenantId, heading }: Extract<ToWorker, { tenantId: string }>): Promise<void> {
  if (lists) await storeSnapshot(tenantId, { ...heading, ...lists })
  tell({ isStored: true })
}
