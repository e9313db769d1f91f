/*
 * Runs sales through each way of printing, with the printers and device interfaces faked at the
 * edge and a real print agent listening on this computer. What reaches a printer is decoded into
 * `printed`, so a test compares texts instead of bytes. Device preferences choose the transport;
 * they are reset before each test, and whatever a test installs is pushed to `stops` and undone
 * after it.
 */
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { currencyByCode } from '#src/core/money.ts'
import { insideAndroidShell, insideDesktopShell } from '#tests/native-shell.ts'
import { createPrintAgentServer } from '../../print-agent/vantu-print-agent.ts'
import { kickDrawerByTransport, printSale, printTestReceipt } from './print-sale.ts'
import type { PrintSaleOptions, ReceiptModel } from './receipt-model.ts'
import { printRawViaBridge } from './transports/print-agent.ts'
import { pairedUsbPrinterName } from './transports/usb-printer.ts'

/** Node can't draw: the job says by itself what it would do. */
vi.mock('./receipt-raster.ts', () => ({
  // The mark shows that the pulse was asked for inside the raster job, as against `kick`, which is
  // the pulse's own bytes.
  receiptToEscPos: async ({ invoiceNumber }: ReceiptModel, _: unknown, __: number, { openDrawer = false }) =>
    new TextEncoder().encode(`${invoiceNumber}${openDrawer ? '+drawer' : ''}`),
}))

const stops: (() => unknown)[] = []
afterEach(() => {
  // `splice(0)` empties the list as it hands it over, so nothing is undone a second time after the
  // next test.
  for (const stop of stops.splice(0)) stop()
})
// `true` replaces the whole state; a merge would leave behind keys that a test had added.
beforeEach(() => useDevicePrefs.setState(useDevicePrefs.getInitialState(), true))

const printed: string[] = []
const take = (bytes: Uint8Array) => void printed.push(new TextDecoder().decode(bytes))
/**
 * The drawer pulse as it looks once decoded: 25 is \x19, and 250 is no valid UTF-8 by itself, so
 * it turns into the replacement character.
 */
const kick = '\x1bp\0\x19\ufffd'
// Emptied in place, because `take` and the tests hold on to this same array.
beforeEach(() => void printed.splice(0))

/**
 * The least a sale needs, as the two arguments of `printSale`, ready to be spread. The paper size
 * decides between a receipt roll and pages.
 */
const sale = (paper_size = '80', invoiceNumber = 'INV-1') => {
  const receipt: ReceiptModel = {
    invoiceNumber,
    createdAt: '2027-01-01T09:00:00Z',
    customerId: null,
    customerName: null,
    customerVat: null,
    subtotal: 1,
    discount: 0,
    tax: 0,
    total: 1,
    paid: 1,
    changeAmount: 0,
    paymentMethod: 'cash',
    notes: null,
    dueDate: null,
    extraFee: 0,
    extraFeeLabel: null,
    prevBalance: null,
    meta: {},
    items: [],
  }
  const options: PrintSaleOptions = {
    settings: { paper_size },
    currency: currencyByCode('SAR'),
    businessName: 'أسواق النور',
    templateOptions: null,
    sections: [],
  }
  return [receipt, options] as const
}

/** The agent of this computer, with a printer that takes `ms` for each job. */
async function startAgent(ms = 0): Promise<void> {
  const { server } = createPrintAgentServer({
    async sendSpooler(name, bytes) {
      // Noted before the wait, so two jobs that overlap would show as two "begin" in a row.
      printed.push('begin')
      await new Promise((resolve) => setTimeout(resolve, ms))
      take(bytes)
      return name
    },
  })
  // Port 0 lets the system pick a free one; the address is read only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  stops.push(() => server.close())
  const { port } = server.address() as AddressInfo
  useDevicePrefs.setState({ printBridgeUrl: `http://127.0.0.1:${port}/`, printerName: 'XP-80' })
}

function withDevice(name: 'serial' | 'usb' | 'bluetooth', device: object): void {
  // Must be configurable, or the property could not be deleted again after the test.
  Object.defineProperty(navigator, name, { value: device, configurable: true })
  stops.push(() => Reflect.deleteProperty(navigator, name))
}

it('prints one receipt after the other through the agent, which opens the drawer', async () => {
  await startAgent(20)
  useDevicePrefs.setState({ printTransport: 'bridge', openCashDrawer: true })
  // Not awaited, so that the second sale and the pulse are asked for while the first job still
  // runs.
  const first = printSale(...sale('80', 'INV-1'))
  const second = printSale(...sale('58', 'INV-2'))
  expect(await Promise.all([first, second, kickDrawerByTransport()])).toEqual(['bridge', 'bridge', undefined])
  // The pulse follows the receipt within the same job, and the raster carries no "+drawer", so the
  // drawer is not kicked twice. The last job is the pulse alone.
  expect(printed).toEqual(['begin', `INV-1${kick}`, 'begin', `INV-2${kick}`, 'begin', kick])
})

it('prints pages on large paper whatever the device prints on, and still opens the drawer', async () => {
  await startAgent()
  const pages: string[] = []
  stops.push(insideDesktopShell({ printHtml: async (_html, job) => void pages.push(job) }))
  useDevicePrefs.setState({ printTransport: 'usb', openCashDrawer: true })
  // A4 goes to the page printer although the device is set to USB, and the result names the way
  // really taken.
  expect(await printSale(...sale('a4'))).toBe('browser')
  expect(pages).toEqual(['Receipt-INV-1'])
  // `printSale` may return before the pulse has reached the agent, so this is polled for.
  await vi.waitFor(() => expect(printed).toEqual(['begin', kick]))
})

it('says that no agent answers', async () => {
  // Nothing is expected to listen on this port, so the connection fails at once.
  useDevicePrefs.setState({ printTransport: 'bridge', printBridgeUrl: 'http://127.0.0.1:9' })
  await expect(printSale(...sale())).rejects.toThrow('وكيل الطباعة لا يردّ على هذا الجهاز')
  // The failed job holds nothing up.
  await startAgent()
  // Jobs run one after the other; a rejected one must let the next begin.
  expect(await printSale(...sale())).toBe('bridge')
})

it('warns before a second receipt when the agent takes too long', async () => {
  await startAgent(200)
  const { printBridgeUrl: bridgeUrl, printerName } = useDevicePrefs.getState()
  // The agent needs 200 ms and the caller waits 20. The job may still come out after that, which
  // is why the message asks for a look at the printer before printing again.
  const job = printRawViaBridge(new Uint8Array(9), { bridgeUrl, printerName, timeoutMs: 20 })
  await expect(job).rejects.toThrow('تحقّق من الطابعة قبل إعادة الطباعة')
})

it('passes on why the agent could not print', async () => {
  await startAgent()
  // Without a printer name the job goes to the network address, and the agent turns down this
  // computer's own; its reason must reach the user.
  useDevicePrefs.setState({ printTransport: 'bridge', printerName: '', printerIp: '127.0.0.1' })
  await expect(printSale(...sale())).rejects.toThrow('عنوان IP غير مسموح به لطابعة الشبكة')
})

// The shell takes over the drawer when it has an address of its own to print to. With an empty
// address, or in a browser, the pulse has to travel in the job.
it.each([
  ['the Android shell opens the drawer of its own printer', true, '00:11', 'INV-1'],
  ['without one it gets the pulse in the job', true, '', 'INV-1+drawer'],
  ['a browser always gets it in the job', false, 'web-ble', 'INV-1+drawer'],
])('over Bluetooth, %s', async (_rule, isShell, bluetoothAddress, job) => {
  useDevicePrefs.setState({ printTransport: 'bluetooth', openCashDrawer: true, bluetoothAddress })
  if (isShell) {
    const printBluetooth = async ({ dataBase64 }: { dataBase64: string }) =>
      take(Buffer.from(dataBase64, 'base64'))
    stops.push(insideAndroidShell({ printBluetooth }))
  } else {
    // Just enough of a Bluetooth channel to be chosen for writing: it declares writes without
    // response and offers the matching method.
    const channel = {
      properties: { writeWithoutResponse: true },
      writeValueWithoutResponse: async (data: Uint8Array) => take(data),
    }
    const getPrimaryServices = async () => [{ getCharacteristics: async () => [channel] }]
    withDevice('bluetooth', {
      requestDevice: async () => ({ gatt: { connect: async () => ({ getPrimaryServices }) } }),
    })
  }
  expect(await printSale(...sale())).toBe('bluetooth')
  expect(printed).toEqual([job])
})

it('closes the serial port also when the printer is gone', async () => {
  const steps: string[] = []
  const port = {
    open: async ({ baudRate }: { baudRate: number }) => void steps.push(`open ${baudRate}`),
    close: async () => void steps.push('close'),
    writable: new WritableStream({ write: () => Promise.reject(new Error('The device has been lost.')) }),
  }
  withDevice('serial', { getPorts: async () => [port] })
  useDevicePrefs.setState({ printTransport: 'serial', serialBaudRate: 19200 })
  await expect(printSale(...sale())).rejects.toThrow('The device has been lost.')
  // A port left open would refuse the next job, so "close" has to follow even when the write is
  // rejected.
  expect(steps).toEqual(['open 19200', 'close'])
})

it('prints over USB through the first bulk way out', async () => {
  const steps: string[] = []
  // The printer below hides its way out: interface 0 has just an inward endpoint, and interface 1
  // offers the outward one, number 3, in its second alternate setting.
  const bulk = (endpointNumber: number, direction: string) => ({ type: 'bulk', direction, endpointNumber })
  const alternate = (alternateSetting: number, ...endpoints: object[]) => ({ alternateSetting, endpoints })
  // Makes a method that writes down its name and arguments, so the order of calls can be compared
  // as one list.
  const step =
    (name: string) =>
    async (...words: unknown[]) =>
      void steps.push([name, ...words].join(' '))
  withDevice('usb', {
    getDevices: async () => [
      {
        configuration: {
          interfaces: [
            { interfaceNumber: 0, alternates: [alternate(0, bulk(1, 'in'))] },
            { interfaceNumber: 1, alternates: [alternate(0), alternate(1, bulk(2, 'in'), bulk(3, 'out'))] },
          ],
        },
        open: step('open'),
        close: step('close'),
        claimInterface: step('claim'),
        selectAlternateInterface: step('select'),
        releaseInterface: step('release'),
        transferOut: async (endpoint: number, data: Uint8Array) => {
          steps.push(`out ${endpoint}`)
          take(data)
          return { status: 'ok' }
        },
      },
    ],
  })
  useDevicePrefs.setState({ printTransport: 'usb' })
  await printSale(...sale())
  // Claimed before the alternate is selected, as WebUSB demands, and released before closing.
  expect(steps).toEqual(['open', 'claim 1', 'select 1 1', 'out 3', 'release 1', 'close'])
  expect(printed).toEqual(['INV-1'])
})

it('says who has a USB printer that the browser may not open, and calls it no ready one', async () => {
  // The device is listed as paired, yet opening it is refused, as when the system's own driver
  // holds it.
  const open = () => Promise.reject(new DOMException('Access denied.', 'SecurityError'))
  withDevice('usb', { getDevices: async () => [{ productName: 'XP-80', open }] })
  useDevicePrefs.setState({ printTransport: 'usb' })
  await expect(printSale(...sale())).rejects.toThrow('«وكيل الطباعة الصامتة»')
  // Being paired is not enough to count as ready; the name is given up when the device can't be
  // opened.
  expect(await pairedUsbPrinterName()).toBeNull()
})

// At 5 percent the total is 105. An empty rate is not taken for zero: with the country SA it comes
// to 115.
it.each([
  [{ tax_rate: '5' }, '105'],
  [{ tax_rate: '' }, '115'],
])('tests with the tax of %j', async (settings, total) => {
  const pages: string[] = []
  // The desktop shell catches the page, so the total can be read from its HTML.
  stops.push(insideDesktopShell({ printHtml: async (html) => void pages.push(html) }))
  await printTestReceipt({ ...settings, country: 'SA' }, currencyByCode('SAR'), '')
  expect(pages[0]).toContain(total)
})
