import { type ComponentType, useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { answerWithin } from '#src/core/answer-within.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { useApi } from '#src/core/runtime.tsx'
import { isDialogOpen } from './dialog-stack.ts'

/** How long nobody minds that a dialog isn't there yet. */
const patienceMs = 800

/**
 * A dialog whose record is read as it opens, since the page behind it may have stood there for hours. Without an answer it
 * opens on what the page has. `key` names the property that holds the record; it stays as it was opened.
 *
 *     export const LeadDialog = openedAnew('existing', leadsApi.get, LeadForm)
 */
export function openedAnew<Key extends string, Row extends { id: string }, Props extends object>(
  key: Key,
  read: (api: ApiClient, id: string) => Promise<Row | null>,
  Dialog: ComponentType<Props & { [name in Key]?: Row | null | undefined }>,
): ComponentType<Props & { [name in Key]?: Row | null | undefined }> {
  return function OpenedAnew(props) {
    const api = useApi()
    // One that takes the place of another would let the bright page flash up between them.
    const [wasDark] = useState(isDialogOpen)
    const [{ shown, record }, setOpening] = useState<Opening<Row>>({ shown: props[key], record: null })
    // Until the dialog stands, the page behind it takes presses: the last one counts.
    if (shown && !record && props[key]?.id !== shown.id) setOpening({ shown: props[key], record: null })

    useEffect(() => {
      if (!shown) return
      let isOpen = true
      void asItStands(read(api, shown.id), shown).then((newest) => {
        if (isOpen) setOpening({ shown, record: newest })
      })
      return () => {
        isOpen = false
      }
    }, [api, shown])

    if (shown && !record) {
      return (
        wasDark &&
        createPortal(<div className="pointer-events-none fixed inset-0 z-80 bg-black/40" />, document.body)
      )
    }
    return <Dialog {...props} {...{ [key]: record ?? undefined }} />
  }
}

interface Opening<Row> {
  /** What the page has; none for a new record. */
  shown: Row | null | undefined
  record: Row | null
}

/** The record as it is read now; without an answer within a moment, as the page has it. */
export const asItStands = async <Row,>(reading: Promise<Row | null>, shown: Row): Promise<Row> =>
  (await answerWithin(
    patienceMs,
    reading.catch(() => null),
    null,
  )) ?? shown
