let pages: ReadonlySet<string> = new Set()

/** The shell alone knows which of the application's paths have a page. */
export const setReadyPages = (paths: Iterable<string>): void => {
  pages = new Set(paths)
}

/** Whether whoever is led to the path finds more there than a note that its page is still to come. */
export const isPageReady = (path: string): boolean => pages.has(path)
