/**
 * The application also runs inside an Android shell and a Windows desktop shell. Everything they offer is
 * optional, call by call, since older shells stay installed for years: every caller has a browser path.
 */

export type BiometricCalls = {
  biometricStatus?(): Promise<{ available?: boolean; enrolled?: boolean }>
  /** Makes and keeps a P-256 key pair under the id after a biometric confirmation. */
  biometricEnroll?(input: {
    credentialId: string
    staffName: string
  }): Promise<{ credentialId?: string; publicKeySpki?: string }>
  /** Answers the signature in base64, in DER or raw form. */
  biometricSign?(input: {
    credentialId: string
    challenge: string
    staffName: string
  }): Promise<{ signature?: string }>
  biometricUnlock?(input: { staffName: string }): Promise<{ ok?: boolean }>
  openBiometricSettings?(): Promise<unknown>
}

export type HardwareTarget = 'all' | 'bluetooth' | 'camera'

/** The Android shell's plug-in. */
export type VantuHardware = BiometricCalls & {
  getDeviceInfo?(): Promise<{
    prettyModel?: string
    model?: string
    androidVersion?: string
    isTablet?: boolean
    permissionsOnboarded?: boolean
    cameraGranted?: boolean
    bluetoothGranted?: boolean
  }>
  requestHardwarePermissions?(input: { target: HardwareTarget }): Promise<Record<string, unknown>>
  markPermissionsOnboarded?(): Promise<unknown>
  saveRecoveryVault?(input: { payload: string }): Promise<unknown>
  loadRecoveryVault?(): Promise<{ payload?: string } | null>
  printTcp?(input: { host: string; port: number; dataBase64: string; openDrawer: boolean }): Promise<unknown>
  printBluetooth?(input: { address: string; dataBase64: string; openDrawer: boolean }): Promise<unknown>
  listBluetoothPrinters?(): Promise<{
    printers?: { name: string; address: string; isSunmiInner?: boolean }[]
  }>
  printHtml?(input: { html: string; jobName: string }): Promise<unknown>
}

/** The Windows shell's object on the page. */
export type VantuDesktop = BiometricCalls & {
  isDesktop?: boolean
  getDeviceInfo?(): Promise<{ hostname?: string; osVersion?: string }>
  notifyAppReady?(): unknown
  /** Called with the version that the shell has prepared in the background. */
  onOtaReady?(callback: (version?: string) => void): unknown
  saveRecoveryVault?(payload: string): Promise<unknown>
  loadRecoveryVault?(): Promise<{ payload?: string } | null>
  openExternalUrl?(url: string): unknown
  /** Called with the deep link that ends an outside sign-in; may answer a function that stops listening. */
  onOAuthCallback?(callback: (url: string) => void): unknown
  /** The deep link that arrived before the page listened. */
  consumePendingOAuth?(): Promise<{ url?: string } | string | null>
  printHtml?(html: string, jobName: string): Promise<unknown>
}

type PluginListener = { remove(): Promise<void> | void }

/** The published plug-ins of the Android shell's platform. */
export type AndroidPlugins = {
  VantuHardware?: VantuHardware
  App?: {
    minimizeApp?(): Promise<void>
    addListener(event: 'backButton', listener: () => void): Promise<PluginListener>
    addListener(event: 'appUrlOpen', listener: (event: { url: string }) => void): Promise<PluginListener>
  }
  Browser?: {
    open(input: { url: string; presentationStyle?: 'popover' | 'fullscreen' }): Promise<void>
    close?(): Promise<void>
  }
  CapacitorUpdater?: {
    notifyAppReady?(): Promise<unknown>
    addListener(
      event: 'downloadComplete',
      listener: (event: { bundle?: { version?: string } }) => void,
    ): Promise<PluginListener>
  }
  Haptics?: { impact?(options: { style: 'LIGHT' }): Promise<void> }
  EdgeToEdge?: { setBackgroundColor?(input: { color: string }): Promise<void> }
}

type ShellWindow = {
  Capacitor?: { isNativePlatform?(): boolean; Plugins?: AndroidPlugins }
  vantuDesktop?: VantuDesktop
}

// Asked anew each time: the shells may put their objects on the page after this module has loaded.
const shell = () => globalThis as ShellWindow

/** True inside the Android shell. */
export function isAndroidShell(): boolean {
  return shell().Capacitor?.isNativePlatform?.() === true
}

/** The plug-ins of the Android shell; undefined everywhere else. */
export function androidPlugins(): AndroidPlugins | undefined {
  return isAndroidShell() ? shell().Capacitor?.Plugins : undefined
}

/** The hardware plug-in of the Android shell; undefined everywhere else. */
export function nativeHardware(): VantuHardware | undefined {
  return androidPlugins()?.VantuHardware
}

/** The bridge of the Windows desktop shell; undefined everywhere else. */
export function desktopBridge(): VantuDesktop | undefined {
  const bridge = shell().vantuDesktop
  return bridge?.isDesktop === true ? bridge : undefined
}
