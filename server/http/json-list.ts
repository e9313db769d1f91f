/** Larger answers are sent while the database still produces them. */
const wholeUpTo = 1 << 20

/** The database sends faster than any network: what a caller leaves unread waits here, and not without end. */
const mostUnread = 256 << 20

export type Body = Uint8Array<ArrayBuffer> | ReadableStream<Uint8Array<ArrayBuffer>>

/** Adds records that are JSON already, each with a comma before it. */
type AddRecords = (records: Buffer) => void

/** Makes one JSON list of records, without touching their bytes. */
export function jsonList(produce: (add: AddRecords) => Promise<void>): Promise<Body> {
  return new Promise((resolve, reject) => {
    const parts: Buffer[] = [Buffer.from('[')]
    let size = 0
    let stream: ReadableStreamDefaultController<Uint8Array<ArrayBuffer>> | undefined
    let isAbandoned = false

    const send = (part: Buffer) => {
      if (!stream || isAbandoned) return
      stream.enqueue(part as Buffer<ArrayBuffer>)
      if ((stream.desiredSize ?? 0) >= -mostUnread) return
      isAbandoned = true
      stream.error(new Error('The caller does not read what it asked for.'))
    }
    const add = (records: Buffer) => {
      // No comma stands before the first one.
      if (size === 0) records = records.subarray(1)
      size += records.length
      if (stream) return send(records)
      parts.push(records)
      if (size <= wholeUpTo) return
      const source: UnderlyingDefaultSource<Uint8Array<ArrayBuffer>> = {
        start(controller) {
          stream = controller
          parts.splice(0).forEach(send)
        },
        cancel() {
          isAbandoned = true
        },
      }
      const body = new ReadableStream(source, new ByteLengthQueuingStrategy({ highWaterMark: 0 }))
      resolve(body)
    }

    produce(add).then(
      () => {
        const end = Buffer.from(']')
        if (!stream) return resolve(Buffer.concat([...parts, end]))
        send(end)
        if (!isAbandoned) stream.close()
      },
      (error: unknown) => {
        // The caller has half a list by now: breaking off is the only way left to say so.
        if (!stream) reject(error)
        else if (!isAbandoned) stream.error(error)
      },
    )
  })
}

/** The same for records that are texts. */
export const jsonListOf = (records: readonly string[]): Promise<Body> =>
  jsonList(async (add) => {
    for (const record of records) add(Buffer.from(`,${record}`))
  })
