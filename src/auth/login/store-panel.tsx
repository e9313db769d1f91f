/*
 * Shows the screen that ties a device to one store, either as a retry notice or as a form that
 * takes a store code or address. Submitting the form saves the parsed choice, writes the recovery
 * vault and then loads the page anew, so the application starts again with that store. In a native
 * shell the form also takes a backup file, and a successful restore ends in a reload too. Both
 * paths report failure through the same error text and leave the user on the form.
 */
import { type ChangeEvent, type FormEvent, useState } from 'react'
import {
  getCloudOrigin,
  isNativeShell,
  parseStoreAddress,
  saveTenantSelection,
  storePage,
} from '#src/core/config.ts'
import { useConfig } from '#src/core/runtime.tsx'
import { Button } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { toast } from '#src/ui/toast.tsx'
import { CredentialField } from './credential-field.tsx'
import { useTyped } from './use-typed.ts'

interface StorePanelProps {
  tenantError: string | null
  onRetry: () => Promise<unknown>
  /** Only while a bound device is being moved to another store. */
  changing?: { slug: string; onCancel: () => void }
}

/** Binds the device to its store. A store's own domain names the store, so there is nothing to type there. */
export function StorePanel(props: StorePanelProps) {
  const { customHost } = useConfig()
  // The notice needs both conditions: inside a native shell the form appears even when
  // `customHost` is set.
  return customHost && !isNativeShell() ? <StoreNotFound {...props} /> : <StoreForm {...props} />
}

function StoreNotFound({ tenantError, onRetry }: StorePanelProps) {
  const [busy, setBusy] = useState(false)
  async function retry() {
    setBusy(true)
    try {
      await onRetry()
    } finally {
      // Runs after a rejected retry as well, so the button does not stay in its loading state.
      setBusy(false)
    }
  }
  return (
    <div className="flex flex-col gap-4">
      <Notice kind="danger">{tenantError ?? 'لم يُحدَّد المتجر لهذا العنوان'}</Notice>
      <Button
        variant="primary"
        icon="refresh"
        loading={busy}
        onClick={() => void retry()}
        className="min-h-12 text-base"
      >
        إعادة المحاولة
      </Button>
    </div>
  )
}

function StoreForm({ tenantError, changing }: StorePanelProps) {
  const cfg = useConfig()
  // Text typed earlier wins over the slug of the store being left, which wins over the configured
  // store. With nothing typed and `changing.slug` set to "demo", the field starts as "demo".
  const [input, setInput] = useTyped('store', changing?.slug ?? cfg.tenantSlug ?? '')
  const [error, setError] = useState('')

  async function bind(event: FormEvent) {
    // Without this the browser would submit the form itself and leave the page before the awaited
    // steps below are done.
    event.preventDefault()
    const choice = parseStoreAddress(input, getCloudOrigin())
    if (!choice) {
      setError('أدخل رمز المتجر (مثل demo) أو رابط متجرك السحابي الصحيح')
      return
    }
    setError('')
    // From here the order matters: the choice and the vault are written first, because loading a
    // page drops whatever is held only in memory.
    saveTenantSelection(choice.slug, choice.cloudOrigin)
    const { persistRecoveryVault } = await import('#src/offline/recovery-vault.ts')
    await persistRecoveryVault()
    // The shell keeps its address and just starts again, while a browser moves to the address that
    // `storePage` derives from the current one.
    if (isNativeShell()) globalThis.location.reload()
    else globalThis.location.assign(storePage(globalThis.location.href, choice.slug, cfg.siteDomain))
  }

  async function restore(event: ChangeEvent<HTMLInputElement>) {
    // Taken out before the input is cleared, since clearing it also empties its file list.
    const file = event.target.files?.[0]
    // The same file can then be chosen again.
    event.target.value = ''
    if (!file) return
    let text: string
    try {
      text = await file.text()
    } catch {
      setError('تعذّرت قراءة ملف النسخة الاحتياطية')
      return
    }
    const { applyRecoveryVault } = await import('#src/offline/recovery-vault.ts')
    // A refused file ends here without a reload, so the user can pick another one.
    if (!(await applyRecoveryVault(text))) {
      setError('ملف النسخة الاحتياطية غير صالح')
      return
    }
    toast.success('تم استرجاع بيانات المتجر والإعدادات بنجاح')
    // What the running page holds in memory dates from before the restore; a reload makes it start
    // from the restored data.
    globalThis.location.reload()
  }

  const sample = `demo.${cfg.siteDomain}`
  return (
    <form
      noValidate
      data-testid="standalone-store-bind-form"
      className="flex flex-col gap-5"
      onSubmit={(event) => void bind(event)}
    >
      <div className="flex gap-3">
        <span className="flex size-10 shrink-0 items-center justify-center rounded-lg bg-accent-light text-accent-ink">
          <Icon name="storefront" size={20} />
        </span>
        <div>
          <h2 className="font-bold">ربط التطبيق بمتجرك السحابي</h2>
          <p className="text-secondary text-sm">
            أدخل معرّف متجرك (مثل demo) أو الصق رابط متجرك مرة واحدة؛ تُحفظ الأصناف والفواتير والسندات محلياً
            ليعمل الجهاز حتى بدون إنترنت.
          </p>
        </div>
      </div>
      {tenantError && cfg.tenantSlug && !changing && <Notice kind="danger">{tenantError}</Notice>}
      {error && <Notice kind="danger">{error}</Notice>}
      <CredentialField
        label="رمز المتجر أو رابط الكاشير"
        icon="storefront"
        name="store"
        autoComplete="off"
        autoCapitalize="none"
        spellCheck={false}
        placeholder={`demo أو ${sample}`}
        value={input}
        onChange={(event) => setInput(event.target.value)}
      />
      <div className="flex flex-col gap-2.5">
        <Button type="submit" variant="primary" className="min-h-12 text-base">
          ربط المتجر والمتابعة
        </Button>
        {changing && (
          <Button variant="ghost" onClick={changing.onCancel}>
            إلغاء
          </Button>
        )}
      </div>
      {isNativeShell() && !changing && (
        <label className="cursor-pointer text-center font-semibold text-accent-ink text-sm focus-within:underline hover:underline">
          لديك نسخة استرجاع محفوظة؟ استعد بياناتك من هنا
          <input
            type="file"
            accept=".json,application/json"
            className="sr-only"
            onChange={(event) => void restore(event)}
          />
        </label>
      )}
    </form>
  )
}
