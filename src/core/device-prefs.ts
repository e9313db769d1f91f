/*
 * Keeps the printing and display preferences of one device in a zustand store that is saved as
 * JSON in the browser's storage. While the module loads, text under the older key is adopted
 * first; then `persist` reads the saved state, `readSavedPrefs` drops the fields that don't fit,
 * and the defaults fill the gaps. After that each setter changes the state in memory and `persist`
 * writes the data fields back. The number setters correct their input before it is stored, so that
 * it passes the same checks at the next start.
 */
import { z } from 'zod'
import { create } from 'zustand'
import { type PersistStorage, persist } from 'zustand/middleware'
import { readStoredText, writeStoredText } from './browser-storage.ts'
import { desktopBridge } from './native-shell.ts'

export type PosDensity = 'compact' | 'comfortable' | 'large'
export type PrintTransport = 'browser' | 'bridge' | 'usb' | 'bluetooth' | 'serial' | 'escpos'

export const defaultPrintBridgeUrl = 'http://127.0.0.1:19200'

/** How this one device prints and looks; never a setting of the store. */
export type DevicePrefs = {
  density: PosDensity
  /** Until the user chooses one, the till follows the density of its business type. */
  densityTouched: boolean
  autoPrint: boolean
  printTransport: PrintTransport
  /** 58 or 80, or the number that stands for printers with other dots. */
  paperWidthMm: number
  openCashDrawer: boolean
  printBridgeUrl: string
  /** `__default__` is the system's default printer. */
  printerName: string
  printerIp: string
  printerPort: number
  serialBaudRate: number
  bluetoothAddress: string
  bluetoothName: string
  /** 0 never locks. */
  autoLockMinutes: number
  fastPayButtons: boolean
  navLayout: 'sidebar' | 'top'
}

type DevicePrefsActions = {
  setDensity(density: PosDensity): void
  resetDensity(): void
  setAutoPrint(on: boolean): void
  setPrintTransport(transport: PrintTransport): void
  setPaperWidth(mm: number): void
  setOpenCashDrawer(on: boolean): void
  setPrintBridgeUrl(url: string): void
  setPrinterName(name: string): void
  setPrinterIp(ip: string): void
  setPrinterPort(port: number): void
  setSerialBaudRate(rate: number): void
  setBluetoothPrinter(address: string, name: string): void
  setAutoLockMinutes(minutes: number): void
  setFastPayButtons(on: boolean): void
  setNavLayout(layout: string): void
  /** Answers the new layout. */
  toggleNavLayout(): DevicePrefs['navLayout']
}

export const posDensityPresets: readonly { id: PosDensity; label: string; scale: number }[] = [
  { id: 'compact', label: 'مضغوط', scale: 0.85 },
  { id: 'comfortable', label: 'مريح', scale: 1 },
  { id: 'large', label: 'كبير', scale: 1.15 },
]

/**
 * Takes any string, so an id without a preset gives the neutral scale 1.
 */
export const densityScale = (id: string): number =>
  posDensityPresets.find((preset) => preset.id === id)?.scale ?? 1

const prefsKey = 'vantu_pos_device_prefs'

/**
 * Read once at load. It only decides the defaults for the transport and the printer name; valid
 * saved values override both.
 */
const inDesktopShell = desktopBridge() !== undefined

const initialPrefs: DevicePrefs = {
  density: 'comfortable',
  densityTouched: false,
  autoPrint: false,
  printTransport: inDesktopShell ? 'bridge' : 'browser',
  paperWidthMm: 80,
  openCashDrawer: false,
  printBridgeUrl: defaultPrintBridgeUrl,
  printerName: inDesktopShell ? '__default__' : '',
  printerIp: '',
  printerPort: 9100,
  serialBaudRate: 9600,
  bluetoothAddress: '',
  bluetoothName: '',
  autoLockMinutes: 0,
  fastPayButtons: true,
  navLayout: 'sidebar',
}

/**
 * The list of what is saved and read back comes from the defaults, so a new preference needs a
 * default here, and its type then demands a check in `savedField`.
 */
const prefNames = Object.keys(initialPrefs) as (keyof DevicePrefs)[]

/**
 * Leaves the setters out of the saved state; the store holds them beside the data.
 */
const pickPrefs = (state: DevicePrefs) =>
  Object.fromEntries(prefNames.map((name) => [name, state[name]])) as DevicePrefs

/** Saved preferences also come from the user's account and from recovery files, so each field is checked by itself. */
const savedField: { [Name in keyof DevicePrefs]: z.ZodType<DevicePrefs[Name]> } = {
  density: z.enum(['compact', 'comfortable', 'large']),
  densityTouched: z.boolean(),
  autoPrint: z.boolean(),
  printTransport: z.enum(['browser', 'bridge', 'usb', 'bluetooth', 'serial', 'escpos']),
  paperWidthMm: z.number().positive(),
  openCashDrawer: z.boolean(),
  printBridgeUrl: z.string(),
  printerName: z.string(),
  printerIp: z.string(),
  printerPort: z.int().min(1).max(65535),
  serialBaudRate: z.int().min(1200),
  bluetoothAddress: z.string(),
  bluetoothName: z.string(),
  autoLockMinutes: z.int().min(0),
  fastPayButtons: z.boolean(),
  navLayout: z.enum(['sidebar', 'top']),
}

/**
 * Returns only the fields that pass their own check. A missing field is parsed as undefined, fails
 * and is left out, so one bad value never costs the others: with `printTransport: 'fax'` the saved
 * printer address is still kept.
 */
function readSavedPrefs(saved: unknown): Partial<DevicePrefs> {
  if (typeof saved !== 'object' || saved === null) return {}
  const valid = prefNames
    .map((name) => [name, savedField[name].safeParse((saved as Record<string, unknown>)[name])] as const)
    .filter(([, result]) => result.success)
  return Object.fromEntries(valid.map(([name, result]) => [name, result.data]))
}

// The saved form `{ state, version }` is fixed: account sync and recovery copies read and write it as it is.
const prefsStorage: PersistStorage<DevicePrefs> = {
  // Absent text becomes the JSON `null`, and broken JSON gives null too, so in both cases the
  // store starts from its defaults instead of failing while the module loads.
  getItem(name) {
    try {
      return JSON.parse(readStoredText(name) ?? 'null')
    } catch {
      return null
    }
  },
  // The result of the write is dropped on purpose: when nothing can be saved, the state in memory
  // still holds for this page.
  setItem: (name, value) => void writeStoredText(name, JSON.stringify(value)),
  removeItem: (name) => void writeStoredText(name, null),
}

/** Earlier versions kept the preferences where the device key lies now. */
function adoptLegacyPrefs(): void {
  const legacy = readStoredText('vantu_pos_device')
  // Copies only when no newer preferences exist, so they are never overwritten. The opening brace
  // tells saved JSON from a device key, which may lie under the same name. The old text is left in
  // place.
  if (readStoredText(prefsKey) === null && legacy?.trim().startsWith('{')) writeStoredText(prefsKey, legacy)
}

// Has to run before the store is created: with a synchronous storage `persist` reads the saved
// state during creation, and text adopted later would not be seen until the next load.
adoptLegacyPrefs()

export const useDevicePrefs = create<DevicePrefs & DevicePrefsActions>()(
  persist<DevicePrefs & DevicePrefsActions, [], [], DevicePrefs>(
    (set, get) => ({
      ...initialPrefs,
      // Marks the density as chosen by the user, even when it equals the current one;
      // `resetDensity` takes the mark away again.
      setDensity: (density) => set({ density, densityTouched: true }),
      resetDensity: () => set({ density: 'comfortable', densityTouched: false }),
      setAutoPrint: (autoPrint) => set({ autoPrint }),
      setPrintTransport: (printTransport) => set({ printTransport }),
      setPaperWidth: (paperWidthMm) => set({ paperWidthMm }),
      setOpenCashDrawer: (openCashDrawer) => set({ openCashDrawer }),
      // An empty or blank address returns to the default one, so the field never ends up empty
      // through this setter.
      setPrintBridgeUrl: (url) => set({ printBridgeUrl: url.trim() || defaultPrintBridgeUrl }),
      setPrinterName: (name) => set({ printerName: name.trim() }),
      setPrinterIp: (ip) => set({ printerIp: ip.trim() }),
      setPrinterPort: (port) => {
        // NaN fails both comparisons and so ends at 9100, as do 0 and 70,000.
        const whole = Math.floor(Number(port))
        set({ printerPort: whole > 0 && whole <= 65535 ? whole : 9100 })
      },
      setSerialBaudRate: (rate) => {
        const whole = Math.floor(Number(rate))
        // The finite test is needed here because there is no upper limit: Infinity would pass `>=
        // 1200`, be written to JSON as null and be dropped at the next load.
        set({ serialBaudRate: whole >= 1200 && Number.isFinite(whole) ? whole : 9600 })
      },
      setBluetoothPrinter: (address, name) =>
        set({ bluetoothAddress: address.trim(), bluetoothName: name.trim() }),
      setAutoLockMinutes: (minutes) => {
        const whole = Math.floor(Number(minutes))
        // 2.9 becomes 2, and negative or non-finite input becomes 0, which turns locking off.
        set({ autoLockMinutes: Number.isFinite(whole) ? Math.max(0, whole) : 0 })
      },
      setFastPayButtons: (fastPayButtons) => set({ fastPayButtons }),
      // Accepts any string; whatever is not `top` becomes the sidebar.
      setNavLayout: (layout) => set({ navLayout: layout === 'top' ? 'top' : 'sidebar' }),
      toggleNavLayout: () => {
        // Worked out once, so the value stored and the value returned are the same.
        const navLayout = get().navLayout === 'top' ? 'sidebar' : 'top'
        set({ navLayout })
        return navLayout
      },
    }),
    {
      name: prefsKey,
      storage: prefsStorage,
      partialize: pickPrefs,
      // Replaces the plain merge of `persist`, which would take saved values unchecked. The
      // checked fields are spread last to win over the defaults, and the setters in `current`
      // survive because only names of preferences are read.
      merge: (saved, current) => ({ ...current, ...readSavedPrefs(saved) }),
    },
  ),
)
