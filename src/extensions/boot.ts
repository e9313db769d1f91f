/*
 * Runs the life cycle of extensions: bootExtensions stops the previous set, picks the enabled
 * manifests from the app state and starts them side by side, while addonRuntime records how each
 * one fares.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { addonRuntime } from './addon-runtime.ts'
import type { ExtensionManifest, ExtensionStart } from './manifest.ts'
import { enabledManifests } from './registry.ts'

/**
 * Remembers what the last boot chose, so that teardown also reaches an extension whose feature has
 * been switched off since.
 */
let bootedExtensions: readonly ExtensionManifest[] = []

/** Starts the extensions that are on, after stopping those that ran: at sign-in and after a feature was switched. */
export async function bootExtensions(api: ApiClient): Promise<void> {
  // Must come before the starts: it clears the runtime records, and would otherwise wipe the new
  // statuses.
  teardownExtensions()
  const state = useAppStore.getState()
  bootedExtensions = enabledManifests(state)
  const { tenant, session } = state
  // startExtension catches what a setup throws, so one failing extension neither stops the others
  // nor rejects the boot.
  await Promise.all(
    bootedExtensions.map((manifest) =>
      startExtension(manifest, {
        api,
        tenant,
        session,
        log: (text) => addonRuntime.log(manifest.key, text),
      }),
    ),
  )
}

async function startExtension({ key, setup }: ExtensionManifest, start: ExtensionStart): Promise<void> {
  addonRuntime.patch(key, { status: setup ? 'starting' : 'ready', error: null })
  if (!setup) return
  try {
    await setup(start)
    addonRuntime.patch(key, { status: 'ready' })
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error)
    addonRuntime.patch(key, { status: 'error', error: message })
    addonRuntime.log(key, `فشل الإقلاع: ${message}`)
  }
}

export function teardownExtensions(): void {
  // Teardowns are started but not awaited; only their part before a first await is sure to have
  // run when this returns.
  for (const { key, teardown } of bootedExtensions) void stopExtension(key, teardown)
  bootedExtensions = []
  addonRuntime.reset()
}

async function stopExtension(key: string, teardown: ExtensionManifest['teardown']): Promise<void> {
  try {
    await teardown?.()
  } catch (error) {
    // It is being left behind anyway: nothing may keep a person from signing out.
    console.warn(`Extension ${key} did not stop cleanly`, error)
  }
}
