import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { expect, type Page, test } from '@playwright/test'
import { createPrintAgentServer } from '../../print-agent/vantu-print-agent.ts'
import { findChromium } from '../harness/chromium.ts'

// Chromium then supplies an artificial camera picture and asks nobody for leave. This
// launchOptions object takes the place of the one in the config, so the path of the browser has to
// be given again.
test.use({
  permissions: ['camera'],
  launchOptions: { executablePath: findChromium(), args: ['--use-fake-device-for-media-stream'] },
})

const chooseTransport = (page: Page, name: string) => page.getByRole('radio', { name }).check()

test('finds the agent of this computer, prints a test on a printer of its list and opens the drawer', async ({
  page,
}) => {
  const jobs: { name: string; bytes: Buffer }[] = []
  const printer = { isDefault: false, portName: 'USB001', driverName: '', offline: true }
  // The printer is listed as offline on purpose: the page must show that in its label and still
  // let it be chosen and printed on.
  const agent = createPrintAgentServer({
    listPrinters: async () => [{ ...printer, name: 'XP-80C' }],
    async sendSpooler(name, bytes) {
      jobs.push({ name, bytes })
      return name
    },
  }).server
  await page.goto('printer.html?lang=ar')
  await chooseTransport(page, 'وكيل الطباعة الصامتة')
  // Nothing is expected to listen on port 1, so both the status line and a test print have to
  // report the missing agent before the real one is started.
  await page.getByLabel('عنوان الوكيل المحلي').fill('http://127.0.0.1:1')
  await expect(page.getByText('الوكيل غير مشغّل على هذا الجهاز')).toBeVisible()
  await page.getByRole('button', { name: 'اختبار الطباعة' }).click()
  await expect(page.getByText('وكيل الطباعة لا يردّ على هذا الجهاز')).toBeVisible()

  // Port 0 lets the system pick a free port, which is known only after listening has begun. The
  // port is therefore read from address() afterwards.
  await new Promise<void>((resolve) => agent.listen(0, '127.0.0.1', resolve))
  const address = agent.address()
  const port = typeof address === 'object' && address?.port
  await page.getByLabel('عنوان الوكيل المحلي').fill(`http://127.0.0.1:${port}`)
  await expect(page.getByText('متصل وجاهز (1.2.0)')).toBeVisible()
  await page
    .getByLabel('الطابعة المختارة للطباعة التلقائية الصامتة')
    .selectOption({ label: 'XP-80C — USB001 [غير متصلة]' })
  await page.getByRole('button', { name: 'اختبار الطباعة' }).click()
  await expect(page.getByText('تم إرسال إيصال الاختبار بنجاح')).toBeVisible()
  await page.getByRole('button', { name: 'فتح درج النقدية' }).click()
  await expect(page.getByText('تم إرسال نبضة فتح درج النقدية')).toBeVisible()

  // The test receipt and the drawer pulse arrive as two separate jobs, in the order of the clicks.
  expect(jobs.map(({ name }) => name)).toEqual(['XP-80C', 'XP-80C'])
  // A job begins with a reset, then comes the picture, 576 dots wide.
  expect(jobs[0]?.bytes.subarray(0, 8).toString('hex')).toBe('1b401d7630004800')
  // This is the whole job: ESC p for the first drawer pin, with 0x19 and 0xfa as on and off times.
  // No reset and no picture may come with it.
  expect(jobs[1]?.bytes.toString('hex')).toBe('1b700019fa')

  // At 180 dots an inch the same paper has 512.
  await page.getByLabel('عرض الورق الحراري').selectOption({ label: '80 مم — 512 نقطة' })
  await page.getByRole('button', { name: 'اختبار الطباعة' }).click()
  // The width stands in bytes of eight dots, low byte first: 0x40 is 64 bytes, hence 512 dots,
  // where 0x48 gave 72 bytes and 576 dots. Polling is needed because the click returns before the
  // third job has reached the agent.
  await expect.poll(() => jobs[2]?.bytes.subarray(0, 8).toString('hex')).toBe('1b401d7630004000')

  // What was chosen holds without saving.
  await page.reload()
  await expect(page.getByLabel('الطابعة المختارة للطباعة التلقائية الصامتة')).toHaveValue('XP-80C')
  await new Promise((resolve) => agent.close(resolve))
})

test('the installer knows the agent that is served', async ({ page }) => {
  await page.goto('printer.html?lang=ar')
  await chooseTransport(page, 'وكيل الطباعة الصامتة')
  // Waiting starts before the click, since a download that began earlier would be missed.
  const downloading = page.waitForEvent('download')
  await page.getByRole('button', { name: 'تنزيل مشغّل الطباعة الصامتة لويندوز' }).click()
  const download = await downloading
  expect(download.suggestedFilename()).toBe('install-vantu-print-agent.cmd')
  const installer = readFileSync(await download.path(), 'utf8')
  // The address is cut from the installer itself, up to the closing quote, so the checksum is
  // compared with the very file a customer's computer would fetch.
  const agent = await page.request.get(/AGENT_URL=([^"]+)/.exec(installer)?.[1] ?? '')
  const sum = createHash('sha256')
    .update(await agent.body())
    .digest('hex')
  expect(installer).toContain(`set "AGENT_SHA256=${sum}"`)
})

test('reads one code with the camera and switches it off', async ({ page }) => {
  // An init script runs before the scripts of the page, so the scanner already finds these
  // replacements when it looks for a detector and a camera.
  await page.addInitScript(() => {
    // Each detection takes the next entry. The blank one must not count as a code, and 999 would
    // show up if the scanner kept reading after its first find.
    const codes = ['  ', ' 6281007034123 ', '999']
    const detect = async () => [{ rawValue: codes.shift() ?? '' }]
    Object.assign(globalThis, {
      BarcodeDetector: class {
        detect = detect
      },
    })
    const { getUserMedia } = MediaDevices.prototype
    MediaDevices.prototype.getUserMedia = async function (wanted) {
      // The browser's own method insists on a MediaDevices object as its receiver, hence call with
      // this. The track is kept on the global object so that the test can ask for its state after
      // the dialog has closed.
      const stream = await getUserMedia.call(this, wanted)
      Object.assign(globalThis, { track: stream.getVideoTracks()[0] })
      return stream
    }
  })
  await page.goto('printer.html?lang=ar')
  await page.getByRole('button', { name: 'مسح الباركود بالكاميرا' }).click()
  await expect(page.getByRole('status')).toHaveText('6281007034123')
  await expect(page.getByTestId('camera-barcode-dialog')).toBeHidden()
  // A track reports ended once it was stopped; hiding the dialog alone would leave it live and the
  // camera on.
  expect(await page.evaluate('track.readyState')).toBe('ended')
})

test('takes a typed code where the browser reads none', async ({ page }) => {
  await page.goto('printer.html?lang=ar')
  await page.getByRole('button', { name: 'مسح الباركود بالكاميرا' }).click()
  await expect(page.getByText('محرك القراءة التلقائية غير مفعّل')).toBeVisible()
  await page.getByTestId('camera-manual-barcode-input').fill(' 123 ')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('status')).toHaveText('123')
})
