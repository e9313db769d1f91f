import { type ReactNode, useEffect, useRef } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { changedFields } from '#src/core/changed-fields.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'
import { Button } from '#src/ui/button.tsx'
import { SectionCard, type SectionCardProps } from '#src/ui/card.tsx'
import { type Form, type FormErrors, useForm } from '#src/ui/form-dialog.tsx'
import { useUnsaved } from '#src/ui/unsaved.ts'
import { useAction } from '#src/ui/use-action.ts'
import { storeSettings } from './store-settings.ts'

interface SettingsPart<Values extends object> {
  /** The stored settings as the fields hold them. */
  read: (settings: StoredSettings) => Values
  /** As `useForm` takes it: messages by field, or one for the whole. */
  check: (values: Values) => FormErrors<Values> | string | null
  /** The fields as settings. Saved are those that changed, and those that never were: what the fields show holds from then on. */
  write: (values: Values) => Record<string, string>
  saved: string
  /** For a failure that has no words of its own. */
  failure?: string
}

export interface CapabilitySettingsProps<Values extends object>
  extends Pick<SectionCardProps, 'icon' | 'title' | 'tone'>,
    SettingsPart<Values> {
  /** The capability's key, by which the page's address leads here. */
  capability: string
  saveLabel: string
  children: (form: Form<Values>) => ReactNode
}

/** Some of the store's settings as a form of their own, which `submit` saves. */
export function useSettingsPart<Values extends object>({
  read,
  check,
  write,
  saved,
  failure,
}: SettingsPart<Values>): { form: Form<Values>; busy: boolean; submit: () => void } {
  const api = useApi()
  const stored = useAppStore(({ settings }) => JSON.stringify(read(settings)))
  const form = useForm(() => JSON.parse(stored) as Values, check)
  const before = useRef(stored)
  const { changed, restart } = form
  useUnsaved({ changed })

  // What others save meanwhile shows as long as nothing is typed here.
  useEffect(() => {
    if (changed || before.current === stored) return
    before.current = stored
    restart(JSON.parse(stored) as Values)
  }, [changed, stored, restart])

  const save = useAction({
    call(values: Values) {
      const written = write(values)
      const { settings } = useAppStore.getState()
      const unsaved = Object.entries(written).filter(([key]) => (settings[key] ?? null) === null)
      const seen = write(JSON.parse(before.current) as Values)
      const changed = changedFields(written, seen) as Record<string, string>
      const changes = { ...Object.fromEntries(unsaved), ...changed }
      return storeSettings.save(api, changes, seen, (newest) => write(read(newest)))
    },
    success: saved,
    ...(failure && { failure }),
    onDone: (_done, values) => {
      before.current = JSON.stringify(values)
      restart(values)
    },
  })

  return { form, busy: save.busy, submit: () => void (form.check() && save.run(form.values)) }
}

/** What a capability has to set, with a button of its own below it: the settings page saves none of it. */
export function CapabilitySettings<Values extends object>({
  capability,
  read,
  check,
  write,
  saveLabel,
  saved,
  children,
  ...card
}: CapabilitySettingsProps<Values>) {
  const { form, busy, submit } = useSettingsPart({ read, check, write, saved })
  return (
    <SectionCard {...card} id={`settings-${capability}`}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the fields inside */}
      <div
        className="flex flex-col gap-4"
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return
          // It would send the form of the page, which knows nothing of these fields.
          event.preventDefault()
          submit()
        }}
      >
        {children(form)}
        <Button variant="primary" icon="save" loading={busy} className="self-start" onClick={submit}>
          {saveLabel}
        </Button>
      </div>
    </SectionCard>
  )
}
