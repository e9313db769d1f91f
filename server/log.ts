/** A line of the server's log, with its time. */
export const logLine = (text: string, ...more: unknown[]): void =>
  console.error(`${new Date().toISOString().slice(0, 19)}Z ${text}`, ...more)

/** Says why a start takes long, once it does. */
export function tellIfSlow<Answer>(reason: string, work: Promise<Answer>): Promise<Answer> {
  const timer = setTimeout(() => console.log(reason), 4000)
  return work.finally(() => clearTimeout(timer))
}
