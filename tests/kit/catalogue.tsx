/*
 * Mounts the real catalogue and both pickers on a bare page, with invented records in place of a
 * server. Requests for a table are caught at fetch and answered from memory, while the catalogue
 * gets its products directly as a prop. What is added goes to the shared cart store, and what is
 * picked goes to local state; both are written into outputs that a test can read. The fetch
 * replacement and the currency are set before anything is rendered.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import '#src/styles.css'
import { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { PlatformConfig } from '#src/core/config.ts'
import { LanguageRoot } from '#src/core/language/language-root.ts'
import { queryClient } from '#src/core/query-client.ts'
import { RuntimeContext } from '#src/core/runtime.tsx'
import type { SessionManager } from '#src/core/session-manager.ts'
import { cartStore, useCart } from '#src/domain/cart/cart-store.ts'
import { type PosProduct, posProduct } from '#src/domain/catalogue/records.ts'
import { ProductCatalog } from '#src/pages/pos/catalogue/product-catalog.tsx'
import { BatchPickerDialog } from '#src/pages/pos/pickers/batch-picker.tsx'
import { SerialPickerDialog } from '#src/pages/pos/pickers/serial-picker.tsx'
import { Button } from '#src/ui/button.tsx'
import { ToastHost } from '#src/ui/toast.tsx'

/**
 * The till's catalogue with 20,000 products and its pickers, over a stand-in for the server.
 * `?form=list|grid|cards` shows the catalogue in that form.
 */
const form = new URLSearchParams(location.search).get('form') ?? 'list'

/**
 * Prices run from 1 to 10.75 in steps of 0.25. Every place ending in 3 is out of stock and the
 * others have 5 to 11 pieces, so product 4 has 9 and product 13 none.
 */
const products = Array.from({ length: 20_000 }, (_, place) =>
  posProduct.parse({
    id: `p${place}`,
    name: `صنف ${place}`,
    barcode: String(628_000_000 + place),
    is_active: true,
    sell_price: 1 + (place % 40) / 4,
    stock_qty: place % 10 === 3 ? 0 : 5 + (place % 7),
    alternatives_json: place === 3 ? ['p4', 'p13'] : null,
    image_url: place === 0 ? '/favicon.png' : place === 1 ? '/no-such-picture.png' : null,
  }),
)

/**
 * The UTC date so many days from today, as YYYY-MM-DD; a negative distance lies in the past.
 * Counting from today keeps the batches expired or fresh whenever the page is opened.
 */
const day = (distance: number) => new Date(Date.now() + distance * 86_400_000).toISOString().slice(0, 10)

const tables: Record<string, (address: URL) => unknown[]> = {
  // Looks for the id in its quotation marks, so that "p4" does not also find p40. Without an id
  // filter nothing is returned.
  products: ({ searchParams }) => products.filter(({ id }) => searchParams.get('id')?.includes(`"${id}"`)),
  // The same three batches for any query: one expired three days ago with 4 pieces, then 5 and 10
  // pieces that expire later.
  product_batches: () =>
    [
      ['B-7', -3, 4],
      ['B-8', 20, 5],
      ['B-9', 400, 10],
    ].map(([batch_number, distance, qty]) => ({
      id: batch_number,
      product_id: 'p1',
      batch_number,
      expiry_date: day(Number(distance)),
      qty,
    })),
  // Forty serials ending in 00 to 39. The operator and the asterisks are stripped from the filter,
  // so ilike.*739* leaves 739 and finds only the last; no filter finds all.
  serial_numbers: ({ searchParams }) =>
    Array.from({ length: 40 }, (_, place) => ({
      id: `s${place}`,
      product_id: 'p1',
      serial: `3591230004567${String(place).padStart(2, '0')}`,
      warranty_until: day(365),
    })).filter(({ serial }) =>
      serial.includes(searchParams.get('serial')?.replace(/^ilike\.|\*/g, '') ?? ''),
    ),
}

/**
 * Kept because the replacement below passes on whatever is not a table request.
 */
const realFetch = globalThis.fetch
globalThis.fetch = async (input, init) => {
  const address = new URL(String(input), location.href)
  // Matches only a table name directly after the version, so an rpc path goes on to the real
  // fetch.
  const table = /\/rest\/v1\/(\w+)$/.exec(address.pathname)?.[1]
  // A table without an entry above answers with an empty list, not an error.
  return table ? Response.json(tables[table]?.(address) ?? []) : realFetch(input, init)
}

useAppStore.getState().setCurrency('SAR')

/**
 * Defined outside the component, so the catalogue gets the same function at each render and is not
 * redrawn for a new one.
 */
const addProduct = async (product: PosProduct) => cartStore.getState().addItem(product)

function Till() {
  // One state serves both pickers, so at most one is open.
  const [picker, setPicker] = useState<'batches' | 'serials' | null>(null)
  const [picked, setPicked] = useState('')
  const dialog = { productId: 'p1', productName: 'صنف 1', onClose: () => setPicker(null) }
  return (
    <main className="flex h-dvh max-w-100 flex-col gap-2 p-2">
      <div className="flex flex-wrap gap-2">
        <Button onClick={() => setPicker('batches')}>Batches</Button>
        <Button onClick={() => setPicker('serials')}>Serials</Button>
        <output data-testid="picked">{picked}</output>
        <CartCount />
      </div>
      <ProductCatalog
        products={products}
        loading={false}
        error={null}
        onRetry={() => undefined}
        search=""
        density="comfortable"
        mobileCards={form === 'cards'}
        layout={{ catalog: form === 'grid' ? 'grid' : 'list', imageTiles: true, searchFocus: 'barcode' }}
        addProduct={addProduct}
      />
      <BatchPickerDialog
        {...dialog}
        open={picker === 'batches'}
        qty={7}
        onPicked={(picks) => setPicked(picks.map(({ batchNumber, qty }) => `${batchNumber}×${qty}`).join())}
      />
      <SerialPickerDialog
        {...dialog}
        open={picker === 'serials'}
        qty={2}
        onPicked={(serials) => setPicked(serials.map(({ id }) => id).join())}
      />
    </main>
  )
}

/**
 * Counts cart lines, not quantities. It reads the cart in a component of its own, so that a change
 * there does not render Till and the catalogue with it.
 */
const CartCount = () => <output data-testid="pieces">{useCart(({ items }) => items.length)}</output>

/**
 * Just the fields given here exist; the cast hides the rest from the type checker.
 */
const cfg = { restUrl: '/rest/v1', authUrl: '/auth/v1', anonKey: 'anon', apiUrl: '' } as PlatformConfig
const api = new ApiClient(cfg, () => 'token')

createRoot(document.getElementById('root') as HTMLElement).render(
  <LanguageRoot>
    <QueryClientProvider client={queryClient}>
      <RuntimeContext.Provider value={{ cfg, api, auth: {} as SessionManager }}>
        <Till />
        <ToastHost />
      </RuntimeContext.Provider>
    </QueryClientProvider>
  </LanguageRoot>,
)
