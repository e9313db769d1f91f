// untranslated file: the ticket is an Arabic document, whatever the language of the screen
import { round4 } from '#src/core/rounding.ts'
import { escapeHtmlText, printedText } from '#src/ui/report-print.ts'
import { modifierOptionText, readModifierChoices } from '../catalogue/modifiers.ts'
import {
  byCourse,
  courseLabel,
  type DineOrder,
  type DineOrderItem,
  orderTypes,
  tableLabel,
} from './records.ts'

/**
 * `course` heads the ticket and names the course in its origin line; `now` is the time printed
 * there, the moment of the call when left out.
 */
export type KitchenTicketOptions = {
  businessName: string
  /** Only this course. */
  course?: number | null
  now?: Date
}

/**
 * A full DineOrder fits too. The dish list is readonly, because filtering and grouping build new
 * arrays.
 */
export type TicketOrder = Pick<
  DineOrder,
  'order_number' | 'order_type' | 'customer_name' | 'guests' | 'notes' | 'dining_tables'
> & { order_items: readonly DineOrderItem[] }

/** What the cook reads on an 80 mm roll: these dishes, course by course. */
export function kitchenTicketHtml(
  order: TicketOrder,
  { businessName, course = null, now = new Date() }: KitchenTicketOptions,
): string {
  // Time at the table is charged, and cooked by nobody.
  const groups = byCourse(order.order_items.filter(({ meta }) => !meta.session))
  // Null or missing for an order without a table; the label of the order type then takes its
  // place.
  const table = order.dining_tables?.name
  // A part that doesn't apply is false or null, and `line` drops it: 4 guests at a table without a
  // customer name give two parts with one dot between them.
  const place = [
    table ? tableLabel(table) : orderTypes.label(order.order_type),
    order.guests > 0 && `${order.guests} ضيوف`,
    order.customer_name,
  ]
  const origin = [businessName, ticketTime(now), course !== null && courseLabel(course)]
  const line = (parts: readonly (string | false | null)[]) => printedText(parts.filter(Boolean).join(' · '))
  // A ticket whose dishes are all in course 1 has no heading, unless a course was asked for.
  const isHeaded = groups.length > 1 || course !== null
  // The page runs from right to left, but the order number from left to right, so that its digits
  // and signs keep their order. Where the filter leaves no dishes, number and place are still
  // printed, with a line saying that there is nothing to print.
  return `<!doctype html>
<html dir="rtl" lang="ar">
<head>
<meta charset="UTF-8">
<title>تذكرة مطبخ ${escapeHtmlText(order.order_number)}</title>
<style>${ticketStyle}</style>
</head>
<body>
<div class="number" dir="ltr">${escapeHtmlText(order.order_number)}</div>
<div class="place">${line(place)}</div>
<div class="origin">${line(origin)}</div>
${groups.map(([number, items]) => `${isHeaded ? `<h2>${printedText(courseLabel(number))}</h2>` : ''}<table>${items.map(dishRow).join('')}</table>`).join('\n')}
${groups.length === 0 ? '<p class="empty">لا بنود للطباعة</p>' : ''}
${order.notes ? `<p class="notes">ملاحظات: ${printedText(order.notes)}</p>` : ''}
</body>
</html>`
}

/**
 * In the time zone of the device. Only hours and minutes are padded: seven past nine is 09:07,
 * while March stays 3, which getMonth counts as 2.
 */
const ticketTime = (now: Date): string => {
  const two = (number: number) => String(number).padStart(2, '0')
  return `${now.getDate()}/${now.getMonth() + 1}/${now.getFullYear()} ${two(now.getHours())}:${two(now.getMinutes())}`
}

function dishRow({ product_name: name, quantity, meta, notes }: DineOrderItem): string {
  const options = readModifierChoices(meta).map((choice) => modifierOptionText(choice))
  return `<tr><td class="qty" dir="ltr">×${Math.floor(round4(quantity) * 1000) / 1000}</td><td><div class="dish">${printedText(name)}</div>${
    options.length > 0 ? `<div class="options">${printedText(options.join('، '))}</div>` : ''
  }${notes ? `<div class="wish">${printedText(notes)}</div>` : ''}</td></tr>`
}

/**
 * The body's 72 mm are the roll less a margin of 4 mm on either side. Headings are white on black,
 * and browsers may leave backgrounds out in print: without `print-color-adjust: exact` the words
 * could vanish on white paper.
 */
const ticketStyle = `
@font-face { font-family: Cairo; src: url(/fonts/Cairo-Variable.ttf); font-weight: 200 1000; }
@page { size: 80mm auto; margin: 4mm; }
body { width: 72mm; margin: 0 auto; color: #000; font: 14px Cairo, Tahoma, Arial, sans-serif; }
.number { text-align: center; font-size: 26px; font-weight: 900; }
.place { text-align: center; font-size: 16px; font-weight: 700; }
.origin { margin-bottom: 6px; padding-bottom: 6px; border-bottom: 1px dashed #000; text-align: center; color: #444; font-size: 11px; }
h2 { margin: 8px 0 2px; padding: 1px 8px; border-radius: 4px; background: #000; color: #fff; font-size: 13px; font-weight: 700; -webkit-print-color-adjust: exact; print-color-adjust: exact; }
table { width: 100%; border-collapse: collapse; }
td { padding: 4px 0; vertical-align: top; }
tr + tr td { border-top: 1px dotted #777; }
.qty { width: 44px; text-align: center; font-size: 20px; font-weight: 900; }
.dish { font-size: 17px; font-weight: 800; }
.options { font-size: 12px; }
.wish { font-size: 12px; font-weight: 700; text-decoration: underline; }
.empty { text-align: center; color: #777; }
.notes { margin: 8px 0 0; padding-top: 6px; border-top: 1px dashed #000; font-size: 12px; }
`
