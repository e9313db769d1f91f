import { type ComponentProps, Fragment } from 'react'
import { getLanguage } from '#src/core/language/language.ts'
import { leaveUntranslated, shippedNameInEnglish, storedTextInEnglish } from '#src/core/language/translate.ts'
import { directionOf, inReadingOrder, type ReadingLine, readingLine } from '#src/core/reading-order.ts'
import { classNames } from './class-names.ts'

export interface NameProps extends ComponentProps<'bdi'> {
  /** New stores are given it, as the main branch and the chart of accounts: in English until somebody renames it. */
  shipped?: boolean
  /** The system may have written it, as the reason of an exchange or the text of an entry. */
  written?: boolean
  /** May hold several values, as `2 tabs — 3 مرات يومياً`. */
  joined?: boolean
}

/**
 * Whatever people typed: products, customers, staff, accounts, notes. It stays as it was typed in every language, and
 * one that is too long loses its end, also when it reads the other way than the page.
 */
export function Name({
  shipped = false,
  written = false,
  joined = false,
  className,
  children,
  ...rest
}: NameProps) {
  const text = typeof children === 'string' ? children : undefined
  const line = joined && text !== undefined ? readingLine(text, pageDirection()) : null
  const inEnglish = shipped ? shippedNameInEnglish : written ? storedTextInEnglish : null
  const isEnglish = inEnglish && text !== undefined && getLanguage() === 'en'
  return (
    <bdi
      title={line ? readingTitle(text) : text}
      dir={line?.direction}
      {...rest}
      className={classNames('name', className)}
    >
      {line ? valuesOf(line) : isEnglish ? inEnglish(text) : children}
    </bdi>
  )
}

/** A shipped name as a text, for fields and for searches. */
export const shippedName = (name: string): string =>
  getLanguage() === 'en' ? shippedNameInEnglish(name) : name

/** A text of several values, where it may take several lines: each reads its own way, one after the other as the page runs. */
export const InOrder = ({ children: text }: { children: string }) =>
  text.split('\n').map((words, place) => {
    const line = readingLine(words, pageDirection())
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: the same line may stand there twice
      <Fragment key={place}>
        {place > 0 && '\n'}
        <bdi dir={line.direction}>{valuesOf(line)}</bdi>
      </Fragment>
    )
  })

/** The same for a `title`, which holds no elements. */
export const readingTitle = (text = ''): string => inReadingOrder(text, pageDirection())

/** Elements and no invisible letters, so that copied text is clean. */
const valuesOf = ({ direction, parts }: ReadingLine) =>
  parts.length === 1
    ? parts[0]
    : parts.map((part, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same value may stand there twice
        <bdi key={place} dir={place % 2 ? direction : directionOf(part)}>
          {part}
        </bdi>
      ))

const pageDirection = () => (getLanguage() === 'en' ? 'ltr' : 'rtl')

leaveUntranslated(Name)
leaveUntranslated(InOrder)
