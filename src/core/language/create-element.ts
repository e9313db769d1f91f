import type { ElementType, Key, ReactElement } from 'react'
import { translatedElement, translatedElements } from './jsx-runtime.ts'

/** What the compiler calls where a key follows spread properties: `<li {...row} key={id}>`. */
export function createElement(
  type: ElementType,
  { key, ...props }: { key?: Key } & Record<string, unknown>,
  ...children: unknown[]
): ReactElement {
  if (children.length > 1) return translatedElements(type, { ...props, children }, key)
  return translatedElement(type, children.length ? { ...props, children: children[0] } : props, key)
}
