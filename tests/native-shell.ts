import type { AndroidPlugins, VantuDesktop, VantuHardware } from '#src/core/native-shell.ts'

type ShellWindow = { Capacitor?: unknown; vantuDesktop?: unknown }

/**
 * Puts a native shell round the code under test, with just the calls that the test gives: a missing one is an
 * older shell. Answers a function that takes the shell away again.
 */
export function insideAndroidShell(hardware: VantuHardware = {}, plugins: AndroidPlugins = {}): () => void {
  const page = globalThis as ShellWindow
  page.Capacitor = { isNativePlatform: () => true, Plugins: { ...plugins, VantuHardware: hardware } }
  return () => {
    delete page.Capacitor
  }
}

export function insideDesktopShell(bridge: Omit<VantuDesktop, 'isDesktop'> = {}): () => void {
  const page = globalThis as ShellWindow
  page.vantuDesktop = { ...bridge, isDesktop: true }
  return () => {
    delete page.vantuDesktop
  }
}
