/** A line of the server's log, with its time. */
export const logLine = (text: string, ...more: unknown[]): void =>
  console.error(`${new Date().toISOString().slice(0, 19)}Z ${text}`, ...more)
