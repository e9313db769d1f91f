/*
 * Edits receipt templates beside a live preview. The query holds what is stored, and a separate
 * state holds what was typed; the two are merged at each render into the template that the editor
 * and the preview show. Typed changes reach the server when the user saves or makes the template
 * the default; the result is then written into the query's cache and the typed state cleared.
 * Going to another template in the list first asks whether unsaved changes may be lost.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { Button } from '#src/ui/button.tsx'
import { PageHeader } from '#src/ui/card.tsx'
import { confirmDialog } from '#src/ui/confirm.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { Panes } from '#src/ui/panes.tsx'
import { isQueryPending, QueryLoadState } from '#src/ui/query-state.tsx'
import { EmptyState } from '#src/ui/states.tsx'
import { loseChanges, useUnsaved } from '#src/ui/unsaved.ts'
import { useAction } from '#src/ui/use-action.ts'
import { type PrintTemplate, printTemplatesApi } from './print-templates.ts'
import { ReceiptTemplatePreview } from './receipt-template-preview.tsx'
import { RenameDialog } from './rename-dialog.tsx'
import { TemplateEditor } from './template-editor.tsx'
import { TemplateList } from './template-list.tsx'

/**
 * The query reads under this key and settle writes under it; with different keys a saved template
 * wouldn't show at once.
 */
const templatesKey = queryKeys.list('print_templates', 'receipt')

/** What is being saved, and which of the changes it holds. */
interface Submission {
  /**
   * The merged template as shown, used as the result when there is nothing to save.
   */
  template: PrintTemplate
  /**
   * Null when nothing was changed. It must be the very object in the state, since settle compares
   * by identity.
   */
  typed: Typed | null
}

/** What was changed, and the template that it was changed on, whatever is read of it since. */
interface Typed {
  /**
   * Sent with the changes on saving, and kept from the first edit on, even if the query has
   * brought a newer row.
   */
  opened: PrintTemplate
  /**
   * Just the fields that were touched; the others follow the stored template.
   */
  changes: Partial<PrintTemplate>
}

/** The designer of receipts: the store's templates, the options of one, and how it will look. */
export default function PrintTemplatesPage() {
  const api = useApi()
  const queries = useQueryClient()
  const query = useQuery({ queryKey: templatesKey, queryFn: () => printTemplatesApi.ensureDefault(api) })
  // Null until something is chosen or changed; the first template is shown meanwhile.
  const [selectedId, setSelectedId] = useState<string | null>(null)
  const [typed, setTyped] = useState<Typed | null>(null)
  const [pane, setPane] = useState<'list' | 'options' | 'preview'>('options')
  const [renaming, setRenaming] = useState(false)

  // Falls back to the first template also when the chosen id is no longer in the list.
  const stored = query.data?.find(({ id }) => id === selectedId) ?? query.data?.[0]
  // Somebody else may have deleted the template that it was typed for.
  const own = stored?.id === selectedId ? typed : null
  // An edit marks the page as changed even if it puts the old value back, since the values aren't
  // compared.
  const isDirty = own !== null
  // Typed fields win over stored ones: a stored name 'A' with the change { name: 'B' } shows 'B'.
  // Undefined while there are no templates.
  const template = stored && { ...stored, ...own?.changes }
  useUnsaved({ changed: isDirty })

  // Drops what was typed without asking, so a caller that could lose changes has to ask first, as
  // choose does.
  const select = (id: string | null) => {
    setSelectedId(id)
    setTyped(null)
  }
  async function choose(id: string): Promise<void> {
    // Choosing the template that is already open keeps its changes and just moves to the options.
    if (id !== template?.id) {
      // A refusal ends here, leaving the selection, the changes and the pane as they were.
      if (isDirty && !(await confirmDialog(loseChanges))) return
      select(id)
    }
    setPane('options')
  }
  const change = (patch: Partial<PrintTemplate>) => {
    if (!stored) return
    // The first template is shown without having been chosen; what is typed belongs to it, wherever it moves.
    setSelectedId(stored.id)
    // Patches add up: { name: 'A' } and then { name: 'B' } leave { name: 'B' }, with the template
    // from before the first one. Starting from own rather than typed keeps out changes made for a
    // template that has since gone.
    setTyped({ opened: own?.opened ?? stored, changes: { ...own?.changes, ...patch } })
  }
  /** Shows at once what the server has, and keeps what was typed while it was being saved. */
  const settle = (saved: PrintTemplate, sent: typeof own) => {
    // With nothing in the cache the updater returns undefined, and the cache is left alone.
    queries.setQueryData<PrintTemplate[]>(templatesKey, (rows) =>
      rows?.map((row) => {
        if (row.id === saved.id) return saved
        // Keeps a single default on the screen: if B is saved as the default, A loses its flag
        // here without waiting for the refresh.
        return saved.is_default ? { ...row, is_default: false } : row
      }),
    )
    // Each edit makes a new object, so a different one here means that something was typed during
    // the save, and it stays. The same object means that all of it was sent.
    setTyped((now) => (now === sent ? null : now))
  }

  const refresh = [['print_templates']]
  const save = useAction({
    async call({ template: shown, typed: sent }: Submission) {
      // Without changes there is no save call, and the shown template serves as the result.
      const saved = sent ? await printTemplatesApi.save(api, sent.opened, sent.changes) : shown
      // Comes after the save because it works on the saved template; for one that isn't the
      // default it is skipped.
      if (saved.is_default) await printTemplatesApi.setDefault(api, saved)
      return saved
    },
    success: 'حُفظ القالب',
    refresh,
    onDone: (saved, sent) => settle(saved, sent.typed),
  })
  const makeDefault = useAction({
    async call({ template: shown, typed: sent }: Submission) {
      // Typed changes are saved first, so the template becomes the default with them. If the save
      // fails, the default isn't touched.
      const saved = sent ? await printTemplatesApi.save(api, sent.opened, sent.changes) : shown
      await printTemplatesApi.setDefault(api, saved)
      return saved
    },
    success: (saved) => `«${saved.name}» أصبح القالب الافتراضي`,
    refresh,
    // The saved template was returned before the default was set, so the flag is added by hand;
    // settle then clears it on the other rows.
    onDone: (saved, sent) => settle({ ...saved, is_default: true }, sent.typed),
  })
  const copy = useAction({
    // Gets the merged template, unsaved changes included. What the call returns is selected
    // afterwards.
    call: (original: PrintTemplate) => printTemplatesApi.duplicate(api, original),
    refresh,
    onDone: select,
  })
  const remove = useAction({
    call: (unwanted: PrintTemplate) => printTemplatesApi.remove(api, unwanted),
    confirm: ({ name }) => ({
      title: 'حذف القالب',
      body: `حذف «${name}» نهائياً؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    refresh,
    // The removed id is gone, so the page goes back to the first template.
    onDone: () => select(null),
  })
  // One flag for the four actions: while one runs, the buttons of all are disabled, and only its
  // own shows as loading.
  const busy = save.busy || makeDefault.busy || copy.busy || remove.busy

  // The order of the cases matters: a template that is at hand comes before an error, so a failed
  // reload doesn't take the editor away. The error shows when there is nothing to edit, and the
  // empty state when there is neither. The save button appears with the first change.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="قوالب الطباعة"
        actions={
          template && (
            <>
              {isDirty && (
                <Button
                  size="sm"
                  variant="primary"
                  icon="save"
                  loading={save.busy}
                  disabled={busy}
                  onClick={() => void save.run({ template, typed: own })}
                >
                  حفظ
                </Button>
              )}
              <Button size="sm" icon="edit" onClick={() => setRenaming(true)}>
                إعادة تسمية
              </Button>
              <Button
                size="sm"
                icon="loyalty"
                loading={makeDefault.busy}
                disabled={busy}
                onClick={() => void makeDefault.run({ template, typed: own })}
              >
                جعله الافتراضي
              </Button>
              <Button
                size="sm"
                icon="content_copy"
                loading={copy.busy}
                disabled={busy}
                onClick={() => void copy.run(template)}
              >
                نسخ
              </Button>
              {!template.is_default && (
                <Button
                  size="sm"
                  variant="danger"
                  icon="delete"
                  loading={remove.busy}
                  disabled={busy}
                  onClick={() => void remove.run(template)}
                >
                  حذف
                </Button>
              )}
            </>
          )
        }
      />
      {isQueryPending(query) ? (
        <QueryLoadState q={query} full />
      ) : template ? (
        <Panes
          label="قوالب الطباعة"
          value={pane}
          onChange={setPane}
          panes={[
            {
              key: 'list',
              label: 'القوالب',
              width: '240px',
              content: (
                <TemplateList
                  templates={query.data ?? []}
                  selectedId={template.id}
                  onSelect={(id) => void choose(id)}
                />
              ),
            },
            {
              key: 'options',
              label: 'الخيارات',
              width: '3fr',
              content: (
                <TemplateEditor
                  template={template}
                  onChange={change}
                  canSave={isDirty && !busy}
                  onSave={() => void save.run({ template, typed: own })}
                />
              ),
            },
            {
              key: 'preview',
              label: 'المعاينة',
              width: '2fr',
              sticky: true,
              content: <ReceiptTemplatePreview t={template} />,
            },
          ]}
        />
      ) : query.error ? (
        <Notice kind="danger">{failureText(query.error)}</Notice>
      ) : (
        <EmptyState icon="receipt" title="لا توجد قوالب" />
      )}
      {renaming && template && (
        <RenameDialog
          name={template.name}
          onClose={() => setRenaming(false)}
          onRename={(name) => {
            // A new name is a change like any other: it shows at once in the preview's template,
            // but is stored with the next save.
            change({ name })
            setRenaming(false)
          }}
        />
      )}
    </div>
  )
}

/**
 * An error without a message gives the bare sentence, with no colon left hanging.
 */
const failureText = ({ message }: Error) =>
  message ? `تعذّر تحميل القوالب: ${message}` : 'تعذّر تحميل القوالب'
