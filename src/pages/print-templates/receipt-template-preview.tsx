/** @jsxImportSource react */
// untranslated file: the paper is Arabic, whatever the language of the screen

import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { useBusinessName } from '#src/core/brand/business-name.ts'
import { useCountry } from '#src/core/current-country.ts'
import { inLanguage } from '#src/core/language/language.ts'
import { round2 } from '#src/core/rounding.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { classNames } from '#src/ui/class-names.ts'
import { storeLogo } from '#src/ui/printed-store.ts'
import type { PrintTemplate } from './print-templates.ts'

/** A sample receipt on paper of the template's width. */
export function ReceiptTemplatePreview({ t }: { t: PrintTemplate }) {
  const money = useMoney()
  const businessName = useBusinessName()
  // Without a logo in the store nothing is drawn, even when the template's logo switch is on.
  const logo = useAppStore(storeLogo)
  // Selected from the app store, so a changed tax rate redraws the sample.
  const settings = useAppStore((state) => state.settings)
  const { code: country, isSaudi } = useCountry()
  const options = t.options_json
  const taxRate = storeSetting('tax_rate', settings, { country })
  // The sample sells 2 pieces at 50, which is 100 before tax, so the percentage is also the tax
  // amount: a rate of 15 gives a tax of 15 and a total of 115.
  const tax = round2(taxRate)
  // Each entry holds its switch, its heading and its sample value. Filtering once, before both the
  // head and the body are drawn, keeps the headings above their own cells. The headings double as
  // React keys, so they must differ from one another. The cast is there because filter does not
  // narrow the type of the first element.
  const columns = [
    [options.colName, 'الصنف', 'صنف تجريبي'],
    [options.colQty, 'الكمية', '2'],
    [options.colPrice, 'السعر', money.number(50)],
    [options.colTotal, 'الإجمالي', money.number(100)],
  ].filter(([isOn]) => isOn) as [true, string, string][]
  // Put on the table and on each cell, which gives the modern base a full grid; the other bases
  // have just the line under the headings.
  const frame = t.base === 'modern' && 'border border-black'
  // One element drawn twice, below the heading and below the total: dashed for classic, solid for
  // the others.
  const rule = (
    <hr className={classNames('my-2 border-black border-t', t.base === 'classic' && 'border-dashed')} />
  )

  // Paper colours are fixed to black on white, apart from the screen's theme. Width is 220 or 300
  // pixels, and the base font is 12 pixels times the scale, so 1.2 gives 14.4; the store name and
  // the total are sized in em and grow along. Turning the tax breakdown off hides its two lines
  // but leaves the tax in the total. The QR box needs a Saudi store as well as its switch, and
  // like the barcode stripes it is a drawing that encodes nothing.
  return (
    <div className="flex justify-center rounded-lg bg-surface-variant px-2 py-5">
      <article
        dir="rtl"
        aria-label={inLanguage('معاينة الإيصال')}
        className={classNames(
          'bg-white px-3 py-4 font-medium text-black shadow-md',
          t.base === 'compact' ? 'leading-tight' : 'leading-normal',
        )}
        style={{ width: options.paperWidth === '58' ? 220 : 300, fontSize: 12 * options.fontScale }}
      >
        {options.showLogo && logo && (
          <img src={logo} alt="" className="mx-auto mb-1 max-h-12 max-w-4/5 object-contain" />
        )}
        <p className="text-center font-extrabold text-[1.4em]">{businessName}</p>
        {options.headerText && <p className="whitespace-pre-line text-center">{options.headerText}</p>}
        {rule}
        <Row label="فاتورة" value="TEST-0001" />
        {options.showCashier && <p>الكاشير: مستخدم</p>}
        {options.showCustomer && <p>العميل: عميل تجريبي</p>}
        <table className={classNames('my-2 w-full border-collapse', frame)}>
          <thead>
            <tr className="border-black border-b">
              {columns.map(([, name]) => (
                <th key={name} className={classNames('p-1 text-start font-bold', frame)}>
                  {name}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            <tr>
              {columns.map(([, name, value]) => (
                <td key={name} className={classNames('p-1', frame)}>
                  {value}
                </td>
              ))}
            </tr>
          </tbody>
        </table>
        {options.showTaxBreakdown && taxRate > 0 && (
          <>
            <Row label="الإجمالي قبل الضريبة" value={money.format(100)} />
            <Row label={`الضريبة ${taxRate}%`} value={money.format(tax)} />
          </>
        )}
        <Row label="الإجمالي" value={money.format(100 + tax)} isTotal />
        {rule}
        {options.showQr && isSaudi && (
          <div className="mx-auto my-2 flex size-20 items-center justify-center border-2 border-black font-bold">
            QR
          </div>
        )}
        {options.showBarcode && (
          <div
            className="mx-auto my-2 h-10 w-3/4"
            style={{
              background:
                'repeating-linear-gradient(90deg, #000 0 2px, #fff 2px 4px, #000 4px 5px, #fff 5px 9px)',
            }}
          />
        )}
        {options.footerText && <p className="whitespace-pre-line text-center">{options.footerText}</p>}
        {options.thankYouLine && <p className="text-center font-bold">{options.thankYouLine}</p>}
      </article>
    </div>
  )
}

/**
 * Sets a label and its value at opposite ends of a line. The value sits in a left-to-right bdi,
 * because inside the right-to-left paper the parts of a number such as TEST-0001 or of an amount
 * could otherwise change places.
 */
function Row({ label, value, isTotal }: { label: string; value: string; isTotal?: boolean }) {
  return (
    <p className={classNames('flex justify-between gap-2', isTotal && 'font-extrabold text-[1.2em]')}>
      <span>{label}</span>
      <bdi dir="ltr" className="whitespace-nowrap">
        {value}
      </bdi>
    </p>
  )
}
