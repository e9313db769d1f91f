// untranslated file: the ticket is an Arabic document, whatever the language of the screen
import { formatTime } from '#src/core/dates.ts'
import { formatQty } from '#src/core/numbers.ts'
import type { FoodOrderDraft } from '#src/domain/cart/cart-state.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { escapeHtmlText, printedText } from '#src/ui/report-print.ts'

/**
 * The dine-in label is used only when the order names no table; otherwise typeLine puts the
 * table's name in its place.
 */
const orderTypeLabels: Record<FoodOrderDraft['orderType'], string> = {
  takeaway: 'سفري',
  dine_in: 'محلي / طاولة',
  delivery: 'توصيل',
}

/**
 * The fields are picked from the draft, so that renaming one there fails to compile here instead
 * of leaving a gap on the paper.
 */
export type KitchenTicketInput = Pick<
  FoodOrderDraft,
  'orderType' | 'tableName' | 'guests' | 'customerName' | 'phone' | 'address' | 'notes'
> & { businessName: string; orderNumber: string; items: readonly CartLine[] }

/** What the cook reads: a complete page for the receipt printer's paper. */
export function kitchenTicketHtml(ticket: KitchenTicketInput, now: Date = new Date()): string {
  const { businessName, orderNumber, orderType, address, notes, items } = ticket
  // Either part may be missing: a phone alone gives "0555" without a separator, and neither gives
  // an empty string, which leaves the customer line out of the page.
  const customer = [ticket.customerName, ticket.phone].filter(Boolean).join(' · ')
  // The number also stands in the page title, where elements are not parsed, so it is escaped as
  // plain text instead of going through printedText.
  const number = escapeHtmlText(orderNumber)
  // The label goes into the markup as it is, so it has to be fixed text; only the value is
  // prepared for printing.
  const fact = (label: string, value: string) => `<p class="fact"><b>${label}</b> ${printedText(value)}</p>`
  // Optional parts have to end as an empty string, because a template literal would print false or
  // undefined as a word.
  return `<!doctype html>
<html dir="rtl" lang="ar">
<head>
<meta charset="UTF-8">
<title>تذكرة مطبخ ${number}</title>
<style>${ticketStyle}</style>
</head>
<body>
<header>
<div class="small">${printedText(businessName)}</div>
<div class="number" dir="ltr">${number}</div>
<div class="type">${printedText(typeLine(ticket))}</div>
<div class="time">${formatTime(now)}</div>
</header>
${customer && fact('العميل:', customer)}
${orderType === 'delivery' && address ? fact('العنوان:', address) : ''}
<table>${items.map(itemRow).join('\n')}</table>
${notes ? `<p class="notes"><b>ملاحظة:</b> ${printedText(notes)}</p>` : ''}
</body>
</html>`
}

/**
 * For a dine-in order at "طاولة 3" with 4 guests this gives "محلي · طاولة 3 (4 ضيوف)", and with 0
 * guests the brackets are left out. Other order types ignore a table or guests that the draft may
 * still carry.
 */
function typeLine({ orderType, tableName, guests }: KitchenTicketInput): string {
  if (orderType !== 'dine_in') return orderTypeLabels[orderType]
  const place = tableName ? `محلي · ${tableName}` : orderTypeLabels.dine_in
  return guests > 0 ? `${place} (${guests} ضيوف)` : place
}

/**
 * Modifiers and note share one line under the dish, joined by a dash only when both are there;
 * with neither the line is left out.
 */
function itemRow({ productName, quantity, freeQty, meta, note }: CartLine): string {
  const wishes = [modifierNames(meta), note?.trim()].filter(Boolean).join(' — ')
  // The cook prepares free pieces like the others, so a quantity of 2 with 1 free prints as × 3.
  return `<tr><td><div class="dish">${printedText(productName)}</div>${
    wishes ? `<div class="wishes">${printedText(wishes)}</div>` : ''
  }</td><td class="qty" dir="ltr">× ${formatQty(quantity + freeQty)}</td></tr>`
}

function modifierNames({ modifiers }: CartLine['meta']): string {
  // The meta is loosely typed, so anything but an array counts as no modifiers. An entry that is
  // null or has no name becomes an empty string and is filtered out before the plus sign is added.
  const chosen: unknown[] = Array.isArray(modifiers) ? modifiers : []
  return chosen
    .map((modifier) => String((modifier as { name?: unknown } | null)?.name ?? '').trim())
    .filter(Boolean)
    .map((name) => `+${name}`)
    .join(' · ')
}

// The browser's usual margins would leave two thirds of a roll.
const ticketStyle = `
@page { margin: 2mm; }
body { max-width: 300px; margin: 0 auto; padding: 10px; color: #111; font-family: system-ui, Tahoma, sans-serif; }
header { padding-bottom: 6px; margin-bottom: 8px; border-bottom: 2px solid #111; text-align: center; }
.small { color: #555; font-size: 12px; }
.number { font-size: 18px; font-weight: 900; }
.type { font-size: 13px; font-weight: 800; }
.time { color: #555; font-size: 11px; }
.fact { margin: 0 0 4px; font-size: 12px; }
table { width: 100%; border-collapse: collapse; }
td { padding: 5px 0; vertical-align: top; }
tr + tr td { border-top: 1px dashed #ccc; }
.dish { font-size: 14px; font-weight: 700; }
.wishes { color: #444; font-size: 11px; font-weight: 600; }
.qty { text-align: left; white-space: nowrap; font-size: 15px; font-weight: 800; }
.notes { margin: 8px 0 0; padding-top: 6px; border-top: 1px solid #111; font-size: 12px; }
`
