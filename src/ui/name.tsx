import type { ComponentProps } from 'react'
import { getLanguage } from '#src/core/language/language.ts'
import { leaveUntranslated, shippedNameInEnglish, storedTextInEnglish } from '#src/core/language/translate.ts'
import { classNames } from './class-names.ts'

export interface NameProps extends ComponentProps<'bdi'> {
  /** New stores are given it, as the main branch and the chart of accounts: in English until somebody renames it. */
  shipped?: boolean
  /** The system may have written it, as the reason of an exchange or the text of an entry. */
  written?: boolean
}

/**
 * Whatever people typed: products, customers, staff, accounts, notes. It stays as it was typed in every language, and
 * one that is too long loses its end, also when it reads the other way than the page.
 */
export function Name({ shipped = false, written = false, className, children, ...rest }: NameProps) {
  const text = typeof children === 'string' ? children : undefined
  const inEnglish = shipped ? shippedNameInEnglish : written ? storedTextInEnglish : null
  const isEnglish = inEnglish && text !== undefined && getLanguage() === 'en'
  return (
    <bdi title={text} {...rest} className={classNames('name', className)}>
      {isEnglish ? inEnglish(text) : children}
    </bdi>
  )
}

/** The same as a text, for fields and for searches. */
export const shippedName = (name: string): string =>
  getLanguage() === 'en' ? shippedNameInEnglish(name) : name

leaveUntranslated(Name)
