import { createElement, Fragment, type ReactNode, useEffect } from 'react'
import { applyDocumentLanguage } from './language.ts'
import { useShownLanguage } from './use-language.ts'

/** Holds the whole application and builds it anew in the other language after a switch. */
export function LanguageRoot({ children }: { children?: ReactNode }): ReactNode {
  const language = useShownLanguage()
  useEffect(() => {
    if (language) applyDocumentLanguage(language)
  }, [language])
  return language && createElement(Fragment, { key: language }, children)
}
