/*
 * Checks how a device is described and identified: labels made from user agents, the answer of a
 * simulated Android shell, and the stored installation key. Signals are passed in by hand, so the
 * browser running the tests has no influence on the labels. Storage is emptied before each test,
 * but the module is imported once, and the shell's answer stays in its memory afterwards.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { insideAndroidShell } from '#tests/native-shell.ts'
import {
  type DeviceSignals,
  describeDevice,
  deviceAuthPayload,
  deviceKey,
  nativeDeviceInfo,
  refreshNativeDeviceInfo,
} from './device.ts'

const storage = new MemoryStorage()
beforeEach(() => {
  storage.clear()
  vi.stubGlobal('localStorage', storage)
})
// Takes the stub away after each test; `beforeEach` sets it again for the next one.
afterEach(() => vi.unstubAllGlobals())

const chrome = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 Chrome/120.0.0.0 Safari/537.36'
const iphone =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 17_2 like Mac OS X) Version/17.2 Mobile/15E148 Safari/604.1'
const tablet =
  'Mozilla/5.0 (Linux; Android 13; SM-T500 Build/TP1A) AppleWebKit/537.36 Chrome/119.0 Safari/537.36'

/**
 * The base case has neither browser hints nor a native device, so the label rests on the user
 * agent, the width and touch alone.
 */
const signals = (userAgent: string, screenWidth: number, touch = false): DeviceSignals => ({
  userAgent,
  screenWidth,
  touch,
  screenHeight: 900,
  uaData: null,
  standalone: false,
  nativeDevice: null,
})

describe('the description of a browser', () => {
  it.each([
    [chrome, 1440, false, 'Chrome 120 · Windows · لابتوب'],
    [`${chrome} Edg/121.0`, 1920, false, 'Edge 121 · Windows · سطح مكتب'],
    [chrome, 1280, true, 'Chrome 120 · Windows · تابلت'],
    [iphone, 1920, true, 'Safari 17 · iOS · هاتف'],
    [tablet, 800, true, 'Chrome 119 · Android · تابلت'],
    ['', 0, false, 'متصفح · نظام غير معروف · جهاز'],
  ])('of %s at %d px', (userAgent, width, touch, label) => {
    // Without touch, 1440 px gives a laptop and 1920 px a desktop; touch at 1280 px gives a
    // tablet. The iPhone stays a phone at 1920 px because its user agent is looked at before the
    // width.
    expect(describeDevice(signals(userAgent, width, touch)).label).toBe(label)
  })

  it('prefers the name that the browser gives itself', () => {
    // Chromium stands first here, yet Chrome must win: the order of the module's own list decides,
    // not that of the browser.
    const brands = [
      { brand: 'Chromium', version: '120' },
      { brand: 'Google Chrome', version: '120' },
    ]
    // Read from the user agent alone, the added `OPR/1.0` would make this Opera 1.
    const hinted = {
      ...signals(`${chrome} OPR/1.0`, 1440),
      uaData: { brands, platform: 'Windows', mobile: false },
    }
    expect(describeDevice(hinted).browser).toBe('Chrome 120')
  })
})

it('asks the Android shell, and knows the device before it has answered', async () => {
  const leaveShell = insideAndroidShell({
    getDeviceInfo: async () => ({ prettyModel: 'Sunmi V2', androidVersion: '11', isTablet: false }),
  })
  // This is the guess from the user agent: `SM-T500 Build/TP1A` loses its build part, and `SM-T`
  // is enough to call it a tablet.
  expect(nativeDeviceInfo(tablet, true)).toEqual({
    kind: 'android',
    model: 'SM-T500',
    osVersion: '13',
    isTablet: true,
  })
  const nativeDevice = await refreshNativeDeviceInfo()
  expect(describeDevice({ ...signals(tablet, 800), nativeDevice }).label).toBe(
    'تطبيق فانتو · Sunmi V2 (Android 11)',
  )
  // The answer must also lie in storage, where the next start finds it before the shell has
  // spoken.
  expect(JSON.parse(storage.getItem('vantu_pos_native_device_info') ?? '')).toEqual(nativeDevice)
  leaveShell()
})

it('keeps one key for each installation, and replaces one of another form', () => {
  storage.setItem('vantu_pos_device', '{"old":1}')
  const key = deviceKey()
  expect(key).toMatch(/^[0-9a-f-]{36}$/)
  // Null signals skip collection, so the shell answer remembered from the test above can't enter
  // this payload.
  expect(deviceAuthPayload('4.3.16', null)).toMatchObject({
    device_key: key,
    device: { form_factor: 'unknown', app_version: '4.3.16' },
  })
  storage.refuse = true
  // The stored key can't be reached now, so a new one is made for this call instead of an error.
  expect(deviceKey()).not.toBe(key)
  storage.refuse = false
})
