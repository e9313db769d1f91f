import { expect, test } from '@playwright/test'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'

test('on a phone the pages lie under the thumb, and all others in the drawer', async ({ page }) => {
  const store = await newStore()
  const till = `${store.address}/${store.slug}pos`
  await page.goto(`${till}/security`)
  await signIn(page, store)
  const bar = page.getByTestId('pos-shell-mobile-nav')
  const drawer = page.getByTestId('mobile-day-drawer')
  await expect(bar.getByRole('link')).toHaveText(['الرئيسية', 'الكاشير', 'الفواتير', 'الأصناف'])
  await bar.getByRole('link', { name: 'الفواتير' }).tap()
  await expect(page.getByTestId('mobile-day-topbar')).toContainText('فواتير المبيعات')

  await bar.getByRole('button', { name: 'الأقسام' }).tap()
  await expect(drawer).toContainText('المالك · مالك المتجر')
  await page.keyboard.press('Escape')
  await expect(drawer).toHaveCount(0)
  // The drawer opens from the top bar as well as from the bottom one.
  await page.getByRole('button', { name: 'القائمة', exact: true }).tap()
  await drawer.getByRole('button', { name: 'الموظفون' }).tap()
  await drawer.getByRole('link', { name: 'الورديات' }).tap()
  await expect(page).toHaveURL(`${till}/shifts`)
  // Choosing a page closes the drawer by itself.
  await expect(drawer).toHaveCount(0)

  await bar.getByRole('link', { name: 'الكاشير' }).tap()
  await expect(page).toHaveURL(`${till}/pos`)
  // The till does without the bottom bar, and the top bar stays as the way out.
  await expect(bar).toHaveCount(0)
  await expect(page.getByTestId('mobile-day-topbar')).toBeVisible()
})

test('the Android application asks for its permissions once, and its back button closes what lies on top', async ({
  page,
}) => {
  const store = await newStore()
  // Runs before the page's own scripts at every load, so the bridge is there again after a reload,
  // and `calls` starts empty each time.
  await page.addInitScript(() => {
    localStorage.setItem('vantu_pos_cloud_origin', location.origin)
    const calls: string[] = []
    const plugins = {
      VantuHardware: { getDeviceInfo: async () => ({ cameraGranted: false }) },
      App: {
        // Hands over only the listener for the back button, so that `back` can set it off from the
        // test.
        addListener: (event: string, listener: () => void) =>
          event === 'backButton' && window.addEventListener('test-back', listener),
        minimizeApp: async () => calls.push('minimized'),
      },
    }
    Object.assign(window, { calls, Capacitor: { isNativePlatform: () => true, Plugins: plugins } })
  })
  const till = `${store.address}/${store.slug}pos`
  const back = () => page.evaluate(() => dispatchEvent(new Event('test-back')))
  await page.goto(`${till}/security`)
  await page.getByTestId('skip-native-permissions-btn').tap()
  // The sheet was skipped once, and the answer must outlast the reload.
  await page.reload()
  await signIn(page, store)
  await expect(page.getByTestId('native-permissions-sheet')).toHaveCount(0)

  await page.getByRole('link', { name: 'الفواتير' }).tap()
  await page.getByRole('button', { name: 'الأقسام' }).tap()
  // With the drawer open, back closes it and leaves the page where it is; only the next press goes
  // back a page.
  await back()
  await expect(page.getByTestId('mobile-day-drawer')).toHaveCount(0)
  await expect(page).toHaveURL(`${till}/sales`)
  await back()
  await expect(page).toHaveURL(`${till}/security`)
  await page.getByRole('link', { name: 'الكاشير' }).tap()
  await back()
  // On the till, back puts the application aside instead of leaving the page. Given as text, since
  // TypeScript knows no `calls` on the window.
  expect(await page.evaluate('calls')).toEqual(['minimized'])
  await expect(page).toHaveURL(`${till}/pos`)
})
