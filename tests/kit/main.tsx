/*
 * Draws a gallery of the shared UI components on one page, in the default brand or a reseller's.
 * The brand is parsed and applied to the document at module level, before React renders, so the
 * first paint already has its colors. Kit then stacks one component for each group of samples,
 * most of them fed with fixed text and figures. The toggles, filter chips and dialogs hold local
 * state, so they can be tried by hand or from a test through their data-testid marks.
 * Confirmations and toasts are raised in Dialogs but drawn by the hosts that Kit mounts.
 */
import { type ReactNode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import '#src/styles.css'
import { parseBrand } from '#src/core/brand/brand.ts'
import { applyBrandToDocument, brandLogoUrl } from '#src/core/brand/theme.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { type IconName, iconComponents } from '#src/core/icon-names.ts'
import { LanguageRoot } from '#src/core/language/language-root.ts'
import { Button, IconButton, Spinner } from '#src/ui/button.tsx'
import {
  Card,
  Figures,
  InfoRow,
  KpiCard,
  PageHeader,
  SectionCard,
  SectionHeading,
  StatCard,
} from '#src/ui/card.tsx'
import { FilterChip, LastUpdatedChip, ScrollRow } from '#src/ui/chips.tsx'
import { ConfirmDialogHost, confirmDialog } from '#src/ui/confirm.tsx'
import { DataTable, type DataTableColumn } from '#src/ui/data-table.tsx'
import { SelectField, TextAreaField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, Notice, NoticeBox, OfflineNotice, Pill, StatPill, ToneBadge } from '#src/ui/notice.tsx'
import { EmptyState, ErrorState, LoadingBlock } from '#src/ui/states.tsx'
import { ToastHost, toast } from '#src/ui/toast.tsx'

/** `?brand=` shows the kit as a reseller's customers see it. */
const resellerRows: Record<string, object> = {
  sunny: { reseller_id: 'r1', name: 'شمس للأنظمة', colors: { primary: '#f5b301', accent: '#e8590c' } },
  sky: { reseller_id: 'r3', name: 'سماء', colors: { primary: '#2f9be8', accent: '#37c871' } },
  plum: { reseller_id: 'r2', name: 'نخلة', colors: { primary: '#5b2a86', accent: '#d6336c', bg: '#f8f5fb' } },
}

/**
 * A missing or unknown brand key finds no row and ends in parseBrand of an empty object, so the
 * page shows whatever brand that yields. With brand=plum the row for r2 is used, the one row that
 * also sets a background.
 */
const brand = parseBrand(resellerRows[new URLSearchParams(location.search).get('brand') ?? ''] ?? {})
// Changes the document itself and not a React context, so one call before rendering is enough: the
// brand cannot change without a reload.
applyBrandToDocument(brand)

/**
 * The two hosts at the end belong to the page, not to a single panel: confirmDialog and toast are
 * plain function calls with no place of their own in the tree, and they need a mounted host to
 * show anything. The header's chip is given a time five minutes back, 300,000 ms, counted from the
 * moment of rendering.
 */
function Kit() {
  return (
    <main className="mx-auto flex max-w-6xl flex-col gap-6 p-4 sm:p-6">
      <PageHeader
        title={brand.name}
        subtitle={
          <>
            <span>24 فاتورة</span>
            <span className="num">2026/03/01</span>
            <LastUpdatedChip at={Date.now() - 5 * 60_000} />
          </>
        }
        actions={
          <>
            <img src={brandLogoUrl(brand)} alt="" className="size-10" />
            <Button icon="refresh">تحديث</Button>
            <Button variant="primary" icon="add">
              فاتورة جديدة
            </Button>
          </>
        }
      />
      <Figures>
        <StatCard icon="payments" label="المبيعات" value="12,480.50 ⃁" />
        <StatCard icon="undo" label="المرتجعات" value="-842.00 ⃁" tone="danger" />
        <StatCard icon="receipt" label="عدد الفواتير" value="128" />
      </Figures>
      <FigureCards />
      <Buttons />
      <Fields />
      <InvoiceList />
      <Messages />
      <Sections />
      <Dialogs />
      <Icons />
      <ConfirmDialogHost />
      <ToastHost />
    </main>
  )
}

/**
 * Common frame for the sample groups. Its heading is level 2, which keeps the outline of the page
 * in order beneath the page header.
 */
function Panel({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Card className="flex flex-col gap-4 p-4 sm:p-5">
      <SectionHeading level={2}>{title}</SectionHeading>
      {children}
    </Card>
  )
}

/**
 * Wraps its children onto further lines, so a long set of samples stays within a narrow screen.
 */
const Row = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-3">{children}</div>
)

/**
 * The values are finished strings, so nothing is computed or formatted here. The expense figure of
 * -11,250,480.50 is much longer than its neighbours and shows how a card copes with a wide number
 * in a two-column grid. The last card has an onClick that does nothing, there to show the
 * clickable look.
 */
function FigureCards() {
  return (
    <div className="grid grid-cols-2 gap-3 lg:grid-cols-4">
      <StatCard icon="payments" label="المبيعات" value="12,480.50 ⃁" sub="منذ بداية اليوم" />
      <StatCard icon="trending_up" label="صافي الربح" value="3,204.75 ⃁" tone="success" />
      <StatCard icon="schedule" label="مستحق" value="1,150.00 ⃁" tone="warning" sub="7 فواتير" />
      <StatCard icon="money_off" label="المصروفات" value="-11,250,480.50 ⃁" tone="danger" />
      <KpiCard icon="receipt" label="عدد الفواتير" value="128" tone="muted" hint="اليوم" />
      <KpiCard
        icon="wallet"
        label="الرصيد"
        value="9,310.00 ⃁"
        hint="اضغط للتفاصيل"
        onClick={() => undefined}
      />
    </div>
  )
}

/**
 * The same seven buttons are drawn at both sizes, so the rows can be compared one above the other.
 * The const assertion keeps md and sm as literal types; as plain strings they would not fit a size
 * property limited to those names. The icon buttons follow once, outside the loop.
 */
function Buttons() {
  return (
    <Panel title="الأزرار">
      {(['md', 'sm'] as const).map((size) => (
        <Row key={size}>
          <Button size={size} variant="primary" icon="check">
            حفظ
          </Button>
          <Button size={size} variant="primary" kbd="F2">
            دفع
          </Button>
          <Button size={size} icon="print" kbd="F8">
            طباعة
          </Button>
          <Button size={size} variant="danger" icon="delete">
            حذف
          </Button>
          <Button size={size} variant="ghost">
            إلغاء
          </Button>
          <Button size={size} variant="primary" loading icon="check">
            حفظ
          </Button>
          <Button size={size} disabled>
            تصدير
          </Button>
        </Row>
      ))}
      <Row>
        <IconButton icon="edit" title="تعديل" />
        <IconButton icon="print" title="طباعة" tone="primary" />
        <IconButton icon="check" title="تأكيد" tone="success" />
        <IconButton icon="delete" title="حذف" tone="danger" />
        <IconButton icon="delete" title="حذف" tone="danger" disabled />
        <Spinner />
      </Row>
    </Panel>
  )
}

/**
 * Shared by both select samples, the plain one and the one with an error. The second branch is
 * disabled, to show a choice that is listed but cannot be taken.
 */
const branches = [
  { value: 'main', label: 'الفرع الرئيسي' },
  { value: 'old', label: 'فرع مغلق', disabled: true },
]

/**
 * The text fields get a defaultValue, so they keep what is typed without any state here. A toggle
 * is controlled by its checked property instead, which is why the first one needs state.
 */
function Fields() {
  // Drives the first toggle alone. The other two have fixed values and empty handlers, so they
  // stay as drawn when clicked.
  const [on, setOn] = useState(true)
  return (
    <Panel title="الحقول">
      <div className="grid gap-4 sm:grid-cols-2 lg:grid-cols-3">
        <TextField label="اسم العميل" hint="اختياري" placeholder="مثال: محمد" />
        <TextField label="رقم الجوال" ltr defaultValue="0501234567" />
        <TextField label="المبلغ" ltr defaultValue="12x" error="أدخل مبلغاً صحيحاً" />
        <SelectField label="الفرع" options={branches} placeholder="اختر الفرع" />
        <SelectField label="الفرع" options={branches} error="اختر الفرع" />
        <TextField label="الرقم" ltr disabled defaultValue="INV-1042" />
        <TextAreaField label="ملاحظات" defaultValue="يُسلَّم قبل الظهر" />
        <div className="flex flex-col gap-2">
          <ToggleSwitch
            icon="notifications"
            label="تنبيه المخزون"
            hint="عند نزول الكمية عن الحد الأدنى"
            checked={on}
            onChange={setOn}
          />
          <ToggleSwitch label="طباعة تلقائية" checked={false} onChange={() => undefined} />
          <ToggleSwitch label="غير متاح" checked disabled onChange={() => undefined} />
        </div>
      </div>
    </Panel>
  )
}

/**
 * Long and short names in Arabic and Latin script, to try cutting off and text direction in a
 * narrow column. With five names for eight invoices, the sixth row starts the list again.
 */
const customers = [
  'مؤسسة النور للتجارة والمقاولات العامة والصيانة الكهربائية',
  'محمد العتيبي',
  'Sara Ali',
  'مدير الفرع',
  'Al-Jazeera Catering & Food Supplies Company Limited, Eastern Province',
]
/**
 * The const assertion turns each entry into a fixed pair, so the tone keeps its literal type and
 * can be passed to Badge as it is.
 */
const states = [
  ['success', 'مدفوعة'],
  ['warning', 'جزئية'],
  ['danger', 'ملغاة'],
  ['neutral', 'مسودة'],
] as const
/**
 * Eight rows, newest first: INV-1042 down to INV-1035. Months count from 0 in Date.UTC, so 2 is
 * March, and each row lies 1,900,000 ms, or 31 min 40 s, before the one above: 10:24:00, then
 * 09:52:20. Totals and states both repeat after four rows, so 1,250.00 goes with the success state
 * each time. The fallbacks satisfy the type checker; the remainders stay inside the lists.
 */
const invoices = Array.from({ length: 8 }, (_, index) => ({
  number: `INV-${1042 - index}`,
  customer: customers[index % customers.length] ?? '',
  at: Date.UTC(2026, 2, 1, 10, 24) - index * 1_900_000,
  total: ['1,250.00', '86.50', '14.00', '12,220.75'][index % 4],
  state: states[index % 4] ?? states[0],
}))

/**
 * The row type is taken from the invoices themselves, so a renamed field there breaks the cells at
 * compile time. The order here also fixes the layout of the footer below, whose cells are counted
 * against these six columns.
 */
const invoiceColumns: DataTableColumn<(typeof invoices)[number]>[] = [
  { key: 'number', header: 'الرقم', ltr: true, cell: (invoice) => invoice.number },
  { key: 'customer', header: 'العميل', cell: (invoice) => <Name>{invoice.customer}</Name> },
  { key: 'at', header: 'التاريخ', ltr: true, hideOnMobile: true, cell: ({ at }) => formatDateTime(at) },
  { key: 'state', header: 'الحالة', cell: ({ state: [tone, label] }) => <Badge tone={tone}>{label}</Badge> },
  {
    key: 'total',
    header: 'الإجمالي',
    align: 'figure',
    // The total is already a formatted string, so the cell adds the currency sign and styling but
    // does no arithmetic.
    cell: ({ total }) => <span className="num font-semibold">{total} ⃁</span>,
  },
  { key: 'print', width: 56, cell: () => <IconButton icon="print" title="طباعة" /> },
]

/**
 * The cells must add up to the columns above: 3 + 1 + 1 + 1 = 6 on a wide screen, with the sum
 * under the fifth. On a narrow one the date column goes and the first filler cell with it, so the
 * sum comes fourth, again under the totals. The sum is typed in by hand: 1,250.00 + 86.50 + 14.00
 * + 12,220.75 = 13,571.25, twice over 27,142.50. Changing the rows means changing it too.
 */
const invoiceTotals = (
  <tr>
    <td className="td" colSpan={3}>
      الإجمالي
    </td>
    <td className="td max-md:hidden" />
    <td className="td text-right">
      <span className="num">27,142.50 ⃁</span>
    </td>
    <td className="td max-md:hidden" />
  </tr>
)

function InvoiceList() {
  // Moves the active mark between the three chips. The table below gets the same rows whichever
  // chip is chosen.
  const [filter, setFilter] = useState('all')
  return (
    <Card className="overflow-hidden">
      <div className="flex flex-col gap-3 p-4">
        <ScrollRow>
          <StatPill label="الكل" value={24} selected onClick={() => undefined} />
          <StatPill label="مستحق" value="1,150.00 ⃁" tone="warning" onClick={() => undefined} />
          <StatPill label="متأخر" value={3} tone="danger" onClick={() => undefined} />
          <StatPill label="مدفوع" value={18} tone="success" selected />
          <StatPill label="مسودة" value={2} tone="muted" />
        </ScrollRow>
        <ScrollRow>
          {['all', 'cash', 'card'].map((key) => (
            <FilterChip
              key={key}
              icon={key === 'all' ? undefined : key === 'cash' ? 'payments' : 'credit_card'}
              label={key === 'all' ? 'الكل' : key === 'cash' ? 'نقدي' : 'بطاقة'}
              active={filter === key}
              onClick={() => setFilter(key)}
            />
          ))}
        </ScrollRow>
      </div>
      <DataTable
        rows={invoices}
        rowKey={(invoice) => invoice.number}
        columns={invoiceColumns}
        footer={invoiceTotals}
      />
    </Card>
  )
}

/**
 * Puts the message boxes, badges and placeholder states side by side, so that their tones can be
 * compared. The retry handler does nothing, so the error stays on screen after a click.
 */
function Messages() {
  return (
    <Panel title="الرسائل والحالات">
      <div className="grid gap-3 md:grid-cols-2">
        <Notice title="معلومة">تُحدَّث الأسعار كل صباح.</Notice>
        <Notice kind="success">تم حفظ الفاتورة.</Notice>
        <Notice kind="warning" title="تنبيه">
          الكمية أقل من الحد الأدنى.
        </Notice>
        <Notice kind="danger">تعذّر الاتصال بالخادم.</Notice>
        <NoticeBox>أدخل رصيد أول المدة لكل حساب.</NoticeBox>
        <NoticeBox tone="warning" icon="lock">
          العرض فقط.
        </NoticeBox>
        <OfflineNotice />
        <OfflineNotice slim />
      </div>
      <Row>
        <Badge>محايد</Badge>
        <Badge tone="primary">جديد</Badge>
        <Badge tone="success">نشط</Badge>
        <Badge tone="warning">معلّق</Badge>
        <Badge tone="danger">متأخر</Badge>
        <ToneBadge>مقفلة</ToneBadge>
        <span data-testid="shipped">
          <Name shipped>الفرع الرئيسي</Name> · <Name shipped>فرع الملز</Name>
        </span>
        <span>
          أرز بسمتي <Pill>عرض</Pill> <Pill tone="danger">نفد</Pill> <Pill tone="warning">قليل</Pill>{' '}
          <Pill tone="muted">خدمة</Pill>
        </span>
      </Row>
      <div className="grid gap-3 md:grid-cols-3">
        <EmptyState
          icon="receipt"
          title="لا توجد فواتير"
          hint="تظهر هنا فواتير اليوم"
          action={<Button size="sm">فاتورة جديدة</Button>}
        />
        <ErrorState error={new Error('تعذّر الاتصال بالخادم')} onRetry={() => undefined} />
        <LoadingBlock />
      </div>
    </Panel>
  )
}

/**
 * Each card has identical content and differs in tone alone, so any difference between them comes
 * from the tone. The inner rows carry tones of their own, which shows how those sit beside the
 * card's color.
 */
function Sections() {
  return (
    <div className="grid items-start gap-4 md:grid-cols-2 lg:grid-cols-3">
      {(['primary', 'success', 'warning', 'danger', 'info', 'violet'] as const).map((tone) => (
        <SectionCard
          key={tone}
          tone={tone}
          icon="storefront"
          title="بيانات المتجر"
          actions={<IconButton icon="edit" title="تعديل" />}
        >
          <div>
            <InfoRow label="العميل" value="مؤسسة النور للتجارة" />
            <InfoRow label="الجوال" value="+966 50 123 4567" ltr />
            <InfoRow label="المتبقي" value="150.00 ⃁" ltr tone="danger" />
            <InfoRow label="المدفوع" value="1,100.00 ⃁" ltr tone="success" />
          </div>
        </SectionCard>
      ))}
    </div>
  )
}

function Dialogs() {
  // One value for both windows, so at most one of them can be open, and closing either means going
  // back to null.
  const [open, setOpen] = useState<'form' | 'locked' | null>(null)
  const [answer, setAnswer] = useState('')
  // Waits until the question is answered, then writes yes or no into the output element, where a
  // test can read it. Without an argument it asks the dangerous question with a body text; with
  // true it asks the harmless one, which has its own button label. Asking from inside the form
  // leaves open at form, so the question appears while that window is still there.
  const ask = async (harmless = false) => {
    const yes = await confirmDialog(
      harmless
        ? { title: 'تسجيل الانصراف؟', confirmLabel: 'تسجيل الانصراف' }
        : { title: 'حذف الفاتورة؟', body: 'لا يمكن التراجع عن الحذف.', danger: true },
    )
    setAnswer(yes ? 'yes' : 'no')
  }
  return (
    <Panel title="النوافذ">
      <Row>
        <Button data-testid="open-form" onClick={() => setOpen('form')}>
          عميل جديد
        </Button>
        <Button data-testid="open-locked" onClick={() => setOpen('locked')}>
          نافذة ثابتة
        </Button>
        <Button data-testid="ask" variant="danger" onClick={() => void ask()}>
          حذف
        </Button>
        <Button data-testid="ask-harmless" onClick={() => void ask(true)}>
          تسجيل الانصراف
        </Button>
        <output data-testid="answer">{answer}</output>
        <Button onClick={() => toast.info('فُتحت الوردية')}>info</Button>
        <Button onClick={() => toast.success('تم الحفظ')}>success</Button>
        <Button onClick={() => toast.warning('لا يوجد صنف بهذا الاسم أو الباركود')}>warning</Button>
        <Button onClick={() => toast.error(new Error('تعذّر الاتصال بالخادم'))}>danger</Button>
      </Row>
      <Modal
        open={open === 'form'}
        onClose={() => setOpen(null)}
        title="عميل جديد"
        footer={
          <>
            <Button onClick={() => setOpen(null)}>إلغاء</Button>
            <Button data-testid="ask-inside" variant="primary" onClick={() => void ask()}>
              حفظ
            </Button>
          </>
        }
      >
        <div className="grid gap-4 sm:grid-cols-2">
          <TextField label="الاسم" data-testid="name" />
          <TextField label="رقم الجوال" ltr placeholder="05xxxxxxxx" />
          <TextAreaField label="ملاحظات" className="sm:col-span-2" />
        </div>
      </Modal>
      <Modal
        open={open === 'locked'}
        onClose={() => setOpen(null)}
        title="نافذة ثابتة"
        closeOnEscape={false}
        closeOnBackdrop={false}
      >
        لا تُغلق إلا بزرها.
      </Modal>
    </Panel>
  )
}

/**
 * Shows each drawing once, under the name it can be requested by. The grid is set left to right
 * because the labels are Latin identifiers on a page that is otherwise Arabic.
 */
function Icons() {
  // Turning the pairs round and keying a Map by glyph merges names that share a drawing. The last
  // name wins but the first position is kept: a-G, b-H, c-G becomes G-c, H-b. The glyphs are
  // therefore unique and can serve as React keys below.
  const drawings = [...new Map([...iconComponents].map(([name, glyph]) => [glyph, name as IconName]))]
  return (
    <Panel title="الأيقونات">
      <div
        className="grid grid-cols-[repeat(auto-fill,minmax(84px,1fr))] gap-2 text-center text-3xs text-secondary"
        dir="ltr"
      >
        {drawings.map(([glyph, name]) => (
          <span key={glyph} className="flex flex-col items-center gap-1 overflow-hidden py-1" title={name}>
            <Icon name={name} size={22} className="text-primary" />
            {glyph}
          </span>
        ))}
      </div>
    </Panel>
  )
}

const root = document.getElementById('root')
// getElementById may return null, and createRoot throws on that; the check also narrows the type.
if (root) {
  createRoot(root).render(
    <LanguageRoot>
      <Kit />
    </LanguageRoot>,
  )
}
