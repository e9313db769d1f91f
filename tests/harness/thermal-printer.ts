/** What came out of the slot, and what else the job did, in its order. */
export interface PrintedPaper {
  width: number
  height: number
  /** One byte a dot; 1 is black. */
  dots: Uint8Array
  /** `init`, `drawer`, `band 255`, `feed 3`, `cut`. */
  steps: string[]
}

/** Plays a thermal printer: it knows the few commands that a receipt needs, and refuses every other byte. */
export function printOnThermal(job: Uint8Array): PrintedPaper {
  const rows: number[][] = []
  const steps: string[] = []
  let at = 0
  const next = () => {
    const byte = job[at]
    if (byte === undefined) throw new Error('The job ends inside a command')
    at += 1
    return byte
  }
  while (at < job.length) {
    const command = String.fromCharCode(next(), next())
    if (command === '\x1b@') steps.push('init')
    else if (command === '\x1bp') steps.push(next() === 0 && next() === 25 && next() === 250 ? 'drawer' : '?')
    else if (command === '\x1bd') steps.push(`feed ${next()}`)
    else if (command === '\x1dV') steps.push(next() === 0 ? 'cut' : '?')
    else if (command === '\x1dv' && next() === 0x30 && next() === 0) {
      const rowBytes = next() + 256 * next()
      const height = next() + 256 * next()
      for (let row = 0; row < height; row += 1) rows.push(Array.from({ length: rowBytes }, next))
      steps.push(`band ${height}`)
    } else throw new Error(`Unknown command before byte ${at}`)
  }
  const width = (rows[0]?.length ?? 0) * 8
  const dots = Uint8Array.from(
    rows.flatMap((row) => row.flatMap((byte) => [7, 6, 5, 4, 3, 2, 1, 0].map((bit) => (byte >> bit) & 1))),
  )
  return { width, height: rows.length, dots, steps }
}
