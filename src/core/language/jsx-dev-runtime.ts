/*
 * Makes development JSX elements through React’s own factory, after translating their props when
 * the interface is English. The language is read at each call, so an element made before a switch
 * keeps its old texts until it is rendered again.
 */
import type { ElementType } from 'react'
import * as dev from 'react/jsx-dev-runtime'
import { getLanguage } from './language.ts'
import { translateProps } from './translate.ts'

export type { JSX } from 'react'
export { Fragment } from 'react/jsx-dev-runtime'

type CreateElement = (
  type: ElementType,
  props: unknown,
  key: unknown,
  hasList: boolean,
  ...rest: unknown[]
) => unknown
/**
 * The double cast puts `CreateElement` in place of the module’s declared type, so the compiler
 * does not check this signature against React’s.
 */
const create = (dev as unknown as { jsxDEV: CreateElement }).jsxDEV

export const jsxDEV: CreateElement = (type, props, key, hasList, ...rest) => {
  if (getLanguage() !== 'en') return create(type, props, key, hasList, ...rest)
  const translated = translateProps(type, props)
  const { children } = (translated ?? {}) as { children?: unknown }
  // Translation can join a child list into one string: “حُذفت ”, 3, “ فاتورة” becomes “3 invoices
  // deleted”. React’s development build complains when a static list is announced and no array
  // comes, so the flag stays true only for an array.
  return create(type, translated, key, hasList && Array.isArray(children), ...rest)
}
