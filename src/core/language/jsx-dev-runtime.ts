import type { ElementType } from 'react'
import * as dev from 'react/jsx-dev-runtime'
import { getLanguage } from './language.ts'
import { translateProps } from './translate.ts'

export type { JSX } from 'react'
export { Fragment } from 'react/jsx-dev-runtime'

type CreateElement = (type: ElementType, props: unknown, ...rest: unknown[]) => unknown
const create = (dev as unknown as { jsxDEV: CreateElement }).jsxDEV

export const jsxDEV: CreateElement = (type, props, ...rest) =>
  create(type, getLanguage() === 'en' ? translateProps(type, props) : props, ...rest)
