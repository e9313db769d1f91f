/*
 * Importing this module registers an extension source with one manifest, whose slots load their
 * components from slot-parts only when asked.
 */
import type { ExtensionManifest } from '#src/extensions/manifest.ts'
import { registerExtensionSource } from '#src/extensions/registry.ts'

/**
 * Hands one named export on as the default export of a module; the type parameter admits only
 * names that slot-parts exports.
 */
const part = <Name extends keyof typeof import('./slot-parts.tsx')>(name: Name) => {
  return async () => ({ default: (await import('./slot-parts.tsx'))[name] })
}

/** An extension that fills every place of the till, for the journeys that ask for it. */
const everySlot: ExtensionManifest = {
  key: 'every-slot',
  name: 'صناديق',
  description: '',
  icon: 'extension',
  offline: { mode: 'partial', note: '' },
  routes: {},
  nav: [],
  slots: {
    'pos.pricing': part('ThirdForFree'),
    'pos.sidePanel': part('Boxes'),
    'pos.actions': part('Connection'),
    'pos.cartLine': part('Dozen'),
    'pos.afterSale': part('Thanks'),
  },
}

registerExtensionSource({
  id: 'slots-for-journeys',
  // Even an empty string enables it, as only a missing key gives null.
  isEnabled: () => localStorage.getItem('every-slot') !== null,
  manifests: [everySlot],
})
