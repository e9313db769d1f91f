import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import type { Page } from '@playwright/test'
import jsQR from 'jsqr'
import type { DevicePrefs } from '#src/core/device-prefs.ts'
import { createPrintAgentServer } from '../../print-agent/vantu-print-agent.ts'
import { type PrintedPaper, printOnThermal } from './thermal-printer.ts'

/** The print agent of a cashier's computer, with a printer at hand that a test can take the paper from. */
export async function startPrintAgent() {
  const desk = {
    url: '',
    /** Every job, as it reached the printer. */
    jobs: [] as Buffer[],
    /** What the printer does with the next job; failing is being out of paper. */
    beforeJob: async (): Promise<void> => undefined,
    papers: (): PrintedPaper[] => desk.jobs.map(printOnThermal),
    async stop() {
      server.closeAllConnections()
      server.close()
      await once(server, 'close')
    },
  }
  const { server } = createPrintAgentServer({
    listPrinters: async () => [
      { name: 'XP-80C', isDefault: true, portName: 'USB001', driverName: '', offline: false },
    ],
    async sendSpooler(name, bytes) {
      await desk.beforeJob()
      desk.jobs.push(bytes)
      return name
    },
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  desk.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return desk
}

/** Sets the device up before its page starts, as its printer settings would. */
export const withAgent = (page: Page, { url }: { url: string }, prefs: Partial<DevicePrefs> = {}) =>
  page.addInitScript(
    (state) => localStorage.setItem('vantu_pos_device_prefs', JSON.stringify({ state, version: 0 })),
    {
      autoPrint: true,
      printTransport: 'bridge',
      openCashDrawer: true,
      printBridgeUrl: url,
      printerName: 'XP-80C',
      ...prefs,
    },
  )

/** What another program's reader finds in the code on the paper. */
export function codeOnPaper({ dots, width, height }: PrintedPaper): string | undefined {
  const colours = new Uint8ClampedArray(dots.length * 4)
  dots.forEach((dot, at) => {
    colours.fill(dot ? 0 : 255, at * 4, at * 4 + 3)
    colours[at * 4 + 3] = 255
  })
  return jsQR(colours, width, height)?.data
}
