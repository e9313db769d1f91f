/*
 * Shows a store's connection to the tax authority: whether it is onboarded, which device and
 * environment it uses, and how many documents ended in each state. All of that comes from the
 * summary prop, and nothing is fetched here. The onboarded flag drives most of the differences,
 * from colours and badge texts to how the guide is presented. The only state held is whether an
 * onboarded store has unfolded that guide.
 */
import { type ReactNode, useState } from 'react'
import { formatDateTime } from '#src/core/dates.ts'
import type { ZatcaStatusSummary } from '#src/domain/einvoice/zatca-service.ts'
import { Button } from '#src/ui/button.tsx'
import { SectionCard, StatCard, type StatCardProps } from '#src/ui/card.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { zatcaEnvironmentLabels } from './zatca-choices.ts'

/** Whether sales are being signed, and what became of the documents so far. */
export function ZatcaStatusCard({ summary }: { summary: ZatcaStatusSummary }) {
  // The device may be absent, so each read of it below is guarded: without one there is no
  // environment badge and no activation date, the counter shows 0, and a hint on what to do first
  // takes the place of the serial number.
  const { onboarded, device, counts } = summary
  // Counts only for an onboarded store, which gets a button to fold the guide in and out. Before
  // onboarding the guide is shown whatever this says, under a plain heading. It starts as false,
  // so the guide folds away once onboarding succeeds.
  const [isGuideOpen, setGuideOpen] = useState(false)
  // The tuples are read by position: icon, label, count, tone. The icon is also the React key of
  // its tile, so a new tile needs an icon that no other has. The tone applies only above zero:
  // with 0 rejected documents that tile is muted, and with 1 it turns to danger.
  const tiles: [StatCardProps['icon'], StatCardProps['label'], number, StatCardProps['tone']][] = [
    ['verified', 'معتمدة (B2B)', counts.cleared, 'success'],
    ['done_all', 'مبلّغة (B2C)', counts.reported, 'success'],
    ['warning', 'بتحذير', counts.warning, 'warning'],
    ['pending', 'معلّقة', counts.pending, 'primary'],
    ['block', 'مرفوضة', counts.rejected, 'danger'],
  ]
  return (
    <SectionCard
      icon="verified"
      title="حالة الربط مع هيئة الزكاة والضريبة والجمارك (المرحلة الثانية)"
      tone={onboarded ? 'success' : 'warning'}
    >
      <div className="flex flex-wrap items-start justify-between gap-x-6 gap-y-3">
        <div className="min-w-0">
          <p className="flex flex-wrap items-center gap-2 font-bold">
            <Icon name={onboarded ? 'verified' : 'pending'} />
            <span>
              {onboarded
                ? 'مرتبط ومفعّل (CSID نشط ومستقل لهذا المتجر)'
                : 'بانتظار ربط شهادة التوقيع الرقمي (CSID)'}
            </span>
            <Badge tone={onboarded ? 'success' : 'warning'}>
              {onboarded ? 'جاهز للإصدار والتوقيع' : 'غير مفعّل'}
            </Badge>
            {device?.environment && <Badge {...zatcaEnvironmentLabels.badge(device.environment)} />}
          </p>
          <p className="mt-1 text-secondary text-xs">
            {device?.egs_serial ? (
              <>
                الرقم التسلسلي لوحدة المتجر (EGS):{' '}
                <span className="num whitespace-normal break-all">{device.egs_serial}</span>
              </>
            ) : (
              'احفظ بيانات المنشأة والعنوان الوطني بالأسفل ثم أدخل رمز OTP من بوابة فاتورة'
            )}
          </p>
        </div>
        <div className="text-secondary text-xs sm:text-end">
          <p>
            آخر عدّاد تتابعي (ICV): <span className="num font-bold">{device?.last_icv ?? 0}</span>
          </p>
          {device?.onboarded_at && (
            <p>
              تاريخ التفعيل: <span className="num">{formatDateTime(device.onboarded_at)}</span>
            </p>
          )}
        </div>
      </div>
      <div className="grid grid-cols-2 gap-3 sm:grid-cols-3 lg:grid-cols-5">
        {tiles.map(([icon, label, value, tone]) => (
          <StatCard key={icon} icon={icon} label={label} value={value} tone={value > 0 ? tone : 'muted'} />
        ))}
      </div>
      {onboarded ? (
        <Button
          variant="ghost"
          size="sm"
          aria-expanded={isGuideOpen}
          className="h-auto justify-between whitespace-normal py-2 text-start"
          onClick={() => setGuideOpen(!isGuideOpen)}
        >
          <span>{guideTitle}</span>
          <span className="shrink-0">{isGuideOpen ? 'إخفاء الدليل ▲' : 'عرض الدليل التفصيلي ▼'}</span>
        </Button>
      ) : (
        <h3 className="font-bold text-sm">{guideTitle}</h3>
      )}
      {(isGuideOpen || !onboarded) && <Guide />}
    </SectionCard>
  )
}

/**
 * Shared by the fold button and the plain heading. It may stand below the component that uses it
 * because it is read at render time, after the module has been evaluated.
 */
const guideTitle = 'كيف يعمل ربط زاتكا في فانتو؟ وماذا يظهر ويحدث تلقائياً بعد الربط؟'

/**
 * Fixed text that takes no props, so it reads the same before and after onboarding. Where it
 * describes steps, keep it in line with the unit form, which is where the owner carries them out.
 */
function Guide() {
  return (
    <div className="grid gap-3 md:grid-cols-2">
      <GuideCard title="١) عزل مستقل ١٠٠٪ لكل متجر (لكل عميل منفصل)">
        لكل متجر وحدة فوترة خاصة به: مفتاح خاص ECDSA secp256k1 محفوظ مشفّراً، وشهادة CSID، وعدّاد فواتير ICV،
        وسلسلة بصمات PIH لا يشاركه فيها أحد.
      </GuideCard>
      <GuideCard title="٢) ماذا يدخل التاجر لربط متجره؟ (مرّة واحدة فقط)">
        احفظ الرقم الضريبي والعنوان الوطني، ثم خذ من{' '}
        <a
          href="https://fatoora.zatca.gov.sa"
          target="_blank"
          rel="noreferrer"
          className="font-bold text-primary underline"
        >
          منصة «فاتورة»
        </a>{' '}
        عبر «إضافة جهاز جديد» رمزاً من 6 أرقام صالحاً لساعة واحدة، واضغط «ربط وتفعيل».
      </GuideCard>
      <GuideCard title="٣) ماذا يحدث آلياً أثناء التفعيل؟">
        يولّد الخادم المفتاح وطلب الشهادة CSR، ويحصل على شهادة الامتثال، ويرسل إلى الهيئة فواتير 388 وإشعارات
        دائنة 381 تجريبية، ثم يستلم شهادة الإنتاج PCSID ويحفظها مشفّرة.
      </GuideCard>
      <GuideCard title="٤) ماذا يظهر للعميل ويحدث بعد الربط؟">
        للأفراد يُطبع على الإيصال رمز المرحلة الثانية بحقوله التسعة وتُبلَّغ الفاتورة تلقائياً. اختيار عميل مسجّل
        برقم ضريبي من 15 رقماً يجعلها فاتورة ضريبية تُعتمد فوراً. والمرتجع يُصدر إشعاراً دائناً 381 موقّعاً ومرتبطاً
        برقم الفاتورة المرتجعة.
      </GuideCard>
    </div>
  )
}

/**
 * The children land inside a paragraph element, so pass text and inline elements such as the link
 * above. A block element like a div or a list would be invalid nesting there.
 */
const GuideCard = ({ title, children }: { title: string; children: ReactNode }) => (
  <div className="rounded-lg border border-border p-3.5">
    <h3 className="mb-1 font-bold text-sm">{title}</h3>
    <p className="text-secondary text-sm">{children}</p>
  </div>
)
