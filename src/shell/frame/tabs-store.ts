/*
 * Holds the frame's state: open tabs, the drawer and the sidebar choice. The tabs start from the
 * device record, and a subscription writes them back whenever their array is replaced, so actions
 * need not save anything themselves. A change of user resets everything.
 */
import { z } from 'zod'
import { create } from 'zustand'
import { deviceRecord } from '#src/core/device-record.ts'
import { posBasePath } from '#src/core/till-path.ts'
import { pageKey } from '#src/extensions/menu-tree.ts'
import { onUserChange } from '../boot/user-change.ts'
import { withTab } from './open-tabs.ts'

type ShellTabs = {
  /** Page keys, oldest first. */
  openTabs: readonly string[]
  drawerOpen: boolean
  /** Null until somebody has chosen: then the window's width decides. */
  sidebarCollapsed: boolean | null
  openTab(key: string): void
  /** Answers the tabs that remain. */
  closeTab(key: string): readonly string[]
  setDrawerOpen(open: boolean): void
  setSidebarCollapsed(collapsed: boolean | null): void
  resetForLogout(): void
}

const saved = deviceRecord(
  'vantu_pos_shell',
  z.object({ state: z.object({ openTabs: z.array(z.string()) }), version: z.number().default(0) }),
  { state: { openTabs: ['/'] }, version: 0 },
)

/**
 * The base path is cut off first, so that the rest can be compared with '/pos'. It is asked once,
 * as the store is created: the till starts with the sidebar collapsed, other pages with null.
 */
const isTill = () => pageKey(window.location.pathname.slice(posBasePath().length)) === '/pos'

/** The pages that lie open, and what else the frame remembers. Only the tabs outlive the page. */
export const shellTabsStore = create<ShellTabs>()((set, get) => ({
  openTabs: saved.read().state.openTabs,
  drawerOpen: false,
  sidebarCollapsed: isTill() || null,
  openTab: (key) => {
    const openTabs = withTab(get().openTabs, key)
    // Compared by identity: when withTab hands back the same array, nothing is set and nothing is
    // written.
    if (openTabs !== get().openTabs) set({ openTabs })
  },
  closeTab: (key) => {
    const openTabs = get().openTabs.filter((tab) => tab !== key)
    set({ openTabs })
    return openTabs
  },
  setDrawerOpen: (drawerOpen) => set({ drawerOpen }),
  setSidebarCollapsed: (sidebarCollapsed) => set({ sidebarCollapsed }),
  resetForLogout: () => set({ openTabs: ['/'], drawerOpen: false, sidebarCollapsed: null }),
}))

shellTabsStore.subscribe(({ openTabs }, before) => {
  if (openTabs !== before.openTabs) saved.write({ state: { openTabs: [...openTabs] }, version: 0 })
})

// The reset replaces the tabs array, so the subscription above also overwrites the saved tabs with
// ['/'].
onUserChange(() => shellTabsStore.getState().resetForLogout())
