/*
 * Builds what a sign-in says about the device: a stored key for the installation and a description
 * with a readable label. `collectDeviceSignals` gathers the browser's facts, and `describeDevice`
 * turns them into the description, putting a native device before anything read from the user
 * agent. A native shell answers asynchronously, so `refreshNativeDeviceInfo` keeps its answer in
 * `knownDevice` and in storage and then tells the listeners. Until an answer exists,
 * `cachedNativeDeviceInfo` falls back on a guess from the page.
 */
import { z } from 'zod'
import { browserStorage } from './browser-storage.ts'
import { deviceRecord } from './device-record.ts'
import { desktopBridge, isAndroidShell, nativeHardware } from './native-shell.ts'
import { randomHex } from './new-id.ts'

export type FormFactor = 'phone' | 'tablet' | 'laptop' | 'desktop' | 'unknown'

/** What a native shell says about the hardware, or what an installed page on an Apple device gives away. */
export type NativeDevice = {
  kind: 'android' | 'windows' | 'ios_pwa'
  model: string
  osVersion: string
  isTablet?: boolean | undefined
}

type Brand = { brand: string; version: string }

export type DeviceSignals = {
  userAgent: string
  uaData: { brands: Brand[]; platform: string; mobile: boolean } | null
  screenWidth: number
  screenHeight: number
  touch: boolean
  /** Runs as an installed application. */
  standalone: boolean
  nativeDevice: NativeDevice | null
}

/** Sent with every sign-in, so that the owner sees which devices use the store. */
export type DeviceDescriptor = {
  platform: string
  os: string
  browser: string
  form_factor: FormFactor
  standalone: boolean
  label: string
}

/** The two members that a sign-in body carries. */
export function deviceAuthPayload(
  appVersion: string,
  signals: DeviceSignals | null = collectDeviceSignals(),
  storage: Storage | null = browserStorage(),
): { device_key: string; device: DeviceDescriptor & { app_version: string } } {
  // Null signals, as outside a browser window, still give a complete description, so the payload
  // keeps its form.
  const device = signals ? describeDevice(signals) : unknownDevice
  return { device_key: deviceKey(storage), device: { ...device, app_version: appVersion } }
}

const unknownDevice: DeviceDescriptor = {
  platform: '',
  os: '',
  browser: '',
  form_factor: 'unknown',
  standalone: false,
  label: 'جهاز',
}

const deviceKeyName = 'vantu_pos_device'

/** The identity of this installation. It goes with the site's storage, and the server then sees a new device. */
export function deviceKey(storage: Storage | null = browserStorage()): string {
  try {
    const known = storage?.getItem(deviceKeyName)
    // The braces and quotes of JSON don't fit this pattern, so older preferences under this name
    // are replaced by a key. `adoptLegacyPrefs` in `device-prefs.ts` has to copy them before that
    // happens.
    if (known && /^[A-Za-z0-9._:-]{8,128}$/.test(known)) return known
  } catch {
    // A storage that refuses to be read holds no key: one is made for this call.
  }
  // Browsers offer `randomUUID` only in secure contexts, so a page on plain HTTP takes the other
  // way. Either form must fit the pattern above, or the key would be replaced at every call.
  const fresh = typeof crypto.randomUUID === 'function' ? crypto.randomUUID() : randomHex(16)
  try {
    storage?.setItem(deviceKeyName, fresh)
  } catch {
    // Not remembered; the next sign-in counts as another device.
  }
  return fresh
}

type HintingNavigator = Navigator & { userAgentData?: DeviceSignals['uaData']; standalone?: boolean }

/** True when the page runs as an installed application. */
export function isStandaloneApp(): boolean {
  if (typeof window === 'undefined') return false
  const byDisplay = window.matchMedia?.('(display-mode: standalone)').matches === true
  // Safari on iOS has its own `standalone` property for pages on the home screen, so either sign
  // is enough.
  return byDisplay || (navigator as HintingNavigator).standalone === true
}

export function collectDeviceSignals(): DeviceSignals | null {
  if (typeof window === 'undefined') return null
  const { userAgent = '', userAgentData = null, maxTouchPoints = 0 } = navigator as HintingNavigator
  const standalone = isStandaloneApp()
  // Needs `standalone` first: without a shell, only an installed page gets a guessed device. A
  // device found here in turn makes the signals count as standalone.
  const nativeDevice = cachedNativeDeviceInfo(userAgent, standalone)
  return {
    userAgent,
    uaData: userAgentData,
    screenWidth: window.screen?.width || window.innerWidth || 0,
    screenHeight: window.screen?.height || window.innerHeight || 0,
    touch: maxTouchPoints > 0,
    standalone: standalone || nativeDevice !== null,
    nativeDevice,
  }
}

/**
 * A wrong `kind` or an empty `model` makes the whole record read as null, while an unusable
 * `osVersion` or `isTablet` is replaced and the rest kept.
 */
const nativeRecord = deviceRecord<NativeDevice, null>(
  'vantu_pos_native_device_info',
  z.object({
    kind: z.enum(['android', 'windows', 'ios_pwa']),
    model: z.string().min(1),
    osVersion: z.string().catch(''),
    isTablet: z.boolean().optional().catch(undefined),
  }),
  null,
)

/**
 * Shared by the readers and the refresh. Once set it is only replaced by a newer answer, never
 * cleared.
 */
let knownDevice: NativeDevice | null = null
const listeners = new Set<() => void>()

/** The last word of the shell, also of an earlier start; else what the page itself gives away. */
export function cachedNativeDeviceInfo(userAgent: string, standalone: boolean): NativeDevice | null {
  knownDevice ??= nativeRecord.read()
  // The guess is not put into `knownDevice`, so it can't pass for an answer of the shell or end up
  // in storage.
  return knownDevice ?? nativeDeviceInfo(userAgent, standalone)
}

/** Called when the shell has answered. */
export function subscribeNativeDeviceInfo(listener: () => void): () => void {
  listeners.add(listener)
  // Listeners form a set: the same function added twice is called once, and one removal is enough.
  return () => listeners.delete(listener)
}

export async function refreshNativeDeviceInfo(): Promise<NativeDevice | null> {
  // A failing bridge counts as no answer, so callers need not handle a rejection.
  const answer = await askShell().catch(() => null)
  // Without a new answer the earlier one stays valid; nothing is written and no listener is
  // called.
  if (!answer) return knownDevice
  // Set before the listeners run, so that one which reads `cachedNativeDeviceInfo` gets the new
  // answer.
  knownDevice = answer
  nativeRecord.write(answer)
  for (const listener of listeners) listener()
  return answer
}

async function askShell(): Promise<NativeDevice | null> {
  // Outside the Android shell, or where the method is absent, this is undefined and the desktop
  // bridge is asked next.
  const android = await nativeHardware()?.getDeviceInfo?.()
  if (android) {
    return {
      kind: 'android',
      model: android.prettyModel || android.model || 'Android',
      osVersion: android.androidVersion || '',
      isTablet: Boolean(android.isTablet),
    }
  }
  const windows = await desktopBridge()?.getDeviceInfo?.()
  return windows
    ? { kind: 'windows', model: windows.hostname || 'PC', osVersion: windows.osVersion || 'Windows' }
    : null
}

export function nativeDeviceInfo(userAgent: string, standalone: boolean): NativeDevice | null {
  if (isAndroidShell()) {
    // `Android 13; SM-T500 Build/TP1A` gives version `13` and model `SM-T500 Build/TP1A`; the
    // build part is cut off below. Without a match both are empty and the model becomes `Android`.
    const [, version = '', model = ''] = userAgent.match(/Android\s*([\d.]+);\s*([^;)]+)/i) ?? []
    // The shorter side is compared below, so turning the device changes nothing: 1280 × 800 counts
    // as 800 and makes a tablet.
    const { width = 0, height = 0 } = globalThis.screen ?? {}
    return {
      kind: 'android',
      model: model.replace(/Build\/.*$/i, '').trim() || 'Android',
      osVersion: version,
      isTablet: Math.min(width, height) >= 600 || /Tablet|SM-T|SM-X|Pad/i.test(userAgent),
    }
  }
  if (desktopBridge()) return { kind: 'windows', model: 'Windows PC', osVersion: 'Windows' }
  // An ordinary browser tab stops here and is later described by its user agent.
  if (!standalone) return null
  // Newer iPads say that they are Macs; no Mac has a touch screen.
  const { platform = '', maxTouchPoints = 0 } = globalThis.navigator ?? {}
  // The touch points tell an iPad that reports `MacIntel` from a real Mac.
  if (userAgent.includes('iPad') || (platform === 'MacIntel' && maxTouchPoints > 1)) {
    return { kind: 'ios_pwa', model: 'iPad', osVersion: 'iPadOS', isTablet: true }
  }
  return /iPhone|iPod/.test(userAgent)
    ? { kind: 'ios_pwa', model: 'iPhone', osVersion: 'iOS', isTablet: false }
    : null
}

const knownBrands = ['Microsoft Edge', 'Opera', 'Brave', 'Samsung Internet', 'Google Chrome', 'Chromium']

// In this order: most browsers also name the one they descend from.
const browserTokens: [pattern: RegExp, name: string][] = [
  [/Edg\/([\d.]+)/, 'Edge'],
  [/OPR\/([\d.]+)/, 'Opera'],
  [/SamsungBrowser\/([\d.]+)/, 'Samsung Internet'],
  [/Firefox\/([\d.]+)/, 'Firefox'],
  [/CriOS\/([\d.]+)/, 'Chrome'],
  [/Chrome\/([\d.]+)/, 'Chrome'],
  [/Version\/([\d.]+).*Safari/, 'Safari'],
]

/** `Chrome 120` */
export function browserName(userAgent: string, brands: readonly Brand[] = []): string {
  // The outer loop runs over our own list, so its order decides: a browser naming both Chromium
  // and Google Chrome is called Chrome.
  for (const known of knownBrands) {
    const found = brands.find(({ brand }) => brand === known)
    if (found) return `${known.replace(/^(Google|Microsoft) /, '')} ${found.version}`.trim()
  }
  for (const [pattern, name] of browserTokens) {
    const version = userAgent.match(pattern)?.[1]
    // Only the major version is kept: `Edg/121.0` gives `Edge 121`. The version of a brand above
    // is used as the browser gives it.
    if (version) return `${name} ${version.split('.')[0]}`
  }
  return 'متصفح'
}

/**
 * The first match wins, so the order matters. Android user agents also contain `Linux`, and those
 * of iPhones contain `like Mac OS X`; testing the general names earlier would mislabel both.
 */
export function osName(userAgent: string, hintedPlatform = ''): string {
  const hint = hintedPlatform.toLowerCase()
  if (hint.includes('windows') || userAgent.includes('Windows NT')) return 'Windows'
  if (hint === 'android' || userAgent.includes('Android')) return 'Android'
  if (hint.includes('ios') || /iPhone|iPad|iPod/.test(userAgent)) return 'iOS'
  if (hint.includes('mac') || userAgent.includes('Mac OS X')) return 'macOS'
  if (hint.includes('chrome os') || userAgent.includes('CrOS')) return 'ChromeOS'
  if (hint.includes('linux') || userAgent.includes('Linux')) return 'Linux'
  // An unfamiliar platform hint is shown as it came; the text for an unknown system appears only
  // when the hint is blank.
  return hintedPlatform.trim() || 'نظام غير معروف'
}

export function formFactor({ uaData, userAgent, touch, screenWidth }: DeviceSignals): FormFactor {
  const width = Math.max(0, screenWidth)
  // Comes before the width tests, so a phone stays a phone whatever width it reports.
  if (uaData?.mobile || /Mobi|iPhone|Android.*Mobile/.test(userAgent)) return 'phone'
  if (touch && width > 0 && width < 768) return 'phone'
  // A touch screen from 768 to 1366 px is a tablet. A wider one falls through and is judged by
  // width alone: 1920 px gives a desktop.
  if (/iPad|Tablet/.test(userAgent) || (touch && width >= 768 && width <= 1366)) return 'tablet'
  // Zero means that no width was found; without this line it would count as a laptop.
  if (width === 0) return 'unknown'
  return width <= 1600 ? 'laptop' : 'desktop'
}

const formFactorLabels: Record<FormFactor, string> = {
  phone: 'هاتف',
  tablet: 'تابلت',
  laptop: 'لابتوب',
  desktop: 'سطح مكتب',
  unknown: 'جهاز',
}

export function describeDevice(signals: DeviceSignals): DeviceDescriptor {
  // From here on the user agent plays no part: the label is built from the model and version of
  // the native device.
  if (signals.nativeDevice) return describeNativeDevice(signals.nativeDevice)
  const hintedPlatform = signals.uaData?.platform ?? ''
  const os = osName(signals.userAgent, hintedPlatform)
  const browser = browserName(signals.userAgent, signals.uaData?.brands)
  const form = formFactor(signals)
  return {
    platform: hintedPlatform.trim() || os,
    os,
    browser,
    form_factor: form,
    standalone: signals.standalone,
    label: `${browser} · ${os} · ${formFactorLabels[form]}${signals.standalone ? ' · تطبيق' : ''}`,
  }
}

function describeNativeDevice({ kind, model, osVersion, isTablet }: NativeDevice): DeviceDescriptor {
  // A missing `isTablet` counts as a phone. The Windows case ignores this value and is a desktop.
  const form = isTablet ? 'tablet' : 'phone'
  switch (kind) {
    case 'android': {
      // The trim keeps an empty version from leaving a space at the end, so the system reads just
      // `Android`.
      const os = `Android ${osVersion}`.trim()
      const app = isTablet ? 'تطبيق فانتو للتابلت' : 'تطبيق فانتو'
      return {
        platform: 'Android',
        os,
        browser: 'تطبيق فانتو',
        form_factor: form,
        standalone: true,
        label: `${app} · ${model || 'Android'} (${os})`,
      }
    }
    case 'windows': {
      const os = osVersion || 'Windows'
      return {
        platform: 'Windows',
        os,
        browser: 'تطبيق فانتو للويندوز',
        form_factor: 'desktop',
        standalone: true,
        label: `تطبيق فانتو للويندوز · ${model || 'PC'} (${os})`,
      }
    }
    case 'ios_pwa': {
      const platform = isTablet ? 'iPadOS' : 'iOS'
      return {
        platform,
        os: osVersion || platform,
        browser: 'تطبيق فانتو',
        form_factor: form,
        standalone: true,
        label: `تطبيق فانتو · ${model || (isTablet ? 'iPad' : 'iPhone')}`,
      }
    }
  }
}

// Longer names first: the shorter ones are parts of them.
// untranslated: words of device labels, each with its English
const deviceWords: [arabic: string, english: string][] = [
  ['تطبيق فانتو للتابلت', 'Vantu Tablet App'],
  ['تطبيق فانتو للويندوز', 'Vantu Windows App'],
  ['تطبيق فانتو', 'Vantu App'],
  ['هاتف', 'Phone'],
  ['تابلت', 'Tablet'],
  ['لابتوب', 'Laptop'],
  ['سطح مكتب', 'Desktop'],
  ['تطبيق', 'App'],
]

/** What a device calls itself, for who reads English. */
export const englishDeviceLabel = (label: string): string =>
  deviceWords.reduce((text, [arabic, english]) => text.replace(arabic, english), label)
