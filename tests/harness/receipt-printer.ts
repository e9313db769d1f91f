import { createServer, type Server } from 'node:net'

/** A printer's word about itself, as that it is ready or that its cover is closed. */
const state = Buffer.from([0x14, 0, 0, 0x0f])

/**
 * Plays a receipt printer on the network: says that it is ready to whoever connects, and hands over what it gets. A slow one
 * takes so many milliseconds to print what it has got first, reports, and only then takes the rest.
 */
export const receiptPrinter = (onPaper: (job: Buffer) => void, slowness = 0): Server =>
  createServer({ allowHalfOpen: true }, (socket) => {
    const chunks: Buffer[] = []
    socket.write(state)
    socket.on('data', (chunk) => {
      chunks.push(chunk)
      if (!slowness || chunks.length > 1) return
      socket.pause()
      setTimeout(() => {
        socket.write(state)
        // By then a connection that nobody listens to is broken.
        setTimeout(() => socket.resume(), 200)
      }, slowness)
    })
    // Who has sent less than all may have broken it.
    socket.on('error', () => onPaper(Buffer.concat(chunks)))
    socket.on('end', () => {
      onPaper(Buffer.concat(chunks))
      socket.end()
    })
  })
