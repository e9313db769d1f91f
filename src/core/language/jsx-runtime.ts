/*
 * Makes JSX elements through React’s factories and translates their props first when the interface
 * is English. In Arabic the props go through untouched, as the same object. Both functions read
 * the language at each call, so a switch reaches only elements made after it.
 */
import type { ElementType, Key, ReactElement } from 'react'
import { jsx, jsxs } from 'react/jsx-runtime'
import { getLanguage } from './language.ts'
import { translateProps } from './translate.ts'

export type { JSX } from 'react'
export { Fragment } from 'react/jsx-runtime'

export function translatedElement(type: ElementType, props: unknown, key?: Key): ReactElement {
  return jsx(type, getLanguage() === 'en' ? translateProps(type, props) : props, key)
}

/**
 * For elements with several children in the source. `jsxs` expects an array, so children that
 * translation has joined into one string go through `jsx` instead; a list that stays a list keeps
 * `jsxs` and needs no keys on its members.
 */
export function translatedElements(type: ElementType, props: unknown, key?: Key): ReactElement {
  if (getLanguage() !== 'en') return jsxs(type, props, key)
  const translated = translateProps(type, props)
  // Texts and values between two tags may have become one text.
  const isList = Array.isArray((translated as { children?: unknown } | undefined)?.children)
  return isList ? jsxs(type, translated, key) : jsx(type, translated, key)
}

/**
 * The automatic JSX transform imports its factories by exactly these names, so they must stay even
 * if the functions are renamed.
 */
export { translatedElement as jsx, translatedElements as jsxs }
