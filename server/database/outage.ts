import { setTimeout as sleep } from 'node:timers/promises'
import { logLine } from '../log.ts'

const codeOf = (error: unknown): string => (error as { code?: string } | undefined)?.code ?? ''

/** The database ended the connection or is about to: shutting down, crashed, starting up, or simply gone. */
export const isConnectionLost = (error: unknown): boolean =>
  /^(57P0[123]|ECONNRESET|EPIPE)$/.test(codeOf(error)) ||
  /Connection terminated|not queryable/.test((error as Error)?.message ?? '')

/** The database is away, full, ending or only to be read, or this server has left it. */
const isAway = (error: unknown): boolean =>
  /^(08|25006|53|57P|ECONN|EPIPE|ENOTFOUND|EAI_|EHOST|ENET|ETIMEDOUT)/.test(codeOf(error)) ||
  isConnectionLost(error) ||
  /after calling end/.test((error as Error)?.message ?? '')

/** The same may pass in a moment: the database is away, or two requests met too often. */
export const isPassing = (error: unknown): boolean => isAway(error) || codeOf(error).startsWith('40')

export interface OutageWatch {
  /** Hears of every failure of the database. The log has one line about an outage, and another one about its end. */
  note(error: unknown): void
  /** Whether a failure comes from an outage. Others that look alike do not: a caller may break off as a database does. */
  explains(error: unknown): boolean
  end(): void
}

/** How long nothing may have failed before an outage is over: a database that is full answers some and not others. */
const calm = 3000

export function watchOutages(ping: () => Promise<void>): OutageWatch {
  let isOver = true
  let failedAt = 0
  const ended = new AbortController()
  const explained = new WeakSet<object>()
  const awaitEnd = async () => {
    const since = Date.now()
    do {
      await sleep(1000, undefined, { ref: false, signal: ended.signal })
      await ping().catch(() => {
        failedAt = Date.now()
      })
    } while (Date.now() - failedAt < calm)
    isOver = true
    logLine(`The database works again, after ${Math.round((failedAt - since) / 1000)} s.`)
  }
  return {
    explains: (error) => explained.has(Object(error)),
    note(error) {
      if (!isAway(error)) return
      explained.add(Object(error))
      failedAt = Date.now()
      if (isOver && !ended.signal.aborted) {
        isOver = false
        const { message } = error as Error
        logLine(
          `The database is away or full, and requests fail until it is back: ${message || codeOf(error)}`,
        )
        // Left when the server ends.
        awaitEnd().catch(() => undefined)
      }
    },
    end: () => ended.abort(),
  }
}
