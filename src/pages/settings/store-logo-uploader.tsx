/*
 * Shows the store's logo with its size, and lets the user replace or remove it. A chosen file
 * passes through `readLogo`, which checks its size, reads it as a `data:` address and gives that
 * address the type its name implies. The result is written to the logo setting, and removal writes
 * an empty text there. The picture, the button's wording and the size query all follow that one
 * setting, so no copy of the logo is kept in local state.
 */
import { useQuery } from '@tanstack/react-query'
import { useRef } from 'react'
import { useSetting } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { storeSettings } from '#src/domain/settings/store-settings.ts'
import { Button } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { dataUrlWithType, imageMimeFromExt, storeLogoKey, storeLogoMaxBytes } from './store-logo.ts'

/** The logo on receipts and in the application's head. It is saved as soon as it is chosen. */
export function StoreLogoUploader() {
  const api = useApi()
  const logo = useSetting(storeLogoKey)
  const chooser = useRef<HTMLInputElement>(null)
  const size = useQuery({
    queryKey: ['store-logo-size', logo],
    // Fetching the address gives back the picture itself, so the size is that of the decoded bytes
    // and not of the longer base64 text. The logo is part of the query key, so a new one is
    // measured afresh although nothing here goes stale.
    queryFn: async () => (await (await fetch(logo)).blob()).size,
    enabled: logo !== '',
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  })
  const save = useAction({
    call: async (file: File) => storeSettings.set(api, storeLogoKey, await readLogo(file)),
    success: 'تم حفظ الشعار',
  })
  const remove = useAction({
    call: () => storeSettings.set(api, storeLogoKey, ''),
    success: 'أُزيل الشعار',
  })
  return (
    <div className="flex flex-wrap items-center gap-5">
      <span className="flex size-30 shrink-0 items-center justify-center overflow-hidden rounded-lg border border-border bg-surface-variant text-border-strong">
        {logo ? (
          <img src={logo} alt="شعار المتجر" className="size-full object-contain" />
        ) : (
          <Icon name="storefront_outlined" size={44} />
        )}
      </span>
      <div className="flex min-w-0 flex-1 basis-64 flex-col items-start gap-2.5">
        <p className="text-secondary text-sm">
          صورة PNG أو JPG بحجم لا يتجاوز 200 كيلوبايت — تُطبع على الفاتورة وتظهر في الترويسة، وتُحفظ في إعدادات
          المتجر فتصل كل أجهزة المتجر.
        </p>
        <input
          ref={chooser}
          type="file"
          accept="image/*"
          hidden
          onChange={(event) => {
            const file = event.target.files?.[0]
            // A browser fires no change event when the same file is picked twice, so the input is
            // emptied after each choice. The file must be taken out first, because emptying the
            // input also empties its list.
            event.target.value = ''
            if (file) void save.run(file)
          }}
        />
        <div className="flex flex-wrap gap-2">
          <Button icon="image" loading={save.busy} onClick={() => chooser.current?.click()}>
            {logo ? 'تغيير الشعار' : 'اختيار صورة'}
          </Button>
          {logo && (
            <Button variant="danger" loading={remove.busy} onClick={() => void remove.run()}>
              إزالة
            </Button>
          )}
        </div>
        {size.data !== undefined && (
          <p className="text-hint text-xs">
            الحجم: <span className="num">{Math.round(size.data / 1024)}</span> ك.ب
          </p>
        )}
      </div>
    </div>
  )
}

async function readLogo(file: File): Promise<string> {
  const kilobytes = Math.round(file.size / 1024)
  // The limit is compared in bytes: 204,800 passes and 204,801 throws before anything is read. The
  // rounded kilobytes serve the message only.
  if (file.size > storeLogoMaxBytes) {
    throw new Error(`حجم الصورة ${kilobytes} ك.ب — الحد الأقصى 200 ك.ب`)
  }
  // Without a dot `lastIndexOf` gives -1, so the slice starts at 0 and the whole name counts as
  // the extension, which then falls back to PNG.
  const extension = file.name.slice(file.name.lastIndexOf('.') + 1)
  return dataUrlWithType(await readDataUrl(file), imageMimeFromExt(extension))
}

const readDataUrl = (file: File) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(new Error('تعذّر قراءة الصورة'))
    reader.readAsDataURL(file)
  })
