import type { ComponentType } from 'react'
import { prepareTexts } from '#src/core/language/language.ts'
import type { ExtensionManifest, ModuleLoader } from './manifest.ts'
import type { ReceiptFunction } from './receipt-contribution.ts'
import type { SlotName } from './slots.ts'

/**
 * An extension's code is found by its place, each file with the offered thing as its default export:
 *
 *   capabilities/<key>/page.tsx · receipt.ts · slots/<slot>.tsx   (`pos.checkoutExtra` is `pos-checkout-extra.tsx`)
 *
 * and the same below `addons/`. A part that is declared and has no file yet is left out of the manifest: its slot
 * stays empty, as if nobody filled it, and its path has no page, which the route guard says.
 */
const files = import.meta.glob([
  '../{capabilities,addons}/*/page.tsx',
  '../{capabilities,addons}/*/receipt.ts',
  '../{capabilities,addons}/*/slots/*.tsx',
  '!../**/*.test.tsx',
])

const declaredFiles = new Set<string>()

export type DeclaredParts = { page?: string; slots: readonly SlotName[]; receipt?: boolean }

export function extensionModules(
  home: 'capabilities' | 'addons',
  key: string,
  { page, slots, receipt }: DeclaredParts,
): Pick<ExtensionManifest, 'routes' | 'slots' | 'receipt'> {
  const file = (name: string) => {
    const path = `../${home}/${key}/${name}`
    declaredFiles.add(path)
    const load = files[path]
    if (!load) return undefined
    return async () => {
      const [module] = await Promise.all([load(), prepareTexts(`${home}-${key}`)])
      return module
    }
  }
  const pageLoader = page && (file('page.tsx') as ModuleLoader<ComponentType> | undefined)
  const receiptLoader = receipt && (file('receipt.ts') as ModuleLoader<ReceiptFunction> | undefined)
  const slotLoaders = slots.map((slot) => [slot, file(`slots/${slotFile(slot)}`)] as const)
  return {
    routes: pageLoader ? { [page]: pageLoader } : {},
    slots: Object.fromEntries(slotLoaders.filter(([, loader]) => loader)) as ExtensionManifest['slots'],
    ...(receiptLoader && { receipt: receiptLoader }),
  }
}

const slotFile = (slot: SlotName) =>
  `${slot.replace('.', '-').replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}.tsx`

/** Files that an extension's folder lacks, and files that nothing declares: most likely one misspelt name. */
export function extensionFileFaults(): { missing: string[]; undeclared: string[] } {
  const folder = (path: string) => path.split('/', 3).join('/')
  const present = Object.keys(files)
  const begun = new Set(present.map(folder))
  return {
    missing: [...declaredFiles].filter((path) => !files[path] && begun.has(folder(path))),
    undeclared: present.filter((path) => !declaredFiles.has(path)),
  }
}
