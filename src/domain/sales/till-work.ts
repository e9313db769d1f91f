import type { StoreApi } from 'zustand'
import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'
import { newId } from '#src/core/new-id.ts'
import { browserHost } from '#src/offline/host.ts'
import { journal } from '#src/offline/journal.ts'
import type { CartState } from '../cart/cart-state.ts'
import { cartStore } from '../cart/cart-store.ts'
import { handoffStore } from './cart-handoff.ts'
import type { Handover } from './handover.ts'
import { type HeldSale, heldSalesStore } from './held-sales.ts'

/** What a store holds, without its actions. Whatever it comes to hold one day is kept with the rest. */
const dataOf = <State extends object>(store: Pick<StoreApi<State>, 'getState'>) =>
  Object.fromEntries(
    Object.entries(store.getState()).filter(([, value]) => typeof value !== 'function'),
  ) as Partial<State>

/** The cart of the till with its restaurant order, its customer and the document that it came from. */
export type TillCart = { cart: Partial<CartState>; handoff: Partial<Handover> }

export const presentCart = (): TillCart => ({ cart: dataOf(cartStore), handoff: dataOf(handoffStore) })

export function bringBackCart({ cart, handoff }: TillCart): void {
  handoffStore.setState(handoff)
  cartStore.setState(cart)
}

type Owner = { tenantId: string; userId: string }

/** One window's work of one person, so that it outlives a reload and is nobody else's. */
type TillWork = TillCart & { windowId: string; held: readonly HeldSale[] }

const keyOf = ({ tenantId, userId }: Owner) => `vantu_pos_till_work:${tenantId}:${userId}`

/** Whose work this page writes down. */
let owner: Owner | null = null
let windowId = newId()
/** The windows whose work this page has: those of several persons, one after the other. */
const ownWindows = new Set<string>()
let resuming: { key: string; turn: number; done: Promise<void> } | undefined
let writing: ReturnType<typeof setTimeout> | undefined

const stores = [cartStore, handoffStore, heldSalesStore]

/** Far behind the last key press: the page that is left writes at once. */
const restMs = 300

for (const store of stores) {
  store.subscribe(() => {
    if (owner) writing ??= setTimeout(write, restMs)
  })
}
globalThis.window?.addEventListener?.('pagehide', () => write())

function write(): void {
  clearTimeout(writing)
  writing = undefined
  if (!owner) return
  const { held } = heldSalesStore.getState()
  const isEmpty = cartStore.getState().items.length === 0 && held.length === 0
  const work: TillWork = { ...presentCart(), windowId, held }
  writeStoredText(keyOf(owner), isEmpty ? null : packed(work), 'session')
}

/** Grows when another person's work begins or ends: what the device answers later is nobody's here. */
let turns = 0

/**
 * Before the till opens: the cart and the parked sales that this person had in this window. A cart whose payment was
 * pressed comes back only if that was refused.
 */
export async function resumeTillWork(person: Owner): Promise<void> {
  const key = keyOf(person)
  if (owner && keyOf(owner) === key) return
  if (resuming?.key !== key || resuming.turn !== turns) {
    leaveTillWork()
    resuming = { key, turn: turns, done: resume(person, turns) }
  }
  await resuming.done
}

async function resume(person: Owner, turn: number): Promise<void> {
  const isTheirs = () => turn === turns
  try {
    const work = unpacked(readStoredText(keyOf(person), 'session'))
    if (work && (await isThisWindow(work.windowId))) await takeUp(work, person, isTheirs)
  } catch (failure) {
    console.warn('The cart of this window did not come back', failure)
  }
  if (!isTheirs()) return
  nameWindow()
  owner = person
}

/** What lies in the till stays its owner's, for when they are back in this window. */
export function leaveTillWork(): void {
  write()
  owner = null
  turns += 1
}

async function takeUp(
  { held, ...work }: TillWork,
  { tenantId }: Owner,
  isTheirs: () => boolean,
): Promise<void> {
  const isUnsold = (saleId: string | undefined) =>
    saleId ? journal.knows({ tenantId, id: saleId }).then((isKnown) => !isKnown) : true
  const [isCartUnsold, ...unsold] = await Promise.all(
    [work.cart, ...held].map((cart) => isUnsold(cart.saleId)),
  )
  if (!isTheirs()) return
  // A database that hung may answer when the till has been open for long.
  const { held: present, setHeld } = heldSalesStore.getState()
  const { saleId: inCart, items } = cartStore.getState()
  const isBack = ({ saleId }: HeldSale) => saleId === inCart || present.some((sale) => sale.saleId === saleId)
  setHeld([...held.filter((sale, index) => unsold[index] && !isBack(sale)), ...present])
  if (items.length === 0 && work.cart.items?.length && isCartUnsold) bringBackCart(work)
}

const lockOf = (id: string) => `vantu_window:${id}`
const forLife = () => new Promise<never>(() => undefined)

/**
 * A window that was made as a copy of another one has its work, too; two tills would sell the same cart. The lock of a
 * page that has just gone falls free in a moment.
 */
async function isThisWindow(id: string): Promise<boolean> {
  const { locks } = browserHost
  if (!locks || id === windowId || ownWindows.has(id)) return true
  return new Promise((resolve) => {
    const given = new AbortController()
    const patience = setTimeout(() => given.abort(), 1_000)
    const takeOver = () => {
      clearTimeout(patience)
      windowId = id
      ownWindows.add(id)
      resolve(true)
      return forLife()
    }
    locks.request(lockOf(id), { signal: given.signal }, takeOver).catch(() => resolve(false))
  })
}

/** So that copies of this window know it for alive. */
function nameWindow(): void {
  if (ownWindows.has(windowId)) return
  ownWindows.add(windowId)
  void browserHost.locks?.request(lockOf(windowId), forLife)
}

const packed = (work: TillWork): string =>
  JSON.stringify(work, function (this: Record<string, unknown>, key, written) {
    const value = this[key]
    if (value instanceof Map) return { $map: [...value] }
    if (value instanceof Date) return { $date: value.getTime() }
    return written
  })

const unpacked = (text: string | null): TillWork | null =>
  text === null
    ? null
    : JSON.parse(text, (_key, value) => {
        if (Array.isArray(value?.$map)) return new Map(value.$map)
        return typeof value?.$date === 'number' ? new Date(value.$date) : value
      })
