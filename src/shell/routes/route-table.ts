import type { ComponentType } from 'react'
import { prepareTexts } from '#src/core/language/language.ts'
import { mergedExtensionRoutes } from '#src/extensions/registry.ts'
import { type LazyPage, lazyPage, type PageLoader } from './lazy-page.tsx'

/**
 * A page is found by its file: `src/pages/<any group>/stock-ledger-page.tsx` is `/stock-ledger`, and `dashboard-page.tsx`
 * is `/`. The page is the default export, and reads its own sub-paths.
 */
const files = import.meta.glob<{ default: ComponentType }>('../../pages/*/*-page.tsx')

const pathOf = (file: string) => {
  const name = file.slice(file.lastIndexOf('/') + 1, -'-page.tsx'.length)
  return name === 'dashboard' ? '/' : `/${name}`
}

const withTexts = (file: string, load: PageLoader): PageLoader => {
  const [group] = file.slice('../../pages/'.length).split('/')
  return async () => {
    const [page] = await Promise.all([load(), prepareTexts(`pages-${group}`)])
    return page
  }
}

const loaders: Record<string, PageLoader> = {
  ...Object.fromEntries(Object.entries(files).map(([file, load]) => [pathOf(file), withTexts(file, load)])),
  ...mergedExtensionRoutes(),
}

/** The pages that exist, by path. Which paths the application has, and for whom, is for the access rules to say. */
export const routeTable: ReadonlyMap<string, LazyPage> = new Map(
  Object.entries(loaders).map(([path, load]) => [path, lazyPage(load)]),
)

/** Fetches a page ahead of use. */
export const loadPage = async (path: string): Promise<unknown> => routeTable.get(path)?.load()
