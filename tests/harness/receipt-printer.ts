import { createServer, type Server } from 'node:net'

/** Plays a receipt printer on the network: says that it is ready to whoever connects, and hands over what it gets. */
export const receiptPrinter = (onPaper: (job: Buffer) => void): Server =>
  createServer({ allowHalfOpen: true }, (socket) => {
    const chunks: Buffer[] = []
    socket.write(Buffer.from([0x14, 0, 0, 0x0f]))
    socket.on('data', (chunk) => chunks.push(chunk))
    socket.on('end', () => {
      onPaper(Buffer.concat(chunks))
      socket.end()
    })
  })
