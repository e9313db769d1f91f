/*
 * Checks that `resumeTillWork` and `leaveTillWork` give each user their own cart at a shared till.
 * Every `load` imports fresh modules, so a cart that reappears after it was read from browser
 * storage, not from memory.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, it, vi } from 'vitest'
import { MemoryStorage } from '#tests/memory-storage.ts'

/** Locks for life, as those of a window are; asked for again, one waits until it is given up. */
function lockManager() {
  const taken = new Set<string>()
  return {
    // The promise stays open while the lock is held. A second request for a taken name runs
    // nothing and ends just by its abort signal.
    request: (name: string, ...rest: unknown[]) =>
      new Promise((_resolve, reject) => {
        const [{ signal }] = rest as [{ signal?: AbortSignal }]
        signal?.addEventListener('abort', () => reject(new Error('aborted')))
        if (taken.has(name)) return
        taken.add(name)
        void (rest.at(-1) as () => unknown)()
      }),
  }
}

/** A page that has just been loaded: those before it are gone, with their locks. */
async function load() {
  vi.resetModules()
  vi.stubGlobal('navigator', { locks: lockManager() })
  const { leaveTillWork, resumeTillWork } = await import('./till-work.ts')
  const { cartStore } = await import('../cart/cart-store.ts')
  return {
    signIn: (userId: string) => resumeTillWork({ tenantId: 'store', userId }),
    // Leaving comes before clearing: the emptied cart must not replace the one kept for its owner.
    signOut() {
      leaveTillWork()
      cartStore.getState().clear()
    },
    add: (name: string) => cartStore.setState({ items: [{ productName: name } as never] }),
    inCart: () => cartStore.getState().items.map((line) => line.productName),
  }
}

// New for each test but not for each `load`, so it survives a reload as a tab's storage does.
beforeEach(() => vi.stubGlobal('sessionStorage', new MemoryStorage()))

it('people who take turns at a till find their own carts, also after a reload', async () => {
  const first = await load()
  await first.signIn('sara')
  first.add('حليب')
  first.signOut()

  const { signIn, signOut, add, inCart } = await load()
  await signIn('omar')
  add('شاي')
  for (const [person, cart] of [
    ['sara', 'حليب'],
    ['omar', 'شاي'],
    ['sara', 'حليب'],
  ] as const) {
    signOut()
    // A slow start may ask twice.
    await Promise.all([signIn(person), signIn(person)])
    expect(inCart()).toEqual([cart])
  }
})

it('a cart that the device finds too late stays its owner’s', async () => {
  const first = await load()
  await first.signIn('sara')
  first.add('حليب')
  first.signOut()

  const { signIn, signOut, inCart } = await load()
  // Deliberately not awaited: sara leaves while her cart is still being fetched. It must neither
  // land in omar's cart nor be lost to her.
  const late = signIn('sara')
  signOut()
  await signIn('omar')
  await late
  expect(inCart()).toEqual([])
  signOut()
  await signIn('sara')
  expect(inCart()).toEqual(['حليب'])
})
