import { bytesToBase64 } from '#src/auth/base64.ts'
import { nativeHardware } from '#src/core/native-shell.ts'

/** What of the browser's Bluetooth devices is used here. */
interface BleCharacteristic {
  readonly properties: { write: boolean; writeWithoutResponse: boolean }
  writeValue(data: BufferSource): Promise<void>
  writeValueWithResponse?(data: BufferSource): Promise<void>
  writeValueWithoutResponse?(data: BufferSource): Promise<void>
}

interface BleServer {
  getPrimaryServices(): Promise<{ getCharacteristics(): Promise<BleCharacteristic[]> }[]>
}

interface BleDevice {
  readonly gatt?: { connect(): Promise<BleServer>; disconnect(): void }
}

interface BleDevices {
  requestDevice(options: { acceptAllDevices: true; optionalServices: string[] }): Promise<BleDevice>
}

export interface NativeBluetoothPrinter {
  name: string
  address: string
  /** Built into the device itself. */
  isSunmiInner?: boolean
}

/** What receipt printers call their service: there is no standard one. */
const bleServiceUuids = [
  '000018f0-0000-1000-8000-00805f9b34fb',
  'e7810a71-73ae-499d-8c15-faa9aef0c3f2',
  '49535343-fe7d-4ae5-8fa9-9fafd205e455',
]

const bleDevices = () => (navigator as { bluetooth?: BleDevices }).bluetooth

export const hasWebBluetooth = (): boolean => bleDevices() !== undefined

/** Until the page is closed: browsers don't let a page find its printer again by itself. */
let rememberedBleDevice: BleDevice | undefined

export async function printRawViaBluetooth(
  bytes: Uint8Array,
  {
    address = '',
    openDrawer = false,
    promptNew = false,
  }: { address?: string; openDrawer?: boolean; promptNew?: boolean } = {},
): Promise<void> {
  const hardware = nativeHardware()
  if (hardware?.printBluetooth) {
    await hardware.printBluetooth({ address, dataBase64: bytesToBase64(bytes), openDrawer })
    return
  }
  const devices = bleDevices()
  if (!devices) {
    throw new Error(
      'متصفحك لا يدعم طباعة البلوتوث (Web Bluetooth) — استخدم تطبيق فانتو للأندرويد أو Chrome/Edge',
    )
  }
  if (promptNew || !rememberedBleDevice) {
    rememberedBleDevice = await devices.requestDevice({
      acceptAllDevices: true,
      optionalServices: bleServiceUuids,
    })
  }
  const channel = await channelOf(await connected(rememberedBleDevice))
  if (!channel) throw new Error('لا توجد قناة كتابة مدعومة على طابعة البلوتوث')
  // What fits into one packet everywhere.
  for (let at = 0; at < bytes.length; at += 180) await write(channel, bytes.slice(at, at + 180))
}

/** A printer that is switched off would be waited for without end, and every later receipt with it. */
async function connected({ gatt }: BleDevice): Promise<BleServer> {
  const failure = new Error('تعذّر الاتصال بطابعة البلوتوث')
  if (!gatt) throw failure
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => {
      gatt.disconnect()
      reject(failure)
    }, 12_000)
  })
  return Promise.race([gatt.connect(), late]).finally(() => clearTimeout(timer))
}

async function channelOf(server: BleServer): Promise<BleCharacteristic | undefined> {
  for (const service of await server.getPrimaryServices()) {
    const found = (await service.getCharacteristics()).find(
      ({ properties }) => properties.writeWithoutResponse || properties.write,
    )
    if (found) return found
  }
  return undefined
}

function write(channel: BleCharacteristic, piece: Uint8Array<ArrayBuffer>): Promise<void> {
  const { properties } = channel
  if (properties.writeWithoutResponse && channel.writeValueWithoutResponse) {
    return channel.writeValueWithoutResponse(piece)
  }
  return channel.writeValueWithResponse?.(piece) ?? channel.writeValue(piece)
}

/** The printers that the Android device is paired with; browsers tell none. */
export async function listBluetoothPrinters(): Promise<NativeBluetoothPrinter[]> {
  return (await nativeHardware()?.listBluetoothPrinters?.())?.printers ?? []
}
