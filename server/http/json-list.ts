/** Larger answers are sent while the database still produces them. */
const wholeUpTo = 1 << 20
const chunkSize = 1 << 18
const firstSize = 1 << 12

export type Body = Uint8Array<ArrayBuffer> | ReadableStream<Uint8Array<ArrayBuffer>>

/**
 * Makes one JSON list of texts that are JSON already. They are written straight into buffers: joining tens of thousands
 * of strings costs several times what the database needs to produce them.
 */
export function jsonList(produce: (add: (json: string) => void) => Promise<void>): Promise<Body> {
  return new Promise((resolve, reject) => {
    const whole: Uint8Array<ArrayBuffer>[] = []
    // Most answers are short, and a large buffer costs more than they do.
    let buffer: Buffer<ArrayBuffer> = Buffer.allocUnsafeSlow(firstSize)
    let used = buffer.write('[')
    let sent = 0
    let isFirst = true
    let stream: ReadableStreamDefaultController<Uint8Array<ArrayBuffer>> | undefined
    let isAbandoned = false

    const hand = (chunk: Uint8Array<ArrayBuffer>) => {
      sent += chunk.length
      if (stream) {
        if (!isAbandoned) stream.enqueue(chunk)
        return
      }
      whole.push(chunk)
      if (sent <= wholeUpTo) return
      const body = new ReadableStream<Uint8Array<ArrayBuffer>>({
        start(controller) {
          stream = controller
          for (const early of whole.splice(0)) controller.enqueue(early)
        },
        cancel() {
          isAbandoned = true
        },
      })
      resolve(body)
    }

    const add = (json: string) => {
      // A character takes at most three bytes.
      const needed = json.length * 3 + 2
      if (used + needed > buffer.length) {
        hand(buffer.subarray(0, used))
        buffer = Buffer.allocUnsafeSlow(Math.max(chunkSize, needed))
        used = 0
      }
      if (isFirst) isFirst = false
      else used += buffer.write(',', used)
      used += buffer.write(json, used)
    }

    produce(add).then(
      () => {
        if (used === buffer.length) {
          hand(buffer)
          buffer = Buffer.allocUnsafeSlow(1)
          used = 0
        }
        used += buffer.write(']', used)
        const last = buffer.subarray(0, used)
        if (stream) {
          hand(last)
          if (!isAbandoned) stream.close()
        } else resolve(whole.length > 0 ? Buffer.concat([...whole, last]) : last)
      },
      (error: unknown) => {
        // The caller has half a list by now: breaking off is the only way left to say so.
        if (!stream) reject(error)
        else if (!isAbandoned) stream.error(error)
      },
    )
  })
}
