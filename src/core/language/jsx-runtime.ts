import type { ElementType, Key, ReactElement } from 'react'
import { jsx, jsxs } from 'react/jsx-runtime'
import { getLanguage } from './language.ts'
import { translateProps } from './translate.ts'

export type { JSX } from 'react'
export { Fragment } from 'react/jsx-runtime'

export function translatedElement(type: ElementType, props: unknown, key?: Key): ReactElement {
  return jsx(type, getLanguage() === 'en' ? translateProps(type, props) : props, key)
}

export function translatedElements(type: ElementType, props: unknown, key?: Key): ReactElement {
  return jsxs(type, getLanguage() === 'en' ? translateProps(type, props) : props, key)
}

export { translatedElement as jsx, translatedElements as jsxs }
