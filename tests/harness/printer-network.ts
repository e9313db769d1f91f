// A network of its own in which 192.168.1.200 is a receipt printer, and a slow one at port 9102, with the print agent in it.
// Files reach out of it: the agent answers at the socket `agent` in the given folder, and what was printed lies in `paper`
// and `slow-paper`.
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createPrintAgentServer } from '../../print-agent/vantu-print-agent.ts'
import { receiptPrinter } from './receipt-printer.ts'

const [folder = ''] = process.argv.slice(2)
execFileSync('ip', ['link', 'set', 'lo', 'up'])
execFileSync('ip', ['address', 'add', '192.168.1.200/32', 'dev', 'lo'])

const printer = receiptPrinter((job) => writeFileSync(join(folder, 'paper'), job))
receiptPrinter((job) => writeFileSync(join(folder, 'slow-paper'), job), 2_000).listen(9102, '192.168.1.200')
createPrintAgentServer().server.listen(join(folder, 'agent'), () => {
  process.send?.('ready')
  // Until then it speaks with another till, and as cheap printers do it refuses everybody else meanwhile.
  setTimeout(() => printer.listen(9100, '192.168.1.200'), 500)
})
// The test's end is ours as well.
process.on('disconnect', () => process.exit())
