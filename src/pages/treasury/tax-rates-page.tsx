/*
 * Shows the tax rates with the number of products on each, and leads to the dialogs that create,
 * edit, apply, promote or delete one. Rates and product counts are two separate queries, joined by
 * rate id when a row is drawn. One `dialog` state decides which window is open: a row's menu
 * button opens the action sheet, and the sheet replaces itself with the edit or apply dialog
 * through the same setter. Saudi companies also see ZATCA codes and a window that explains them.
 */
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useCountry } from '#src/core/current-country.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  formatTaxRate,
  type TaxRate,
  taxKindLabel,
  taxKinds,
  taxRateQueries,
  taxRatesApi,
  useTaxRateProductCounts,
  useTaxRates,
  zatcaCodeOfTaxKind,
} from '#src/domain/accounting/tax-rates.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { ListBody } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name, shippedName } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { ApplyTaxTemplateDialog } from './apply-tax-template-dialog.tsx'
import { TaxTemplateDialog } from './tax-template-dialog.tsx'

/**
 * One value for all the template dialogs, so two of them cannot be open together. Editing without
 * a template means creating a new one; the action sheet and the apply dialog cannot do without a
 * template, and the type enforces that. Null means none is open.
 */
type OpenDialog =
  { kind: 'edit'; template?: TaxRate } | { kind: 'actions' | 'apply'; template: TaxRate } | null

/** The rates that products are taxed at, and which products follow which. */
export default function TaxRatesPage() {
  // Switches the explanation button, the codes in table and card, the header of the kind column
  // and the help text below the list.
  const { isSaudi } = useCountry()
  // Without it the new-template button and the row menus are left out, so the action sheet cannot
  // be reached from this page.
  const mayWrite = useHasPermission('tax_rates')
  const query = useTaxRates()
  // Read apart from the rates, so the list does not wait for the counts. The refresh button
  // fetches both again and spins while either is fetching after its first load; during the first
  // load `isPending` is true and keeps it still.
  const counts = useTaxRateProductCounts()
  const [dialog, setDialog] = useState<OpenDialog>(null)
  // Kept apart from `dialog` because the explanation belongs to no template.
  const [isExplained, setIsExplained] = useState(false)
  const close = () => setDialog(null)

  // A dash means the counts are not there yet, while 0 means that no products were counted for
  // this rate. With counts of { a: 7 }, rate a shows 7 and rate b shows 0; before the answer both
  // show a dash.
  const productsOf = ({ id }: TaxRate) => (
    <span className="num">{counts.data ? (counts.data[id] ?? 0) : '—'}</span>
  )
  // Shared by the table column and the card; both use it just when `mayWrite` is true.
  const actions = (template: TaxRate) => (
    <IconButton icon="more_vert" title="إجراءات" onClick={() => setDialog({ kind: 'actions', template })} />
  )
  // Mutes the rate and kind cells of an inactive template. TemplateName does the same for the
  // name, so these cells fade together.
  const shade = (template: TaxRate) => classNames(!template.is_active && 'text-hint')

  return (
    <Page>
      <PageHeader
        title="قوالب الضريبة"
        actions={
          <>
            {isSaudi && (
              <Button size="sm" variant="ghost" icon="info" onClick={() => setIsExplained(true)}>
                شرح فئات زاتكا
              </Button>
            )}
            <Button
              size="sm"
              variant="ghost"
              icon="refresh"
              loading={[query, counts].some((read) => read.isFetching && !read.isPending)}
              onClick={() => void Promise.all([query.refetch(), counts.refetch()])}
            >
              تحديث
            </Button>
            {mayWrite && (
              <Button size="sm" variant="primary" icon="plus" onClick={() => setDialog({ kind: 'edit' })}>
                قالب جديد
              </Button>
            )}
          </>
        }
      />
      {/* A few rows: what they mean stands right below them. */}
      <div className="flex flex-col gap-2">
        <ListBody
          query={query}
          rows={query.data}
          rowKey={({ id }) => id}
          columns={[
            {
              key: 'name',
              header: 'القالب',
              minWidth: '12rem',
              cell: (template) => <TemplateName template={template} />,
            },
            {
              key: 'rate',
              header: withEnglish('النسبة', 'Rate'),
              align: 'figure',
              width: 96,
              cell: (template) => (
                <span
                  className={classNames('num', shade(template))}
                >{`${formatTaxRate(template.rate)}%`}</span>
              ),
            },
            {
              key: 'kind',
              header: isSaudi ? 'فئة زاتكا' : 'النوع',
              // The code is the one stored on the template, whereas the explanation window derives
              // its codes from the kind.
              cell: (template) => (
                <span className={classNames('flex items-center gap-2', shade(template))}>
                  {isSaudi && <ZatcaCode>{template.zatca_code}</ZatcaCode>}
                  {taxKindLabel(template.kind)}
                </span>
              ),
            },
            { key: 'products', header: 'الأصناف', align: 'figure', width: 96, cell: productsOf },
            { key: 'state', header: 'الحالة', cell: (template) => <State template={template} /> },
            ...(mayWrite ? [{ key: 'actions', align: 'end' as const, width: 64, cell: actions }] : []),
          ]}
          card={(template) => (
            <RowCard
              title={<TemplateName template={template} />}
              notes={
                <>
                  {isSaudi && <ZatcaCode>{template.zatca_code}</ZatcaCode>}
                  <span>{taxKindLabel(template.kind)}</span>
                  <span>الأصناف {productsOf(template)}</span>
                  {!template.is_active && <State template={template} />}
                </>
              }
              end={<b className="num">{`${formatTaxRate(template.rate)}%`}</b>}
              actions={mayWrite && actions(template)}
            />
          )}
          empty={{ icon: 'percent', title: 'لا توجد قوالب ضريبة' }}
        />
        <p className="text-secondary text-xs">
          {isSaudi
            ? 'القالب المعلَّم بنجمة هو الافتراضي: يتبعه كل صنف لم تُسنِد له قالباً. رموز زاتكا: S قياسية، Z صفرية، E معفاة، O خارج النطاق.'
            : 'القالب المعلَّم بنجمة هو الافتراضي: يتبعه كل صنف لم تُسنِد له قالباً ضريبياً مخصصاً.'}
        </p>
      </div>
      {dialog?.kind === 'actions' && (
        <ActionSheet template={dialog.template} onOpen={setDialog} onClose={close} />
      )}
      {dialog?.kind === 'edit' && <TaxTemplateDialog template={dialog.template} onClose={close} />}
      {dialog?.kind === 'apply' && <ApplyTaxTemplateDialog template={dialog.template} onClose={close} />}
      {isExplained && <ZatcaKinds onClose={() => setIsExplained(false)} />}
    </Page>
  )
}

/**
 * The star is announced by its label: `role="img"` with `aria-label` gives screen readers the word
 * for default instead of the bare symbol.
 */
const TemplateName = ({ template: { name, is_default, is_active } }: { template: TaxRate }) => (
  <span className="flex min-w-0 items-baseline gap-1.5">
    {is_default && (
      <span role="img" title="الافتراضي" aria-label="الافتراضي" className="text-accent-ink">
        ★
      </span>
    )}
    <Name shipped className={classNames('font-semibold', !is_active && 'text-hint')}>
      {name}
    </Name>
  </span>
)

/**
 * The table shows this for each row; the card shows it just for inactive templates, to keep its
 * notes short.
 */
const State = ({ template }: { template: TaxRate }) => (
  <ToneBadge tone={template.is_active ? 'success' : 'danger'}>
    {template.is_active ? 'فعّال' : 'معطّل'}
  </ToneBadge>
)

/**
 * The box has a fixed size made for a single character such as S or Z, and `shrink-0` keeps it
 * square when the text beside it is long.
 */
const ZatcaCode = ({ children }: { children: string }) => (
  <span className="num inline-flex size-6 shrink-0 items-center justify-center rounded-sm bg-accent-light font-bold font-mono text-primary-ink text-xs">
    {children}
  </span>
)

interface ActionSheetProps {
  template: TaxRate
  /**
   * Receives the page's state setter, so opening another dialog also takes this sheet away; no
   * separate `onClose` is needed before it.
   */
  onOpen: (dialog: OpenDialog) => void
  onClose: () => void
}

/**
 * The default template gets neither the button to make it the default nor the one to delete it.
 * Products without a template of their own follow the default, so another one has to take over
 * that role before this one can be deleted here.
 */
function ActionSheet({ template, onOpen, onClose }: ActionSheetProps) {
  const api = useApi()
  const { is_default: isDefault } = template
  // Resolved to plain text once, because the messages below are strings and cannot hold the Name
  // component.
  const name = shippedName(template.name)
  // Runs without a question, unlike deletion, since choosing another default reverses it. `onDone`
  // closes the sheet, whose `template` still describes the state before the change.
  const makeDefault = useAction({
    call: () => taxRatesApi.setDefault(api, template),
    success: `«${name}» أصبح القالب الافتراضي`,
    refresh: taxRateQueries,
    onDone: onClose,
  })
  const remove = useAction({
    call: () => taxRatesApi.remove(api, template),
    // The question names the template, because the sheet covers the row it was opened from and
    // deletion is final.
    confirm: () => ({
      title: 'حذف قالب الضريبة',
      body: `حذف «${name}» نهائياً؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: `تم حذف «${name}»`,
    refresh: taxRateQueries,
    onDone: onClose,
  })
  // Either action locks all the buttons and marks the modal as busy, so the two cannot be started
  // side by side. The `loading` flags stay separate, so just the pressed button shows progress.
  const busy = makeDefault.busy || remove.busy
  return (
    <Modal open size="sm" title={<RecordTitle name={name} />} busy={busy} onClose={onClose}>
      <div className="flex flex-col gap-2">
        <Button icon="edit" disabled={busy} onClick={() => onOpen({ kind: 'edit', template })}>
          تعديل
        </Button>
        {!isDefault && (
          <Button
            icon="star"
            disabled={busy}
            loading={makeDefault.busy}
            onClick={() => void makeDefault.run()}
          >
            جعله الافتراضي
          </Button>
        )}
        <Button icon="inventory" disabled={busy} onClick={() => onOpen({ kind: 'apply', template })}>
          تطبيق على أصناف
        </Button>
        {!isDefault && (
          <Button
            icon="trash"
            variant="danger"
            disabled={busy}
            loading={remove.busy}
            onClick={() => void remove.run()}
          >
            حذف
          </Button>
        )}
      </div>
    </Modal>
  )
}

/**
 * Built from `taxKinds`, so a kind added there appears here with its label and hint, provided
 * `zatcaCodeOfTaxKind` knows its code. It has no state of its own; the footer button and the modal
 * itself both close it through `onClose`.
 */
const ZatcaKinds = ({ onClose }: { onClose: () => void }) => (
  <Modal
    open
    title="فئات الضريبة في زاتكا"
    onClose={onClose}
    footer={
      <Button variant="primary" onClick={onClose}>
        حسناً
      </Button>
    }
  >
    <ul className="flex flex-col gap-3 text-sm">
      {taxKinds.map(({ key, label, hint }) => (
        <li key={key} className="flex items-start gap-3">
          <ZatcaCode>{zatcaCodeOfTaxKind(key)}</ZatcaCode>
          <span>
            <b>{label}</b> — {hint}
          </span>
        </li>
      ))}
    </ul>
    <p className="mt-4 text-secondary text-xs">الصنف بلا قالب يتبع القالب الافتراضي تلقائياً.</p>
  </Modal>
)
