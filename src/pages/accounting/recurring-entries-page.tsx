/*
 * Lists the templates of recurring journal entries and lets those with the permission create,
 * edit, run, pause or delete them and post all that are due. The query supplies the rows; the
 * number of due templates is worked out from them and today's date on each render. Posting,
 * pausing and deleting go through useAction, which is given the question to ask, the call and the
 * queries to refresh. Editing, running one template and viewing its runs happen in dialogs chosen
 * by a single state value.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import { inLanguage } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  dueTemplateCount,
  isDueTemplate,
  linesDebitTotal,
  type RecurringEntry,
  recurringCadenceLabel,
  recurringEntriesService,
} from '#src/domain/accounting/recurring.ts'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { ActionsMenu, type MenuAction } from '#src/ui/popover-menu.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { recurringQueries } from './recurring-queries.ts'
import { RunTemplateDialog, TemplateRunsDialog } from './recurring-run-dialogs.tsx'
import { RecurringTemplateEditor } from './recurring-template-editor.tsx'

/**
 * One value for all three dialogs, so two can't be open together. The editor without a template
 * starts a new one, while the other two can't do without a template.
 */
type OpenDialog =
  { kind: 'editor'; template?: RecurringEntry } | { kind: 'run' | 'runs'; template: RecurringEntry } | null

/** Rents, subscriptions and the like: written once, posted on each of their days. */
export default function RecurringEntriesPage() {
  const api = useApi()
  const money = useMoney()
  // Governs the buttons for posting and adding and the menu of each template; the list and the
  // export stay available without it.
  const mayWrite = useHasPermission('recurring_entries')
  const query = useQuery({
    queryKey: queryKeys.list('recurring_entries'),
    queryFn: () => recurringEntriesService.list(api),
  })
  // The fallback lets the count and the export work before the data arrives. The list is given
  // query.data itself, so that it can tell loading from having no templates.
  const templates = query.data ?? []
  // Read once per render and shared by the count, the badges and the question on resuming, so they
  // can't disagree about what is due.
  const today = todayIso()
  const due = dueTemplateCount(templates, today)
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  // The number on the button counts templates, not entries: one template that is three dates
  // behind counts as 1 but may lead to three entries, which is why the question says so.
  const postAll = useAction({
    call: () => recurringEntriesService.postDue(api),
    confirm: () => ({
      title: 'ترحيل القيود المستحقة',
      body: `سيُرحَّل كل موعدٍ فائتٍ أو حالٍّ لـ${due} قالباً — قد يُنتج أكثر من قيدٍ للقالب الواحد إن تأخّر عن مواعيده. متابعة؟`,
      confirmLabel: 'ترحيل الكل',
    }),
    refresh: recurringQueries,
    failure: 'تعذّر ترحيل القيود',
    // Only the first error is told. With 5 posted and no error the toast reports success; with 5
    // posted and an error it warns with both; with none posted and an error it shows the error
    // alone; with neither it says that nothing was due.
    onDone: ({ posted, errors: [fault] }) => {
      const told = posted === 0 ? 'لا توجد قيود مستحقة للترحيل' : `تم ترحيل ${posted} قيداً`
      if (!fault) return void toast.success(told)
      // It begins with the template's name, which keeps its letters.
      const named = templates.map(({ name }) => `${name}: `).find((start) => fault.startsWith(start)) ?? ''
      // Splits the message after the template's name: of 'Rent: reason' only 'reason' is
      // translated. If no template matches, the kept part is empty and the whole message goes
      // through translation.
      const why = named + inLanguage(fault.slice(named.length))
      // The parts have been translated by now, so the toast is told to leave the text alone;
      // otherwise the name could be changed after all.
      toast.warning(posted === 0 ? why : `${inLanguage(told)} — ${why}`, { translate: 'no' })
    },
  })
  // Pauses an active template and resumes a paused one. The question comes only when a paused
  // template that posts by itself is resumed with its next day today or earlier; in other cases
  // null skips it. The days are compared as text, which follows the calendar for ISO dates.
  const toggle = useAction({
    call: ({ id, is_active: isActive }: RecurringEntry) =>
      recurringEntriesService.setActive(api, id, !isActive),
    // What was paused is posted for every day that has passed meanwhile.
    confirm: ({ name, auto_post: isAutomatic, next_run_date: next, is_active: isActive }) =>
      isActive || !isAutomatic || next > today
        ? null
        : {
            title: 'تفعيل القالب',
            body: `فات موعد «${name}» منذ ${formatDate(next)}، وسيُرحَّل تلقائياً قيد لكل موعد فات. متابعة؟`,
            confirmLabel: 'تفعيل',
          },
    refresh: recurringQueries,
  })
  // The question states how many entries the template has produced, because those stay in the
  // books when it is deleted.
  const remove = useAction({
    call: ({ id }: RecurringEntry) => recurringEntriesService.remove(api, id),
    confirm: ({ name, runs_count: runs }) => ({
      title: 'حذف القالب',
      body: `سيُحذف قالب «${name}» ويتوقف ترحيله مستقبلاً. القيود التي رُحِّلت منه (${runs}) تبقى في الدفاتر كما هي. متابعة؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف القالب',
    refresh: recurringQueries,
  })

  // Carries out the choice from a template's menu. The last branch takes every key not named
  // before it, which is 'remove' as the menu stands, so a key added to actionsOf needs its own
  // branch ahead of it.
  function act(key: string, template: RecurringEntry): void {
    if (key === 'editor' || key === 'run' || key === 'runs') setDialog({ kind: key, template })
    else if (key === 'toggle') void toggle.run(template)
    else void remove.run(template)
  }

  const actions = (template: RecurringEntry) => (
    <ActionsMenu
      title="إجراءات القالب"
      actions={actionsOf(template)}
      onSelect={(key) => act(key, template)}
    />
  )
  // The debit side alone gives the amount, since in a balanced entry the credits come to the same
  // sum. Table and card both use it.
  const amount = (template: RecurringEntry) => (
    <b className="num">{money.format(linesDebitTotal(template.lines_json))}</b>
  )
  // Makes the two date columns, which differ only in key, heading and the field they read.
  const day = (
    key: string,
    header: string,
    of: (template: RecurringEntry) => string | null,
  ): DataTableColumn<RecurringEntry> => ({
    key,
    header,
    ltr: true,
    cell: (template) => formatDate(of(template)),
  })

  return (
    <Page>
      <PageHeader
        title="القيود المتكررة"
        actions={
          <>
            <ExportButton
              disabled={templates.length === 0}
              payload={() => recurringExport(templates, due, money)}
            />
            {mayWrite && due > 0 && (
              <Button size="sm" icon="play" loading={postAll.busy} onClick={() => void postAll.run()}>
                {`ترحيل كل المستحقة (${due})`}
              </Button>
            )}
            {mayWrite && (
              <Button size="sm" variant="primary" icon="plus" onClick={() => setDialog({ kind: 'editor' })}>
                قالب جديد
              </Button>
            )}
          </>
        }
      />
      <ListBody
        query={query}
        rows={query.data}
        rowKey={({ id }) => id}
        columns={[
          {
            key: 'name',
            header: 'القالب',
            minWidth: '16rem',
            // The same component is the title of the card, so the badges match in both layouts.
            cell: (template) => <TemplateName template={template} today={today} />,
          },
          { key: 'cadence', header: 'الدورة', cell: recurringCadenceLabel },
          day('next', 'الموعد القادم', (template) => template.next_run_date),
          day('last', 'آخر تنفيذ', (template) => template.last_run_date),
          { key: 'runs', header: 'عدد التنفيذات', align: 'figure', cell: (template) => template.runs_count },
          { key: 'amount', header: 'المبلغ', align: 'figure', cell: amount },
          ...(mayWrite ? [{ key: 'actions', align: 'end' as const, width: 56, cell: actions }] : []),
        ]}
        card={(template) => (
          <RowCard
            title={<TemplateName template={template} today={today} />}
            notes={
              <>
                <span>{recurringCadenceLabel(template)}</span>
                <span>
                  القادم: <span className="num">{formatDate(template.next_run_date)}</span>
                </span>
                <span>
                  التنفيذات: <span className="num">{template.runs_count}</span>
                </span>
              </>
            }
            end={amount(template)}
            actions={mayWrite && actions(template)}
          />
        )}
        empty={{ icon: 'repeat', title: 'لا توجد قوالب قيود متكررة' }}
      />
      {dialog?.kind === 'editor' && <RecurringTemplateEditor existing={dialog.template} onClose={close} />}
      {dialog?.kind === 'run' && <RunTemplateDialog template={dialog.template} onClose={close} />}
      {dialog?.kind === 'runs' && <TemplateRunsDialog template={dialog.template} onClose={close} />}
    </Page>
  )
}

/**
 * The keys have to match those that act tells apart, and the first, second and fourth are also the
 * kinds of dialog. Only the label of the toggle depends on the template: it names the change, not
 * the present state.
 */
const actionsOf = ({ is_active: isActive }: RecurringEntry): MenuAction[] => [
  { key: 'editor', label: 'تعديل' },
  { key: 'run', label: 'ترحيل الآن' },
  { key: 'toggle', label: isActive ? 'إيقاف' : 'تفعيل' },
  { key: 'runs', label: 'القيود المنفَّذة' },
  { key: 'remove', label: 'حذف', danger: true, divider: true },
]

/**
 * Active or paused is always shown, and a paused name is also dimmed. The badges for automatic
 * posting and for being due are independent of each other, so up to three can stand beside the
 * name.
 */
const TemplateName = ({ template, today }: { template: RecurringEntry; today: string }) => (
  <span className="flex min-w-0 flex-wrap items-center gap-x-2 gap-y-1">
    <Name className={classNames('font-semibold', !template.is_active && 'text-hint')}>{template.name}</Name>
    {template.is_active ? <ToneBadge tone="success">نشط</ToneBadge> : <ToneBadge>موقوف</ToneBadge>}
    {template.auto_post && <ToneBadge tone="primary">ترحيل تلقائي</ToneBadge>}
    {isDueTemplate(template, today) && <ToneBadge tone="danger">مستحق</ToneBadge>}
  </span>
)

/**
 * Exports all loaded templates. The due count is passed in, not worked out again, so the subtitle
 * shows the same number as the button on the page.
 */
function recurringExport(
  templates: readonly RecurringEntry[],
  due: number,
  money: MoneyFormatter,
): ExportTable {
  // Each row has seven cells in the order of the headings, so a new column needs its heading and
  // its cell at the same place.
  return {
    title: 'القيود المتكررة',
    fileBaseName: 'recurring_entries',
    subtitle: `القوالب: ${templates.length} · المستحق: ${due}`,
    columns: ['القالب', 'الدورة', 'الموعد القادم', 'آخر تنفيذ', 'عدد التنفيذات', 'المبلغ', 'الحالة'],
    rows: templates.map((template) => [
      template.name,
      recurringCadenceLabel(template),
      formatDate(template.next_run_date),
      formatDate(template.last_run_date),
      String(template.runs_count),
      money.format(linesDebitTotal(template.lines_json)),
      template.is_active ? 'نشط' : 'موقوف',
    ]),
  }
}
