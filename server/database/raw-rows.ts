import type { Duplex } from 'node:stream'

/**
 * Takes rows as the bytes that the database sent: one or several, and before each a comma and some blanks, so that they
 * can stand in a JSON list as they are. The bytes are the taker's from then on.
 */
export type RowTaker = (rows: Buffer) => void

const dataRow = 'D'.charCodeAt(0)
const readyForQuery = 'Z'.charCodeAt(0)
const comma = ','.charCodeAt(0)
const blank = ' '.charCodeAt(0)
/** Type, length of the message, number of columns, length of the only column. */
const rowHeader = 1 + 4 + 2 + 4

/** Bytes, as many as are read at a time. Only long lists fill them. */
const longPiece = 1 << 16

/** A list may come as fast as it can be read: between two pieces everybody else's short answers have their turn. */
function letOthersGoOn(stream: Duplex): void {
  stream.pause()
  setImmediate(() => stream.resume())
}

/**
 * Hands over the rows of the statements that are about to be sent, one taker a statement, and leaves everything else,
 * as well as rows that nobody takes, to the driver. The driver would make a text of each row, only for us to make bytes
 * of it again: for long lists that costs more than reading them from the database.
 */
export function divertRows(stream: Duplex, takers: ReadonlyArray<RowTaker | null>): void {
  const [driver] = stream.listeners('data') as Array<(bytes: Buffer) => void>
  if (!driver) throw new Error('The connection is not open.')
  /** The start of a message whose end is still to come, in the pieces in which it came. */
  let cutOff: Buffer[] = []
  let cutOffSize = 0
  let statement = 0

  /** Deals with all whole messages and answers where the first one begins that is not. */
  const sortMessages = (bytes: Buffer): number => {
    let at = 0
    // Neighbours that go the same way go together.
    let handed = 0
    let receiver: (bytes: Buffer) => void = driver
    const handUpTo = (end: number) => {
      if (end > handed) receiver(bytes.subarray(handed, end))
      handed = end
    }
    while (statement < takers.length && bytes.length >= at + 5) {
      const end = at + 1 + bytes.readInt32BE(at + 1)
      if (end > bytes.length) break
      const next: (bytes: Buffer) => void = (bytes[at] === dataRow && takers[statement]) || driver
      if (next !== receiver) {
        handUpTo(at)
        receiver = next
      }
      if (next !== driver) {
        bytes[at] = comma
        for (let index = at + 1; index < at + rowHeader; index++) bytes[index] = blank
      } else if (bytes[at] === readyForQuery) statement++
      at = end
    }
    handUpTo(at)
    return at
  }

  const keep = (piece: Buffer) => {
    if (piece.length === 0) return
    cutOff.push(piece)
    cutOffSize += piece.length
  }
  /** A record may hold a picture of many megabytes: it is put together once, when all of it is there. */
  const joined = (): Buffer => {
    const whole = Buffer.concat(cutOff)
    cutOff = []
    cutOffSize = 0
    return whole
  }

  const sort = (chunk: Buffer) => {
    let at = 0
    // Only the message that was cut off is put together again, not all that came with it.
    while (cutOffSize > 0 && at < chunk.length) {
      if (cutOffSize < 5) {
        const head = chunk.subarray(at, at + 5 - cutOffSize)
        at += head.length
        keep(head)
        keep(joined())
        if (cutOffSize < 5) continue
      }
      const whole = 1 + (cutOff[0]?.readInt32BE(1) ?? 0)
      const missing = chunk.subarray(at, at + whole - cutOffSize)
      at += missing.length
      keep(missing)
      if (cutOffSize === whole) sortMessages(joined())
    }
    if (at < chunk.length) {
      const left = chunk.subarray(at)
      keep(left.subarray(sortMessages(left)))
    }
    if (statement < takers.length) {
      if (chunk.length >= longPiece) letOthersGoOn(stream)
      return
    }
    stream.off('data', sort)
    stream.on('data', driver)
    if (cutOffSize > 0) driver(joined())
  }
  stream.off('data', driver)
  stream.on('data', sort)
}
