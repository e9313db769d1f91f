const mostTabs = 8

/** The oldest tab makes room for the ninth; the home tab stays. */
export function withTab(tabs: readonly string[], key: string): readonly string[] {
  if (tabs.includes(key)) return tabs
  const opened = [...tabs, key]
  while (opened.length > mostTabs) opened.splice(opened[0] === '/' ? 1 : 0, 1)
  return opened
}
