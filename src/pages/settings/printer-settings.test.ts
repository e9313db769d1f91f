/*
 * Checks that applying the printer fields of the settings form changes the live device preferences
 * and the kept texts together. Both tests build a form with `settingsFormFromStore`, change some
 * fields, apply it and read the result back. They share global storage and preferences, so
 * `beforeEach` replaces both.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { applyDevicePrintSettings } from './printer-settings.ts'
import { settingsFormFromStore } from './settings-form.ts'

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  useDevicePrefs.setState(useDevicePrefs.getInitialState(), true)
})

it('keeps how the device prints when one setting is changed', () => {
  // As the desktop shell begins, or as a recovery copy left it: nothing was ever set here.
  const kept = { printerName: '__default__', printerIp: '10.0.0.9', paperWidthMm: 72 }
  // Applying sets every one of these preferences from the form, so they survive only if the form
  // was built with them.
  useDevicePrefs.setState({ printTransport: 'bridge', ...kept })
  applyDevicePrintSettings({ ...settingsFormFromStore({}), auto_print: true })
  expect(useDevicePrefs.getState()).toMatchObject({
    autoPrint: true,
    printTransport: 'bridge',
    ...kept,
  })
  expect(settingsFormFromStore({})).toMatchObject({ auto_print: true, print_transport: 'bridge' })
})

it('prints with what can be made of the form', () => {
  const form = settingsFormFromStore({ paper_size: '58' })
  applyDevicePrintSettings({
    ...form,
    print_transport: 'fax',
    print_bridge_url: ' ',
    printer_ip: ' ١٩٢.١٦٨.١.٢٠٠ ',
    printer_port: 'none',
    serial_baud_rate: '14400',
  })
  expect(useDevicePrefs.getState()).toMatchObject({
    printTransport: 'browser',
    paperWidthMm: 58,
    printBridgeUrl: 'http://127.0.0.1:19200',
    printerIp: '192.168.1.200',
    printerPort: 9100,
    serialBaudRate: 14400,
  })
  // The kept text is the form's own 'fax', though the device falls back to 'browser'.
  expect(localStorage.getItem('vantu_device_setting:print_transport')).toBe('fax')
  expect(localStorage.getItem('vantu_device_setting:paper_size')).toBeNull()
})
