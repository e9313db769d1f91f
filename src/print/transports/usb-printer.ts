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
  await device.open()
  try {
    if (!device.configuration) await device.selectConfiguration(1)
    const channel = channelOf(device)
    if (!channel) throw new Error('لم يُعثر على منفذ إرسال USB للطابعة الحرارية')
    await device.claimInterface(channel.interfaceNumber)
    try {
      if (channel.alternate) await device.selectAlternateInterface(channel.interfaceNumber, channel.alternate)
      for (let at = 0; at < bytes.length; at += 4096) {
        const { status } = await device.transferOut(channel.endpoint, bytes.slice(at, at + 4096))
        if (status !== 'ok') throw new Error('انقطع إرسال الإيصال إلى طابعة USB')
      }
    } finally {
      await device.releaseInterface(channel.interfaceNumber).catch(() => undefined)
    }
  } finally {
    // A printer that was unplugged is closed.
    await device.close().catch(() => undefined)
  }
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

/** The printer that this browser may use already. */
export async function pairedUsbPrinterName(): Promise<string | null> {
  const devices = await usbDevices()
    ?.getDevices()
    .catch(() => [])
  return devices?.[0] ? usbDeviceLabel(devices[0]) : null
}

/** Cheap printers don't say that they are printers, so every device may be chosen. The browser remembers the choice. */
export async function pickUsbPrinter(): Promise<string> {
  const device = await assertUsb().requestDevice({ filters: [{ classCode: printerClass }, {}] })
  return usbDeviceLabel(device)
}
