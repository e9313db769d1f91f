/** What of the browser's USB devices is used here. */
interface UsbDevice {
  readonly vendorId: number
  readonly productId: number
  readonly manufacturerName?: string
  readonly productName?: string
  readonly configuration: { interfaces: UsbInterface[] } | null
  open(): Promise<void>
  close(): Promise<void>
  selectConfiguration(value: number): Promise<void>
  claimInterface(number: number): Promise<void>
  selectAlternateInterface(number: number, alternate: number): Promise<void>
  releaseInterface(number: number): Promise<void>
  transferOut(endpoint: number, data: BufferSource): Promise<{ status: string }>
}

interface UsbInterface {
  readonly interfaceNumber: number
  readonly alternates: {
    alternateSetting: number
    endpoints: { endpointNumber: number; direction: string; type: string }[]
  }[]
}

interface UsbDevices {
  getDevices(): Promise<UsbDevice[]>
  requestDevice(options: { filters: { classCode?: number }[] }): Promise<UsbDevice>
}

const usbDevices = () => (navigator as { usb?: UsbDevices }).usb

export const hasWebUsb = (): boolean => usbDevices() !== undefined

function assertUsb(): UsbDevices {
  const devices = usbDevices()
  if (devices) return devices
  throw new Error('متصفحك لا يدعم WebUSB — استخدم Chrome أو Edge أو وكيل الطباعة المحلي')
}

const printerClass = 7

export async function printRawViaUsb(
  bytes: Uint8Array,
  { promptNew = false }: { promptNew?: boolean } = {},
): Promise<void> {
  const devices = assertUsb()
  const [granted] = promptNew ? [] : await devices.getDevices()
  const device = granted ?? (await devices.requestDevice({ filters: [{ classCode: printerClass }] }))
  await withWayOut(device, async (endpoint) => {
    for (let at = 0; at < bytes.length; at += 4096) {
      const { status } = await device.transferOut(endpoint, bytes.slice(at, at + 4096))
      if (status !== 'ok') throw new Error('انقطع إرسال الإيصال إلى طابعة USB')
    }
  })
}

async function withWayOut(device: UsbDevice, use: (endpoint: number) => Promise<void>): Promise<void> {
  await device.open().catch(sayWhoHasIt)
  try {
    if (!device.configuration) await device.selectConfiguration(1)
    const channel = channelOf(device)
    if (!channel) throw new Error('لم يُعثر على منفذ إرسال USB للطابعة الحرارية')
    await device.claimInterface(channel.interfaceNumber).catch(sayWhoHasIt)
    try {
      if (channel.alternate) await device.selectAlternateInterface(channel.interfaceNumber, channel.alternate)
      await use(channel.endpoint)
    } finally {
      await device.releaseInterface(channel.interfaceNumber).catch(() => undefined)
    }
  } finally {
    // A printer that was unplugged is closed.
    await device.close().catch(() => undefined)
  }
}

/** Where a printer is installed, its driver has it. The browser only says `Access denied`, or that it can't claim it. */
function sayWhoHasIt(failure: Error): never {
  if (!['SecurityError', 'NetworkError'].includes(failure.name)) throw failure
  throw new Error(
    'الطابعة مثبّتة على هذا الجهاز، فلا يستطيع المتصفح فتحها مباشرة — اختر «وكيل الطباعة الصامتة» ثم اسم الطابعة',
    { cause: failure },
  )
}

/** The first way out for long jobs. */
function channelOf({ configuration }: UsbDevice) {
  for (const { interfaceNumber, alternates } of configuration?.interfaces ?? []) {
    for (const { alternateSetting, endpoints } of alternates) {
      const way = endpoints.find(({ type, direction }) => type === 'bulk' && direction === 'out')
      if (way) return { interfaceNumber, alternate: alternateSetting, endpoint: way.endpointNumber }
    }
  }
  return null
}

function usbDeviceLabel({ manufacturerName, productName, vendorId, productId }: UsbDevice): string {
  const names = [manufacturerName, productName].map((name) => name?.trim()).filter(Boolean)
  if (names.length) return names.join(' ')
  if (!vendorId && !productId) return 'طابعة USB مرتبطة'
  const code = (id: number) => id.toString(16).padStart(4, '0')
  return `طابعة USB (${code(vendorId)}:${code(productId)})`
}

/** The printer that this browser may use already, and can. */
export async function pairedUsbPrinterName(): Promise<string | null> {
  try {
    const [device] = (await usbDevices()?.getDevices()) ?? []
    if (!device) return null
    await withWayOut(device, async () => undefined)
    return usbDeviceLabel(device)
  } catch {
    // Printing on it says why.
    return null
  }
}

/** Cheap printers don't say that they are printers, so every device may be chosen. The browser remembers the choice. */
export async function pickUsbPrinter(): Promise<string> {
  const device = await assertUsb().requestDevice({ filters: [{ classCode: printerClass }, {}] })
  await withWayOut(device, async () => undefined)
  return usbDeviceLabel(device)
}
